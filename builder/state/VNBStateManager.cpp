#include "builder/state/VNBStateManager.h"

#include <atomic>

#include "builder/schemas/FileReferences.h"

namespace {

std::atomic<CVNBStateManager*> g_instance = nullptr;

}  // namespace

CVNBStateManager::CVNBStateManager() : CStateManager("VNBuilder") {
  g_instance = this;
  OperatorFolder() = [this](EFileFolder folder) {
    const vns::KvPropletData& settings = GetRootState().Preferences.FileAndDirectorySettings;
    return folder == EFileFolder::Baseplates ? settings.Get(VNB::FileAndDirectorySettings::Baseplates::Location)
                                             : settings.Get(VNB::FileAndDirectorySettings::ReferenceBlocks::Location);
  };
}

CVNBStateManager::~CVNBStateManager() {
  OperatorFolder() = {};
  g_instance = nullptr;
}

CVNBStateManager* CVNBStateManager::GetInstanceIfExists() { return g_instance; }

CVNBStateManager& State() {
  static CVNBStateManager manager;
  return manager;
}
