#pragma once

#include "builder/schemas/SettingsSchema.h"

namespace VNB::ColorSettings {
inline constexpr QStringView GroupKey = u"VNB.ColorSettings";

namespace Platform {
inline constexpr QStringView GroupKey = u"VNB.ColorSettings.Platform";
inline constexpr CPropletKey<uint32_t> Baseplate{u"VNB.ColorSettings.Platform.Baseplate"};
inline constexpr CPropletKey<uint32_t> Label{u"VNB.ColorSettings.Platform.Label"};
inline constexpr CPropletKey<uint32_t> ReferenceBlock{u"VNB.ColorSettings.Platform.ReferenceBlock"};
inline constexpr CPropletKey<uint32_t> Column{u"VNB.ColorSettings.Platform.Column"};
inline constexpr CPropletKey<uint32_t> Model{u"VNB.ColorSettings.Platform.Model"};
inline constexpr CPropletKey<uint32_t> Support{u"VNB.ColorSettings.Platform.Support"};
}  // namespace Platform

namespace Background {
inline constexpr QStringView GroupKey = u"VNB.ColorSettings.Background";
inline constexpr CPropletKey<uint32_t> Top{u"VNB.ColorSettings.Background.Top"};
inline constexpr CPropletKey<uint32_t> Bottom{u"VNB.ColorSettings.Background.Bottom"};
}  // namespace Background
}  // namespace VNB::ColorSettings

/// The colours of the platform in 3D and of its background.
class CColorSettingsSchema : public CSettingsSchema {
 public:
  CColorSettingsSchema();
};
