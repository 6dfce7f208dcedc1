#include "builder/reactivemfc/PropletGridView.h"

#include <QApplication>
#include <QDialog>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>
#include <QStyledItemDelegate>
#include <algorithm>

#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/VisualManager.h"

namespace ReactiveMFC {

namespace {

constexpr double c_leastNameShare = 0.25, c_largestNameShare = 0.6;  // of the width
constexpr int c_leastRowsInSight = 3;
constexpr int c_swatchInset = 3;

/// The square at the left of a value cell.
QRect GetSwatchPlace(const QRect& cell) { return {cell.topLeft(), QSize(cell.height(), cell.height())}; }

/// What a swatch leaves of a value cell.
QRect GetTextPlace(const QRect& cell, const CPropletGridProperty& property) {
  return property.GetSwatch().isValid() ? cell.adjusted(cell.height(), 0, 0, 0) : cell;
}

}  // namespace

class CPropletGridView::CRow : public QTreeWidgetItem {
 public:
  explicit CRow(const KvPropletSchemaElement& element) : Property(CPropletGridProperty::Create(element)) {
    setText(NameColumn, element.GetCaption());
    setToolTip(NameColumn, element.GetDescription());
    if (const auto* const group = dynamic_cast<const KvPropletSchemaGroup*>(&element)) {
      for (const auto& child : *group) addChild(new CRow(*child));
    }
  }

  bool IsEditable() const { return Property->IsEnabled && Property->IsVisible && !Property->IsGroup(); }

  /// A disabled row can still become the current one, so that its description can be read.
  void ShowProperty() {
    const QString value = Property->FormatProperty();
    setText(ValueColumn, value);
    setToolTip(ValueColumn, value);
    setFlags(flags().setFlag(Qt::ItemIsEditable, IsEditable()));
    if (isHidden() == Property->IsVisible) setHidden(!Property->IsVisible);
  }

  const std::unique_ptr<CPropletGridProperty> Property;
};

/// Draws the cells and makes the editors, which see to their keys and values themselves.
class CPropletGridView::CDelegate : public QStyledItemDelegate {
 public:
  explicit CDelegate(CPropletGridView& view) : QStyledItemDelegate(&view), view_(view) {}

  void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    const CPropletGridProperty& property = *view_.getRow(index)->Property;
    QStyleOptionViewItem cell = option;
    cell.font.setBold(property.IsGroup());
    if (!property.IsEnabled)
      cell.palette.setBrush(QPalette::Text, cell.palette.brush(QPalette::Disabled, QPalette::Text));
    if (index.column() == ValueColumn && property.GetSwatch().isValid()) {
      const QRect swatch =
          GetSwatchPlace(cell.rect) - QMargins(c_swatchInset, c_swatchInset, c_swatchInset, c_swatchInset);
      painter->fillRect(swatch, Qt::black);
      painter->fillRect(swatch - QMargins(1, 1, 1, 1), property.GetSwatch());
      cell.rect = GetTextPlace(cell.rect, property);
    }
    QStyledItemDelegate::paint(painter, cell, index);
  }

  QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override {
    return view_.createEditor(*view_.getRow(index), parent);
  }
  void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& cell,
                            const QModelIndex& index) const override {
    editor->setGeometry(GetTextPlace(cell.rect, *view_.getRow(index)->Property));
  }
  void setEditorData(QWidget*, const QModelIndex&) const override {}
  void setModelData(QWidget*, QAbstractItemModel*, const QModelIndex&) const override {}

 protected:
  bool eventFilter(QObject*, QEvent*) override { return false; }

 private:
  CPropletGridView& view_;
};

CPropletGridView::CPropletGridView() {
  setHeaderLabels({"Property", "Value"});
  setHeaderHidden(true);
  setItemDelegate(new CDelegate(*this));
  setEditTriggers(NoEditTriggers);  // see `EditItem`
  setUniformRowHeights(true);
  setAllColumnsShowFocus(true);
  setIndentation(fontMetrics().height());
  setVerticalScrollMode(ScrollPerPixel);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

CPropletGridView::~CPropletGridView() {
  delete editor_;  // before its property, and before the focus moves on
}

// Rows

CPropletGridView::CRow* CPropletGridView::getRow(const QModelIndex& index) const {
  return static_cast<CRow*>(itemFromIndex(index));
}

void CPropletGridView::forEachRow(const std::function<void(CRow&)>& visit) const {
  const auto visitBelow = [&](const auto& self, const QTreeWidgetItem& parent) -> void {
    for (int i = 0; i < parent.childCount(); ++i) {
      visit(static_cast<CRow&>(*parent.child(i)));
      self(self, *parent.child(i));
    }
  };
  visitBelow(visitBelow, *invisibleRootItem());
}

void CPropletGridView::SetElements(const KvPropletSchemaElements& elements) {
  EndEditItem(false);
  clear();
  for (const auto& element : elements) addTopLevelItem(new CRow(*element));
  forEachRow([](CRow& row) { row.setFirstColumnSpanned(row.Property->IsGroup()); });
  expandAll();
  describe();
  fitNameColumn();
}

void CPropletGridView::UpdateProperties(const std::function<void(CPropletGridProperty&)>& update) {
  forEachRow([&](CRow& row) {
    const bool isEdited = editor_ && &editor_->GetProperty() == row.Property.get();
    const auto before = isEdited ? row.Property->GetCounts() : std::map<CbVariant, int>();
    update(*row.Property);
    if (isEdited && (!row.IsEditable() || row.Property->GetCounts() != before)) EndEditItem(false);
    row.ShowProperty();
  });
  viewport()->update();
}

QModelIndex CPropletGridView::FindValueCell(QStringView key) const {
  QModelIndex found;
  forEachRow([&](const CRow& row) {
    if (row.Property->GetKey() == key) found = indexFromItem(&row, ValueColumn);
  });
  return found;
}

// Editing

CPropletGridEditor* CPropletGridView::EditItem() {
  const CRow* const row = getRow(currentIndex());
  if (!editor_ && row && row->IsEditable() && isEnabled()) edit(indexFromItem(row, ValueColumn));
  if (editor_) editor_->SetPassive(false);
  return editor_;
}

void CPropletGridView::EndEditItem(bool takeOver) {
  if (!editor_) return;
  if (takeOver) {
    editor_->Finish();
  } else {
    editor_->Abandon();
  }
}

CPropletGridEditor* CPropletGridView::createEditor(CRow& row, QWidget* parent) {
  const auto take = [this, &row](const CbVariant& value) {
    row.Property->SetValue(value);
    row.ShowProperty();
    OnPropertyChanged(*row.Property);
  };
  return editor_ = new CPropletGridEditor(*row.Property,
                                          {.Take = take,
                                           .Comment = [this](const CStateValidation& comment) { describe(comment); },
                                           .Close = [this] { releaseEditor(); }},
                                          parent);
}

void CPropletGridView::releaseEditor() {
  QWidget* const editor = std::exchange(editor_, nullptr);
  if (editor->isAncestorOf(window()->focusWidget())) setFocus();  // also while another window is active
  closeEditor(editor, QAbstractItemDelegate::NoHint);
}

void CPropletGridView::describe(const CStateValidation& comment) {
  const CRow* const row = getRow(currentIndex());
  const QString description = row ? row->Property->GetElement().GetDescription() : QString();
  OnDescribe(comment.Status == CStateValidation::Valid ? CStateValidation{.Message = description} : comment);
}

void CPropletGridView::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
  EndEditItem(true);
  QTreeWidget::currentChanged(current, previous);
  describe();
}

void CPropletGridView::focusInEvent(QFocusEvent* event) {
  QTreeWidget::focusInEvent(event);
  // Grids may share their description. An editor that hands the focus back has just had its say.
  if (event->reason() != Qt::OtherFocusReason) describe();
}

void CPropletGridView::keyPressEvent(QKeyEvent* event) {
  const int key = event->key();
  const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
  if (isEnter && qobject_cast<QDialog*>(window())) return event->ignore();
  const bool opensMore = key == Qt::Key_F4 || (key == Qt::Key_Down && event->modifiers() & Qt::AltModifier);
  const bool opens = isEnter || key == Qt::Key_F2 || key == Qt::Key_Space;
  const bool isTyping = !event->text().isEmpty() && event->text().front().isPrint();
  // A key that an open editor has no use for comes here too.
  CPropletGridEditor* const editor = !editor_ && (opens || opensMore || isTyping) ? EditItem() : nullptr;
  if (!editor) return editor_ ? event->ignore() : QTreeWidget::keyPressEvent(event);
  if (opens) return editor->ShowChoices();
  QApplication::sendEvent(editor->focusProxy(), event);
}

void CPropletGridView::mouseReleaseEvent(QMouseEvent* event) {
  QTreeWidget::mouseReleaseEvent(event);
  const QPoint place = event->position().toPoint();
  const QModelIndex cell = indexAt(place);
  if (event->button() != Qt::LeftButton || cell.column() != ValueColumn || getRow(cell) != currentItem()) return;
  CPropletGridEditor* const editor = EditItem();
  if (!editor) return;
  const bool isOnSwatch = !GetTextPlace(visualRect(cell), editor->GetProperty()).contains(place);
  if (isOnSwatch) {
    editor->RunDialog();
  } else {
    editor->ShowChoices();
  }
}

// Look

/// As wide as the longest name, as long as the values keep some room.
void CPropletGridView::fitNameColumn() {
  int widest = 0;
  forEachRow([&](const CRow& row) {
    if (row.Property->IsGroup()) return;
    int width = fontMetrics().horizontalAdvance(row.text(NameColumn)) + 3 * c_textPadding;
    for (const QTreeWidgetItem* level = &row; level; level = level->parent()) width += indentation();
    widest = std::max(widest, width);
  });
  const int room = viewport()->width();
  setColumnWidth(NameColumn, std::clamp(widest, qRound(room * c_leastNameShare), qRound(room * c_largestNameShare)));
}

void CPropletGridView::resizeEvent(QResizeEvent* event) {
  QTreeWidget::resizeEvent(event);
  fitNameColumn();
}

/// Groups stand on a band; lines part the other rows, and their names from their values.
void CPropletGridView::drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const {
  const QColor band = GetHeadingColor(palette());
  const QRect row(0, option.rect.top(), viewport()->width(), option.rect.height());
  const bool isGroup = getRow(index)->Property->IsGroup();
  if (isGroup) painter->fillRect(row, band);
  QTreeWidget::drawRow(painter, option, index);
  if (isGroup) return;
  painter->fillRect(row.left(), row.bottom(), row.width(), 1, band);
  painter->fillRect(columnWidth(NameColumn) - 1, row.top(), 1, row.height(), band);
}

QSize CPropletGridView::minimumSizeHint() const {
  return {QTreeWidget::minimumSizeHint().width(), c_leastRowsInSight * (fontMetrics().height() + c_textPadding)};
}

}  // namespace ReactiveMFC
