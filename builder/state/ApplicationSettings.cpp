#include "builder/state/ApplicationSettings.h"

#include "builder/state/VNBStateManager.h"
#include "foundation/base/Help.h"
#include "foundation/base/OptionStore.h"

const Settings::SProductInformation& CApplicationSettings::GetProductInformation() const {
  static const Settings::SProductInformation information = {
      .name = "Vantrel Builder",
      .shortName = "VNBuilder",
      .version = QVersionNumber::fromString(QString(c_productVersion)),
      .number = 67402,
      .stage = Settings::EReleaseStage::Release};
  return information;
}

QString CApplicationSettings::GetDataPath() const {
  const CVNBStateManager* manager = CVNBStateManager::GetInstanceIfExists();
  const QString path =
      manager ? (*manager)->Registry.DataPath.Get() : OptionStore::Open()->value("DataPath").toString();
  return path.isEmpty() || path.endsWith('/') ? path : path + '/';
}

QString CApplicationSettings::GetHelpLanguage() const {
  // Crashes are reported before the state has its settings.
  CRegistry stored;
  const bool isLoaded = !State()->Registry.DataPath->isEmpty();
  if (!isLoaded) stored.LoadLocalSettings();
  const QString language =
      (isLoaded ? State()->Registry : stored).LocalSettings->Get(VNB::LocalSettings::Help::Language);
  return language.endsWith(".Deutsch") ? "de" : "en";
}

QString CApplicationSettings::GetHelpFilePath() const {
  try {
    return FindHelpPage(OptionStore::GetInstalledDataFolder(), GetHelpLanguage(), EHelpTopic::Index);
  } catch (const CbException&) {
    return {};  // not installed
  }
}
