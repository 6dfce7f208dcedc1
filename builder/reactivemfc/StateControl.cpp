#include "builder/reactivemfc/StateControl.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QMetaObject>

#include "builder/framework/Operator.h"

namespace ReactiveMFC {

void RunGuarded(const std::function<void()>& callback) {
  try {
    callback();
  } catch (const std::exception& failure) {
    Operator().Ask(EIcon::Error, "Error", QString::fromUtf8(failure.what()));
  }
}

void CStateControl::Keep(ESubscription purpose, CSubscription subscription) {
  subscriptions_[purpose] = std::move(subscription);
}

void KeepWith(QWidget& window, CSubscription subscription) {
  struct CHolder : QObject {
    CHolder(QWidget& parent, CSubscription s) : QObject(&parent), subscription(std::move(s)) {}
    const CSubscription subscription;
  };
  new CHolder(window, std::move(subscription));
}

void CStateControl::setEdited() {
  isEdited_ = true;
  // Outside an event of its own the control is called by a menu, a list that dropped down, or a screen reader.
  const auto report = [this] { ReportEdit(); };
  if (eventDepth_ == 0) QMetaObject::invokeMethod(&GetWindow(), report, Qt::QueuedConnection);
}

void CStateControl::ReportEdit() {
  if (!std::exchange(isEdited_, false) || !onEdit_) return;
  const auto callback = onEdit_;  // outlives the control
  RunGuarded(callback);
}

void CStateControl::SetValidation(const CStateValidation& validation) {
  if (validation == validation_) return;
  validation_ = validation;
  QWidget& window = GetWindow();
  if (getBackgroundRole() == QPalette::Window) {  // otherwise one sees what is behind it
    const bool isValid = validation.Status == CStateValidation::Valid;
    window.setAutoFillBackground(!isValid);
    window.setBackgroundRole(isValid ? QPalette::NoRole : QPalette::Window);
  }
  showColors();
  window.setToolTip(validation.Message);
  window.setAccessibleDescription(validation.Message);
}

void CStateControl::showColors() {
  QPalette palette = getPlainPalette();
  if (validation_.Status != CStateValidation::Valid) {
    const QPalette::ColorRole role = getBackgroundRole();
    const QColor background = QApplication::palette(&GetWindow()).color(role);
    const bool isError = validation_.Status == CStateValidation::Error;
    palette.setColor(role, isError ? GetErrorColor(background) : GetWarningColor(background));
    if (background.lightness() < 128) palette.setColor(QPalette::PlaceholderText, QColor(205, 208, 212));
  }
  GetWindow().setPalette(palette);
}

namespace {
QColor Mix(const QColor& a, const QColor& b, double part) {
  const auto mix = [&](int from, int to) { return qRound(from + (to - from) * part); };
  return QColor(mix(a.red(), b.red()), mix(a.green(), b.green()), mix(a.blue(), b.blue()));
}
}  // namespace

QColor GetWarningColor(const QColor& background) {
  return background.lightness() >= 128 ? QColor(255, 255, 240) : Mix(background, QColor(200, 170, 0), 0.25);
}

QColor GetErrorColor(const QColor& background) {
  return background.lightness() >= 128 ? QColor(255, 240, 240) : Mix(background, QColor(220, 50, 40), 0.3);
}

QColor DarkenColor(const QColor& color, double part) { return Mix(color, Qt::black, part); }

CStateControl* FindInvalidControl(const QWidget& window) {
  for (QWidget* const child : window.findChildren<QWidget*>()) {
    auto* const control = dynamic_cast<CStateControl*>(child);
    if (control && child->isEnabledTo(&window) && control->GetValidation().Status == CStateValidation::Error) {
      return control;
    }
  }
  return nullptr;
}

void ReportEdits(QWidget& window) {
  // An editor that is open in a cell of a list hands over its value when the list takes the focus back.
  if (const QWidget* const focus = QApplication::focusWidget(); focus && window.isAncestorOf(focus)) {
    for (QWidget* parent = focus->parentWidget(); parent != &window; parent = parent->parentWidget()) {
      if (auto* const view = qobject_cast<QAbstractItemView*>(parent)) {
        view->setFocus();
        break;
      }
    }
  }
  QList<QPointer<QWidget>> children;  // callbacks may destroy some
  for (QWidget* const child : window.findChildren<QWidget*>()) children << child;
  for (const QPointer<QWidget>& child : children) {
    if (auto* const control = dynamic_cast<CStateControl*>(child.data())) control->FinishEdit();
  }
}

}  // namespace ReactiveMFC
