#include "builder/reactivemfc/MultiLineEditCtrl.h"

namespace ReactiveMFC {

CMultiLineEditCtrl::CMultiLineEditCtrl(bool isReadOnly) {
  setReadOnly(isReadOnly);
  setTabChangesFocus(true);
  connect(this, &QPlainTextEdit::textChanged, this, [this] {
    if (!isFilling_) setEdited();
  });
}

bool CMultiLineEditCtrl::GetValue(QString& value) const {
  value = toPlainText();
  return true;
}

void CMultiLineEditCtrl::SetValue(const QString& value) {
  if (value == toPlainText()) return;
  isFilling_ = true;
  setPlainText(value);
  isFilling_ = false;
}

}  // namespace ReactiveMFC
