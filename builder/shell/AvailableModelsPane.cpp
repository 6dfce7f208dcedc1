#include "builder/shell/AvailableModelsPane.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QScopeGuard>
#include <QVBoxLayout>
#include <algorithm>

#include "builder/actions/AddModelsAction.h"
#include "builder/actions/AvailableModelsActions.h"
#include "builder/reactivemfc/BarcodeReader.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/LocaleManager.h"
#include "builder/shell/Commands.h"
#include "builder/shell/PaneQueries.h"
#include "builder/shell/PaneWidths.h"
#include "builder/shell/PlatformCommands.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/AvailableModelsPreview3DScene.h"
#include "foundation/base/Text.h"
#include "interaction/SceneWidget.h"

using namespace ReactiveMFC;

namespace Keys = VNB::MainGUISettings::AvailableModels;
using SItem = CAvailableModels::SItem;

namespace {

/// The item alone, or with all that are linked with it.
std::vector<SItem> GetItems(const QString& key) {
  const CAvailableModels& available = State()->AvailableModels;
  if (State()->MainGUI.Settings->Get(Keys::LinkModels)) return available.GetLinkedItems(key);
  const SItem* const item = available.FindItem(key);
  return item ? std::vector<SItem>{*item} : std::vector<SItem>();
}

void SelectItem(const QString& key, bool select) {
  QStringList keys;
  for (const SItem& item : GetItems(key)) keys << item.GetKey();
  State().Dispatch(CSelectAvailableModelsAction{keys, select});
}

void AddItem(const QString& key) {
  if (!State()->GetActivePlatform()) return;
  CAddModelsAction::SGroup group{{}, State()->MainGUI.Settings->Get(Keys::LinkModels)};
  for (const SItem& item : GetItems(key)) group.models.push_back(CAddModelsAction::SModel::From(item));
  State().Dispatch(
      CAddModelsAction{State()->ActivePlatformUUID, {group}, CAddModelsAction::GetPlacement(State()->Preferences)});
}

// The list

const char* GetEmptyText(const CVNBState& state) {
  const CAvailableModels& available = state.AvailableModels;
  if (state.Preferences.EnableBarcodeMode) {
    return available.ConfirmedFilter->isEmpty() ? "BARCODE MODE\n\n( Please scan the barcode of an available model )"
                                                : "No available model found with this barcode.";
  }
  return available.Filter->isEmpty() ? "No available models found.\n( Please check your configuration )"
                                     : "No available model matches this filter.";
}

QStringList GetGroupNames(const CPreferences& preferences) {
  QStringList names;
  for (const CModelDirectory& directory : preferences.ModelDirectories) names << directory.ModelPreset;
  names.removeDuplicates();
  names.sort(Qt::CaseInsensitive);
  return names;
}

SListRow MakeRow(const SItem& item, bool isInvalid, size_t useCount) {
  constexpr const char* c_ears[] = {"Ear", "EarLeft", "EarRight"};
  SListRow row{.Key = item.GetKey(), .Cells = {item.Name}, .IsGrey = useCount > 0, .IsLast = item.IsMoreMarker};
  if (item.IsMoreMarker) return row;
  const auto side = static_cast<size_t>(item.Side);
  const int uses = static_cast<int>(std::min<size_t>(useCount, 10));
  row.Cells = {{item.Name, isInvalid ? "EarInvalid" : c_ears[side]},
               {GetModelSideText(item.Side), {}, static_cast<int>(side)},
               item.Preset,
               {{}, uses == 10 ? QString("CountMany") : Text("Count%d", uses), uses},
               {CLocaleManager::FormatDate(item.DateModified), {}, item.DateModified},
               item.FilePath};
  return row;
}

SListContent ListModels(const CVNBState& state) {
  const CPlatform* const platform = state.GetActivePlatform();
  if (!platform) return {};
  std::map<QString, size_t> uses;
  for (const CModel& model : platform->Models) {
    if (!platform->IsFileMoved(model)) ++uses[model.FilePath];
  }

  SListContent content{.EmptyText = GetEmptyText(state)};
  const QStringList groups = GetGroupNames(state.Preferences);
  for (const QString& name : groups) content.Groups.push_back({name.isEmpty() ? "<No Model Preset>" : name, "Folder"});
  const CAvailableModels& available = state.AvailableModels;
  for (const SItem& item : available.Items.Get()) {
    const auto use = uses.find(item.FilePath);
    SListRow row =
        MakeRow(item, available.FilePathsOfInvalidItems->contains(item.FilePath), use == uses.end() ? 0 : use->second);
    row.Group = static_cast<int>(groups.indexOf(item.DirectoryPreset));
    content.Rows.push_back(std::move(row));
  }
  return content;
}

/// Enter adds the selection. In barcode mode text is an id, so the list passes it on.
class CAvailableModelsListControl : public CListCtrl {
 public:
  using CListCtrl::CListCtrl;

  void SetFilter(QLineEdit& filter) { filter_ = &filter; }

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const bool isText = !event->text().isEmpty() && event->text().front().isPrint() && event->key() != Qt::Key_Space;
    if (isEnter) {
      if (!GetSelection().empty()) RunGuarded(&AddSelectedModelFiles);
    } else if (isText && ::State()->Preferences.EnableBarcodeMode) {
      filter_->setFocus();
      filter_->selectAll();
      QApplication::sendEvent(filter_, event);
    } else {
      CListCtrl::keyPressEvent(event);
    }
  }

 private:
  QLineEdit* filter_ = nullptr;
};

}  // namespace

// CAvailableModelsFilterControl

CAvailableModelsFilterControl::CAvailableModelsFilterControl(CListCtrl& list)
    : CEditCtrl({.CueBanner = "Search or filter models here..."}), list_(list) {
  setAccessibleName("Filter");
  setClearButtonEnabled(true);
  Bind(
      *this, State(), Via(&CVNBState::AvailableModels, &CAvailableModels::Filter),
      [](const QString& filter) { return CSetFilterOfAvailableModelsAction{filter}; },
      Via(&CVNBState::AvailableModels, &CAvailableModels::FilterValidation));
}

bool CAvailableModelsFilterControl::event(QEvent* event) {
  const bool isKey = event->type() == QEvent::KeyPress;
  return (isKey && onKeyDown(static_cast<QKeyEvent*>(event)->key())) || CEditCtrl::event(event);
}

bool CAvailableModelsFilterControl::onKeyDown(int key) {
  switch (key) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
      confirm();
      return true;
    case Qt::Key_Down:
    case Qt::Key_Tab:
      list_.FocusFirstOrLastItem(true);
      return true;
    case Qt::Key_Up:
    case Qt::Key_Backtab:
      list_.FocusFirstOrLastItem(false);
      return true;
    default:
      return false;
  }
}

void CAvailableModelsFilterControl::confirm() {
  ReportEdit();
  State().Dispatch(CConfirmFilterOfAvailableModelsAction());
  selectAll();  // what is typed next replaces it
}

void CAvailableModelsFilterControl::Search(const QString& code) {
  setText(code);
  setEdited();
  confirm();
}

// CAvailableModelsPreviewControl

CAvailableModelsPreviewControl::CAvailableModelsPreviewControl() {
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  (new QVBoxLayout(this))->setContentsMargins({});
  setVisible(false);
  patience_.setSingleShot(true);
  patience_.setInterval(500);
  connect(&patience_, &QTimer::timeout, this, [this] { RunGuarded([this] { ShowModel(); }); });
  subscription_ = State().Subscribe(
      [](const CVNBState& state) {
        return ReactiveState::Combine(state.AvailableModels.FilePathsOfSelectedItems,
                                      state.MainGUI.Settings->Get(Keys::Preview), state.Registry.LocalSettings);
      },
      [this](const CVNBState& state) { follow(state); });
}

CAvailableModelsPreviewControl::~CAvailableModelsPreviewControl() = default;

bool CAvailableModelsPreviewControl::HasFocus() const { return isAncestorOf(QApplication::focusWidget()); }

bool CAvailableModelsPreviewControl::OnIdle(bool hasSpaceballFocus) {
  if (!scene_) return false;
  scene_->hasSpaceballFocus = hasSpaceballFocus;
  return scene_->OnIdleRender(0) != 0;
}

void CAvailableModelsPreviewControl::follow(const CVNBState& state) {
  const std::set<QString>& selected = state.AvailableModels.FilePathsOfSelectedItems;
  path_ = selected.size() == 1 ? *selected.begin() : QString();
  const bool isOn = state.MainGUI.Settings->Get(Keys::Preview);
  setVisible(isOn);
  if (isOn) patience_.start();
  isSpaceballEnabled_ = state.Registry.LocalSettings->Get(VNB::LocalSettings::InputSupport::SpaceballEnabled);
  if (scene_) scene_->spaceballEnabled = isSpaceballEnabled_;
}

void CAvailableModelsPreviewControl::ShowModel() {
  QGuiApplication::setOverrideCursor(Qt::BusyCursor);
  const auto restoreCursor = qScopeGuard(&QGuiApplication::restoreOverrideCursor);
  if (!scene_) {
    scene_ = std::make_unique<CAvailableModelsPreview3DScene>();
    layout()->addWidget(new KvSceneWidget(*scene_, this));
    scene_->spaceballEnabled = isSpaceballEnabled_;
  }
  scene_->ShowModel(path_);
}

// CAvailableModelsPane

CAvailableModelsPane::CAvailableModelsPane(CCommands& commands)
    : CDockablePane({.Caption = "Available Models",
                     .Icon = "AvailableModels",
                     .DefaultSize = {GetDefaultPaneWidth(Qt::LeftDockWidgetArea), 500}}) {
  auto* const list =
      new CAvailableModelsListControl({.Columns = {"Name", "Side", "Preset", "Added", "Date modified", "File path"},
                                       .MultiSelect = true,
                                       .ColumnsInSight = 2});
  list->setAccessibleName("Available Models");
  list->Bind(State(), CAvailableModelsListControlQuery(), &ListModels);
  list->BindSelection(State(), Via(&CVNBState::AvailableModels, &CAvailableModels::KeysOfSelectedItems));
  list->OnItemSelected(&SelectItem);
  list->OnItemActivated(&AddItem);
  QMenu* const menu = commands.MakeContextMenu(ECommand::AvailableModelsPane, this);
  list->OnContextMenu([menu](const QString& key) { return key.isEmpty() ? nullptr : menu; });
  auto* const filter = new CAvailableModelsFilterControl(*list);
  list->SetFilter(*filter);
  new CBarcodeReader(
      *filter, [] { return State()->Preferences.EnableBarcodeMode.Get(); },
      [filter](const QString& code) {
        // What has been typed is meant for the models that are selected now.
        if (QWidget* const window = QApplication::activeWindow()) TakeOverTypedText(*window);
        filter->Search(code);
      });

  CLayouter& layout = *new CLayouter(widget());
  layout.Add(commands.MakePaneBar(ECommand::AvailableModelsPane));
  layout.Add(filter);
  layout.Add(list).SetMargins(LayoutSmallVerticalGap).SetStretchHeight(67);
  layout.Add(preview_).SetMargins(LayoutSmallVerticalGap).SetStretchHeight(33);
  setFocusProxy(filter);
}
