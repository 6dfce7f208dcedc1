#include "builder/state/Registry.h"

#include "builder/framework/PropletOptions.h"
#include "foundation/base/OptionStore.h"

void CRegistry::Load() {
  const auto store = OptionStore::Open();
  if (store->status() != QSettings::NoError) throw CbException("The settings of this user could not be read.");
  if (store->contains("DataPath")) DataPath = store->value("DataPath").toString();
  LoadLocalSettings();
}

void CRegistry::LoadLocalSettings() {
  vns::LoadPropletsFromPersistentOptions("Settings", LocalSettings.GetSchema(), LocalSettings.Modify());
}

void CRegistry::Save() const {
  const auto store = OptionStore::Open();
  store->setValue("DataPath", DataPath.Get());
  store->sync();
  if (store->status() != QSettings::NoError || !vns::SavePropletsToPersistentOptions("Settings", LocalSettings)) {
    throw CbException("The settings of this user could not be saved.");
  }
}
