#include "builder/configuration/MaterialSheet.h"

#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"

using namespace ReactiveMFC;

namespace {

class CMaterialGeneralPage : public CPropertyPage {
 public:
  CMaterialGeneralPage(CStateManager<CMaterial>& material, const QStringList& takenNames) {
    CForm form(this, material);
    form.Section("General Properties");
    form.BeginRow();
    form.AddValidated("Name:", new CEditCtrl({.ReadOnly = material->Name == GetDefaultMaterialName()}),
                      &CMaterial::Name, SetUniqueName<CMaterial>(takenNames), &CMaterial::NameValidation)
        .SetStretchWidth(70);
    form.AddValidated("Placeholder Value:", new CEditCtrl, &CMaterial::ID, &CMaterial::SetID, &CMaterial::IDValidation)
        .SetStretchWidth(30);
    form.EndRow();
    form.Add("Color:", new CEditCtrl, &CMaterial::Color);
    form.Add("Hardness:", new CEditCtrl, &CMaterial::Hardness);
    form.Add("Default Lot Number:", new CEditCtrl, &CMaterial::LotNumber);
  }
};

}  // namespace

CMaterialSheet::CMaterialSheet(const CMaterial& material, const QStringList& takenNames)
    : CStateSheet("VNBuilder.Material", material, {.Name = "Material", .Size = {340, 210}}) {
  AddPage("General", EHelpTopic::Material,
          [this, takenNames] { return new CMaterialGeneralPage(Manager(), takenNames); });
}
