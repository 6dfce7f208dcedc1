#pragma once

#include "builder/schemas/SettingsSchema.h"

namespace VNB::MainGUISettings {
inline constexpr QStringView GroupKey = u"VNB.MainGUISettings";

namespace AvailableModels {
inline constexpr QStringView GroupKey = u"VNB.MainGUISettings.AvailableModels";
inline constexpr CPropletKey<bool> LinkModels{u"VNB.MainGUISettings.AvailableModels.LinkModels"};
inline constexpr CPropletKey<bool> Preview{u"VNB.MainGUISettings.AvailableModels.Preview"};
}  // namespace AvailableModels
}  // namespace VNB::MainGUISettings

/// The pane of available models in the main window.
class CMainGUISettingsSchema : public CSettingsSchema {
 public:
  CMainGUISettingsSchema();
};
