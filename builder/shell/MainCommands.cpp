// The commands of the main window that need no platform.

#include <QApplication>
#include <QStatusBar>
#include <QWhatsThis>

#include "builder/actions/AvailableModelsActions.h"
#include "builder/actions/SettingsActions.h"
#include "builder/configuration/PreferencesSheet.h"
#include "builder/documents/BuildFactoryActions.h"
#include "builder/documents/VNBDocument.h"
#include "builder/documents/VNBDocumentTemplate.h"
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

/// Opens the help at the click that follows Shift+F1.
class CContextHelp : public QObject {
 public:
  explicit CContextHelp(QWidget& window) : QObject(&window) { qApp->installEventFilter(this); }

 protected:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::QueryWhatsThis && event->type() != QEvent::WhatsThis) return false;
    event->accept();
    if (event->type() == QEvent::WhatsThis) {
      QWhatsThis::leaveWhatsThisMode();
      RunGuarded([] { ShowHelpOn(EHelpTopic::Index); });
    }
    return true;
  }
};

SCommandStatus CanExport(const CPlatform* platform) {
  if (!platform) return {.IsEnabled = false};
  if (!platform->TemporaryLayer.ModelUUIDs->empty()) {
    return {.IsEnabled = false,
            .Reason = "Cannot export while models lie next to the platform: nest them onto a layer, or remove them"};
  }
  if (!platform->AreAllModelsFinished()) {
    return {.IsEnabled = false,
            .Reason = "Cannot export while models lack their supports: nest them again, or remove them"};
  }
  return {};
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

/// One by one: the panes cannot follow while an action asks whether to save a platform, so it is shown before.
void KillBuildTasks(const std::set<QString> names) {
  for (const QString& name : names) {
    const CBuildTask* const task = State()->BuildFactory.FindBuildTask(name);
    CVNBDocument* const document = task ? DocumentTemplate().FindDocumentOfPlatform(task->PlatformUUID) : nullptr;
    if (document && document->IsModified()) document->Show();
    State().Execute(CKillBuildTemplatesAction{{name}});
  }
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
  commands_.Add(Customize, [this] { customize(); });
  commands_.Add(
      StatusBar, [this] { statusBar()->setVisible(statusBar()->isHidden()); },
      [this] { return SCommandStatus{true, !statusBar()->isHidden()}; });
  commands_.Add(Exit, [this] { close(); });
  commands_.Add(Help, [] { ShowHelpOn(EHelpTopic::Index); });
  commands_.Add(ContextHelp, [] { QWhatsThis::enterWhatsThisMode(); });
  new CContextHelp(*this);
  commands_.Add(CheckForUpdates, [this] { vns::CUpdateDialogImpl::CheckForUpdates(this); });
  commands_.Add(About, [this] { ShowAbout(this); });
}

void CMainFrame::customize() {
  if (!customizeDialog_) {
    customizeDialog_ = new CCustomizeDialog(commands_);
    customizeDialog_->setParent(this, customizeDialog_->windowFlags());
    customizeDialog_->setAttribute(Qt::WA_DeleteOnClose);
  }
  customizeDialog_->show();
  customizeDialog_->activateWindow();
}

void CMainFrame::addDocumentCommands() {
  using enum ECommand;
  commands_.Add(New, [this] { NewPlatform(this); });
  commands_.Add(Open, [this] { OpenPlatforms(this); });
  commands_.Add(OpenJob, [this] { OpenPrintJob(this); });

  const auto add = [this](ECommand command, std::function<void(CVNBDocument&)> run,
                          std::function<SCommandStatus(const CPlatform*)> getStatus = {}) {
    commands_.Add(
        command,
        [this, run] {
          if (CChildView* const view = GetActiveView()) run(view->GetDocument());
        },
        [this, getStatus] {
          const CChildView* const view = GetActiveView();
          return view && getStatus ? getStatus(view->GetDocument().GetContext().GetPlatform())
                                   : SCommandStatus{view != nullptr};
        });
  };
  add(Save, [](CVNBDocument& document) { document.Save(); });
  add(SaveAs, [this](CVNBDocument& document) { SaveDocumentAs(document, this); });
  add(Close, &CloseDocument);
  add(ExportPlatform, [this](CVNBDocument& document) { ExportDocument(document, this); }, &CanExport);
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
        [key = key] { return SCommandStatus{true, State()->MainGUI.Settings->Get(key)}; });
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
      KillTasks, [&] { KillBuildTasks(selected); },
      [&] { return SCommandStatus{!selected->empty() && HasEveryTask()}; });
  commands_.Add(
      AttachTask,
      [&] {
        if (!CanAttachTask()) return;
        State().Dispatch(CAttachBuildTemplateAction{*selected->begin(), State()->ActivePlatformUUID});
      },
      [] { return SCommandStatus{CanAttachTask()}; });
}
