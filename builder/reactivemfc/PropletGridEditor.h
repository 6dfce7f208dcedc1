#pragma once

#include <QTimer>
#include <functional>

#include "builder/reactivemfc/PropletGridProperty.h"
#include "builder/reactivemfc/StateControl.h"

class QComboBox;
class QKeyEvent;
class QLineEdit;
class QToolButton;

namespace ReactiveMFC {

/// Stands in the value cell of a property grid while that is edited: a list, a text field or a spin box, with a button
/// where the kind of value has a dialog.
///
/// A typed text is taken over by Enter, and when the operator clicks or moves elsewhere; a window that opens above
/// leaves it alone. A text that is unchanged or stands for no value is never taken over.
class CPropletGridEditor : public TStateControl<QWidget> {
 public:
  struct Callbacks {
    std::function<void(const CbVariant&)> Take;
    /// What is to be said about the text has changed.
    std::function<void(const CStateValidation&)> Comment;
    /// The editor is done; it is to be deleted later.
    std::function<void()> Close;
  };
  /// The property has to live until the editor is closed.
  CPropletGridEditor(const CPropletGridProperty& property, Callbacks callbacks, QWidget* parent);

  const CPropletGridProperty& GetProperty() const { return property_; }
  /// Until the operator types or clicks in a passive editor, the arrow keys go on to the next row instead of spinning.
  void SetPassive(bool isPassive) { isPassive_ = isPassive; }
  /// Opens the list of a row that has nothing but a list.
  void ShowChoices();
  void RunDialog();

  /// Takes over what has been typed, and closes.
  void Finish();
  /// Closes and drops what has been typed. Spin steps count as given and are taken over.
  void Abandon();

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  void makeField();
  void makeList(const std::vector<CPropletGridProperty::SOption>& options);
  bool isTyped() const;
  void comment(const CStateValidation& validation);
  void takeText();
  void takeAndClose(const CbVariant& value);
  void closeOnce();
  void spin(int steps);
  bool onKey(QKeyEvent& event, const QObject& receiver);
  bool finishAndPassOn(QKeyEvent& event);
  bool isClickElsewhere(const QEvent& event) const;

  const CPropletGridProperty& property_;
  const Callbacks callbacks_;
  QWidget* field_ = nullptr;  // has the focus: one of the next two, or a spin box
  QLineEdit* text_ = nullptr;
  QComboBox* list_ = nullptr;
  QToolButton* button_ = nullptr;
  QString takenText_;  // stands for the value that the property has
  QTimer spinPause_;   // runs while spin steps wait
  bool isPassive_ = false, isClosed_ = false;
};

}  // namespace ReactiveMFC
