#include "builder/reactivemfc/ListCtrl.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMenu>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QTimer>
#include <numeric>

#include "builder/reactivemfc/ButtonCtrl.h"
#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/ListModel.h"

namespace ReactiveMFC {

namespace {

/// The list of choices over a cell. It drops down at once and goes when it closes.
class CChoiceBox : public CComboBoxCtrl {
 public:
  std::function<void()> OnClose;

  void hidePopup() override {
    CComboBoxCtrl::hidePopup();
    QTimer::singleShot(0, this, [this] { OnClose(); });  // the choice comes after this
  }
};

class CChoiceDelegate : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;

  QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override {
    const auto& model = static_cast<const CListModel&>(*index.model());
    const SListCell& cell = model.GetRow(index)->Cells[static_cast<size_t>(index.column())];
    auto* const box = new CChoiceBox;
    box->setParent(parent);
    box->SetItems(cell.Choices);
    box->SetValue(cell.Text);
    auto* const self = const_cast<CChoiceDelegate*>(this);
    box->OnClose = [self, box] {
      if (!box->isHidden()) Q_EMIT self->closeEditor(box);  // else it is closed already
    };
    connect(box, &QComboBox::activated, box, [self, box] {
      box->setProperty("isChosen", true);
      Q_EMIT self->commitData(box);
    });
    QTimer::singleShot(0, box, [box] { box->showPopup(); });  // when it has its place
    return box;
  }
  void setEditorData(QWidget*, const QModelIndex&) const override {}
  void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override {
    if (!editor->property("isChosen").toBool()) return;
    editor->setProperty("isChosen", false);
    model->setData(index, static_cast<QComboBox*>(editor)->currentText(), Qt::EditRole);
  }
};

}  // namespace

CListCtrl::CListCtrl(const Settings& settings) : settings_(settings), model_(new CListModel(settings)) {
  model_->setParent(this);
  setModel(model_);
  setAccessibleName(settings.Columns.value(0));
  setItemDelegate(new CChoiceDelegate(this));
  setUniformRowHeights(true);
  setAllColumnsShowFocus(true);
  setSelectionMode(settings.MultiSelect ? ExtendedSelection : SingleSelection);
  setEditTriggers(NoEditTriggers);  // see `mouseDoubleClickEvent`
  setVerticalScrollMode(ScrollPerPixel);
  setHorizontalScrollMode(ScrollPerPixel);
  setIndentation(fontMetrics().height());
  setRootIsDecorated(false);
  if (settings.ColumnsInSight > 0) {
    setTextElideMode(Qt::ElideMiddle);  // the end of a name tells left from right
    header()->setTextElideMode(Qt::ElideRight);
    header()->setMinimumSectionSize(fontMetrics().height());
  }

  header()->setStretchLastSection(false);
  setHeaderHidden(!settings.ShowHeader);
  header()->setSortIndicator(0, settings.SortDescending ? Qt::DescendingOrder : Qt::AscendingOrder);
  setSortingEnabled(settings.SortableHeader);
  header()->setSectionsClickable(settings.SortableHeader);

  connect(header(), &QHeaderView::sectionResized, this, [this] {
    if (!isFitting_ && QApplication::mouseButtons() & Qt::LeftButton) hasOwnWidths_ = true;
  });
  connect(this, &QTreeView::collapsed, this, [this](const QModelIndex& group) {
    if (!isCollapsible(group)) return expand(group);
    if (!isFilling_) collapsed_.insert(group.data().toString());
  });
  connect(this, &QTreeView::expanded, this, [this](const QModelIndex& group) {
    if (!isFilling_) collapsed_.erase(group.data().toString());
  });
  connect(selectionModel(), &QItemSelectionModel::selectionChanged, this,
          [this](const QItemSelection& selected, const QItemSelection& deselected) {
            if (isFilling_) return;
            reportSelection(deselected, false);
            // A state may let rows go together. Unless that is what the operator asked for, those that stay say so.
            const bool hasMovedOn = !deselected.isEmpty() && selectionModel()->isSelected(currentIndex());
            reportSelection(showSelection_ && hasMovedOn ? selectionModel()->selection() : selected, true);
            if (onChange_) onChange_();
          });
  model_->OnChecked = [this](const SListRow& row) {
    report([callback = onChecked_, key = row.Key, isChecked = row.IsChecked] {
      if (callback) callback(key, isChecked);
    });
  };
  model_->OnChosen = [this](const SListRow& row, int column, const QString& text) {
    report([callback = onEdited_, key = row.Key, column, text] {
      if (callback) callback(key, column, text);
    });
  };
  OnEdit([this] { runReports(); });
  fitColumns();
}

CListCtrl::~CListCtrl() = default;

// What the operator does

void CListCtrl::report(std::function<void()> call) {
  reports_.push_back(std::move(call));
  setEdited();
}

void CListCtrl::runReports() {
  const QPointer<CListCtrl> self(this);
  for (const auto& report : std::exchange(reports_, {})) {
    report();
    if (!self) return;
  }
}

void CListCtrl::reportSelection(const QItemSelection& rows, bool isSelected) {
  bool hasRows = false;
  for (const QModelIndex& index : rows.indexes()) {
    const SListRow* const row = index.column() == 0 ? model_->GetRow(index) : nullptr;
    if (!row) continue;
    hasRows = true;
    if (isSelected && !settings_.MultiSelect) selection_.clear();  // also of a row that is not there now
    if (isSelected) {
      selection_.insert(row->Key);
    } else {
      selection_.erase(row->Key);
    }
    report([callback = onSelected_, key = row->Key, isSelected] {
      if (callback) callback(key, isSelected);
    });
  }
  // The state may see it otherwise and be unchanged, so the list asks it in any case.
  if (hasRows && showSelection_) report(showSelection_);
}

bool CListCtrl::viewportEvent(QEvent* event) {
  const QPointer<QObject> self(this);
  ++eventDepth_;
  const bool isHandled = QTreeView::viewportEvent(event);
  if (self && --eventDepth_ == 0) ReportEdit();
  return isHandled;
}

void CListCtrl::mouseDoubleClickEvent(QMouseEvent* event) {
  QTreeView::mouseDoubleClickEvent(event);
  const QModelIndex index = indexAt(event->position().toPoint());
  const SListRow* const row = model_->GetRow(index);
  if (!row || row->IsLast || event->button() != Qt::LeftButton) return;
  if (index.flags() & Qt::ItemIsEditable) return edit(index);
  report([callback = onActivated_, key = row->Key] {
    if (callback) callback(key);
  });
}

void CListCtrl::keyPressEvent(QKeyEvent* event) {
  const SListRow* const row = model_->GetRow(currentIndex());
  if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
    const bool isSelected = row && selection_.contains(row->Key);
    if (!isSelected || !onActivated_) return event->ignore();  // for the default button
    return report([callback = onActivated_, key = row->Key] { callback(key); });
  }
  if (row && event->key() == Qt::Key_F2) {  // goes through the cells with choices
    for (int step = 1; step <= model_->columnCount(); ++step) {
      const int column = (editedColumn_ + step) % model_->columnCount();
      if (currentIndex().siblingAtColumn(column).flags() & Qt::ItemIsEditable) return BeginComboEdit(row->Key, column);
    }
  }
  // Qt would begin with the second row. From a heading it finds the way.
  const bool isOnHeading = currentIndex().isValid() && !(currentIndex().flags() & Qt::ItemIsSelectable);
  const bool isForward = (event->key() == Qt::Key_Down && !isOnHeading) || event->key() == Qt::Key_Home;
  const bool isBackward = (event->key() == Qt::Key_Up && !isOnHeading) || event->key() == Qt::Key_End;
  if ((isForward || isBackward) && GetSelection().empty()) return FocusFirstOrLastItem(isForward);
  QTreeView::keyPressEvent(event);
}

void CListCtrl::BeginComboEdit(const QString& key, int column) {
  const QModelIndex index = FindIndex(key).siblingAtColumn(column);
  if (!(index.flags() & Qt::ItemIsEditable)) return;
  editedColumn_ = column;
  scrollTo(index);
  edit(index);
}

void CListCtrl::contextMenuEvent(QContextMenuEvent* event) {
  if (!onContextMenu_) return;
  const bool isMouse = event->reason() == QContextMenuEvent::Mouse;
  const QModelIndex index = isMouse ? indexAt(event->pos()) : currentIndex();
  const SListRow* const row = model_->GetRow(index);
  if (row && row->IsLast) return;
  const QPoint place = isMouse ? event->globalPos() : viewport()->mapToGlobal(visualRect(index).bottomLeft());
  if (QMenu* const menu = onContextMenu_(row ? row->Key : QString())) menu->popup(place);
}

void CListCtrl::FocusFirstOrLastItem(bool isFirst) {
  if (model_->GetContent().Rows.empty()) return;
  if (GetSelection().empty()) {
    QModelIndex found;
    model_->ForEachRow([&](const QModelIndex& index, const SListRow& row) {
      if (!row.IsLast && !isInCollapsedGroup(index) && (!isFirst || !found.isValid())) found = index;
    });
    setCurrentIndex(found);
  }
  setFocus();
}

// Content

void CListCtrl::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) {
  QTreeView::closeEditor(editor, hint);
  if (waitingContent_) SetContent(*std::exchange(waitingContent_, std::nullopt));
}

void CListCtrl::SetContent(SListContent content) {
  if (state() == EditingState) {  // new rows would close the choices under the operator's hand
    waitingContent_ = std::move(content);
    return;
  }
  const int x = horizontalScrollBar()->value(), y = verticalScrollBar()->value();
  const SListRow* const currentRow = model_->GetRow(currentIndex());
  const QString currentKey = currentRow ? currentRow->Key : QString();
  const QString currentGroup = model_->IsGroup(currentIndex()) ? currentIndex().data().toString() : QString();
  isFilling_ = true;
  model_->SetContent(std::move(content));

  const auto& groups = model_->GetContent().Groups;
  setRootIsDecorated(!groups.empty());
  expandAll();
  setCurrent(FindIndex(currentKey));
  for (size_t i = 0; i < groups.size(); ++i) {
    const QModelIndex heading = model_->GetGroupIndex(static_cast<int>(i));
    setFirstColumnSpanned(heading.row(), {}, true);
    if (collapsed_.contains(groups[i].Name) && groups[i].IsCollapsible) collapse(heading);
    if (!currentGroup.isEmpty() && groups[i].Name == currentGroup) setCurrent(heading);
  }
  showRowState();
  fitColumns();
  doItemsLayout();
  horizontalScrollBar()->setValue(x);
  verticalScrollBar()->setValue(y);
  isFilling_ = false;
  if (onChange_) onChange_();
}

void CListCtrl::SetSelection(const std::set<QString>& keys) {
  // Neither what the operator has just selected, nor the old selection that a state insists on.
  const bool isNews = keys != selection_ && keys != givenSelection_;
  selection_ = givenSelection_ = keys;
  isFilling_ = true;
  showRowState();
  const SListRow* const current = model_->GetRow(currentIndex());
  if (isNews && !keys.empty() && !(current && keys.contains(current->Key))) {
    if (const QModelIndex first = FindIndex(GetSelectedKey()); !isInCollapsedGroup(first)) setCurrent(first);
  }
  isFilling_ = false;
  if (onChange_) onChange_();
}

/// Where the keys go on from. Qt brings it into view, and opens its group for that.
void CListCtrl::setCurrent(const QModelIndex& index) {
  if (index.isValid()) selectionModel()->setCurrentIndex(index, QItemSelectionModel::NoUpdate);
}

bool CListCtrl::isInCollapsedGroup(const QModelIndex& row) const {
  return row.parent().isValid() && !isExpanded(row.parent());
}

/// Selects exactly the rows of `selection_`.
void CListCtrl::showRowState() {
  QItemSelection selection;
  QModelIndex first, last;
  const auto take = [&] {
    if (first.isValid()) selection.append(QItemSelectionRange(first, last.siblingAtColumn(model_->columnCount() - 1)));
    first = {};
  };
  model_->ForEachRow([&](const QModelIndex& index, const SListRow& row) {
    if (!selection_.contains(row.Key) || row.IsLast) return take();
    if (first.isValid() && first.internalId() != index.internalId()) take();
    if (!first.isValid()) first = index;
    last = index;
  });
  take();
  selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
}

std::set<QString> CListCtrl::GetSelection() const {
  std::set<QString> keys;
  for (const SListRow& row : model_->GetContent().Rows) {
    if (selection_.contains(row.Key)) keys.insert(row.Key);
  }
  return keys;
}

QString CListCtrl::GetSelectedKey() const {
  QString key;
  model_->ForEachRow([&](const QModelIndex&, const SListRow& row) {
    if (key.isEmpty() && selection_.contains(row.Key)) key = row.Key;
  });
  return key;
}

const SListRow* CListCtrl::FindRow(const QString& key) const { return model_->GetRow(FindIndex(key)); }

QModelIndex CListCtrl::FindIndex(const QString& key) const {
  if (key.isEmpty()) return {};  // stands for no row, though the "..." at the end of a list has no key either
  QModelIndex found;
  model_->ForEachRow([&](const QModelIndex& index, const SListRow& row) {
    if (row.Key == key) found = index;
  });
  return found;
}

bool CListCtrl::isCollapsible(const QModelIndex& group) const {
  const auto& groups = model_->GetContent().Groups;
  const auto place = static_cast<size_t>(group.row());
  return model_->IsGroup(group) && place < groups.size() && groups[place].IsCollapsible;
}

// Look

/// Widths only grow: while the operator filters a list, its columns stay where they are.
void CListCtrl::fitColumns() {
  const QFontMetrics font = fontMetrics();
  const int margin = 2 * (style()->pixelMetric(QStyle::PM_FocusFrameHMargin, nullptr, this) + 4);
  const int icon = style()->pixelMetric(QStyle::PM_SmallIconSize) + 4;
  widths_.resize(static_cast<size_t>(model_->columnCount()));
  for (size_t column = 0; column < widths_.size(); ++column) {
    int& width = widths_[column];
    const int indent = column == 0 && rootIsDecorated() ? 2 * indentation() : 0;
    qsizetype longest = 0;
    int samples = 0;  // measuring is what takes the time: of the texts that are about as long as the longest, some do
    for (const SListRow& row : model_->GetContent().Rows) {
      if (column >= row.Cells.size()) continue;
      const SListCell& cell = row.Cells[column];
      if (cell.Text.size() + 2 < longest || (cell.Text.size() <= longest && ++samples > 16)) continue;
      longest = std::max(longest, cell.Text.size());
      width = std::max(width, indent + font.horizontalAdvance(cell.Text) + margin + (cell.Icon.isEmpty() ? 0 : icon));
    }
  }
  showWidths();
}

/// As cells and headings need them. Where the columns that are to be in sight lack room, the headings are cut first,
/// then the texts of the inner columns, then those of the first and last; none beyond recognition.
std::vector<int> CListCtrl::chooseWidths() const {
  constexpr int c_leastHeadingLetters = 4, c_leastTextLetters = 9;
  std::vector<int> widths = widths_;
  for (size_t column = 0; column < widths.size(); ++column) {
    widths[column] = std::max(widths[column], header()->sectionSizeHint(static_cast<int>(column)));
  }
  const size_t count = std::min(widths.size(), static_cast<size_t>(settings_.ColumnsInSight));
  int excess = std::reduce(widths.data(), widths.data() + count) - viewport()->width();
  const auto squeeze = [&](const std::function<int(size_t column)>& getLeast) {
    std::vector<int> spare(count);
    for (size_t column = 0; column < count; ++column) spare[column] = widths[column] - getLeast(column);
    for (; excess > 0; --excess) {
      const auto most = std::ranges::max_element(spare);
      if (most == spare.end() || *most <= 0) return;
      --*most;
      --widths[static_cast<size_t>(most - spare.begin())];
    }
  };
  const int letter = fontMetrics().horizontalAdvance('x');
  std::vector<int> least(count, c_leastTextLetters * letter);  // and what stands before the text
  for (size_t column = 0; column < count; ++column) {
    const bool hasIcons = std::ranges::any_of(model_->GetContent().Rows, [&](const SListRow& row) {
      return column < row.Cells.size() && !row.Cells[column].Icon.isEmpty();
    });
    if (hasIcons) least[column] += style()->pixelMetric(QStyle::PM_SmallIconSize);
    if (column == 0 && rootIsDecorated()) least[column] += 2 * indentation();
  }
  squeeze([&](size_t column) { return std::max(widths_[column], c_leastHeadingLetters * letter); });
  squeeze([&](size_t column) { return column == 0 || column + 1 == count ? widths[column] : least[column]; });
  squeeze([&](size_t column) { return least[column]; });
  return widths;
}

/// The last column reaches to the border.
void CListCtrl::showWidths() {
  if (hasOwnWidths_ || widths_.empty()) return;
  isFitting_ = true;
  const std::vector<int> widths = chooseWidths();
  for (size_t column = 0; column < widths.size(); ++column) {
    header()->resizeSection(static_cast<int>(column), widths[column]);
  }
  const int last = header()->logicalIndex(header()->count() - 1);
  header()->resizeSection(last, header()->sectionSize(last) + std::max(0, viewport()->width() - header()->length()));
  isFitting_ = false;
}

void CListCtrl::resizeEvent(QResizeEvent* event) {
  QTreeView::resizeEvent(event);
  showWidths();
}

void CListCtrl::drawBranches(QPainter* painter, const QRect& rect, const QModelIndex& index) const {
  if (isCollapsible(index)) QTreeView::drawBranches(painter, rect, index);
}

void CListCtrl::paintEvent(QPaintEvent* event) {
  QTreeView::paintEvent(event);
  const SListContent& content = model_->GetContent();
  if (!content.Rows.empty()) return;
  QPainter painter(viewport());
  painter.setPen(palette().color(QPalette::PlaceholderText));
  painter.drawText(viewport()->rect().adjusted(8, 8, -8, -8), Qt::AlignCenter | Qt::TextWordWrap,
                   content.EmptyText.isEmpty() ? settings_.EmptyText : content.EmptyText);
}

// CItemListCtrl

CItemListCtrl::CItemListCtrl(const CListCtrl::Settings& settings, Commands commands)
    : commands_(std::move(commands)), list_(*new CListCtrl(settings)) {
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  auto* const add = new CButtonCtrl("New...", commands_.New);
  edit_ = new CButtonCtrl("Edit...", [this] { call(commands_.Edit); });
  delete_ = new CButtonCtrl("Delete", [this] { call(commands_.Delete); });

  CLayouter& layout = *new CLayouter(this);
  layout.BeginHorizontal().Add(&list_);
  layout.BeginVertical().SetMargins(LayoutHorizontalGap).SetAlignment(EAlignment::TopCenter);
  layout.Add(add);
  layout.Add(edit_).SetMargins(LayoutVerticalGap);
  layout.Add(delete_).SetMargins(LayoutVerticalGap);

  setFocusProxy(&list_);
  list_.OnItemActivated([this](const QString&) { call(commands_.Edit); });
  list_.onChange_ = [this] {
    selectNewRow();
    updateButtons();
  };
  updateButtons();
}

void CItemListCtrl::call(const std::function<void(const QString&)>& command) {
  const QString key = list_.GetSelectedKey();
  const auto copy = command;  // the page may go
  if (!key.isEmpty() && copy) copy(key);
}

void CItemListCtrl::keyPressEvent(QKeyEvent* event) {
  if (event->key() != Qt::Key_Delete || !delete_->isEnabled()) return QWidget::keyPressEvent(event);
  RunGuarded([this] { call(commands_.Delete); });
}

void CItemListCtrl::selectNewRow() {
  std::set<QString> keys;
  for (const SListRow& row : list_.model_->GetContent().Rows) keys.insert(row.Key);
  const auto before = std::exchange(keys_, keys);
  if (!before) return;
  std::erase_if(keys, [&](const QString& key) { return before->contains(key); });
  if (keys.size() == 1) list_.SetSelection(keys);
}

void CItemListCtrl::updateButtons() {
  const QString key = list_.GetSelectedKey();
  edit_->setEnabled(!key.isEmpty());
  delete_->setEnabled(!key.isEmpty() && (!commands_.CanDelete || commands_.CanDelete(key)));
}

}  // namespace ReactiveMFC
