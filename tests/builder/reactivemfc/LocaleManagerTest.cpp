#include "builder/reactivemfc/LocaleManager.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QLocale>

using namespace ReactiveMFC;

namespace {

struct CInLocale {
  explicit CInLocale(const QLocale& locale) { QLocale::setDefault(locale); }
  ~CInLocale() { QLocale::setDefault(before); }
  const QLocale before;
};

}  // namespace

TEST(LocaleManager, NumbersAreReadAsFarAsTheyGo) {
  const std::pair<const char*, unsigned> cases[] = {{"12a", 12},
                                                    {"abc", 0},
                                                    {"-1", 0},
                                                    {" 7 ", 7},
                                                    {"", 0},
                                                    {"3000000000", 3000000000u},
                                                    {"99999999999", 4294967295u}};
  for (const auto& [text, value] : cases) EXPECT_EQ(CLocaleManager::ParseUInt(text), value) << text;
  EXPECT_EQ(CLocaleManager::ParseInt("-12 mm"), -12);
}

TEST(LocaleManager, FractionsFollowTheRegion) {
  const CInLocale german(QLocale::German);
  EXPECT_EQ(CLocaleManager::ParseFloat("12,5 mm"), 12.5f);
  EXPECT_EQ(CLocaleManager::ParseFloat("0.5"), 0.5f) << "a point must not turn half a millimetre into none";
  EXPECT_EQ(CLocaleManager::ParseFloat("x"), 0);
  EXPECT_EQ(CLocaleManager::Format("%.2f mm, %s, %d", 1.5, "a.b", 7), "1,50 mm, a.b, 7");
  EXPECT_EQ(CLocaleManager::FormatDate(QDateTime({2024, 5, 1}, {12, 0})), "01.05.24");
}

TEST(LocaleManager, ColorsAndWords) {
  EXPECT_EQ(CLocaleManager::ParseColor("300, -5, 7").value, 0xFFFF0007);
  EXPECT_EQ(CLocaleManager::ParseColor("12").value, 0xFF0C0000);
  EXPECT_EQ(CLocaleManager::FormatColor({0x80010203}), "1, 2, 3");
  EXPECT_TRUE(CLocaleManager::ParseBool("Yes") && CLocaleManager::ParseBool("1"));
  EXPECT_FALSE(CLocaleManager::ParseBool("no") || CLocaleManager::ParseBool(""));
}

TEST(LocaleManager, SetsOfTexts) {
  const std::set<QString> set = CLocaleManager::ParseStringSet(",b, a, ,B,b ,");
  EXPECT_EQ(set, (std::set<QString>{"a", "b", "B"}));
  EXPECT_EQ(CLocaleManager::JoinStringSet({"Zoo", "apple", "Bee"}), "apple, Bee, Zoo");
}

TEST(LocaleManager, TheCaretStaysInItsItem) {
  struct {
    const char* text;
    int caret;
    std::set<QString> set;
    int expected;
  } const cases[] = {
      {"x, yy, z", 4, {"x", "yy", "z"}, 4},  // after the first y
      {"z, yy, x", 4, {"x", "yy", "z"}, 4},  // the items around it are sorted
      {"yy, x", 1, {"x", "yy"}, 4},          // and it moves along
      {"b,a", 3, {"a", "b"}, 1},             // after what has just been typed
      {"a, gone", 5, {"a", "b"}, 4},         // its item is no more: the end
      {"a, b,", 5, {"a", "b"}, 4},
  };
  for (const auto& row : cases) {
    EXPECT_EQ(CLocaleManager::MapCaretToJoinedList(row.text, row.caret, row.set), row.expected) << row.text;
  }
}
