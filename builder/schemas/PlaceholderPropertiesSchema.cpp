#include "builder/schemas/PlaceholderPropertiesSchema.h"

#include "builder/schemas/SchemaFactories.h"

using namespace VNB::PlaceholderProperties;

CPlaceholderPropertiesSchema::CPlaceholderPropertiesSchema()
    : CSettingsSchema(
          2, GroupKey, "Placeholder Properties", "The properties of the placeholders",
          {
              MakeSchemaGroup(Identification::GroupKey, "Identification", "The placeholders for identification."),
              MakeSchemaString(Identification::ID, "Regular expression for {{id}}",
                               "The regular expression for the {{id}} placeholder.", ".+"),
              MakeSchemaString(Identification::Sides, "Left|right value pairs for {{side}}",
                               "The left and right values used for the {{side}} placeholder.", "L|R,Left|Right"),
              MakeSchemaGroup(Dates::GroupKey, "Dates", "The placeholders for dates."),
              MakeSchemaMultiString(Dates::YearFormat, "Format of {{year}}",
                                    "The format used for the {{year}} placeholder.",
                                    Dates::YearFormatOptions::FourDigits,
                                    {{Dates::YearFormatOptions::FourDigits, "4 digits"},
                                     {Dates::YearFormatOptions::TwoDigits, "2 digits"}}),
              MakeSchemaMultiString(
                  Dates::MonthFormat, "Format of {{month}}", "The format used for the {{month}} placeholder.",
                  Dates::MonthFormatOptions::PaddingWithZero,
                  {{Dates::MonthFormatOptions::PaddingWithZero, "2 digits (padding with a leading 0)"},
                   {Dates::MonthFormatOptions::NoPadding, "1 or 2 digits (no padding)"}}),
              MakeSchemaMultiString(Dates::DayFormat, "Format of {{day}}",
                                    "The format used for the {{day}} placeholder.",
                                    Dates::DayFormatOptions::PaddingWithZero,
                                    {{Dates::DayFormatOptions::PaddingWithZero, "2 digits (padding with a leading 0)"},
                                     {Dates::DayFormatOptions::NoPadding, "1 or 2 digits (no padding)"}}),
              MakeSchemaInteger(Dates::SearchPeriod, "Search period",
                                "The number of days applied to date placeholders.",
                                {.defaultValue = 1, .increment = 1, .minimum = 1, .maximum = 1000, .unit = "day(s)"}),
          }) {}

namespace {

/// Version 1 kept the values of each side for themselves: "L|Left" and "R|Right" are now "L|R,Left|Right".
QString JoinSides(const KvPropletData& data) {
  const QString* left = data.Find<QString>(u"VNB.Placeholders.Models.LeftSide");
  const QString* right = data.Find<QString>(u"VNB.Placeholders.Models.RightSide");
  const bool hasBoth = left && right;
  const QStringList lefts = (hasBoth ? *left : "L|Left").split('|', Qt::SkipEmptyParts);
  const QStringList rights = (hasBoth ? *right : "R|Right").split('|', Qt::SkipEmptyParts);
  QStringList pairs;
  for (qsizetype i = 0; i < std::min(lefts.size(), rights.size()); ++i) pairs.append(lefts[i] + '|' + rights[i]);
  return pairs.isEmpty() ? "L|R,Left|Right" : pairs.join(',');
}

}  // namespace

void CPlaceholderPropertiesSchema::upgrade(uint32_t, KvPropletData& data) const {
  data.RenameKey(u"VNB.Placeholders.Models.ID", Identification::ID);
  data.Set(Identification::Sides, JoinSides(data));
  data.RenameKey(u"VNB.Placeholders.Dates.SearchPeriod", Dates::SearchPeriod);
}
