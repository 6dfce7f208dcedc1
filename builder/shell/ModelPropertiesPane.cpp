#include "builder/shell/ModelPropertiesPane.h"

#include <algorithm>
#include <map>

#include "builder/actions/ModelActions.h"
#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/PropletGridCtrl.h"
#include "builder/reactivemfc/StaticCtrl.h"
#include "builder/shell/Commands.h"
#include "builder/shell/PaneQueries.h"
#include "builder/shell/PaneWidths.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Text.h"

using namespace ReactiveMFC;

namespace {

/// A row can be edited when it makes a difference to any of the selected models. Each model's own schema knows that.
class CSelectedModelsAppearanceManager : public IPropletGridAppearanceManager {
 public:
  void UpdateProperty(CPropletGridProperty& property) override {
    const CPlatform* const platform = State()->GetActivePlatform();
    if (!platform || !property.IsEnabled) return;
    property.IsEnabled = std::ranges::any_of(platform->GetSelectedModels(), [&](const CModel* model) {
      return model->Properties.GetSchema().FindElement(property.GetKey())->IsEnabled();
    });
  }
};

}  // namespace

CModelPropertiesPane::CModelPropertiesPane(CCommands& commands)
    : CDockablePane({.Caption = "Model Properties",
                     .Icon = "ModelProperties",
                     .DefaultSize = {GetDefaultPaneWidth(Qt::RightDockWidgetArea), 400}}),
      count_(new CStaticCtrl),
      preset_(new CComboBoxCtrl),
      grid_(new CPropletGridCtrl({.AppearanceManager = std::make_shared<CSelectedModelsAppearanceManager>()})) {
  preset_->setAccessibleName("Preset");
  preset_->OnEdit([this] { onPresetChosen(); });
  grid_->focusProxy()->setAccessibleName("Model Properties");

  CLayouter& layout = *new CLayouter(widget());
  layout.Add(commands.MakePaneBar(ECommand::ModelPropertiesPane));
  layout.BeginHorizontal();
  layout.Add(count_).SetFit();
  layout.Add(new CStaticCtrl("Preset:", {.AutoWidth = true})).SetMargins(LayoutHorizontalGap);
  layout.Add(preset_).End();
  layout.Add(grid_).SetMargins(LayoutSmallVerticalGap);
  setFocusProxy(grid_);
  subscription_ =
      State().Subscribe(CModelPropertiesPaneQuery(), [this](const CVNBState& state) { showSelection(state); });
}

void CModelPropertiesPane::showSelection(const CVNBState& state) {
  const CPlatform* const platform = state.GetActivePlatform();
  if (!platform) {
    count_->Clear();
    preset_->ResetContent();
    preset_->SetReadOnly(true);
    return grid_->Clear();
  }
  platform_ = platform->UUID;
  models_ = platform->SelectedModelUUIDs;
  const std::vector<const CModel*> models = platform->GetSelectedModels();
  count_->SetValue(Text("%d %s selected.", models.size(), models.size() == 1 ? "model" : "models"));
  showPresets(*platform, models);

  grid_->SetTargets(ReactiveState::Combine(platform_, models_),
                    [platformId = platform_, modelIds = models_](const KvPropletData& edits) {
                      State().Dispatch(CChangePropertiesOfModelsAction{platformId, modelIds, edits});
                    });
  grid_->SetReadOnly(platform->IsPreview());
  PropletDataList properties;
  for (const CModel* const model : models) properties.push_back(&model->Properties.Get());
  grid_->SetSchemaAndData(schema_, properties);
}

void CModelPropertiesPane::showPresets(const CPlatform& platform, const std::vector<const CModel*>& models) {
  std::map<QString, int> counts;
  for (const CModel* const model : models) ++counts[model->Preset];
  const size_t differentCount = counts.size();

  presetNames_ = models.empty() ? QStringList() : platform.GetModelPresetNames();
  QStringList entries;
  for (const QString& name : presetNames_) entries << FormatOption(name, differentCount > 1 ? counts[name] : 0);
  preset_->SetItems(entries);
  preset_->SetValue(models.empty()        ? QString("-")
                    : differentCount == 1 ? models.front()->Preset.Get()
                                          : Text("<%d different presets>", differentCount));
  preset_->SetReadOnly(models.empty() || platform.IsPreview());
}

void CModelPropertiesPane::onPresetChosen() {
  int index = 0;
  if (!preset_->GetValue(index)) return;
  const QString name = presetNames_[index];
  if (name == GetCustomPresetName()) return showSelection(State().GetRootState());  // has no properties to give
  State().Dispatch(CChangePresetOfModelsAction{platform_, models_, name});
}
