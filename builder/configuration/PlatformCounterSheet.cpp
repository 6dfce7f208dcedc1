#include "builder/configuration/PlatformCounterSheet.h"

#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"

using namespace ReactiveMFC;

namespace {

class CPlatformCounterPage : public CPropertyPage {
 public:
  explicit CPlatformCounterPage(CStateManager<CSystemVariables>& variables) {
    CForm form(this, variables);
    form.Section("Platform Counter");
    auto* const field = new CEditCtrl;
    const auto getText = [field](const CSystemVariables& v) {
      return field->isModified() ? field->text() : QString::number(v.PlatformCounter.Get());
    };
    form.Add("Enter the new value of the platform counter:", field, getText,
             &CSystemVariables::SetPlatformCounterFromText, &CSystemVariables::PlatformCounterValidation);
    form.Add(new CValidationCtrl, &CSystemVariables::PlatformCounterValidation, nullptr);
  }
};

}  // namespace

CPlatformCounterSheet::CPlatformCounterSheet(const CSystemVariables& variables)
    : CStateSheet("VNBuilder.SystemVariables", variables,
                  {.Name = "Reset the platform counter", .OkText = "Reset", .Size = {220, 110}}) {
  // What was wrong with the file does not keep the operator from writing it anew.
  Manager().Modify([&](CSystemVariables& copy) { copy.SetPlatformCounter(variables.PlatformCounter); });
  AddPage<CPlatformCounterPage>("General", EHelpTopic::PlatformCounter, Manager());
}
