#include "builder/reactivemfc/EditCtrl.h"

#include "builder/reactivemfc/LocaleManager.h"

namespace ReactiveMFC {

CEditCtrl::CEditCtrl(const Settings& settings) {
  setPlaceholderText(settings.CueBanner);
  if (settings.Centered) setAlignment(Qt::AlignCenter);
  if (settings.Password) setEchoMode(QLineEdit::Password);
  SetReadOnly(settings.ReadOnly);
  connect(this, &QLineEdit::textEdited, this, [this] { setEdited(); });
  connect(this, &QLineEdit::editingFinished, this, [this] { tidy(); });
}

void CEditCtrl::SetReadOnly(bool isReadOnly) {
  setReadOnly(isReadOnly);
  showColors();
}

QPalette CEditCtrl::getPlainPalette() const {
  QPalette colors;
  if (isReadOnly()) colors.setColor(QPalette::Text, QPalette().color(QPalette::Disabled, QPalette::Text));
  return colors;
}

bool CEditCtrl::GetValue(QString& value) const {
  value = text();
  return true;
}
bool CEditCtrl::GetValue(unsigned& value) const {
  value = CLocaleManager::ParseUInt(text());
  return true;
}
bool CEditCtrl::GetValue(std::set<QString>& value) const {
  value = CLocaleManager::ParseStringSet(text());
  return true;
}

void CEditCtrl::SetValue(const QString& value) {
  kind_ = EKind::Text;
  ShowText(value);
}
void CEditCtrl::SetValue(unsigned value) {
  kind_ = EKind::Number;
  if (!isTyped(value)) ShowText(QString::number(value));
}
void CEditCtrl::SetValue(const std::set<QString>& value) {
  kind_ = EKind::Set;
  if (isTyped(value)) return;
  ShowText(CLocaleManager::JoinStringSet(value), CLocaleManager::MapCaretToJoinedList(text(), cursorPosition(), value));
}

void CEditCtrl::ShowText(const QString& value, int caret) {
  if (value == text()) return;
  const auto selectionBegin = hasSelectedText() ? selectionStart() : cursorPosition();
  const auto selectionEnd = hasSelectedText() ? selectionStart() + selectedText().size() : cursorPosition();
  if (caret < 0) caret = selectionEnd == text().size() ? static_cast<int>(value.size()) : selectionBegin;
  setText(value);
  setCursorPosition(hasFocus() ? caret : 0);  // a long text shows its beginning
}

/// Shows a number or set as it was understood, once the operator has finished it.
void CEditCtrl::tidy() {
  if (kind_ == EKind::Number) ShowText(QString::number(CLocaleManager::ParseUInt(text())));
  if (kind_ == EKind::Set) ShowText(CLocaleManager::JoinStringSet(CLocaleManager::ParseStringSet(text())));
}

}  // namespace ReactiveMFC
