#include "builder/configuration/BuildTemplateSheet.h"

#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/state/Preferences.h"

using namespace ReactiveMFC;

namespace {

class CBuildTemplateGeneralPage : public CPropertyPage {
 public:
  CBuildTemplateGeneralPage(CStateManager<CBuildTemplate>& buildTemplate, const QStringList& printers,
                            const QStringList& takenNames) {
    CForm form(this, buildTemplate);
    form.Section("General Properties");
    form.AddValidated("Name:", new CEditCtrl, &CBuildTemplate::Name, SetUniqueName<CBuildTemplate>(takenNames),
                      &CBuildTemplate::NameValidation);
    form.AddValidated("Default Printer:", new CComboBoxCtrl({.Items = printers}), &CBuildTemplate::DefaultPrinter,
                      &CBuildTemplate::SetDefaultPrinter, &CBuildTemplate::DefaultPrinterValidation);
    form.AddValidated("Model Tags:", new CEditCtrl, &CBuildTemplate::ModelTags, &CBuildTemplate::SetModelTags,
                      &CBuildTemplate::ModelTagsValidation);
  }
};

}  // namespace

CBuildTemplateSheet::CBuildTemplateSheet(const CBuildTemplate& buildTemplate, const CPreferences& preferences,
                                         const QStringList& takenNames)
    : CStateSheet("VNBuilder.BuildTemplate", buildTemplate, {.Name = "Build Template", .Size = {400, 180}}) {
  Manager().Modify(
      [&](CBuildTemplate& copy) { copy.SetName(buildTemplate.Name); });  // marks the empty name of a new one
  AddPage("General", EHelpTopic::BuildTemplate, [this, printers = preferences.Printers.GetNames(), takenNames] {
    return new CBuildTemplateGeneralPage(Manager(), printers, takenNames);
  });
}
