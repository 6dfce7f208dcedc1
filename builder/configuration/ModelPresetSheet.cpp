#include "builder/configuration/ModelPresetSheet.h"

#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/PropletGridCtrl.h"

using namespace ReactiveMFC;

namespace {

class CModelPresetGeneralPage : public CPropertyPage {
 public:
  CModelPresetGeneralPage(CStateManager<CModelPreset>& preset, const QStringList& takenNames) {
    CForm form(this, preset);
    form.Section("General Properties");
    form.AddValidated("Name:", new CEditCtrl({.ReadOnly = preset->Name == GetDefaultPresetName()}), &CModelPreset::Name,
                      SetUniqueName<CModelPreset>(takenNames), &CModelPreset::NameValidation);
    form.Add("Properties:", (new CPropletGridCtrl)->Bind(preset, &CModelPreset::Properties));
  }
};

}  // namespace

CModelPresetSheet::CModelPresetSheet(const CModelPreset& preset, const QStringList& takenNames)
    : CStateSheet("VNBuilder.ModelPreset", preset, {.Name = "Model Preset", .Size = {340, 330}}) {
  AddPage("General", EHelpTopic::ModelPreset,
          [this, takenNames] { return new CModelPresetGeneralPage(Manager(), takenNames); });
}
