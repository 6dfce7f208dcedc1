#pragma once

#include "builder/schemas/SettingsSchema.h"

namespace VNB::ModelProperties {
inline constexpr QStringView GroupKey = u"VNB.ModelProperties";

namespace Orientation {
inline constexpr QStringView GroupKey = u"VNB.ModelProperties.Orientation";
inline constexpr CPropletKey<QString> Strategy{u"VNB.ModelProperties.Orientation.Strategy"};
namespace StrategyOptions {
inline constexpr QLatin1String Original("Original"), MinimumTorque("MinimumTorque"), MinimumArea("MinimumArea"),
    Search("Search"), SearchMaximumTilt30("SearchMaximumTilt30"), MinimumUndercut("MinimumUndercut"), None("None");
}
inline constexpr CPropletKey<float> VerticalOffset{u"VNB.ModelProperties.Orientation.VerticalOffset"};
inline constexpr CPropletKey<QString> ReferencePlane{u"VNB.ModelProperties.Orientation.ReferencePlane"};
namespace ReferencePlaneOptions {
inline constexpr QLatin1String TopOfBaseplate("TopOfBaseplate"), BottomOfBaseplate("BottomOfBaseplate"),
    CenterOfBuildVolume("CenterOfBuildVolume");
}
}  // namespace Orientation

namespace Supports {
inline constexpr QStringView GroupKey = u"VNB.ModelProperties.Supports";
inline constexpr CPropletKey<QString> Type{u"VNB.ModelProperties.Supports.Type"};
namespace TypeOptions {
inline constexpr QLatin1String CrossPillar("CrossPillar"), CrossPillarWithSphere("CrossPillarWithSphere"),
    SlopedCrossPillar("SlopedCrossPillar"), None("None");
}
inline constexpr CPropletKey<QString> Connectors{u"VNB.ModelProperties.Supports.Connectors"};
namespace ConnectorsOptions {
inline constexpr QLatin1String MinimumSpanningTree("MinimumSpanningTree"), DiagonalStruts("DiagonalStruts"),
    Walls("Walls"), None("None");
}
inline constexpr CPropletKey<float> ThicknessAtModel{u"VNB.ModelProperties.Supports.ThicknessAtModel"};
inline constexpr CPropletKey<float> ThicknessAtBaseplate{u"VNB.ModelProperties.Supports.ThicknessAtBaseplate"};
inline constexpr CPropletKey<float> ThicknessOfConnectors{u"VNB.ModelProperties.Supports.ThicknessOfConnectors"};
inline constexpr CPropletKey<float> PenetrationDepth{u"VNB.ModelProperties.Supports.PenetrationDepth"};
inline constexpr CPropletKey<float> MinimumDistance{u"VNB.ModelProperties.Supports.MinimumDistance"};
inline constexpr CPropletKey<float> MaximumSupportedHeight{u"VNB.ModelProperties.Supports.MaximumSupportedHeight"};
inline constexpr CPropletKey<bool> AddWithinCavity{u"VNB.ModelProperties.Supports.AddWithinCavity"};
inline constexpr CPropletKey<QString> IntersectionResolution{u"VNB.ModelProperties.Supports.IntersectionResolution"};
namespace IntersectionResolutionOptions {
inline constexpr QLatin1String RemoveIntersectingPillars("RemoveIntersectingPillars"),
    RemoveAllPillars("RemoveAllPillars"), None("None");
}
}  // namespace Supports

namespace Label {
inline constexpr QStringView GroupKey = u"VNB.ModelProperties.Label";
inline constexpr CPropletKey<QString> Type{u"VNB.ModelProperties.Label.Type"};
namespace TypeOptions {
inline constexpr QLatin1String LastTwoDigits("LastTwoDigits"), LastThreeDigits("LastThreeDigits"),
    LastFourDigits("LastFourDigits"), None("None");
}
}  // namespace Label
}  // namespace VNB::ModelProperties

/// Orientation, supports and label of one model.
class CModelPropertiesSchema : public CSettingsSchema {
 public:
  CModelPropertiesSchema();
  void UpdateCustomMembers(const KvPropletData& data) override;

 protected:
  void upgrade(uint32_t version, KvPropletData& data) const override;
};
