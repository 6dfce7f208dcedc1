#include "foundation/base/Text.h"

#include <gtest/gtest.h>

#include <QUuid>
#include <limits>

TEST(Text, PutsValuesWhereTheyBelong) {
  const QUuid id("{7F3C2A1B-0000-4000-8000-0000000000AB}");
  EXPECT_EQ(Text("platform='%s' index='%d'", id, 3), "platform='7f3c2a1b-0000-4000-8000-0000000000ab' index='3'");
  EXPECT_EQ(Text("%04d|%5.1f|%f|%-4s|%4s|%x", 7, 2.25f, 1, "ab", "ü", 255), "0007|  2.3|1.000000|ab  |   ü|ff");
  EXPECT_EQ(Text("%s %d", 1.5, QString("text")), "1.5 text") << "whatever the letter says";
  EXPECT_EQ(Text("%s %s", 0.1f, 0.1), "0.1 0.1");
  EXPECT_EQ(Text("100 %% of '%s'", "50 %d"), "100 % of '50 %d'");
  EXPECT_EQ(Text("%s and %s", "one"), "one and %s");
  EXPECT_EQ(Text("%d", uint64_t(1) << 40), "1099511627776");
}

TEST(Text, ParsesLeadingIntegers) {
  constexpr int64_t c_max = std::numeric_limits<int64_t>::max(), c_min = std::numeric_limits<int64_t>::min();
  const struct {
    const char* text;
    int64_t value;
  } c_cases[] = {{"  -12ab", -12},
                 {"+7.9", 7},
                 {"x1", 0},
                 {"- 1", 0},
                 {"9223372036854775807", c_max},
                 {"9223372036854775808", c_max},
                 {"-9223372036854775808", c_min},
                 {"-9223372036854775809", c_min},
                 {"99999999999999999999999", c_max}};
  for (const auto& c : c_cases) EXPECT_EQ(ParseLeadingInt(QString(c.text)), c.value) << c.text;
  EXPECT_EQ(ParseLeadingInt<unsigned>(u"-1"), 0u);
  EXPECT_EQ(ParseLeadingInt<uint8_t>(u"256"), 255);
}
