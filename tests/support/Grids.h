#pragma once

#include <QAbstractItemView>
#include <QComboBox>
#include <QLineEdit>
#include <QStringList>
#include <stdexcept>
#include <string>

#include "builder/reactivemfc/PropletGridView.h"
#include "tests/support/WidgetApplication.h"

/// What an operator does in a property grid whose window is active.
namespace TestGrids {

using ReactiveMFC::CPropletGridView;

/// The grid in the window that has a row for this key.
inline CPropletGridView& FindGrid(const QWidget& window, QStringView key) {
  for (QTreeWidget* const tree : window.findChildren<QTreeWidget*>()) {
    auto* const grid = dynamic_cast<CPropletGridView*>(tree);
    if (grid && grid->FindValueCell(key).isValid()) return *grid;
  }
  throw std::runtime_error("no row " + key.toString().toStdString());
}

inline std::string GetCell(const QWidget& window, QStringView key) {
  return FindGrid(window, key).FindValueCell(key).data().toString().toStdString();
}

inline bool CanEdit(const QWidget& window, QStringView key) {
  return FindGrid(window, key).FindValueCell(key).flags() & Qt::ItemIsEditable;
}

/// Clicks into the value and returns what has the focus then.
inline QWidget* ClickValue(const QWidget& window, QStringView key) {
  CPropletGridView& grid = FindGrid(window, key);
  grid.scrollTo(grid.FindValueCell(key));
  QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.visualRect(grid.FindValueCell(key)).center());
  return grid.window()->focusWidget();
}

/// Types over the value and leaves the editor open.
inline QWidget* Type(const QWidget& window, QStringView key, const QString& text) {
  QWidget* const field = ClickValue(window, key);
  Retype(field, text);
  return field;
}

inline void Enter(const QWidget& window, QStringView key, const QString& text) {
  QTest::keyClick(Type(window, key, text), Qt::Key_Return);
}

inline QStringList GetEntries(const QComboBox& list) {
  QStringList entries;
  for (int i = 0; i < list.count(); ++i) entries << list.itemText(i);
  return entries;
}

/// Takes the entry of a drop-down list that begins with this text.
inline void Pick(QComboBox& list, const QString& text) {
  const int index = list.findText(text, Qt::MatchStartsWith | Qt::MatchCaseSensitive);
  ASSERT_GE(index, 0) << text.toStdString();
  list.showPopup();
  list.view()->setCurrentIndex(list.model()->index(index, 0));
  QTest::keyClick(list.view(), Qt::Key_Return);
  QApplication::processEvents();
}

inline void Pick(const QWidget& window, QStringView key, const QString& text) {
  ClickValue(window, key);
  auto* const list = FindGrid(window, key).EditItem()->findChild<QComboBox*>();
  ASSERT_TRUE(list);
  Pick(*list, text);
}

}  // namespace TestGrids
