#include "builder/configuration/NewPrinterSheet.h"

#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Text.h"

using namespace ReactiveMFC;

namespace {

constexpr char c_defaultPresets[] = "<Quelb Defaults>";

QString GetFullName(const CPredefinedPrinterCompany& maker, const CPrinter& model) {
  return Text("%s %s", maker.Name, model.Name);
}

SListContent ListTemplates() {
  SListContent content;
  for (const CPredefinedPrinterCompany& maker : State()->Preferences.PredefinedPrinterCompanies) {
    const int group = static_cast<int>(content.Groups.size());
    content.Groups.push_back({.Name = maker.Name});
    for (const CPrinter& model : maker.Printers) {
      content.Rows.push_back({.Key = GetFullName(maker, model), .Cells = {model.Name.Get()}, .Group = group});
    }
  }
  return content;
}

/// The printer becomes like the one of the catalogue, but for its model presets.
void UseTemplate(CPrinter& printer, const QString& fullName) {
  for (const CPredefinedPrinterCompany& maker : State()->Preferences.PredefinedPrinterCompanies) {
    for (const CPrinter& model : maker.Printers) {
      if (GetFullName(maker, model) != fullName) continue;
      const std::unique_ptr<CPrinter> before = ReactiveState::Clone(printer);
      printer = model;
      printer.ModelPresets = before->ModelPresets;
      printer.SetName(fullName);
      return;
    }
  }
}

void UsePresetsOf(CPrinter& printer, const QString& source) {
  if (const CPrinter* const other = State()->Preferences.FindPrinter(source)) {
    printer.ModelPresets = other->ModelPresets;
  } else {
    ResetPrinterModelPresets(printer);
  }
}

class CNewPrinterPage : public CPropertyPage {
 public:
  explicit CNewPrinterPage(CStateManager<CPrinter>& printer)
      : templates_(*new CListCtrl({.Columns = {"Name"}, .EmptyText = "No predefined printers configured."})) {
    templates_.SetContent(ListTemplates());
    templates_.BindSelection(printer, [](const CPrinter& p) { return std::set<QString>{p.Name}; });
    templates_.OnItemSelected([&printer](const QString& name, bool isSelected) {
      if (isSelected) printer.DispatchFunction([name](CPrinter& p) { UseTemplate(p, name); });
    });
    templates_.OnItemActivated([this](const QString&) { static_cast<QDialog*>(window())->accept(); });

    auto* const presets = new CComboBoxCtrl(
        {.Items = QStringList(c_defaultPresets) + State()->Preferences.Printers.GetNames(), .Sorted = false});
    const auto usePresets = [&printer, presets] {
      printer.DispatchFunction([source = presets->currentText()](CPrinter& p) { UsePresetsOf(p, source); });
    };
    presets->SetValue(c_defaultPresets);
    presets->OnEdit(usePresets);
    usePresets();

    CFormLayout form(this);
    form.Section("Printer Template");
    form.Add("Select one of the following printer templates:", &templates_);
    form.Section("Model Presets");
    form.Add("Select the source of the model presets:", presets);
  }

  bool IsValid() const override { return !templates_.GetSelectedKey().isEmpty(); }

 private:
  CListCtrl& templates_;
};

}  // namespace

CNewPrinterSheet::CNewPrinterSheet(const CPrinter& printer)
    : CStateSheet("VNBuilder.NewPrinter", printer,
                  {.Name = "Create a new printer", .OkText = "Create", .Size = {260, 360}}) {
  AddPage<CNewPrinterPage>("General", EHelpTopic::NewPrinter, Manager());
}
