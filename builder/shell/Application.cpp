#include "builder/shell/Application.h"

#include <QApplication>
#include <clocale>

#include "builder/documents/BuildingJobs.h"
#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/reactivemfc/Icons.h"
#include "builder/reactivemfc/ProgressDialog.h"
#include "builder/reactivemfc/VisualManager.h"
#include "builder/shell/CommandLineArguments.h"
#include "builder/shell/DocumentCommands.h"
#include "builder/shell/InitializeApplicationAction.h"
#include "builder/shell/MainFrame.h"
#include "builder/shell/SpaceballAdvisor.h"
#include "builder/state/ApplicationSettings.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Help.h"
#include "foundation/base/OptionStore.h"

using namespace ReactiveMFC;

namespace {

constexpr int c_cancelled = -1, c_failed = 1;

void ShowHelpTopic(EHelpTopic topic) {
  ShowHelp(OptionStore::GetInstalledDataFolder(), CApplicationSettings().GetHelpLanguage(), topic,
           [](const QString& message) { Operator().Ask(EIcon::Warning, "Help", message); });
}

}  // namespace

CVNBApplication::CVNBApplication() {
  std::setlocale(LC_NUMERIC, "C");  // the application object has set that of the user
  const auto settings = std::make_shared<CApplicationSettings>();
  Settings::SetApplicationSettings(settings);
  QApplication::setApplicationName(settings->GetProductInformation().name);
  QApplication::setApplicationVersion(c_productVersion);
  QApplication::setDesktopFileName("vantrel-builder");  // by this Wayland finds the window's name and icon
  QApplication::setStyle(new CVisualManager);
  QApplication::setWindowIcon(GetIcon("Application"));
  SetOperator(std::make_unique<CWindowOperator>());
  SetHelp(&ShowHelpTopic);
}

CVNBApplication::~CVNBApplication() {
  SetIdleWork({});
  spaceballAdvisor_.reset();
  mainFrame_.reset();
  SetOperator(nullptr);
}

std::optional<int> CVNBApplication::Start(const QStringList& arguments) {
  try {
    const CCommandLineArguments commandLine(arguments);
    if (!State().Execute(CInitializeApplicationAction())) return c_cancelled;
    mainFrame_ = std::make_unique<CMainFrame>();
    if (!commandLine.FileName.isEmpty() && !OpenDocumentFile(commandLine.FileName)) return c_failed;
    if (!commandLine.MessageSource.isEmpty() &&
        !ReceiveERPLinkMessages(State()->Preferences, commandLine.MessageSource)) {
      return c_failed;
    }
  } catch (const std::exception& failure) {
    Operator().Ask(EIcon::Error, "Critical error", QString::fromUtf8(failure.what()));
    return c_failed;
  }
  SetIdleWork([this] { return OnIdle(); },
              [this] {
                State().Update();
                mainFrame_->GetCommands().Update();
              });
  mainFrame_->ShowAsLast();
  spaceballAdvisor_ = std::make_unique<CSpaceballAdvisor>(*mainFrame_);
  return {};
}

EIdle CVNBApplication::OnIdle() { return State().Update() ? EIdle::AtOnce : mainFrame_->OnIdle(); }
