#include "builder/configuration/PreferencesSheet.h"

#include "builder/configuration/PreferencesListPages.h"
#include "builder/configuration/PreferencesSettingsPages.h"
#include "builder/state/VNBStateManager.h"

using namespace ReactiveMFC;

template <class TPage, class... T>
void CPreferencesSheet::addPage(const QString& caption, const QString& icon, EHelpTopic topic, T&... arguments) {
  AddPage(caption, topic, [&arguments...] { return new TPage(arguments...); }, icon);
}

CPreferencesSheet::CPreferencesSheet(const CPreferences& preferences, const CRegistry& registry,
                                     std::function<void()> beforeRestart)
    : CPropertySheet({.Name = "Preferences", .Look = Icons, .Size = {660, 400}, .RememberPage = true}),
      preferences_(EditCopy("VNBuilder.Preferences", preferences)),
      registry_(EditCopy("VNBuilder.Registry", registry)),
      beforeRestart_(std::move(beforeRestart)) {
  UpdateWhileActive(State());
  using enum EHelpTopic;
  addPage<CLocalSettingsPreferencesPage>("Local", "Local", LocalSettings, registry_);
  addPage<CSystemSettingsPreferencesPage>("System", "System", SystemSettings, registry_, beforeRestart_);
  addPage<CWorkflowPreferencesPage>("Workflow", "Workflow", Workflow, preferences_);
  addPage<CFileAndDirectorySettingsPreferencesPage>("Files && Directories", "FilesAndDirectories", FilesAndDirectories,
                                                    preferences_);
  addPage<CBuildTemplatesPreferencesPage>("Build Templates", "BuildTemplates", BuildTemplates, preferences_);
  addPage<CPrintersAndMaterialsPreferencesPage>("Printers && Materials", "PrintersAndMaterials", PrintersAndMaterials,
                                                preferences_);
  addPage<CColorSettingsPreferencesPage>("Colors", "Colors", Colors, preferences_);
  addPage<CMiscellaneousPreferencesPage>("Miscellaneous", "Miscellaneous", Miscellaneous, preferences_);
}
