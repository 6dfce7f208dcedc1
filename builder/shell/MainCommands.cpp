// The commands of the main window that need no platform.

#include <QApplication>
#include <QStatusBar>
#include <QWhatsThis>

#include "builder/actions/AvailableModelsActions.h"
#include "builder/actions/SettingsActions.h"
#include "builder/configuration/PreferencesSheet.h"
#include "builder/documents/BuildFactoryActions.h"
#include "builder/documents/VNBDocument.h"
#include "builder/reactivemfc/AboutDialog.h"
#include "builder/reactivemfc/ProductVersion.h"
#include "builder/shell/ChildView.h"
#include "builder/shell/CustomizeDialog.h"
#include "builder/shell/DocumentCommands.h"
#include "builder/shell/MainFrame.h"
#include "builder/shell/UpdateDialogImpl.h"
#include "builder/state/ApplicationSettings.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Help.h"
#include "foundation/base/OptionStore.h"

using namespace ReactiveMFC;

namespace {

void ShowAbout(QWidget* parent) {
  CAboutDialog({.Dialog = {.Caption = "About this Application", .HelpId = EHelpTopic::About, .Size = {360, 210}},
                .Logo = "Application",
                .SidePicture = "Platform",
                .Url = "https://www.quelb.example",
                .ProductName = CApplicationSettings().GetProductInformation().name,
                .Version = GetProductVersionString(),
                .Notice = "Copyright Quelb. All rights reserved."})
      .DoModal(parent);
}

bool IsReadyToExport(const CPlatform* platform) {
  return platform && platform->TemporaryLayer.ModelUUIDs->empty() && platform->AreAllModelsFinished();
}

// Build tasks

/// Whether a task of a selected template is in one of these states.
bool IsAnyTask(EBuildTaskState first, EBuildTaskState second) {
  const CBuildFactory& factory = State()->BuildFactory;
  return std::ranges::any_of(factory.SelectedBuildTemplates.Get(), [&](const QString& name) {
    const CBuildTask* const task = factory.FindBuildTask(name);
    return task && (task->State == first || task->State == second);
  });
}

bool HasEveryTask() {
  const CBuildFactory& factory = State()->BuildFactory;
  return std::ranges::all_of(factory.SelectedBuildTemplates.Get(),
                             [&](const QString& name) { return factory.FindBuildTask(name) != nullptr; });
}

bool CanAttachTask() {
  const CBuildFactory& factory = State()->BuildFactory;
  return State()->GetActivePlatform() && factory.SelectedBuildTemplates->size() == 1 &&
         !factory.FindBuildTask(*factory.SelectedBuildTemplates->begin()) &&
         !factory.FindBuildTaskOfPlatform(State()->ActivePlatformUUID);
}

}  // namespace

void CMainFrame::addCommands() {
  using enum ECommand;
  addDocumentCommands();
  addSettingsCommands();
  addBuildTaskCommands();

  commands_.Add(SaveWorkspace, [this] { this->SaveWorkspace("Userdefined"); });
  commands_.Add(
      LoadWorkspace, [this] { this->LoadWorkspace("Userdefined"); },
      [this] { return SCommandStatus{CanLoadWorkspace("Userdefined")}; });
  commands_.Add(ResetWorkspace, [this] { this->LoadWorkspace("Default"); });
  commands_.Add(Customize, [this] { CCustomizeDialog(commands_, getBars()).DoModal(this); });
  commands_.Add(
      StatusBar, [this] { statusBar()->setVisible(statusBar()->isHidden()); },
      [this] {
        return SCommandStatus{true, !statusBar()->isHidden()};
      });
  commands_.Add(Exit, [this] { close(); });
  commands_.Add(Help, [] {
    ShowHelp(OptionStore::GetInstalledDataFolder(), CApplicationSettings().GetHelpLanguage(), EHelpTopic::Index);
  });
  commands_.Add(ContextHelp, [] { QWhatsThis::enterWhatsThisMode(); });
  addAction(&commands_[ContextHelp]);  // has a key, but stands in no menu
  commands_.Add(CheckForUpdates, [this] { vns::CUpdateDialogImpl::CheckForUpdates(this); });
  commands_.Add(About, [this] { ShowAbout(this); });
}

void CMainFrame::addDocumentCommands() {
  using enum ECommand;
  commands_.Add(New, [this] { NewPlatform(this); });
  commands_.Add(Open, [this] { OpenPlatforms(this); });
  commands_.Add(OpenJob, [this] { OpenPrintJob(this); });

  const auto add = [this](ECommand command, std::function<void(CVNBDocument&)> run,
                          std::function<bool(const CPlatform*)> isEnabled = {}) {
    commands_.Add(
        command,
        [this, run] {
          if (CChildView* const view = GetActiveView()) run(view->GetDocument());
        },
        [this, isEnabled] {
          const CChildView* const view = GetActiveView();
          return SCommandStatus{view && (!isEnabled || isEnabled(view->GetDocument().GetContext().GetPlatform()))};
        });
  };
  add(Save, [](CVNBDocument& document) { document.Save(); });
  add(SaveAs, [this](CVNBDocument& document) { SaveDocumentAs(document, this); });
  add(Close, &CloseDocument);
  add(
      ExportPlatform, [this](CVNBDocument& document) { ExportDocument(document, this); }, &IsReadyToExport);
}

void CMainFrame::addSettingsCommands() {
  using enum ECommand;
  commands_.Add(Preferences, [this] {
    CPreferencesSheet sheet(State()->Preferences, State()->Registry, [this] { saveAsLast(); });
    if (!sheet.DoModal(this)) return;
    State().Dispatch(CSetPreferencesAction(sheet.GetEditedPreferences()));
    State().Dispatch(CSetRegistryAction(sheet.GetEditedRegistry()));
  });
  commands_.Add(RefreshAvailableModels, [] { State().Dispatch(CRefreshAvailableModelsAction()); });
  commands_.Add(
      ClearFilter, [] { State().Dispatch(CSetFilterOfAvailableModelsAction{}); },
      [] { return SCommandStatus{!State()->AvailableModels.Filter->isEmpty()}; });

  namespace Keys = VNB::MainGUISettings::AvailableModels;
  for (const auto& [command, key] :
       {std::pair{PreviewAvailableModel, Keys::Preview}, {LinkProcessing, Keys::LinkModels}}) {
    commands_.Add(
        command,
        [key = key] {
          vns::KvPropletData settings;
          settings.Set(key, !State()->MainGUI.Settings->Get(key));
          State().Dispatch(CSetMainGUISettingsAction{settings});
        },
        [key = key] {
          return SCommandStatus{true, State()->MainGUI.Settings->Get(key)};
        });
  }

  using namespace VNB::LocalSettings::Help;
  for (const auto& [command, language] :
       {std::pair{HelpEnglish, LanguageOptions::English}, {HelpGerman, LanguageOptions::Deutsch}}) {
    commands_.Add(
        command,
        [language = language] {
          vns::KvPropletData settings;
          settings.Set(Language, language);
          State().Dispatch(CSetLocalSettingsAction{settings});
        },
        [language = language] {
          return SCommandStatus{true, State()->Registry.LocalSettings->Get(Language) == language};
        });
  }
}

void CMainFrame::addBuildTaskCommands() {
  using enum ECommand;
  const CStateAtom<std::set<QString>>& selected = State()->BuildFactory.SelectedBuildTemplates;
  commands_.Add(
      RunTasks, [&] { State().Dispatch(CRunBuildTemplatesAction{selected}); },
      [&] {
        return SCommandStatus{!selected->empty() && !IsAnyTask(EBuildTaskState::Running, EBuildTaskState::Idle)};
      });
  commands_.Add(
      PauseTasks, [&] { State().Dispatch(CPauseBuildTemplatesAction{selected}); },
      [&] {
        return SCommandStatus{!selected->empty() && !IsAnyTask(EBuildTaskState::Created, EBuildTaskState::Paused)};
      });
  commands_.Add(
      KillTasks, [&] { State().Dispatch(CKillBuildTemplatesAction{selected}); },
      [&] { return SCommandStatus{!selected->empty() && HasEveryTask()}; });
  commands_.Add(
      AttachTask,
      [&] {
        if (!CanAttachTask()) return;
        State().Dispatch(CAttachBuildTemplateAction{*selected->begin(), State()->ActivePlatformUUID});
      },
      [] { return SCommandStatus{CanAttachTask()}; });
}
