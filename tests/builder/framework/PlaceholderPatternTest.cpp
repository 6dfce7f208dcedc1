#include "builder/framework/PlaceholderPattern.h"

#include <gtest/gtest.h>

namespace {

using Texts = CPlaceholderPattern::Texts;

std::string Expand(const QString& text, const Texts& values, bool isComplete = true, const Texts& named = {}) {
  CPlaceholderPattern pattern;
  EXPECT_TRUE(pattern.Compile(text, {}, named)) << text.toStdString();
  QString out;
  EXPECT_EQ(pattern.Expand(values, out), isComplete) << text.toStdString();
  return out.toStdString();
}

/// Nothing: no match.
std::optional<Texts> Match(const QString& pattern, const QString& text, const Texts& matchPatterns = {},
                           const Texts& named = {}) {
  CPlaceholderPattern compiled;
  EXPECT_TRUE(compiled.Compile(pattern, matchPatterns, named)) << pattern.toStdString();
  Texts values;
  if (compiled.Match(text, values)) return values;
  EXPECT_TRUE(values.empty());
  return {};
}

}  // namespace

TEST(PlaceholderPattern, KnowsValidTemplates) {
  for (const char* text : {"", "a", "{{a}}", "{{a}}}", "x{{a{b}}", "{{a|}}", "{{a=}}", "{{a:b_1=L|R}}",
                           "{{}}{{*}}{{+}}", "{{???}}", "{{a|*^+#0999.1000Ld}}", "{{a|>5}}", "}", "{ {a}"}) {
    EXPECT_TRUE(CPlaceholderPattern::IsValidPattern(text)) << text;
  }
  for (const char* text : {"{{a}}}}", "}}{{a}}", "{{a{{b}}", "{{a", "a}}", "{{1a}}", "{{a b}}", "{{??x}}", "{{**}}",
                           "{{a|04d=x}}", "{{a|#x}}", "{{a|*5}}", "{{a|5.}}", "{{a|😀>5}}", "{{a|1001}}",
                           "{{a|4294967296}}", "{{a|.99999999999999999999}}", "{{ä}}", "{{_0}}"}) {
    EXPECT_FALSE(CPlaceholderPattern::IsValidPattern(text)) << text;
  }
  EXPECT_FALSE(CPlaceholderPattern().Compile("x", {}, {{"unused", "{{"}}));
}

TEST(PlaceholderPattern, FitsNothingWithoutAValidTemplate) {
  CPlaceholderPattern pattern;
  EXPECT_FALSE(pattern.Matches("4711L"));
  ASSERT_TRUE(pattern.Compile("{{id}}", {}));
  ASSERT_FALSE(pattern.Compile("{{id", {}));
  EXPECT_FALSE(pattern.Matches("4711L"));
}

TEST(PlaceholderPattern, FormatsCharactersNotNumbers) {
  const struct {
    const char *format, *value, *expected;
  } cases[] = {
      {"04d", "7", "0007"},     {"04d", "-42", "-042"},  {"04d", "+5", "0005"},      {"04d", "12345", "12345"},
      {"04d", "0", "0000"},     {"d", "007", "7"},       {"d", "+42", "42"},         {"d", "-42", "-42"},
      {"d", "abc", "abc"},      {"d", "0", "0"},         {"d", "000", "0"},          {"+d", "42", "+42"},
      {"+d", "-42", "-42"},     {"+d", "0", "+0"},       {" d", "42", " 42"},        {"5d", "42", "   42"},
      {"*^6d", "42", "**42**"}, {"*^6d", "7", "**7***"}, {">5", "ab", "   ab"},      {"5", "ab", "ab   "},
      {"<05d", "7", "7    "},   {".3", "abcdef", "abc"}, {".0", "abcdef", "abcdef"}, {"6.2", "abc", "ab    "},
      {"", "x", "x"},           {"2", "long", "long"},   {"<<3", "a", "a<<"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Expand("{{v|" + QString(c.format) + "}}", {{"v", c.value}}), c.expected) << c.format << " " << c.value;
  }
}

TEST(PlaceholderPattern, ExpandsInOnePass) {
  EXPECT_EQ(Expand("{{id}}_{{*}}.{{?}}{{}}", {{"id", "7"}}), "7_{{*}}.{{?}}") << "the result can be compiled again";
  EXPECT_EQ(Expand("{{name|>5}}-{{id}}", {{"id", "7"}}, false), "{{name}}-7");
  EXPECT_EQ(Expand("{{a}}{{b}}", {{"a", "{{1}}{{b}}"}, {"b", "x"}}), "{{1}}{{b}}x") << "values stay what they are";
  EXPECT_EQ(Expand("{{x=ab|cd}}", {{"x", "zz"}}), "zz");
  EXPECT_EQ(Expand("{{a|03d}}{{a}}", {{"a", "7"}}), "007007");
  const Texts named{{"code", "{{id}}-{{year}}"}, {"self", "{{self}}!"}};
  EXPECT_EQ(Expand("{{code}}_{{*}}", {{"id", "42"}, {"year", "2024"}}, true, named), "42-2024_{{*}}");
  EXPECT_EQ(Expand("{{code|>9}}", {{"id", "42"}}, false, named), "42-{{year}}");
  EXPECT_EQ(Expand("{{self}}", {}, false, named), "{{self}}!");
}

TEST(PlaceholderPattern, MatchesWholeTextsOnly) {
  const Texts patterns{{"id", "[0-9]+"}, {"side", "L|R"}, {"year", "[0-9]{4}"}};
  EXPECT_EQ(Match("{{id}}_{{side}}", "123_L", patterns), (Texts{{"id", "123"}, {"side", "L"}}));
  EXPECT_FALSE(Match("{{id}}_{{side}}", "123_X", patterns));
  EXPECT_FALSE(Match("{{id}}_{{side}}", "x123_L", patterns));
  EXPECT_FALSE(Match("{{id}}_{{side}}", "123_L\n", patterns));
  EXPECT_FALSE(Match("{{a}}.stl", "xxstl"));
  EXPECT_EQ(Match("{{x=ab|cd}}", "cd"), (Texts{{"x", "cd"}}));
  EXPECT_FALSE(Match("{{x=ab|cd}}", "abcd"));
  EXPECT_EQ(Match("{{???}}{{*}}", "abc"), (Texts{{"_0", "abc"}, {"_1", ""}}));
  EXPECT_FALSE(Match("{{???}}", "abcd"));
  EXPECT_FALSE(Match("{{x=(}}", "("));
  EXPECT_EQ(Match("{{code}}_{{*}}", "42-2024_x", patterns, {{"code", "{{id}}-{{year}}"}}),
            (Texts{{"code", "42-2024"}, {"id", "42"}, {"year", "2024"}, {"_1", "x"}}));
}

// An id expression with groups must not turn a left ear into a right one.
TEST(PlaceholderPattern, GroupsInMatchPatternsShiftNothing) {
  EXPECT_EQ(Match("{{id}}{{side}}", "AB12L", {{"id", "([A-Z]+)([0-9]+)"}, {"side", "(L|Left)|(R|Right)"}}),
            (Texts{{"id", "AB12"}, {"side", "L"}}));
}

TEST(PlaceholderPattern, ForgetsAnonymousValues) {
  CPlaceholderPattern pattern;
  ASSERT_TRUE(pattern.Compile("{{*}}_{{id}}", {}));
  Texts values{{"other", "x"}};
  ASSERT_TRUE(pattern.Match("a_1", values));
  pattern.EraseUsedNames(values);
  EXPECT_EQ(values, (Texts{{"id", "1"}, {"other", "x"}}));
}

TEST(PlaceholderPattern, ClassifiesValues) {
  CPlaceholderPattern pattern;
  ASSERT_TRUE(pattern.Compile("", {{"left", "L|Left"}, {"right", "R|Right"}, {"broken", "("}}));
  QStringList names;
  EXPECT_TRUE(pattern.FindMatchingPatterns("Left", names));
  EXPECT_FALSE(pattern.FindMatchingPatterns("Lef", names));
  EXPECT_EQ(names, QStringList{"left"});
}

TEST(PlaceholderPattern, NoNameIsTooLongOrTooOdd) {
  const QString longName(1000000, 'a');
  EXPECT_EQ(Match("{{id}}_{{side}}", longName + "_L").value()["id"].size(), longName.size());
  EXPECT_FALSE(Match("{{id}}_{{side}}", longName));
  EXPECT_TRUE(Match("{{id=(?:a|b)+}}", longName.left(4096))) << "as long as a path can be";
  // Would take longer than the world is old, if it were tried to the end.
  EXPECT_FALSE(Match("{{id=(?:a+)+}}b", QString(250, 'a')));
  EXPECT_FALSE(Match("{{*}}{{*}}{{*}}{{*}}{{*}}{{*}}{{*}}{{*}}b", QString(250, 'a')));
}
