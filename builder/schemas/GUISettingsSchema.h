#pragma once

#include "builder/schemas/SettingsSchema.h"

namespace VNB::GUISettings {
inline constexpr QStringView GroupKey = u"VNB.GUISettings";

namespace View {
inline constexpr QStringView GroupKey = u"VNB.GUISettings.View";
inline constexpr CPropletKey<bool> Preview{u"VNB.GUISettings.View.Preview"};
inline constexpr CPropletKey<bool> Perspective{u"VNB.GUISettings.View.Perspective"};

namespace Visibility {
inline constexpr QStringView GroupKey = u"VNB.GUISettings.View.Visibility";
inline constexpr CPropletKey<bool> Baseplates{u"VNB.GUISettings.View.Visibility.Baseplates"};
inline constexpr CPropletKey<bool> Columns{u"VNB.GUISettings.View.Visibility.Columns"};
}  // namespace Visibility
}  // namespace View

namespace Tools {
inline constexpr QStringView GroupKey = u"VNB.GUISettings.Tools";
inline constexpr CPropletKey<QString> Mode{u"VNB.GUISettings.Tools.Mode"};
namespace ModeOptions {
inline constexpr QLatin1String Drag("Drag"), Rotate("Rotate"), Align("Align"), Simulate("Simulate");
}
}  // namespace Tools
}  // namespace VNB::GUISettings

/// View and tool of one platform window.
class CGUISettingsSchema : public CSettingsSchema {
 public:
  CGUISettingsSchema();
};
