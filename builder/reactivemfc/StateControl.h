#pragma once

#include <QColor>
#include <QEvent>
#include <QPalette>
#include <QPointer>
#include <QWidget>
#include <array>
#include <functional>

#include "builder/framework/StateManager.h"
#include "builder/framework/Validation.h"

namespace ReactiveMFC {

/// Runs what Qt calls. An exception must not pass through Qt's event loop: it becomes a message to the operator.
void RunGuarded(const std::function<void()>& callback);

/// What all controls share that show a value of a state. Each is made from its settings and belongs to the window it is
/// laid out in: `new CEditCtrl({.CueBanner = "Enter a platform name here..."})`.
///
/// `SetValue` is for the program and reports nothing; what the operator does goes to `OnEdit` (see `Bind`).
class CStateControl {
 public:
  CStateControl() = default;
  CStateControl(const CStateControl&) = delete;
  virtual ~CStateControl() = default;

  virtual QWidget& GetWindow() = 0;

  /// Colours the control and puts the message into its tool tip, where screen readers find it too.
  void SetValidation(const CStateValidation& validation);
  const CStateValidation& GetValidation() const { return validation_; }

  /// Called after each change by the operator, never after `SetValue`. The control may be destroyed in there.
  void OnEdit(std::function<void()> callback) { onEdit_ = std::move(callback); }
  /// Reports now what would be reported when the event loop gets to it.
  void ReportEdit();
  /// The same for a control that holds a text back until the operator has finished it.
  virtual void FinishEdit() { ReportEdit(); }

  enum ESubscription { Value, Validation, Items, SubscriptionCount };
  /// Lives as long as the control, or until the next one for the same purpose.
  void Keep(ESubscription purpose, CSubscription subscription);

 protected:
  void setEdited();  // by the operator
  /// The role that the control fills its background with.
  virtual QPalette::ColorRole getBackgroundRole() const { return QPalette::Base; }
  /// What differs from the colours of the window while there is nothing to be said about the value.
  virtual QPalette getPlainPalette() const { return {}; }
  void showColors();

  int eventDepth_ = 0;

 private:
  CStateValidation validation_;
  std::function<void()> onEdit_;
  bool isEdited_ = false;
  std::array<CSubscription, SubscriptionCount> subscriptions_;
};

/// Makes a control of a widget: edits are reported when Qt has finished with the event that brought them.
template <class TWidget>
class TStateControl : public TWidget, public CStateControl {
 public:
  using TWidget::TWidget;
  QWidget& GetWindow() override { return *this; }

 protected:
  bool event(QEvent* event) override {
    const QPointer<QObject> self(this);
    if (event->type() == QEvent::PaletteChange) showColors();
    ++eventDepth_;
    const bool isHandled = TWidget::event(event);
    if (self && --eventDepth_ == 0) ReportEdit();
    return isHandled;
  }
};

/// The subscription ends with the window.
void KeepWith(QWidget& window, CSubscription subscription);

/// Pale yellow and pale red; dark ones when the window is dark.
QColor GetWarningColor(const QColor& background = Qt::white);
QColor GetErrorColor(const QColor& background = Qt::white);
/// Nearer to black: 0 is the colour itself, 1 is black.
QColor DarkenColor(const QColor& color, double part);

/// The first enabled control in the window that shows an error, or null. Hidden ones count.
CStateControl* FindInvalidControl(const QWidget& window);
/// Reports all edits in the window that are still on their way, those in an open editor of a list or grid included.
void ReportEdits(QWidget& window);

}  // namespace ReactiveMFC
