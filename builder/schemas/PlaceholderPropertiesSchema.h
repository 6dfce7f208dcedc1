#pragma once

#include "builder/schemas/SettingsSchema.h"

namespace VNB::PlaceholderProperties {
inline constexpr QStringView GroupKey = u"VNB.PlaceholderProperties";

namespace Identification {
inline constexpr QStringView GroupKey = u"VNB.PlaceholderProperties.Identification";
inline constexpr CPropletKey<QString> ID{u"VNB.PlaceholderProperties.Identification.ID"};
inline constexpr CPropletKey<QString> Sides{u"VNB.PlaceholderProperties.Identification.Sides"};
}  // namespace Identification

namespace Dates {
inline constexpr QStringView GroupKey = u"VNB.PlaceholderProperties.Dates";
inline constexpr CPropletKey<QString> YearFormat{u"VNB.PlaceholderProperties.Dates.YearFormat"};
namespace YearFormatOptions {
inline constexpr QLatin1String FourDigits("FourDigits"), TwoDigits("TwoDigits");
}
inline constexpr CPropletKey<QString> MonthFormat{u"VNB.PlaceholderProperties.Dates.MonthFormat"};
namespace MonthFormatOptions {
inline constexpr QLatin1String PaddingWithZero("PaddingWithZero"), NoPadding("NoPadding");
}
inline constexpr CPropletKey<QString> DayFormat{u"VNB.PlaceholderProperties.Dates.DayFormat"};
namespace DayFormatOptions {
inline constexpr QLatin1String PaddingWithZero("PaddingWithZero"), NoPadding("NoPadding");
}
inline constexpr CPropletKey<int32_t> SearchPeriod{u"VNB.PlaceholderProperties.Dates.SearchPeriod"};
}  // namespace Dates
}  // namespace VNB::PlaceholderProperties

/// How the placeholders of file name patterns are recognised and formatted.
class CPlaceholderPropertiesSchema : public CSettingsSchema {
 public:
  CPlaceholderPropertiesSchema();

 protected:
  void upgrade(uint32_t version, KvPropletData& data) const override;
};
