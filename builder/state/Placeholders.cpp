#include "builder/state/Placeholders.h"

#include <QDate>
#include <QRegularExpression>

#include "builder/state/Records.h"
#include "foundation/base/Text.h"

namespace Keys = VNB::PlaceholderProperties::Dates;

std::map<QString, QString> CPlaceholders::GetDatePatterns() const {
  const bool hasFourDigits = Properties->Get(Keys::YearFormat) == Keys::YearFormatOptions::FourDigits;
  const bool isMonthPadded = Properties->Get(Keys::MonthFormat) == Keys::MonthFormatOptions::PaddingWithZero;
  const bool isDayPadded = Properties->Get(Keys::DayFormat) == Keys::DayFormatOptions::PaddingWithZero;
  return {{"year", hasFourDigits ? "[1-9][0-9][0-9][0-9]" : "[0-9][0-9]"},
          {"month", isMonthPadded ? "0[1-9]|10|11|12" : "[1-9]|10|11|12"},
          {"day", isDayPadded ? "0[1-9]|[12][0-9]|3[01]" : "[12][0-9]|3[01]|[1-9]"}};
}

std::map<QString, QString> CPlaceholders::GetDateValues() const {
  const QDate today = QDate::currentDate();
  const bool hasFourDigits = Properties->Get(Keys::YearFormat) == Keys::YearFormatOptions::FourDigits;
  const bool isMonthPadded = Properties->Get(Keys::MonthFormat) == Keys::MonthFormatOptions::PaddingWithZero;
  const bool isDayPadded = Properties->Get(Keys::DayFormat) == Keys::DayFormatOptions::PaddingWithZero;
  return {{"year", hasFourDigits ? Text("%d", today.year()) : Text("%02d", today.year() % 100)},
          {"month", Text(isMonthPadded ? "%02d" : "%d", today.month())},
          {"day", Text(isDayPadded ? "%02d" : "%d", today.day())}};
}

std::vector<std::pair<QString, QString>> CPlaceholders::GetSidePairs() const {
  std::vector<std::pair<QString, QString>> pairs;
  for (QString entry :
       Properties->Get(VNB::PlaceholderProperties::Identification::Sides).split(',', Qt::SkipEmptyParts)) {
    while (entry.startsWith('|')) entry.remove(0, 1);
    pairs.emplace_back(entry.section('|', 1), entry.section('|', 0, 0));
  }
  return pairs;
}

std::map<QString, QString> CPlaceholders::GetSidePatterns() const {
  QStringList right, left;
  for (const auto& [rightValue, leftValue] : GetSidePairs()) {
    if (!rightValue.isEmpty()) right << rightValue;
    if (!leftValue.isEmpty()) left << leftValue;
  }
  return {{"side:right", right.join('|')}, {"side:left", left.join('|')}, {"side", (right + left).join('|')}};
}

std::map<QString, QString> CPlaceholders::GetMatchPatterns() const {
  std::map<QString, QString> patterns = {{"id", Properties->Get(VNB::PlaceholderProperties::Identification::ID)}};
  patterns.merge(GetSidePatterns());
  patterns.merge(GetDatePatterns());
  return patterns;
}

CStateValidation CPlaceholders::Validate() const {
  for (const auto& [right, left] : GetSidePairs()) {
    if (!right.isEmpty() || left.isEmpty()) continue;
    return {CStateValidation::Warning, Text("'%s' is no pair such as L|R: it counts as a left side.", left)};
  }
  const std::map<QString, QString> patterns = GetMatchPatterns();
  for (const char* const name : {"id", "side"}) {
    if (QRegularExpression(patterns.at(name)).isValid()) continue;
    return {CStateValidation::Warning, Text("The expression for {{%s}} is invalid: it fits no file.", name)};
  }
  return {};
}

bool CPlaceholders::MatchFileTitle(const QString& pattern, const QString& title,
                                   std::map<QString, QString>& values) const {
  return CFileTitleMatcher(*this, pattern).Match(title, values);
}

void CPlaceholders::Write(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(Properties.Get());
}

void CPlaceholders::Read(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  ReadProperties(stream, Properties);
}

CFileTitleMatcher::CFileTitleMatcher(const CPlaceholders& placeholders, const QString& pattern) {
  const std::map<QString, QString> patterns = placeholders.GetMatchPatterns();
  isValid_ = pattern_.Compile(pattern, patterns);
  idAndSide_.Compile("{{id}}{{side}}", patterns);
  sides_.Compile("", {{"side:left", patterns.at("side:left")}, {"side:right", patterns.at("side:right")}});
}

bool CFileTitleMatcher::Match(const QString& title, std::map<QString, QString>& values) {
  if (!isValid_ || !pattern_.Match(title, values)) return false;
  const QString& id = values["id"];
  QString& side = values["side"];
  if (side.isEmpty() && !id.isEmpty()) {
    std::map<QString, QString> parts;
    if (idAndSide_.Match(id, parts)) side = parts["side"];
  }
  side = normalise(side);
  return true;
}

QString CFileTitleMatcher::normalise(const QString& side) {
  if (side.isEmpty()) return side;
  const auto known = normalised_.find(side);
  if (known != normalised_.end()) return known->second;
  QStringList names;
  sides_.FindMatchingPatterns(side, names);
  // A value that stands for both ears tells nothing.
  return normalised_[side] = names.size() == 1 ? names[0].section(':', 1) : QString();
}
