#include "builder/shell/MainFrame.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QLabel>
#include <QLayout>
#include <QMenuBar>
#include <QScreen>
#include <QStatusBar>
#include <QTabWidget>
#include <QTimer>

#include "builder/actions/PlatformActions.h"
#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/reactivemfc/DockablePane.h"
#include "builder/shell/AvailableModelsPane.h"
#include "builder/shell/BuildFactoryPane.h"
#include "builder/shell/ChildView.h"
#include "builder/shell/CommandHolder.h"
#include "builder/shell/DocumentCommands.h"
#include "builder/shell/DropTarget.h"
#include "builder/shell/LayerPropertiesPane.h"
#include "builder/shell/ModelPropertiesPane.h"
#include "builder/shell/PlatformCommands.h"
#include "builder/shell/PlatformPane.h"
#include "builder/shell/WorkingLayerPane.h"
#include "builder/shell/Workspace.h"
#include "builder/state/ApplicationSettings.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/OptionStore.h"
#include "foundation/base/Text.h"
#include "view3d/tools/Spaceball.h"

using namespace ReactiveMFC;
using EFile = CVNBDocumentContext::EFile;

namespace {

constexpr char c_sizeKey[] = "GUI 6.0/Window Size";

/// The fields of the platform pane, its tool bar and the first layers.
constexpr int c_leastPlatformPaneLines = 18;

}  // namespace

CMainFrame::CMainFrame() : autoHide_(new CAutoHide(*this)), documents_(new QTabWidget) {
  setDockOptions(AnimatedDocks | AllowNestedDocks | AllowTabbedDocks);
  documents_->setDocumentMode(true);
  documents_->setTabsClosable(true);
  documents_->setMovable(true);
  setCentralWidget(documents_);

  addCommands();
  AddPlatformCommands(commands_, [this] { return GetActiveView(); });
  makeBars();
  makePanes();
  followDocuments();
  new CDropTarget(*this);

  settings_ = State().Subscribe([](const CVNBState& state) { return &state.Registry.LocalSettings; },
                                [](const CVNBState& state) {
                                  KvSpaceball::SetUserScalingFactor(state.Registry.LocalSettings->Get(
                                      VNB::LocalSettings::InputSupport::SpaceballScalingFactor));
                                });
  auto* const timer = new QTimer(this);
  connect(timer, &QTimer::timeout, this, [this] { OnTick(); });
  timer->start(buildFactoryTimer_.GetInterval());
  OnIdle();
}

CMainFrame::~CMainFrame() { delete customizeDialog_; }  // before the commands that it shows

// Bars and panes

void CMainFrame::makeBars() {
  using enum ECommand;
  for (const SCommandGroup& bar : GetMainBars()) addToolBar(bars_.emplace_back(commands_.MakeMainBar(bar)));

  auto* const menus = new QMenuBar;
  menus->setNativeMenuBar(false);
  menus->setAttribute(Qt::WA_CustomWhatsThis, false);  // the click after Shift+F1 opens the help here too
  for (const SCommandGroup& menu : GetMainMenu()) menus->addMenu(commands_.MakeMenu(menu, this));
  menuHolder_ = new QToolBar("Menu Bar");
  menuHolder_->setObjectName(menuHolder_->windowTitle());
  menuHolder_->setAllowedAreas(Qt::TopToolBarArea | Qt::BottomToolBarArea);
  menuHolder_->setFloatable(false);  // its keys would not work in a window of its own
  menuHolder_->layout()->setContentsMargins({});
  menuHolder_->addWidget(menus);
  dockMenusAtHome();
  statusBar()->addWidget(new QLabel("Ready"));

  commands_.AddKeys(*this);
  commands_.ListAt(RecentFiles, [this](QMenu& menu, QAction* before) { listRecentFiles(menu, before); });
  commands_.ListAt(Windows, [this](QMenu& menu, QAction* before) { addWindowList(menu, before); });
  commands_[Windows].setVisible(false);
}

void CMainFrame::dockMenusAtHome() {
  removeToolBar(menuHolder_);
  insertToolBar(bars_.front(), menuHolder_);
  insertToolBarBreak(bars_.front());
  menuHolder_->show();
}

void CMainFrame::addWindowList(QMenu& menu, QAction* before) {
  using enum ECommand;
  menu.insertActions(before, commands_.GetActions({AvailableModelsPane, PlatformPane, WorkingLayerPane,
                                                   LayerPropertiesPane, ModelPropertiesPane, BuildFactoryPane}));
  menu.insertSeparator(before);
  for (const QToolBar* const bar : bars_) menu.insertAction(before, bar->toggleViewAction());
  menu.insertSeparator(before);
  menu.insertAction(before, &commands_[Customize]);
}

QMenu* CMainFrame::createPopupMenu() {
  auto* const menu = new QMenu(this);
  addWindowList(*menu, nullptr);
  return menu;
}

void CMainFrame::addPane(ECommand toggle, const SPane& pane) {
  panes_.push_back(pane);
  dockAtHome(pane);
  autoHide_->Add(*pane.window);
  commands_.Add(
      toggle,
      [this, window = pane.window] {
        if (autoHide_->IsUnpinned(*window)) return autoHide_->Open(*window);
        window->toggleViewAction()->trigger();
        window->raise();  // before the other tabs
      },
      [this, window = pane.window] {
        return SCommandStatus{true, window->toggleViewAction()->isChecked() || autoHide_->IsUnpinned(*window)};
      });
}

void CMainFrame::dockAtHome(const SPane& pane) {
  addDockWidget(pane.area, pane.window);
  if (!pane.tabBeside || pane.tabBeside->isFloating()) return;
  tabifyDockWidget(pane.tabBeside, pane.window);
  pane.tabBeside->raise();
}

void CMainFrame::makePanes() {
  const Qt::DockWidgetArea left = Qt::LeftDockWidgetArea, right = Qt::RightDockWidgetArea;
  auto* const availableModels = new CAvailableModelsPane(commands_);
  preview_ = &availableModels->GetPreview();
  addPane(ECommand::AvailableModelsPane, {.window = availableModels, .area = left});
  addPane(ECommand::BuildFactoryPane, {.window = new CBuildFactoryPane(commands_), .area = left});
  addPane(ECommand::PlatformPane, {.window = new CPlatformPane(commands_), .area = right});
  auto* const workingLayer = new CWorkingLayerPane(commands_);
  addPane(ECommand::WorkingLayerPane, {.window = workingLayer, .area = right});
  addPane(ECommand::LayerPropertiesPane,
          {.window = new CLayerPropertiesPane(commands_), .area = right, .tabBeside = workingLayer});
  addPane(ECommand::ModelPropertiesPane,
          {.window = new CModelPropertiesPane(commands_), .area = right, .tabBeside = workingLayer});
}

// Workspaces

void CMainFrame::ShowAsLast() {
  resize(screen()->availableSize());
  sizePanes();
  SaveWorkspace("Default");
  // In a window of another size the panes would share the difference, and their borders wander from start to start.
  const QSize lastSize = OptionStore::Open()->value(c_sizeKey).toSize();
  if (lastSize.isValid()) resize(lastSize);
  if (CanLoadWorkspace("Current")) LoadWorkspace("Current");
  showMaximized();
  // Floating panes were there before this window, and the window manager would keep them behind it.
  for (QWidget* const child : findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly)) {
    if (!child->isWindow() || !child->isVisible()) continue;
    child->hide();
    child->show();
  }
  // The day may begin with the barcode scanner.
  if (auto* const models = findChild<QDockWidget*>("Available Models"); !models->isHidden()) models->setFocus();
}

/// Left to Qt, the tabs at the right would decide the width there, and on a low screen the platform pane's share of the
/// height would be used up by its fields.
void CMainFrame::sizePanes() {
  auto* const platform = findChild<QDockWidget*>("Platform");
  auto* const below = findChild<QDockWidget*>("Working Layer");
  layout()->activate();
  const int missing = std::max(0, c_leastPlatformPaneLines * fontMetrics().height() - platform->height());
  resizeDocks({platform, below}, {platform->height() + missing, std::max(1, below->height() - missing)}, Qt::Vertical);
  resizeDocks({platform}, {GetDefaultPaneWidth(Qt::RightDockWidgetArea)}, Qt::Horizontal);
  layout()->activate();
}

void CMainFrame::resizeEvent(QResizeEvent* event) {
  QMainWindow::resizeEvent(event);
  if (isVisible()) paneWidths_.Apply();
}

void CMainFrame::saveAsLast() const {
  SaveWorkspace("Current");
  OptionStore::Open()->setValue(c_sizeKey, size());
}

void CMainFrame::changeEvent(QEvent* event) {
  QMainWindow::changeEvent(event);
  const bool wasMaximized = event->type() == QEvent::WindowStateChange &&
                            static_cast<QWindowStateChangeEvent*>(event)->oldState() & Qt::WindowMaximized;
  if (wasMaximized && windowState() == Qt::WindowNoState) resize(screen()->availableSize() * 3 / 4);
}

bool CMainFrame::CanLoadWorkspace(const QString& name) const { return SWorkspace::Exists(name); }

void CMainFrame::LoadWorkspace(const QString& name) {
  const std::optional<SWorkspace> workspace = SWorkspace::Load(name);
  if (!workspace) return;
  autoHide_->SetState({});  // the panes need their contents to get their sizes
  if (!restoreState(workspace->arrangement)) return;
  // The workspace may be older than some of them.
  if (!workspace->HasPlaceFor(*menuHolder_)) dockMenusAtHome();
  for (const SPane& pane : panes_) {
    if (workspace->HasPlaceFor(*pane.window)) continue;
    dockAtHome(pane);
    pane.window->show();
  }
  for (QToolBar* const bar : bars_) {
    if (!bar->isFloating() || bar->isFloatable()) continue;
    const bool isHidden = bar->isHidden();
    addToolBar(bar);  // the workspace is from another kind of desktop
    bar->setHidden(isHidden);
  }
  autoHide_->SetState(workspace->unpinnedPanes);
  paneWidths_.Adopt(workspace->windowWidth);
  paneWidths_.Apply();
  statusBar()->setHidden(workspace->isStatusBarHidden);
  for (const auto& holder : commands_.GetHolders()) {
    holder->SetCommands(workspace->commands.value(holder->GetName(), holder->GetOriginalCommands()));
    holder->SetTextLabels(workspace->barsWithLabels.contains(holder->GetName()));
  }
}

void CMainFrame::SaveWorkspace(const QString& name) const {
  SWorkspace workspace{.arrangement = saveState(),
                       .windowWidth = width(),
                       .unpinnedPanes = autoHide_->GetState(),
                       .isStatusBarHidden = statusBar()->isHidden()};
  for (const auto& holder : commands_.GetHolders()) {
    const CCommandList& commands = holder->GetCommands();
    if (commands != holder->GetOriginalCommands()) workspace.commands[holder->GetName()] = commands;
    if (holder->HasTextLabels()) workspace.barsWithLabels << holder->GetName();
  }
  workspace.Save(name);
}

// Documents

CChildView* CMainFrame::GetActiveView() const { return static_cast<CChildView*>(documents_->currentWidget()); }

CChildView* CMainFrame::findView(const CVNBDocument& document) const {
  for (int i = 0; i < documents_->count(); ++i) {
    auto* const view = static_cast<CChildView*>(documents_->widget(i));
    if (&view->GetDocument() == &document) return view;
  }
  return nullptr;
}

void CMainFrame::followDocuments() {
  opened_ = DocumentTemplate().Opened.Connect([this](CVNBDocument& document) {
    auto* const view = new CChildView(document);
    commands_.AddLocalKeys(*view, {ECommand::SelectAll, ECommand::RemoveModels, ECommand::CollisionInformation});
    documents_->addTab(view, QString());
    updateTitles();
  });
  activated_ = DocumentTemplate().Activated.Connect([this](CVNBDocument& document) {
    documents_->setCurrentWidget(findView(document));
    activateWindow();
  });
  closed_ = DocumentTemplate().Closed.Connect([this](CVNBDocument& document) {
    rememberFile(document);  // it may have been saved on its way out
    rememberedFiles_.erase(&document);
    delete findView(document);
  });
  connect(documents_, &QTabWidget::currentChanged, this, [this] { onTabChanged(); });
  connect(documents_, &QTabWidget::tabCloseRequested, this, [this](int index) {
    const QPointer view = static_cast<CChildView*>(documents_->widget(index));
    RunGuarded([&] {
      TakeOverTypedText(*this);
      if (view) CloseDocument(view->GetDocument());
    });
  });
}

void CMainFrame::onTabChanged() {
  const CChildView* const view = GetActiveView();
  State().Dispatch(CActivatePlatformAction{view ? view->GetDocument().GetContext().GetPlatformUUID() : QUuid()});
  updateTitles();
}

void CMainFrame::updateTitles() {
  for (int i = 0; i < documents_->count(); ++i) {
    const auto& view = static_cast<const CChildView&>(*documents_->widget(i));
    rememberFile(view.GetDocument());
    const QString title = view.GetTitle().replace('&', "&&");
    if (documents_->tabText(i) == title) continue;
    documents_->setTabText(i, title);
    documents_->setTabToolTip(i, view.GetDocument().GetContext().GetFilePath(EFile::Document));
  }
  const QString product = CApplicationSettings().GetProductInformation().name;
  const CChildView* const active = GetActiveView();
  setWindowTitle(active ? active->GetTitle() + "  -  " + product : product);
}

/// Once for each file that the document is opened from or saved to.
void CMainFrame::rememberFile(const CVNBDocument& document) {
  if (!document.HasFile()) return;
  const QString file = document.GetContext().GetFilePath(EFile::Document);
  if (std::exchange(rememberedFiles_[&document], file) != file) AddRecentFile(file);
}

void CMainFrame::listRecentFiles(QMenu& menu, QAction* placeholder) {
  const QStringList files = GetRecentFiles();
  for (int i = 0; i < files.size(); ++i) {
    auto* const action = new QAction(Text("&%d  %s", i + 1, QString(files[i]).replace('&', "&&")), &menu);
    action->setStatusTip(placeholder->statusTip());
    connect(action, &QAction::triggered, this, [file = files[i]] { RunGuarded([&] { OpenRecentFile(file); }); });
    menu.insertAction(placeholder, action);
  }
  placeholder->setVisible(files.isEmpty());
}

void CMainFrame::closeEvent(QCloseEvent* event) {
  event->ignore();
  RunGuarded([&] {
    if (IsIdlePaused()) return;
    TakeOverTypedText(*this);
    if (!DocumentTemplate().CloseAll()) return;
    saveAsLast();
    event->accept();
  });
}

// Idle work and the build factory

EIdle CMainFrame::OnIdle() {
  commands_.Update();
  paneWidths_.Observe();
  ShowIconsInPaneTabs(*this);
  updateTitles();

  // The 3D mouse moves the preview while that has the focus, else the active view. It is not meant for us while the
  // operator works in another program or in a dialog.
  const QWidget* const activeWindow = QApplication::activeWindow();
  const bool hasSpaceball = activeWindow && !qobject_cast<const QDialog*>(activeWindow);
  isPreviewMoving_ = preview_->OnIdle(hasSpaceball && preview_->HasFocus());
  const CChildView* const receiver = hasSpaceball && !preview_->HasFocus() ? GetActiveView() : nullptr;
  EIdle next = isPreviewMoving_ ? EIdle::Soon : EIdle::Done;
  for (int i = 0; i < documents_->count(); ++i) {
    auto* const view = static_cast<CChildView*>(documents_->widget(i));
    next = std::max(next, view->OnIdle(view == receiver));
  }
  return next;
}

void CMainFrame::OnTick() {
  // Behind a dialog the step would wait, and change the platform that the operator has just confirmed for export.
  if (IsIdlePaused() || QApplication::activeModalWidget()) return;
  buildFactoryTimer_.OnTick(isOperatorInteracting());
}

/// He moves the mouse over the window or the 3D mouse, or holds something in the view or the arrow of a number.
bool CMainFrame::isOperatorInteracting() {
  if (!isActiveWindow()) return false;
  // The progress dialog would swallow the release, and the arrow would go on stepping. The buttons alone do not tell:
  // on Wayland one that has opened a menu counts as held until the next click.
  if (QApplication::mouseButtons() && qobject_cast<QAbstractSpinBox*>(QApplication::focusWidget())) return true;
  const QPoint cursor = mapFromGlobal(QCursor::pos());
  if (cursor != cursor_ && (rect().contains(cursor) || rect().contains(cursor_))) {
    cursor_ = cursor;
    return true;
  }
  const CChildView* const view = GetActiveView();
  return isPreviewMoving_ || (view && view->IsInputDeviceInteracting());
}
