#pragma once

#include <QPointer>
#include <QTreeWidget>
#include <functional>

#include "builder/reactivemfc/PropletGridEditor.h"

namespace ReactiveMFC {

/// The rows of a `CPropletGridCtrl` as a tree of two columns, and the one editor that may be open in it.
///
/// A click on a value, F2, Space or typing opens the editor; so does Enter, except in dialogs, where it confirms.
class CPropletGridView : public QTreeWidget {
 public:
  enum EColumn { NameColumn, ValueColumn };

  CPropletGridView();
  ~CPropletGridView() override;

  /// The operator has given a property a new value.
  std::function<void(const CPropletGridProperty&)> OnPropertyChanged;
  /// What there is to say about the current row: its description, or what is the matter with the typed text.
  std::function<void(const CStateValidation&)> OnDescribe;

  /// Replaces all rows. The elements have to live as long as their rows.
  void SetElements(const KvPropletSchemaElements& elements);
  /// Lets a function change every property, groups before what they hold, and shows the result. An open editor keeps
  /// its text while its row is enabled and holds the same values.
  void UpdateProperties(const std::function<void(CPropletGridProperty&)>& update);
  /// The value cell of a row; invalid for a key that has none.
  QModelIndex FindValueCell(QStringView key) const;

  /// Opens the editor of the current row. Null when that cannot be edited.
  CPropletGridEditor* EditItem();
  void EndEditItem(bool takeOver);

 protected:
  void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
  void keyPressEvent(QKeyEvent*) override;
  void mouseReleaseEvent(QMouseEvent*) override;
  void focusInEvent(QFocusEvent*) override;
  void resizeEvent(QResizeEvent*) override;
  void drawRow(QPainter*, const QStyleOptionViewItem&, const QModelIndex&) const override;
  QSize minimumSizeHint() const override;

 private:
  class CRow;
  class CDelegate;

  CRow* getRow(const QModelIndex& index) const;
  void forEachRow(const std::function<void(CRow&)>& visit) const;
  CPropletGridEditor* createEditor(CRow& row, QWidget* parent);
  void releaseEditor();
  void describe(const CStateValidation& comment = {});
  void fitNameColumn();

  QPointer<CPropletGridEditor> editor_;
};

}  // namespace ReactiveMFC
