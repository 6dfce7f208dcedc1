#include "builder/configuration/ConfigurationSheet.h"

#include "builder/reactivemfc/BrowseCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/RadioButtonCtrl.h"
#include "builder/reactivemfc/RichStaticCtrl.h"
#include "builder/reactivemfc/SeparatorCtrl.h"
#include "builder/reactivemfc/StaticCtrl.h"
#include "builder/reactivemfc/ValidationCtrl.h"
#include "foundation/base/FileSystem.h"

using namespace ReactiveMFC;
using EOption = CConfigurationOptions::EOption;

namespace {

class CConfigurationPage : public CPropertyPage {
 public:
  explicit CConfigurationPage(CStateManager<CConfigurationOptions>& options) : form_(this, options) {
    auto* const introduction = new CRichStaticCtrl;
    introduction->setFocusPolicy(Qt::ClickFocus);
    introduction->SetParagraphAlignment(CRichStaticCtrl::Centered)
        .SetTextSize(CRichStaticCtrl::Colored16)
        .AppendText("Vantrel Builder is not yet configured...")
        .AppendLineBreak()
        .SetTextSize(CRichStaticCtrl::Plain)
        .AppendLineBreak()
        .AppendText("You can create a new configuration -or- use an existing configuration.");
    form_.Section();
    form_.Add(introduction);
    form_.Section();
    form_.Add(new CStaticCtrl("Select an option:"));
    addOption(EOption::CreateNew, "Create a new configuration",
              "Choose the location where a new Vantrel System directory will be created:",
              &CConfigurationOptions::GetCreateDataPath, &CConfigurationOptions::SetCreateDataPath,
              &CConfigurationOptions::CreateDataPathValidation);
    form_.Add(new CSeparatorCtrl({.Thickness = 1}));
    addOption(EOption::UseExisting, "Use an existing configuration",
              "Enter the location of an existing Vantrel System directory:", &CConfigurationOptions::GetUseDataPath,
              &CConfigurationOptions::SetUseDataPath, &CConfigurationOptions::UseDataPathValidation);
  }

 private:
  /// The location of the option that is not selected is empty and disabled, and nothing is said about it.
  void addOption(EOption option, const QString& text, const QString& caption,
                 QString (CConfigurationOptions::*get)() const, bool (CConfigurationOptions::*set)(const QString&),
                 CStateAtom<CStateValidation> CConfigurationOptions::* validation) {
    const auto isSelected = [option](const CConfigurationOptions& o) { return o.SelectedOption == option; };
    form_.Add(new CRadioButtonCtrl(text, option == EOption::CreateNew), isSelected,
              [option](CConfigurationOptions& o, bool) { o.SelectOption(option); });
    const auto getValidation = [=](const CConfigurationOptions& o) {
      return isSelected(o) ? (o.*validation).Get() : CStateValidation();
    };
    auto* const field =
        new CBrowseCtrl({.BrowseKind = CBrowseCtrl::Folder,
                         .BaseFolder = KvFileSystem::GetSpecialFolder(KvFileSystem::ESpecialFolder::Documents)});
    const auto getText = [=](const CConfigurationOptions& o) -> std::optional<QString> {
      if (!isSelected(o)) return {};
      // "/data/" on the way to "/data/lab" is not tidied up under the operator's fingers.
      return field->hasFocus() && field->isModified() ? field->text() : (o.*get)();
    };
    form_.BeginIndent();
    form_.Add(caption, field, getText, set, getValidation);
    form_.Add(new CValidationCtrl, getValidation, nullptr).SetMargins({8, 0, 8, 0});
    form_.EndIndent();
  }

  CForm<CConfigurationOptions> form_;
};

}  // namespace

CConfigurationSheet::CConfigurationSheet(const CConfigurationOptions& options)
    : CStateSheet("VNBuilder.Configuration", options, {.Name = "Welcome to Vantrel Builder!", .Size = {360, 250}}) {
  AddPage<CConfigurationPage>("Configuration", EHelpTopic::Configuration, Manager());
}
