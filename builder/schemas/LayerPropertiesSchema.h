#pragma once

#include "builder/schemas/SettingsSchema.h"

namespace VNB::LayerProperties {
inline constexpr QStringView GroupKey = u"VNB.LayerProperties";

namespace Baseplate {
inline constexpr QStringView GroupKey = u"VNB.LayerProperties.Baseplate";
inline constexpr CPropletKey<QString> Type{u"VNB.LayerProperties.Baseplate.Type"};
namespace TypeOptions {
inline constexpr QLatin1String Solid("Solid"), File("File"), None("None");
}
inline constexpr CPropletKey<QString> File{u"VNB.LayerProperties.Baseplate.File"};
inline constexpr CPropletKey<float> Thickness{u"VNB.LayerProperties.Baseplate.Thickness"};
}  // namespace Baseplate

namespace Label {
inline constexpr QStringView GroupKey = u"VNB.LayerProperties.Label";
inline constexpr CPropletKey<QString> Type{u"VNB.LayerProperties.Label.Type"};
namespace TypeOptions {
inline constexpr QLatin1String PlatformName("PlatformName"), None("None");
}
inline constexpr CPropletKey<float> FontSize{u"VNB.LayerProperties.Label.FontSize"};
inline constexpr CPropletKey<bool> BlockNesting{u"VNB.LayerProperties.Label.BlockNesting"};
}  // namespace Label

namespace Nesting {
inline constexpr QStringView GroupKey = u"VNB.LayerProperties.Nesting";
inline constexpr CPropletKey<QString> Strategy{u"VNB.LayerProperties.Nesting.Strategy"};
namespace StrategyOptions {
inline constexpr QLatin1String Default("Default"), Center("Center");
}
inline constexpr CPropletKey<float> MinimumDistance{u"VNB.LayerProperties.Nesting.MinimumDistance"};
}  // namespace Nesting

namespace Columns {
inline constexpr QStringView GroupKey = u"VNB.LayerProperties.Columns";
inline constexpr CPropletKey<int32_t> CountAlongWidth{u"VNB.LayerProperties.Columns.CountAlongWidth"};
inline constexpr CPropletKey<int32_t> CountAlongDepth{u"VNB.LayerProperties.Columns.CountAlongDepth"};
inline constexpr CPropletKey<bool> AddColumnsInBetween{u"VNB.LayerProperties.Columns.AddColumnsInBetween"};
inline constexpr CPropletKey<float> Thickness{u"VNB.LayerProperties.Columns.Thickness"};
inline constexpr CPropletKey<float> CornerThickness{u"VNB.LayerProperties.Columns.CornerThickness"};
inline constexpr CPropletKey<float> ArchHeight{u"VNB.LayerProperties.Columns.ArchHeight"};
inline constexpr CPropletKey<float> GapHeight{u"VNB.LayerProperties.Columns.GapHeight"};
}  // namespace Columns
}  // namespace VNB::LayerProperties

/// Baseplate, label, nesting and columns of one layer.
class CLayerPropertiesSchema : public CSettingsSchema {
 public:
  CLayerPropertiesSchema();
  void UpdateCustomMembers(const KvPropletData& data) override;

 protected:
  void upgrade(uint32_t version, KvPropletData& data) const override;
};
