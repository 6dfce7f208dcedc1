#include "builder/reactivemfc/RadioButtonCtrl.h"

#include <QButtonGroup>

#include "builder/reactivemfc/Layouter.h"

namespace ReactiveMFC {

CRadioButtonCtrl::CRadioButtonCtrl(const QString& text, bool isFirstInGroup) : isFirstInGroup_(isFirstInGroup) {
  setText(text);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  connect(this, &QRadioButton::clicked, this, [this] { setEdited(); });
}

bool CRadioButtonCtrl::GetValue(bool& value) const {
  value = isChecked();
  return true;
}

void CRadioButtonCtrl::SetValue(bool value) {
  QButtonGroup* const others = group();
  if (others) others->setExclusive(false);  // else the last one could not be cleared
  setChecked(value);
  if (others) others->setExclusive(true);
}

QSize CRadioButtonCtrl::sizeHint() const { return QRadioButton::sizeHint().expandedTo(GetMinimumButtonSize(*this)); }

void CRadioButtonCtrl::changeEvent(QEvent* event) {
  QRadioButton::changeEvent(event);
  if (event->type() != QEvent::ParentChange || !parentWidget()) return;
  if (isFirstInGroup_) return (new QButtonGroup(this))->addButton(this);
  const auto others = parentWidget()->findChildren<QRadioButton*>(QString(), Qt::FindDirectChildrenOnly);
  for (auto other = others.rbegin(); other != others.rend(); ++other) {
    if (*other != this && (*other)->group()) return (*other)->group()->addButton(this);
  }
}

}  // namespace ReactiveMFC
