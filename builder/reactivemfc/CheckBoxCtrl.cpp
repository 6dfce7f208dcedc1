#include "builder/reactivemfc/CheckBoxCtrl.h"

#include "builder/reactivemfc/Layouter.h"

namespace ReactiveMFC {

CCheckBoxCtrl::CCheckBoxCtrl(const QString& text, bool isReadOnly) {
  setText(text);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  SetReadOnly(isReadOnly);
  connect(this, &QCheckBox::clicked, this, [this] { setEdited(); });
}

bool CCheckBoxCtrl::GetValue(bool& value) const {
  value = isChecked();
  return true;
}

QSize CCheckBoxCtrl::sizeHint() const { return QCheckBox::sizeHint().expandedTo(GetMinimumButtonSize(*this)); }

}  // namespace ReactiveMFC
