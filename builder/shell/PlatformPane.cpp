#include "builder/shell/PlatformPane.h"

#include <QMenu>

#include "builder/actions/LayerActions.h"
#include "builder/actions/PlatformActions.h"
#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/shell/Commands.h"
#include "builder/shell/PaneQueries.h"
#include "builder/shell/PaneWidths.h"
#include "builder/state/VNBStateManager.h"

using namespace ReactiveMFC;

namespace {

constexpr auto c_platform = [](const CVNBState& state) { return state.GetActivePlatform(); };
const QUuid& GetPlatform() { return State()->ActivePlatformUUID; }

SListRow MakeRow(const CLayer& layer, int index) {
  const int count = static_cast<int>(layer.ModelUUIDs->size());
  return {.Key = layer.UUID->toString(),
          .Cells = {{layer.Name, index < 0 ? "LayerTemporary" : "Layer", index}, {QString::number(count), {}, count}}};
}

/// The layers as they lie on each other, the models beside the platform below them.
SListContent ListLayers(const CVNBState& state) {
  const CPlatform* const platform = state.GetActivePlatform();
  if (!platform) return {};
  SListContent content{.Groups = {{platform->Name, "Layers", false}}};
  content.Rows.push_back(MakeRow(platform->TemporaryLayer, -1));
  int index = 0;
  for (const CLayer& layer : platform->Layers) content.Rows.push_back(MakeRow(layer, index++));
  return content;
}

/// The temporary layer is none to work on: the first one takes its place.
void SelectLayer(const QString& key, bool isSelected) {
  const CPlatform* const platform = State()->GetActivePlatform();
  if (!platform || !isSelected) return;
  State().Dispatch(CSelectLayerAction{platform->UUID, static_cast<int>(platform->GetLayerIndex(QUuid(key)))});
}

std::set<QString> GetWorkingLayer(const CVNBState& state) {
  const CPlatform* const platform = state.GetActivePlatform();
  return platform ? std::set<QString>{platform->WorkingLayerUUID->toString()} : std::set<QString>();
}

CListCtrl* MakeLayerList(CCommands& commands, QWidget* parent) {
  auto* const list = new CListCtrl({.Columns = {"Layer", "Models"}, .SortDescending = true, .EmptyText = "No layers."});
  list->setAccessibleName("Layers");
  list->Bind(State(), CPlatformListControlQuery(), &ListLayers);
  list->BindSelection(State(), &GetWorkingLayer);
  list->OnItemSelected(&SelectLayer);
  QMenu* const menu = commands.MakeContextMenu(ECommand::PlatformPane, parent);
  list->OnContextMenu([menu](const QString& key) {
    const CPlatform* const platform = State()->GetActivePlatform();
    return platform && platform->FindLayer(QUuid(key)) ? menu : nullptr;
  });
  return list;
}

}  // namespace

CPlatformPane::CPlatformPane(CCommands& commands)
    : CDockablePane({.Caption = "Platform",
                     .Icon = "Platform",
                     .DefaultSize = {GetDefaultPaneWidth(Qt::RightDockWidgetArea), 300}}) {
  CForm form(this, State(), CFormLayout::Beside);
  form.Section();
  form.Add(
      "Name:", new CEditCtrl({.CueBanner = "Enter a platform name here..."}), Via(c_platform, &CPlatform::Name),
      [](const QString& name) { return CSetPlatformNameAction{GetPlatform(), name}; },
      Via(c_platform, &CPlatform::NameValidation));
  form.Add(
      "Printer:",
      (new CComboBoxCtrl)->BindItems(State(), [](const CVNBState& s) { return s.Preferences.Printers.GetNames(); }),
      Via(c_platform, &CPlatform::Printer, &CPrinter::Name),
      [](const QString& printer) { return CChangePrinterAction{GetPlatform(), printer}; });
  form.Add(
      "Material:",
      (new CComboBoxCtrl)->BindItems(State(), [](const CVNBState& s) { return s.Preferences.Materials.GetNames(); }),
      Via(c_platform, &CPlatform::Material, &CMaterial::Name),
      [](const QString& material) { return CChangeMaterialAction{GetPlatform(), material}; });
  form.Add("Lot Number:", new CEditCtrl({.CueBanner = "Enter a material lot number here..."}),
           Via(c_platform, &CPlatform::Material, &CMaterial::LotNumber), [](const QString& lotNumber) {
             const CPlatform* const platform = State()->GetActivePlatform();
             return CSetMaterialAction{GetPlatform(), platform ? platform->Material.Name.Get() : QString(), lotNumber};
           });

  CListCtrl* const list = MakeLayerList(commands, this);
  form.Layouter().Add(commands.MakePaneBar(ECommand::PlatformPane));
  form.Layouter().Add(list);
  setFocusProxy(list);
}
