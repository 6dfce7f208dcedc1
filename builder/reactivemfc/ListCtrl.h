#pragma once

#include <QTreeView>
#include <QVariant>
#include <optional>
#include <set>

#include "builder/reactivemfc/Binding.h"

class QItemSelection;
class QMenu;

namespace ReactiveMFC {

class CListModel;

struct SListCell {
  QString Text;
  QString Icon;         // name of a picture, see Icons.h
  QVariant SortKey;     // unset: the text, without regard to case
  QStringList Choices;  // a double click on the cell, or F2, offers these; see `OnSubItemEdited`

  SListCell(const char* text) : Text(QString::fromUtf8(text)) {}
  SListCell(QString text = {}, QString icon = {}, QVariant sortKey = {}, QStringList choices = {})
      : Text(std::move(text)), Icon(std::move(icon)), SortKey(std::move(sortKey)), Choices(std::move(choices)) {}
};

struct SListRow {
  QString Key;  // tells rows apart, here and in all calls back: a name, a path, the text of an id
  std::vector<SListCell> Cells;
  int Group = 0;
  bool IsGrey = false;
  bool IsLast = false;  // behind all others of its group, whatever the order; cannot be selected
  bool IsChecked = false;
};

struct SListGroup {
  QString Name;
  QString Icon;
  bool IsCollapsible = true;
};

struct SListContent {
  std::vector<SListRow> Rows;
  std::vector<SListGroup> Groups;  // none: a plain list
  QString EmptyText;               // unset: that of the settings
};

/// A list with columns, in groups or not, whose content follows a state.
///
///     auto* list = new CListCtrl({.Columns = {"Model", "Preset", "State"}, .MultiSelect = true});
///     list->Bind(State(), &GetWhatIsShown, &ListModels);
///     list->BindSelection(State(), &GetSelectedModels);
///     list->OnItemSelected([](const QString& model, bool isSelected) { State().Dispatch(...); });
///
/// New content keeps order, collapsed groups (by name), scroll position and selection; columns fit their content until
/// the operator has sized one. Rows are ordered within their groups, groups never. What the operator does is reported,
/// what the program does is not.
class CListCtrl : public TStateControl<QTreeView> {
 public:
  struct Settings {
    QStringList Columns;
    bool ShowHeader = true;
    bool MultiSelect = false;
    bool CheckBoxes = false;
    bool SortableHeader = true;
    bool SortDescending = false;  // at first, by the first column
    QString EmptyText = "No content.";
    int ColumnsInSight = 0;  // so many, from the left, are squeezed to need no scrolling
  };
  explicit CListCtrl(const Settings& settings);
  ~CListCtrl() override;

  /// Waits while the choices of a cell are open.
  void SetContent(SListContent content);
  /// The keys go on from a new selection, and it comes into view unless its group is collapsed.
  void SetSelection(const std::set<QString>& keys);
  std::set<QString> GetSelection() const;  // of the rows that are there
  /// The key of the first selected row, or an empty text.
  QString GetSelectedKey() const;
  const SListRow* FindRow(const QString& key) const;

  /// Fills the list anew whenever the watched part of the state changes: a member, or a function that returns one, a
  /// pointer or a `Combine` of several. The content is a function of the root.
  template <class TRoot, class TWatched, class TContent>
  CListCtrl& Bind(CStateManager<TRoot>& manager, TWatched watched, TContent content) {
    Keep(Items, manager.Subscribe([watched](const TRoot& root) { return HashValue(std::invoke(watched, root)); },
                                  [this, content](const TRoot& root) { SetContent(std::invoke(content, root)); }));
    return *this;
  }
  /// A row for every element of an array in the state.
  template <class TRoot, class TArray, class TRow>
  CListCtrl& BindRows(CStateManager<TRoot>& manager, TArray array, TRow row) {
    return Bind(manager, array, [array, row](const TRoot& root) {
      SListContent content;
      for (const auto& element : std::invoke(array, root)) content.Rows.push_back(row(element));
      return content;
    });
  }
  /// Which rows are selected follows a state too: a function of its root gives their keys. Changes cost no new content.
  template <class TRoot, class TKeys>
  CListCtrl& BindSelection(CStateManager<TRoot>& manager, TKeys keys) {
    showSelection_ = [this, &manager, keys] {
      Keep(Value, manager.Subscribe(
                      [keys](const TRoot& root) { return HashValue(std::set<QString>(std::invoke(keys, root))); },
                      [this, keys](const TRoot& root) { SetSelection(std::invoke(keys, root)); }));
    };
    showSelection_();
    return *this;
  }

  using RowCallback = std::function<void(const QString& key, bool isOn)>;
  /// Once for each row whose selection has changed; with `BindSelection` also for those that stay when others go.
  void OnItemSelected(RowCallback callback) { onSelected_ = std::move(callback); }
  void OnItemChecked(RowCallback callback) { onChecked_ = std::move(callback); }
  /// A double click, or Enter.
  void OnItemActivated(std::function<void(const QString& key)> callback) { onActivated_ = std::move(callback); }
  /// One of a cell's choices was taken.
  void OnSubItemEdited(std::function<void(const QString& key, int column, const QString& text)> callback) {
    onEdited_ = std::move(callback);
  }
  /// The menu for a row, or for the empty space (no key). Null: none. It stays the caller's.
  void OnContextMenu(std::function<QMenu*(const QString& key)> callback) { onContextMenu_ = std::move(callback); }

  /// Takes the focus. Selects a row if none is.
  void FocusFirstOrLastItem(bool isFirst);
  /// Opens the choices of a cell.
  void BeginComboEdit(const QString& key, int column);

 protected:
  bool viewportEvent(QEvent*) override;
  void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint) override;
  void paintEvent(QPaintEvent*) override;
  void resizeEvent(QResizeEvent*) override;
  void keyPressEvent(QKeyEvent*) override;
  void mouseDoubleClickEvent(QMouseEvent*) override;
  void contextMenuEvent(QContextMenuEvent*) override;
  void drawBranches(QPainter*, const QRect&, const QModelIndex&) const override;
  QSize viewportSizeHint() const override { return {160, 96}; }

 private:
  friend class CItemListCtrl;

  void report(std::function<void()> call);
  void runReports();
  void reportSelection(const QItemSelection& rows, bool isSelected);
  void fitColumns();
  void showWidths();
  std::vector<int> chooseWidths() const;
  void showRowState();
  void setCurrent(const QModelIndex& index);
  bool isInCollapsedGroup(const QModelIndex& row) const;
  QModelIndex FindIndex(const QString& key) const;
  bool isCollapsible(const QModelIndex& group) const;

  const Settings settings_;
  CListModel* const model_;
  std::set<QString> selection_;       // also of rows that are not there now
  std::set<QString> givenSelection_;  // last by the program
  std::set<QString> collapsed_;       // groups, by name
  bool isFilling_ = false, isFitting_ = false;
  std::vector<int> widths_;    // as the cells need them
  bool hasOwnWidths_ = false;  // the operator's
  int editedColumn_ = -1;
  std::optional<SListContent> waitingContent_;

  std::vector<std::function<void()>> reports_;
  std::function<void()> showSelection_;  // as the state has it, in the next update cycle
  std::function<void()> onChange_;       // of rows or selection, whoever did it
  RowCallback onSelected_, onChecked_;
  std::function<void(const QString&)> onActivated_;
  std::function<void(const QString&, int, const QString&)> onEdited_;
  std::function<QMenu*(const QString&)> onContextMenu_;
};

/// A list of named things with the buttons "New...", "Edit..." and "Delete" beside it. A double click or Enter edits,
/// the Delete key deletes. What has just been made or renamed is selected.
class CItemListCtrl : public QWidget {
 public:
  struct Commands {
    std::function<void()> New;
    std::function<void(const QString& key)> Edit, Delete;
    std::function<bool(const QString& key)> CanDelete;  // unset: everything
  };
  CItemListCtrl(const CListCtrl::Settings& settings, Commands commands);

  /// The list of the names in an array of a state.
  template <class TRoot, class TArray>
  static CItemListCtrl* OfNames(CStateManager<TRoot>& manager, TArray array, const QString& emptyText,
                                Commands commands) {
    auto* const items = new CItemListCtrl({.Columns = {"Name"}, .EmptyText = emptyText}, std::move(commands));
    items->List().BindRows(manager, array, [](const auto& item) { return SListRow{item.Name, {item.Name.Get()}}; });
    return items;
  }

  CListCtrl& List() { return list_; }

 protected:
  void keyPressEvent(QKeyEvent*) override;

 private:
  void call(const std::function<void(const QString&)>& command);
  void selectNewRow();
  void updateButtons();

  const Commands commands_;
  CListCtrl& list_;
  QWidget *edit_, *delete_;
  std::optional<std::set<QString>> keys_;  // of the rows, once there has been content
};

}  // namespace ReactiveMFC
