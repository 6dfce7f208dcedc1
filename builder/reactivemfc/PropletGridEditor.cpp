#include "builder/reactivemfc/PropletGridEditor.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QToolButton>

#include "builder/reactivemfc/ComboBoxCtrl.h"

namespace ReactiveMFC {

namespace {

/// A step may cost seconds of geometry, so only the last of a run of steps is taken over.
constexpr int c_spinPauseMilliseconds = 300;

/// The arrows and keys of a spin box around a text that it knows nothing about.
class CSpinField : public QAbstractSpinBox {
 public:
  explicit CSpinField(std::function<void(int)> onStep) : onStep_(std::move(onStep)) {}
  using QAbstractSpinBox::lineEdit;
  void stepBy(int steps) override { onStep_(steps); }

 protected:
  StepEnabled stepEnabled() const override { return StepUpEnabled | StepDownEnabled; }

 private:
  const std::function<void(int)> onStep_;
};

}  // namespace

CPropletGridEditor::CPropletGridEditor(const CPropletGridProperty& property, Callbacks callbacks, QWidget* parent)
    : TStateControl(parent), property_(property), callbacks_(std::move(callbacks)) {
  setAutoFillBackground(true);
  auto* const layout = new QHBoxLayout(this);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  makeField();
  field_->setAccessibleName(property.GetElement().GetCaption());
  field_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
  layout->addWidget(field_, 1);
  setFocusProxy(field_);
  if (property.HasButton()) {
    button_ = new QToolButton;
    button_->setText("...");
    button_->setAccessibleName("Choose");
    button_->setFocusPolicy(Qt::TabFocus);
    button_->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Ignored);
    connect(button_, &QToolButton::clicked, this, [this] { RunDialog(); });
    layout->addWidget(button_);
  }

  spinPause_.setSingleShot(true);
  spinPause_.setInterval(c_spinPauseMilliseconds);
  connect(&spinPause_, &QTimer::timeout, this, [this] {
    const bool isArrowHeld = QApplication::mouseButtons() != Qt::NoButton;
    if (isArrowHeld) {
      spinPause_.start();
    } else {
      takeText();
    }
  });
  connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, const QWidget* focus) {
    if (focus && focus->window() == window() && !isAncestorOf(focus)) Finish();
  });
  qApp->installEventFilter(this);  // tool buttons and the 3D view take clicks without taking the focus
}

void CPropletGridEditor::makeField() {
  const std::vector<CPropletGridProperty::SOption> options = property_.GetOptions();
  if (!property_.CanType() || !options.empty()) {
    makeList(options);
  } else if (property_.HasSpin()) {
    auto* const spinBox = new CSpinField([this](int steps) { spin(steps); });
    field_ = spinBox;
    text_ = spinBox->lineEdit();
  } else {
    field_ = text_ = new QLineEdit;
  }
  if (!text_) return;
  if (property_.HasCommonValue()) {
    takenText_ = property_.FormatProperty();
  } else {
    text_->setPlaceholderText(property_.FormatProperty());
  }
  text_->setText(takenText_);
  text_->selectAll();
  connect(text_, &QLineEdit::textEdited, this, [this] {
    spinPause_.stop();  // what is typed behind a step is not complete yet
    comment(isTyped() ? property_.TextToVar(text_->text()).Validation : CStateValidation());
  });
}

void CPropletGridEditor::makeList(const std::vector<CPropletGridProperty::SOption>& options) {
  field_ = list_ = new QComboBox;
  list_->setPlaceholderText(property_.FormatProperty());  // so that no entry is chosen by itself
  int current = -1;
  for (const auto& [value, text] : options) {
    if (property_.HasCommonValue() && value == property_.GetValue()) current = list_->count();
    list_->addItem(text);
  }
  list_->setCurrentIndex(current);
  if (property_.CanType()) {
    list_->setEditable(true);
    list_->setInsertPolicy(QComboBox::NoInsert);
    list_->setCompleter(nullptr);
    text_ = list_->lineEdit();
  }
  FitListToEntries(*list_);
  connect(list_, &QComboBox::activated, this, [this, options, current](int index) {
    if (index == current) {
      closeOnce();
    } else {
      takeAndClose(options[static_cast<size_t>(index)].Value);
    }
  });
}

// Taking over

bool CPropletGridEditor::isTyped() const {
  return text_ && (text_->text() != takenText_ || (!property_.HasCommonValue() && text_->isModified()));
}

void CPropletGridEditor::comment(const CStateValidation& validation) {
  SetValidation(validation);
  callbacks_.Comment(validation);
}

void CPropletGridEditor::takeText() {
  spinPause_.stop();
  if (isClosed_ || !isTyped()) return;
  const auto [value, validation] = property_.TextToVar(text_->text());
  if (validation.Status == CStateValidation::Error) {
    return comment({CStateValidation::Warning, validation.Message + " The old value was kept."});
  }
  takenText_ = text_->text();
  callbacks_.Take(value);
}

void CPropletGridEditor::takeAndClose(const CbVariant& value) {
  if (isClosed_) return;
  comment({});
  callbacks_.Take(value);
  closeOnce();
}

void CPropletGridEditor::Finish() {
  takeText();
  closeOnce();
}

void CPropletGridEditor::Abandon() {
  if (spinPause_.isActive()) takeText();
  if (GetValidation().Status != CStateValidation::Valid) comment({});
  closeOnce();
}

void CPropletGridEditor::closeOnce() {
  if (std::exchange(isClosed_, true)) return;
  qApp->removeEventFilter(this);
  spinPause_.stop();
  if (list_) list_->hidePopup();
  SetValidation({});  // until it is deleted, its dialog would still find the error
  callbacks_.Close();
}

void CPropletGridEditor::spin(int steps) {
  if (isClosed_) return;
  const auto [typed, validation] = property_.TextToVar(text_->text());
  text_->setText(property_.OnSpin(validation.Status == CStateValidation::Error ? property_.GetValue() : typed, steps));
  text_->selectAll();
  comment({});
  spinPause_.start();
}

void CPropletGridEditor::ShowChoices() {
  if (list_ && !text_) list_->showPopup();
}

void CPropletGridEditor::RunDialog() {
  takeText();  // the dialog starts from it
  const QPointer<QObject> self(this);
  RunGuarded([&] {
    const std::optional<CbVariant> chosen = property_.OnClickButton(*window());
    if (self && chosen) takeAndClose(*chosen);
  });
}

// Keys and clicks

bool CPropletGridEditor::eventFilter(QObject* receiver, QEvent* event) {
  if (event->type() == QEvent::MouseButtonPress && receiver->isWidgetType()) {
    isPassive_ = false;
    if (isClickElsewhere(*event)) Finish();
  }
  if (receiver != field_ && receiver != button_) return false;
  if (event->type() == QEvent::Wheel) {  // scrolls the grid and changes no value
    event->ignore();
    return true;
  }
  return event->type() == QEvent::KeyPress && onKey(static_cast<QKeyEvent&>(*event), *receiver);
}

bool CPropletGridEditor::isClickElsewhere(const QEvent& event) const {
  const QWidget* const modal = QApplication::activeModalWidget();
  if (QApplication::activePopupWidget() || (modal && modal != window())) return false;
  return !rect().contains(mapFromGlobal(static_cast<const QMouseEvent&>(event).globalPosition().toPoint()));
}

/// Returns whether the key is dealt with.
bool CPropletGridEditor::onKey(QKeyEvent& event, const QObject& receiver) {
  event.accept();
  const bool opensMore =
      event.key() == Qt::Key_F4 || (event.key() == Qt::Key_Down && event.modifiers() & Qt::AltModifier);
  if (opensMore) {
    if (list_) {
      list_->showPopup();
    } else {
      RunDialog();
    }
    return true;
  }
  switch (event.key()) {
    case Qt::Key_Escape:
      spinPause_.stop();
      Abandon();
      return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
      if (isPassive_) return finishAndPassOn(event);
      if (GetValidation().Status != CStateValidation::Error) Finish();
      return true;
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
      return (isPassive_ || !property_.HasSpin()) && finishAndPassOn(event);
    case Qt::Key_Home:
    case Qt::Key_End:
    case Qt::Key_Left:
    case Qt::Key_Right:
      if (!text_) return finishAndPassOn(event);  // a closed list would change its value
      break;
    case Qt::Key_Tab:
      if (!button_ || &receiver == button_) return finishAndPassOn(event);
      button_->setFocus();
      return true;
    case Qt::Key_Backtab:
      return finishAndPassOn(event);
  }
  isPassive_ = false;
  if (text_ || event.text().isEmpty() || !event.text().front().isLetterOrNumber()) return false;
  // A closed list would take the entry with this letter at once.
  list_->showPopup();
  list_->view()->keyboardSearch(event.text());
  return true;
}

/// The key is meant for the grid, which has the focus again afterwards.
bool CPropletGridEditor::finishAndPassOn(QKeyEvent& event) {
  Finish();
  QWidget* const grid = parentWidget()->parentWidget();  // above its viewport
  QKeyEvent copy(event.type(), event.key(), event.modifiers());
  QApplication::sendEvent(grid, &copy);
  return true;
}

}  // namespace ReactiveMFC
