#include "builder/reactivemfc/LocaleManager.h"

#include <QDateTime>
#include <QLocale>
#include <QRegularExpression>
#include <algorithm>
#include <limits>
#include <vector>

namespace ReactiveMFC {

namespace {

bool IsSeparator(QChar character) { return character == ',' || character == ' '; }

QStringView Trim(QStringView item) {
  while (!item.isEmpty() && IsSeparator(item.front())) item = item.mid(1);
  while (!item.isEmpty() && IsSeparator(item.back())) item.chop(1);
  return item;
}

std::vector<QString> SortItems(const std::set<QString>& set) {
  std::vector<QString> items(set.begin(), set.end());
  std::ranges::stable_sort(items,
                           [](const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) < 0; });
  return items;
}

/// The number at the start of a text.
QRegularExpressionMatch MatchNumber(QString text, const QString& decimalSign) {
  static const QRegularExpression number(R"(^\s*[+-]?(\d+\.?\d*|\.\d+)([eE][+-]?\d+)?)");
  return number.match(text.replace(decimalSign, "."));
}

/// Within the range of a float.
double ToNumber(const QRegularExpressionMatch& number) {
  constexpr double c_largest = std::numeric_limits<float>::max();
  return std::clamp(number.captured().trimmed().toDouble(), -c_largest, c_largest);  // infinite when too large
}

}  // namespace

QString CLocaleManager::getDecimalSign() { return QLocale().decimalPoint(); }

int CLocaleManager::ParseInt(const QString& text) { return ParseLeadingInt<int>(text); }
unsigned CLocaleManager::ParseUInt(const QString& text) { return ParseLeadingInt<unsigned>(text); }

float CLocaleManager::ParseFloat(const QString& text) {
  return static_cast<float>(ToNumber(MatchNumber(text, getDecimalSign())));
}

std::optional<double> CLocaleManager::ParseQuantity(const QString& text, const QString& unit) {
  const QRegularExpressionMatch number = MatchNumber(text, getDecimalSign());
  const bool isClean =
      number.hasMatch() && unit.startsWith(text.mid(number.capturedEnd()).trimmed(), Qt::CaseInsensitive);
  return isClean ? std::optional(ToNumber(number)) : std::nullopt;
}

bool CLocaleManager::ParseBool(const QString& text) {
  return QStringList{"true", "yes", "t", "y", "1"}.contains(text, Qt::CaseInsensitive);
}

QString CLocaleManager::FormatDate(const QDateTime& time, bool isLong) {
  return QLocale().toString(time.toLocalTime().date(), isLong ? QLocale::LongFormat : QLocale::ShortFormat);
}

KvColorRGBA CLocaleManager::ParseColor(const QString& text) {
  static const QRegularExpression separators("[, ]+");
  const QStringList parts = text.split(separators, Qt::SkipEmptyParts);
  const auto channel = [&](qsizetype i) { return uint32_t(ParseLeadingInt<uint8_t>(parts.value(i))); };
  return {0xFF000000 | channel(0) << 16 | channel(1) << 8 | channel(2)};
}

QString CLocaleManager::FormatColor(KvColorRGBA color) {
  return Format("%d, %d, %d", color.GetRed(), color.GetGreen(), color.GetBlue());
}

std::set<QString> CLocaleManager::ParseStringSet(const QString& text) {
  std::set<QString> set;
  for (const QStringView part : QStringView(text).split(u',')) {
    if (const QStringView item = Trim(part); !item.isEmpty()) set.insert(item.toString());
  }
  return set;
}

QString CLocaleManager::JoinStringSet(const std::set<QString>& set) {
  QStringList items;
  for (const QString& item : SortItems(set)) items << Trim(item).toString();
  return items.join(", ");
}

int CLocaleManager::MapCaretToJoinedList(const QString& text, int caret, const std::set<QString>& set) {
  const qsizetype begin = caret > 0 ? text.lastIndexOf(u',', caret - 1) + 1 : 0;
  const qsizetype end = text.indexOf(u',', caret);
  const QStringView raw = QStringView(text).mid(begin, end < 0 ? -1 : end - begin);
  const QStringView item = Trim(raw);
  const qsizetype offset =
      item.isEmpty() ? 0 : std::clamp<qsizetype>(caret - begin - (item.data() - raw.data()), 0, item.size());

  qsizetype place = 0;
  for (const QString& other : SortItems(set)) {
    if (other == item) return static_cast<int>(place + offset);
    place += other.size() + 2;
  }
  return static_cast<int>(JoinStringSet(set).size());
}

}  // namespace ReactiveMFC
