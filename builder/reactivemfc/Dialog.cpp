#include "builder/reactivemfc/Dialog.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QToolTip>

#include "builder/reactivemfc/ButtonCtrl.h"
#include "builder/reactivemfc/Icons.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

namespace {
std::function<void(EHelpTopic)>& HelpHook() {
  static std::function<void(EHelpTopic)> hook;
  return hook;
}
}  // namespace

void SetHelp(std::function<void(EHelpTopic)> showHelp) { HelpHook() = std::move(showHelp); }

void ShowHelpOn(EHelpTopic topic) {
  if (HelpHook()) HelpHook()(topic);
}

QSize GetLargestDialogSize(const QWidget& window) { return window.screen()->availableSize() * 9 / 10; }

bool ShowError(QWidget& window) {
  CStateControl* const control = FindInvalidControl(window);
  if (!control) return false;
  QWidget& field = control->GetWindow();
  field.setFocus();
  QToolTip::showText(field.mapToGlobal(QPoint(0, field.height())), control->GetValidation().Message, &field);
  return true;
}

CDialog::CDialog(const Settings& settings) : settings_(settings) {
  setWindowTitle(settings.Caption);
  setWindowIcon(GetIcon(settings.Icon));
  Qt::WindowFlags flags = Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint;
  if (settings.HasSystemMenu) flags |= Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
  if (settings.ResizeMode == EResize::Both) flags |= Qt::WindowMaximizeButtonHint;
  if (settings.IsAppWindow) flags |= Qt::WindowMinimizeButtonHint;
  setWindowFlags(flags);
  setSizeGripEnabled(settings.ResizeMode != EResize::None);
}

CDialog::~CDialog() {
  // Controls that hand over their last edit now still find their states.
  for (QObject* const child : QObjectList(children())) {
    if (child->isWidgetType()) delete child;
  }
}

bool CDialog::DoModal(QWidget* parent) {
  EnsureIdleLoop();
  if (!parent) parent = QApplication::activeWindow();
  if (parent) setParent(parent->window(), windowFlags());  // stands above it
  const QPointer<CDialog> self(this);
  const bool isConfirmed = exec() == Accepted;
  if (self) setParent(nullptr, windowFlags());  // it belongs to the caller
  return isConfirmed;
}

std::vector<QWidget*> CDialog::MakeButtons(const QString& okText, const QString& cancelText) {
  std::vector<QWidget*> buttons;
  if (!okText.isEmpty()) {
    auto* const ok = new CButtonCtrl(okText, [this] { accept(); });
    ok->setDefault(true);
    ok_ = buttons.emplace_back(ok);
  }
  if (!cancelText.isEmpty()) buttons.push_back(new CButtonCtrl(cancelText, [this] { reject(); }));
  return buttons;
}

bool CDialog::IsValid() const { return FindInvalidControl(*this) == nullptr; }

bool CDialog::UpdateNow() {
  bool isWaiting = false;
  for (CStateManagerCore* const manager : managers_) isWaiting |= manager->Update();
  if (ok_) ok_->setEnabled(IsValid());
  return isWaiting;
}

bool CDialog::canConfirm() {
  ReportEdits(*this);
  UpdateNow();
  return !ShowError(*this) && IsValid();
}

void CDialog::accept() {
  RunGuarded([this] {
    if (canConfirm()) QDialog::accept();
  });
}

void CDialog::ShowHelp() const { ShowHelpOn(getHelpId()); }

void CDialog::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_F1) return RunGuarded([this] { ShowHelp(); });
  if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
    // The default button may still be disabled for a fault that has just been mended; if not, the fault is shown.
    RunGuarded([this] {
      if (ok_) canConfirm();
    });
  }
  QDialog::keyPressEvent(event);
}

/// As large as its settings ask for and its content needs. From then on the operator may size it, where he is allowed.
void CDialog::fitSize() {
  const QSize wanted = MapDialogUnits(settings_.Size, *this).boundedTo(GetLargestDialogSize(*this));
  const QSize least = layout() ? layout()->totalMinimumSize().expandedTo(wanted) : wanted;
  const bool isWide = settings_.ResizeMode == EResize::Width || settings_.ResizeMode == EResize::Both;
  const bool isHigh = settings_.ResizeMode == EResize::Height || settings_.ResizeMode == EResize::Both;
  const bool isFirst = !std::exchange(isPlaced_, true);
  setMinimumSize(least);
  setMaximumSize(isWide ? QWIDGETSIZE_MAX : least.width(), isHigh ? QWIDGETSIZE_MAX : least.height());
  if (isFirst) resize(least);
}

bool CDialog::event(QEvent* event) {
  const bool isHandled = QDialog::event(event);
  if (event->type() == QEvent::LayoutRequest && isPlaced_) fitSize();
  return isHandled;
}

void CDialog::Prepare() {
  UpdateNow();  // controls have their values
  fitSize();    // and the dialog its size, by which Qt finds its place
}

void CDialog::setVisible(bool isVisible) {
  if (isVisible && !isPlaced_) RunGuarded([this] { Prepare(); });
  QDialog::setVisible(isVisible);
}

}  // namespace ReactiveMFC
