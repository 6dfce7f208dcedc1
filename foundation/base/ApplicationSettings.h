#pragma once

#include <QString>
#include <QVersionNumber>
#include <cstdint>
#include <memory>

namespace Settings {

enum class EReleaseStage { Alpha, Beta, Release };

struct SProductInformation {
  QString name;       // "Vantrel Builder"
  QString shortName;  // "VNBuilder"
  QVersionNumber version;
  uint32_t number = 0;
  EReleaseStage stage = EReleaseStage::Release;
  QString preRelease;  // its build number follows the last "_"; empty for a release
};

/// What the support code asks about the running program, from any thread.
struct IApplicationSettings {
  virtual ~IApplicationSettings() = default;
  virtual const SProductInformation& GetProductInformation() const = 0;
  virtual QString GetDataPath() const = 0;      // ends in "/", or is empty
  virtual QString GetHelpLanguage() const = 0;  // "de" or "en"
  virtual QString GetHelpFilePath() const = 0;
};

/// What the program set at start-up; null before.
std::shared_ptr<const IApplicationSettings> GetApplicationSettings();
void SetApplicationSettings(std::shared_ptr<const IApplicationSettings> settings);

}  // namespace Settings
