#include "builder/configuration/NewPlatformSheet.h"

#include "builder/actions/Describe.h"
#include "builder/documents/VNBDocumentContext.h"
#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/StaticCtrl.h"
#include "builder/state/Preferences.h"

using namespace ReactiveMFC;

namespace {

class CNewPlatformPage : public CPropertyPage {
 public:
  CNewPlatformPage(CStateManager<CPlatform>& platform, const CVNBDocumentContext& context) : context_(context) {
    const CPreferences& preferences = context.GetRootState();
    QString id;
    if (!context.GetPlaceholderText(CVNBDocumentContext::EPlaceholder::ID, id)) id = "<none>";

    CForm form(this, platform);
    form.Section("General");
    form.Add("The unique ID of the platform:", new CStaticCtrl(id));
    form.Add("Choose a name for the platform:", new CEditCtrl, &CPlatform::Name, &CPlatform::SetName,
             &CPlatform::NameValidation);
    form.Section("Printer");
    form.Add("Select the printer to use:", new CComboBoxCtrl({.Items = preferences.Printers.GetNames()}),
             Via(&CPlatform::Printer, &CPrinter::Name),
             [this](CPlatform& p, const QString& name) { usePrinter(p, name); });
    form.Section("Material");
    form.Add("Select the material to use:", new CComboBoxCtrl({.Items = preferences.Materials.GetNames()}),
             Via(&CPlatform::Material, &CMaterial::Name),
             [this](CPlatform& p, const QString& name) { useMaterial(p, name); });
    form.Add("Specify the lot number:", new CEditCtrl, Via(&CPlatform::Material, &CMaterial::LotNumber));
    platform.DispatchFunction([this](CPlatform& p) { renewName(p); });
  }

 private:
  void usePrinter(CPlatform& platform, const QString& name) {
    const CPrinter* const printer = context_.GetRootState().FindPrinter(name);
    if (!printer) return;
    if (!context_.GetRootState().FindMaterial(printer->DefaultMaterial)) {
      ShowError(Text("The printer '%s' cannot be used: its default material '%s' does not exist.", name,
                     printer->DefaultMaterial));
      return;
    }
    platform.SetPrinter(*printer);
    useMaterial(platform, printer->DefaultMaterial);
  }

  void useMaterial(CPlatform& platform, const QString& name) {
    const CMaterial* const material = context_.GetRootState().FindMaterial(name);
    if (!material) return;
    platform.Material = *material;
    renewName(platform);
  }

  /// The name may tell the printer and the material.
  void renewName(CPlatform& platform) {
    QString name;
    if (context_.MakePlatformName(platform.Printer, platform.Material, name)) platform.SetName(name);
  }

  const CVNBDocumentContext& context_;
};

}  // namespace

CNewPlatformSheet::CNewPlatformSheet(const CVNBDocumentContext& context, const CPlatform& platform)
    : CStateSheet("VNBuilder.NewPlatform", platform,
                  {.Name = "New platform", .OkText = "Create", .Size = {280, 280}, .ResizeMode = EResize::Width}) {
  AddPage<CNewPlatformPage>("Properties", EHelpTopic::NewPlatform, Manager(), context);
}
