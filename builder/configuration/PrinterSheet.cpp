#include "builder/configuration/PrinterSheet.h"

#include "builder/configuration/ModelPresetSheet.h"
#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/reactivemfc/PropletGridPage.h"
#include "builder/state/NamedElements.h"
#include "builder/state/Preferences.h"

using namespace ReactiveMFC;

namespace {

namespace Layer = VNB::LayerProperties;
using PrinterManager = CStateManager<CPrinter>;

class CPrinterGeneralPage : public CPropertyPage {
 public:
  CPrinterGeneralPage(PrinterManager& printer, const QStringList& materials, const QStringList& takenNames) {
    CForm form(this, printer);
    form.Section("General Properties");
    form.BeginRow();
    form.AddValidated("Name:", new CEditCtrl, &CPrinter::Name, SetUniqueName<CPrinter>(takenNames),
                      &CPrinter::NameValidation)
        .SetStretchWidth(70);
    form.AddValidated("Placeholder Value:", new CEditCtrl, &CPrinter::ID, &CPrinter::SetID, &CPrinter::IDValidation)
        .SetStretchWidth(30);
    form.EndRow();
    form.AddValidated("Default Material:", new CComboBoxCtrl({.Items = materials}), &CPrinter::DefaultMaterial,
                      &CPrinter::SetDefaultMaterial, &CPrinter::DefaultMaterialValidation);
    form.Add("Properties:", (new CPropletGridCtrl)->Bind(printer, &CPrinter::Properties));
  }
};

/// The base layer stands on no columns.
class CPrinterBaseLayerPage : public CPropletGridPage {
 public:
  explicit CPrinterBaseLayerPage(PrinterManager& printer)
      : CPropletGridPage(printer, &CPrinter::BaseLayerProperties,
                         {.Heading = "Base Layer Properties",
                          .Caption = "Properties:",
                          .Groups = {Layer::Baseplate::GroupKey, Layer::Label::GroupKey, Layer::Nesting::GroupKey}}) {}
};

class CPrinterMultiLayerPage : public CPropletGridPage {
 public:
  explicit CPrinterMultiLayerPage(PrinterManager& printer)
      : CPropletGridPage(printer, &CPrinter::MultiLayerProperties,
                         {.Heading = "Multi Layer Properties", .Caption = "Properties:"}) {}
};

class CPrinterReferenceBlockPage : public CPropletGridPage {
 public:
  explicit CPrinterReferenceBlockPage(PrinterManager& printer)
      : CPropletGridPage(printer, &CPrinter::ReferenceBlockProperties,
                         {.Heading = "Reference Block Properties", .Caption = "Properties:"}) {}
};

/// A new preset that gets the name of another one replaces it.
void NewPreset(PrinterManager& printer) {
  CModelPreset preset;
  preset.Name = MakeFreeName(printer->ModelPresets, "New model preset");
  CModelPresetSheet(preset, {}).ApplyTo(printer, [](CPrinter& p, const CModelPreset& edited) {
    p.GetOrAddModelPreset(edited.Name) = edited;
  });
}

void EditPreset(PrinterManager& printer, const QString& name) {
  const CModelPreset* const preset = printer->FindModelPreset(name);
  if (!preset) return;
  CModelPresetSheet(*preset, GetOtherNames(printer->ModelPresets, name))
      .ApplyTo(printer, [&](CPrinter& p, const CModelPreset& edited) { p.GetOrAddModelPreset(name) = edited; });
}

class CPrinterModelPresetsPage : public CPropertyPage {
 public:
  explicit CPrinterModelPresetsPage(PrinterManager& printer) {
    CFormLayout form(this);
    form.Section("Model Presets");
    form.Add(CItemListCtrl::OfNames(
        printer, &CPrinter::ModelPresets, "No model presets configured.",
        {.New = [&] { NewPreset(printer); },
         .Edit = [&](const QString& name) { EditPreset(printer, name); },
         .Delete = [&](const QString& name) { printer.Modify([&](CPrinter& p) { p.RemoveModelPreset(name); }); },
         .CanDelete = [](const QString& name) { return name != GetDefaultPresetName(); }}));
  }
};

}  // namespace

CPrinterSheet::CPrinterSheet(const CPrinter& printer, const CPreferences& preferences, const QStringList& takenNames)
    : CStateSheet("VNBuilder.Printer", printer, {.Name = "Printer", .Size = {400, 310}}) {
  AddPage("General", EHelpTopic::PrinterGeneral, [this, materials = preferences.Materials.GetNames(), takenNames] {
    return new CPrinterGeneralPage(Manager(), materials, takenNames);
  });
  AddPage<CPrinterBaseLayerPage>("Base Layer", EHelpTopic::PrinterBaseLayer, Manager());
  AddPage<CPrinterMultiLayerPage>("Multi Layer", EHelpTopic::PrinterMultiLayer, Manager());
  AddPage<CPrinterReferenceBlockPage>("Reference Block", EHelpTopic::PrinterReferenceBlock, Manager());
  AddPage<CPrinterModelPresetsPage>("Model Presets", EHelpTopic::PrinterModelPresets, Manager());
}
