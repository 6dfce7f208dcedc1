#include "builder/reactivemfc/ComboBoxCtrl.h"

#include <QAbstractItemView>
#include <algorithm>
#include <vector>

namespace ReactiveMFC {

CComboBoxCtrl::CComboBoxCtrl(const Settings& settings) : isSorted_(settings.Sorted) {
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  setMinimumContentsLength(6);
  setFocusPolicy(Qt::StrongFocus);  // not by the wheel
  SetItems(settings.Items);
  SetReadOnly(settings.ReadOnly);
  connect(this, &QComboBox::activated, this, [this] {
    value_ = currentText();
    setEdited();
  });
}

bool CComboBoxCtrl::GetValue(QString& value) const {
  if (currentIndex() < 0) return false;
  value = currentText();
  return true;
}

void CComboBoxCtrl::SetValue(const QString& value) {
  value_ = value;
  setPlaceholderText(value);
  setCurrentIndex(findText(value, Qt::MatchExactly | Qt::MatchCaseSensitive));
}

int CComboBoxCtrl::getItemIndex() const { return currentIndex() < 0 ? -1 : currentData().toInt(); }

void CComboBoxCtrl::setItemIndex(int index) {
  if (items_.isEmpty()) return;
  SetValue(items_[std::clamp<qsizetype>(index, 0, items_.size() - 1)]);
}

void CComboBoxCtrl::SetItems(const QStringList& items) {
  items_ = items;
  std::vector<int> order(static_cast<size_t>(items.size()));
  for (size_t i = 0; i < order.size(); ++i) order[i] = static_cast<int>(i);
  if (isSorted_) {
    std::ranges::stable_sort(order, [&](int a, int b) { return items[a].compare(items[b], Qt::CaseInsensitive) < 0; });
  }
  clear();
  for (const int i : order) addItem(items[i], i);
  FitListToEntries(*this);
  SetValue(value_);
}

void CComboBoxCtrl::ResetContent() {
  value_.clear();
  SetItems({});
}

void CComboBoxCtrl::keyPressEvent(QKeyEvent* event) {
  const int key = event->key();
  if (key != Qt::Key_Down && key != Qt::Key_Space && key != Qt::Key_F4) return event->ignore();
  showPopup();
}

void FitListToEntries(QComboBox& box) {
  const QFontMetrics font = box.fontMetrics();
  int widest = 0;
  for (int i = 0; i < box.count(); ++i)
    widest = std::max(widest, font.size(Qt::TextExpandTabs, box.itemText(i)).width());
  box.view()->setMinimumWidth(widest + 2 * font.height());
}

}  // namespace ReactiveMFC
