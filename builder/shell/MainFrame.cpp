#include "builder/shell/MainFrame.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDataStream>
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
#include "builder/shell/DocumentCommands.h"
#include "builder/shell/DropTarget.h"
#include "builder/shell/LayerPropertiesPane.h"
#include "builder/shell/ModelPropertiesPane.h"
#include "builder/shell/PlatformCommands.h"
#include "builder/shell/PlatformPane.h"
#include "builder/shell/WorkingLayerPane.h"
#include "builder/state/ApplicationSettings.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/OptionStore.h"
#include "foundation/base/Text.h"
#include "view3d/tools/Spaceball.h"

using namespace ReactiveMFC;
using EFile = CVNBDocumentContext::EFile;

namespace {

constexpr char c_sizeKey[] = "GUI 6.0/Window Size";

/// Whether an arrangement of `QMainWindow::saveState` has a place for the pane: it names each one.
bool IsArranged(const QDockWidget& pane, const QByteArray& arrangement) {
  QByteArray name;
  QDataStream stream(&name, QIODevice::WriteOnly);
  stream << pane.objectName();
  return arrangement.contains(name);
}

}  // namespace

CMainFrame::CMainFrame() : documents_(new QTabWidget) {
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

CMainFrame::~CMainFrame() = default;

// Bars and panes

void CMainFrame::makeBars() {
  using enum ECommand;
  for (const SMenu& menu : GetMainMenu()) menuBar()->addMenu(commands_.MakeMenu(menu, this));
  for (const auto& [title, commands] : GetMainBars()) addToolBar(new CToolBar(title, commands_.GetActions(commands)));
  statusBar()->addWidget(new QLabel("Ready"));

  QMenu& fileMenu = commands_.GetMenuOf(RecentFiles);
  connect(&fileMenu, &QMenu::aboutToShow, this, [this] { listRecentFiles(); });
  addWindowList(commands_.GetMenuOf(Windows), &commands_[Windows]);
  commands_[Windows].setVisible(false);
}

QList<QToolBar*> CMainFrame::getBars() const { return findChildren<QToolBar*>(QString(), Qt::FindDirectChildrenOnly); }

void CMainFrame::addWindowList(QMenu& menu, QAction* before) {
  using enum ECommand;
  menu.insertActions(before, commands_.GetActions({AvailableModelsPane, PlatformPane, WorkingLayerPane,
                                                   LayerPropertiesPane, ModelPropertiesPane, BuildFactoryPane}));
  menu.insertSeparator(before);
  for (const QToolBar* const bar : getBars()) menu.insertAction(before, bar->toggleViewAction());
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
  QAction* const view = pane.window->toggleViewAction();
  commands_.Add(
      toggle,
      [view, window = pane.window] {
        view->trigger();
        window->raise();  // before the other tabs
      },
      [view] {
        return SCommandStatus{true, view->isChecked()};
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
  layout()->activate();  // the panes have their sizes now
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
  findChild<QDockWidget*>("Available Models")->setFocus();  // the day may begin with the barcode scanner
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

bool CMainFrame::CanLoadWorkspace(const QString& name) const {
  return OptionStore::Open()->contains(Text("GUI 6.0/%s", name));
}

void CMainFrame::LoadWorkspace(const QString& name) {
  const QByteArray stored = OptionStore::Open()->value(Text("GUI 6.0/%s", name)).toByteArray();
  QDataStream stream(stored);
  QByteArray arrangement;
  QMap<QString, QList<int>> buttons;
  bool isStatusBarHidden = false;
  stream >> arrangement >> buttons >> isStatusBarHidden;
  if (stream.status() != QDataStream::Ok || !restoreState(arrangement)) return;
  for (const SPane& pane : panes_) {
    if (IsArranged(*pane.window, arrangement)) continue;
    dockAtHome(pane);  // the workspace is older than the pane
    pane.window->show();
  }
  statusBar()->setHidden(isStatusBarHidden);
  for (QToolBar* const bar : getBars()) {
    bar->clear();
    for (const int command : buttons[bar->objectName()]) {
      if (command == 0) bar->addSeparator();
      if (QAction* const action = commands_.Find(command)) bar->addAction(action);
    }
  }
}

void CMainFrame::SaveWorkspace(const QString& name) const {
  QMap<QString, QList<int>> buttons;  // by tool bar; 0 is a separator
  for (const QToolBar* const bar : getBars()) {
    for (const QAction* const action : bar->actions()) buttons[bar->objectName()] << action->objectName().toInt();
  }
  QByteArray stored;
  QDataStream stream(&stored, QIODevice::WriteOnly);
  stream << saveState() << buttons << statusBar()->isHidden();
  OptionStore::Open()->setValue(Text("GUI 6.0/%s", name), stored);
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
    delete findView(document);
  });
  connect(documents_, &QTabWidget::currentChanged, this, [this] { onTabChanged(); });
  connect(documents_, &QTabWidget::tabCloseRequested, this, [this](int index) {
    RunGuarded([&] { CloseDocument(static_cast<CChildView*>(documents_->widget(index))->GetDocument()); });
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
    const QString title = view.GetTitle().replace('&', "&&");
    if (documents_->tabText(i) == title) continue;
    documents_->setTabText(i, title);
    documents_->setTabToolTip(i, view.GetDocument().GetContext().GetFilePath(EFile::Document));
  }
  const QString product = CApplicationSettings().GetProductInformation().name;
  const CChildView* const active = GetActiveView();
  setWindowTitle(active ? active->GetTitle() + "  -  " + product : product);
  if (active) rememberFile(active->GetDocument());
}

void CMainFrame::rememberFile(const CVNBDocument& document) {
  if (!document.HasFile()) return;
  const QString file = document.GetContext().GetFilePath(EFile::Document);
  if (std::exchange(recentFile_, file) != file) AddRecentFile(file);
}

void CMainFrame::listRecentFiles() {
  QAction& placeholder = commands_[ECommand::RecentFiles];
  QMenu& menu = commands_.GetMenuOf(ECommand::RecentFiles);
  for (QAction* const old : menu.findChildren<QAction*>("RecentFile")) delete old;
  const QStringList files = GetRecentFiles();
  for (int i = 0; i < files.size(); ++i) {
    auto* const action = new QAction(Text("&%d  %s", i + 1, QString(files[i]).replace('&', "&&")), &menu);
    action->setObjectName("RecentFile");
    action->setStatusTip(placeholder.statusTip());
    connect(action, &QAction::triggered, this, [file = files[i]] { RunGuarded([&] { OpenRecentFile(file); }); });
    menu.insertAction(&placeholder, action);
  }
  placeholder.setVisible(files.isEmpty());
}

void CMainFrame::closeEvent(QCloseEvent* event) {
  event->ignore();
  RunGuarded([&] {
    if (IsIdlePaused() || !DocumentTemplate().CloseAll()) return;
    saveAsLast();
    event->accept();
  });
}

// Idle work and the build factory

EIdle CMainFrame::OnIdle() {
  commands_.Update();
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
  if (!IsIdlePaused()) buildFactoryTimer_.OnTick(isOperatorInteracting());
}

/// He moves the mouse over the window, or the 3D mouse.
bool CMainFrame::isOperatorInteracting() {
  if (!isActiveWindow()) return false;
  const QPoint cursor = mapFromGlobal(QCursor::pos());
  if (cursor != cursor_ && (rect().contains(cursor) || rect().contains(cursor_))) {
    cursor_ = cursor;
    return true;
  }
  const CChildView* const view = GetActiveView();
  return isPreviewMoving_ || (view && view->IsInputDeviceInteracting());
}
