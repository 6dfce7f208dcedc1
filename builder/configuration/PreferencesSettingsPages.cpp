#include "builder/configuration/PreferencesSettingsPages.h"

#include <algorithm>

#include "builder/actions/SettingsActions.h"
#include "builder/configuration/PlatformCounterSheet.h"
#include "builder/framework/Operator.h"
#include "builder/reactivemfc/ButtonCtrl.h"
#include "builder/reactivemfc/CheckBoxCtrl.h"
#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/StaticCtrl.h"
#include "builder/reactivemfc/ValidationCtrl.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Color.h"

using namespace ReactiveMFC;

namespace {

bool HasNoDocument(const CVNBState& state) { return state.Platforms.empty(); }

void ResetLocation(const std::function<void()>& beforeRestart) {
  const EAnswer answer =
      Operator().Ask(EIcon::Question, {},
                     "Do you really want to reset the location of the Vantrel System directory?\n\nKlick 'OK' to "
                     "restart the application in order to choose a new location of the Vantrel System directory.",
                     {EAnswer::Yes, EAnswer::No});
  if (answer != EAnswer::Yes) return;
  State().Update();  // an action that was waiting may open a document
  if (!HasNoDocument(State().GetRootState())) return;
  beforeRestart();
  State().Execute(CResetDataPathAction());
}

void ResetPlatformCounter() {
  CPlatformCounterSheet sheet(State()->SystemVariables);
  if (sheet.DoModal()) State().Dispatch(CSetPlatformCounterAction{sheet.GetEditedState().PlatformCounter});
}

/// Never more than a warning: the counter is no part of the preferences, and must not keep them from being confirmed.
CStateValidation GetCounterWarning(const CVNBState& state) {
  CStateValidation validation = state.SystemVariables.PlatformCounterValidation;
  validation.Status = std::min(validation.Status, CStateValidation::Warning);
  return validation;
}

}  // namespace

CLocalSettingsPreferencesPage::CLocalSettingsPreferencesPage(CStateManager<CRegistry>& registry)
    : CPropletGridPage(registry, &CRegistry::LocalSettings,
                       {.Heading = "Local",
                        .Caption = "Settings:",
                        .Groups = {VNB::LocalSettings::InputSupport::GroupKey, VNB::LocalSettings::Help::GroupKey}}) {}

CSystemSettingsPreferencesPage::CSystemSettingsPreferencesPage(CStateManager<CRegistry>& registry,
                                                               const std::function<void()>& beforeRestart) {
  auto* const reset = new CButtonCtrl("Reset Location...", [beforeRestart] { ResetLocation(beforeRestart); });
  auto* const notice = new CStaticCtrl("Resetting the system location is not allowed while a document is open.",
                                       {.TextColor = QColor::fromRgb(KvColorRGBA::c_ORANGERED.value)});
  KeepWith(*this, State().Subscribe(&HasNoDocument, [reset, notice](const CVNBState& state) {
    reset->setEnabled(HasNoDocument(state));
    notice->setHidden(HasNoDocument(state));
  }));

  CForm form(this, registry);
  form.Section("System");
  form.BeginRow();
  form.Add("Vantrel System Directory:", new CEditCtrl({.ReadOnly = true}), &CRegistry::DataPath, nullptr);
  form.Add(reset);
  form.EndRow();
  form.Add(notice);
}

CWorkflowPreferencesPage::CWorkflowPreferencesPage(CStateManager<CPreferences>& preferences) {
  using P = CPreferences;
  auto* const counter = new CEditCtrl({.ReadOnly = true});
  auto* const counterWarning = new CValidationCtrl;
  Bind(*counter, State(), Via(&CVNBState::SystemVariables, &CSystemVariables::PlatformCounter), nullptr,
       &GetCounterWarning);
  Bind(*counterWarning, State(), &GetCounterWarning, nullptr);
  State().Dispatch(CRefreshPlatformCounterAction());  // other computers count too

  CForm form(this, preferences);
  form.Section("New Platform");
  form.AddValidated(
      "Default Printer:", (new CComboBoxCtrl)->BindItems(preferences, [](const P& p) { return p.Printers.GetNames(); }),
      &P::DefaultPrinter, &P::SetDefaultPrinter, &P::DefaultPrinterValidation);
  form.BeginRow();
  form.AddWithRemark("Platform Counter:", counterWarning, counter);
  form.Add(new CButtonCtrl("Reset Platform Counter...", &ResetPlatformCounter));
  form.EndRow();
  form.AddValidated("Platform Name Pattern:", new CEditCtrl, &P::PlatformNamePattern, &P::SetPlatformNamePattern,
                    &P::PlatformNamePatternValidation);
  form.Add("Initial View:", new CComboBoxCtrl({.Items = {"Default", "Top Orthographic"}}), &P::InitialView);

  form.Section("Available Models");
  form.Add(new CCheckBoxCtrl("Enable the barcode mode"), &P::EnableBarcodeMode, &P::SetEnableBarcodeMode,
           &P::EnableBarcodeModeValidation);
  form.Add(new CCheckBoxCtrl("Enable the link models mode at startup"), &P::EnableLinkModelsByDefault,
           &P::SetEnableLinkModelsByDefault, &P::EnableLinkModelsByDefaultValidation);
  form.Add(new CCheckBoxCtrl("Automatically place added models onto the platform"), &P::PlaceModelsOntoPlatform,
           &P::SetPlaceModelsOntoPlatform, &P::PlaceModelsOntoPlatformValidation);

  form.Section("Export Platform");
  form.Add(new CCheckBoxCtrl("Move processed model files to the platform directory"), &P::MoveProcessedModelFiles,
           &P::SetMoveProcessedModelFiles, &P::MoveProcessedModelFilesValidation);

  form.Section("Reports");
  form.Add(new CCheckBoxCtrl("Generate a report (.csv) about processed model files"), &P::GeneratePlatformReportCSV,
           &P::SetGeneratePlatformReportCSV, &P::GeneratePlatformReportCSVValidation);
  form.Add(new CCheckBoxCtrl("Generate a report (.pdf) about processed model files"), &P::GeneratePlatformReportPDF,
           &P::SetGeneratePlatformReportPDF, &P::GeneratePlatformReportPDFValidation);
  auto* const openReport = new CCheckBoxCtrl("Open the generated report after exporting");
  BindEnabled(*openReport, preferences, &P::GeneratePlatformReportPDF);
  form.BeginIndent();
  form.Add(openReport, &P::OpenPlatformReportPDF, &P::SetOpenPlatformReportPDF, &P::OpenPlatformReportPDFValidation);
  form.EndIndent();
}

CColorSettingsPreferencesPage::CColorSettingsPreferencesPage(CStateManager<CPreferences>& preferences)
    : CPropletGridPage(preferences, &CPreferences::ColorSettings, {.Heading = "Colors", .Caption = "Settings:"}) {}

CMiscellaneousPreferencesPage::CMiscellaneousPreferencesPage(CStateManager<CPreferences>& preferences) {
  auto* const warning = new CValidationCtrl;
  Bind(*warning, preferences, [](const CPreferences& p) { return p.Placeholders.Validate(); }, nullptr);

  CFormLayout form(this);
  form.Section("Placeholders");
  form.AddWithRemark(
      "Properties:", warning,
      (new CPropletGridCtrl)->Bind(preferences, Via(&CPreferences::Placeholders, &CPlaceholders::Properties)));
  form.Section("ERP-Link");
  form.Add("Settings:", (new CPropletGridCtrl)->Bind(preferences, &CPreferences::ERPLinkSettings));
}
