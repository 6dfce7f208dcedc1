#pragma once

#include <QPushButton>

#include "builder/reactivemfc/ListCtrl.h"
#include "tests/support/WidgetApplication.h"

/// What an operator does with the list under a heading, and with the buttons beside it.
namespace TestItemLists {

inline ReactiveMFC::CListCtrl& GetList(const QWidget& window, const QString& heading) {
  return *Find<ReactiveMFC::CListCtrl>(window, heading);
}

inline QPushButton& GetButton(const QWidget& window, const QString& heading, const QString& text) {
  return *Find<QPushButton>(*GetList(window, heading).parentWidget(), text);
}

inline void Select(const QWidget& window, const QString& heading, const QString& key) {
  GetList(window, heading).SetSelection({key});
}

}  // namespace TestItemLists
