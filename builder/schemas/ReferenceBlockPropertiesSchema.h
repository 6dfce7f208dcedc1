#pragma once

#include "builder/schemas/SettingsSchema.h"

namespace VNB::ReferenceBlockProperties {
inline constexpr QStringView GroupKey = u"VNB.ReferenceBlockProperties";

namespace Object {
inline constexpr QStringView GroupKey = u"VNB.ReferenceBlockProperties.Object";
inline constexpr CPropletKey<QString> Type{u"VNB.ReferenceBlockProperties.Object.Type"};
namespace TypeOptions {
inline constexpr QLatin1String File("File"), None("None");
}
inline constexpr CPropletKey<QString> File{u"VNB.ReferenceBlockProperties.Object.File"};
}  // namespace Object

namespace Placement {
inline constexpr QStringView GroupKey = u"VNB.ReferenceBlockProperties.Placement";
inline constexpr CPropletKey<QString> Layer{u"VNB.ReferenceBlockProperties.Placement.Layer"};
namespace LayerOptions {
inline constexpr QLatin1String Base("Base"), All("All");
}

namespace Offset {
inline constexpr QStringView GroupKey = u"VNB.ReferenceBlockProperties.Placement.Offset";
inline constexpr CPropletKey<float> X{u"VNB.ReferenceBlockProperties.Placement.Offset.X"};
inline constexpr CPropletKey<float> Y{u"VNB.ReferenceBlockProperties.Placement.Offset.Y"};
inline constexpr CPropletKey<float> Z{u"VNB.ReferenceBlockProperties.Placement.Offset.Z"};
}  // namespace Offset

namespace Scale {
inline constexpr QStringView GroupKey = u"VNB.ReferenceBlockProperties.Placement.Scale";
inline constexpr CPropletKey<float> X{u"VNB.ReferenceBlockProperties.Placement.Scale.X"};
inline constexpr CPropletKey<float> Y{u"VNB.ReferenceBlockProperties.Placement.Scale.Y"};
inline constexpr CPropletKey<float> Z{u"VNB.ReferenceBlockProperties.Placement.Scale.Z"};
}  // namespace Scale
}  // namespace Placement
}  // namespace VNB::ReferenceBlockProperties

/// A solid from a file that is printed along with the models, and its place.
class CReferenceBlockPropertiesSchema : public CSettingsSchema {
 public:
  CReferenceBlockPropertiesSchema();
  void UpdateCustomMembers(const KvPropletData& data) override;

 protected:
  void upgrade(uint32_t version, KvPropletData& data) const override;
};
