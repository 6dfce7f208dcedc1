#pragma once

#include "foundation/base/ApplicationSettings.h"

inline constexpr char c_productVersion[] = "6.0.4";

/// What the libraries ask about the running application, from any thread. Start-up hands one to
/// Settings::SetApplicationSettings.
class CApplicationSettings : public Settings::IApplicationSettings {
 public:
  const Settings::SProductInformation& GetProductInformation() const override;
  /// Of the state; before there is one, as this user's settings name it.
  QString GetDataPath() const override;
  QString GetHelpLanguage() const override;
  QString GetHelpFilePath() const override;
};
