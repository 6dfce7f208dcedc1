#include "builder/reactivemfc/ListModel.h"

#include <QApplication>
#include <QPalette>
#include <algorithm>

#include "builder/reactivemfc/Icons.h"

namespace ReactiveMFC {

namespace {

const SListCell& GetCell(const SListRow& row, int column) {
  static const SListCell empty;
  return static_cast<size_t>(column) < row.Cells.size() ? row.Cells[static_cast<size_t>(column)] : empty;
}

/// Below 0: a comes first.
int Compare(const SListCell& a, const SListCell& b) {
  if (a.SortKey.isValid() && b.SortKey.isValid()) {
    const QPartialOrdering order = QVariant::compare(a.SortKey, b.SortKey);
    return order == QPartialOrdering::Less ? -1 : order == QPartialOrdering::Greater;
  }
  return a.Text.compare(b.Text, Qt::CaseInsensitive);
}

}  // namespace

CListModel::CListModel(const CListCtrl::Settings& settings)
    : columns_(settings.Columns),
      hasCheckBoxes_(settings.CheckBoxes),
      sortOrder_(settings.SortDescending ? Qt::DescendingOrder : Qt::AscendingOrder) {}

void CListModel::SetContent(SListContent content) {
  beginResetModel();
  content_ = std::move(content);
  if (content_.Rows.empty()) content_.Groups.clear();  // the empty text takes their place
  Sort();
  endResetModel();
}

void CListModel::sort(int column, Qt::SortOrder order) {
  Q_EMIT layoutAboutToBeChanged();
  const QModelIndexList before = persistentIndexList();  // the selection, and the row with the focus
  std::vector<const SListRow*> rows;
  for (const QModelIndex& index : before) rows.push_back(GetRow(index));
  sortColumn_ = column;
  sortOrder_ = order;
  Sort();

  std::map<const SListRow*, QModelIndex> places;
  ForEachRow([&](const QModelIndex& index, const SListRow& row) { places[&row] = index; });
  QModelIndexList after;
  for (qsizetype i = 0; i < before.size(); ++i) {
    const auto place = places.find(rows[static_cast<size_t>(i)]);
    after << (place == places.end() ? before[i] : place->second.siblingAtColumn(before[i].column()));
  }
  changePersistentIndexList(before, after);
  Q_EMIT layoutChanged();
}

void CListModel::Sort() {
  order_.assign(std::max<size_t>(1, content_.Groups.size()), {});
  for (size_t i = 0; i < content_.Rows.size(); ++i) {
    const auto group = static_cast<size_t>(std::max(0, content_.Rows[i].Group));
    order_[std::min(group, order_.size() - 1)].push_back(i);
  }
  for (std::vector<size_t>& rows : order_) {
    std::ranges::stable_sort(rows, [this](size_t first, size_t second) {
      const SListRow &a = content_.Rows[first], &b = content_.Rows[second];
      if (a.IsLast != b.IsLast) return b.IsLast;
      int result = Compare(GetCell(a, sortColumn_), GetCell(b, sortColumn_));
      if (result == 0) result = Compare(GetCell(a, 0), GetCell(b, 0));
      return sortOrder_ == Qt::AscendingOrder ? result < 0 : result > 0;
    });
  }
}

const SListRow* CListModel::GetRow(const QModelIndex& index) const {
  if (!index.isValid() || IsGroup(index)) return nullptr;
  return &content_.Rows[findRow(index)];
}

void CListModel::ForEachRow(const std::function<void(const QModelIndex&, const SListRow&)>& callback) const {
  for (size_t group = 0; group < order_.size(); ++group) {
    for (size_t i = 0; i < order_[group].size(); ++i) {
      callback(makeIndex(i, 0, group), content_.Rows[order_[group][i]]);
    }
  }
}

bool CListModel::setData(const QModelIndex& index, const QVariant& value, int role) {
  if (!GetRow(index)) return false;
  SListRow& row = content_.Rows[findRow(index)];
  if (role == Qt::CheckStateRole) {
    row.IsChecked = value.toInt() == Qt::Checked;
    Q_EMIT dataChanged(index, index, {Qt::CheckStateRole});
    OnChecked(row);
  } else if (role == Qt::EditRole) {
    OnChosen(row, index.column(), value.toString());
  }
  return true;
}

QModelIndex CListModel::index(int row, int column, const QModelIndex& parent) const {
  if (!hasIndex(row, column, parent)) return {};
  if (parent.isValid()) return makeIndex(static_cast<size_t>(row), column, static_cast<size_t>(parent.row()));
  return createIndex(row, column, hasGroups() ? c_group : 0);
}

QModelIndex CListModel::parent(const QModelIndex& index) const {
  if (!index.isValid() || !hasGroups() || IsGroup(index)) return {};
  return GetGroupIndex(static_cast<int>(GetGroup(index)));
}

int CListModel::rowCount(const QModelIndex& parent) const {
  if (!parent.isValid())
    return static_cast<int>(hasGroups() ? content_.Groups.size() : order_.empty() ? 0 : order_[0].size());
  return IsGroup(parent) && parent.column() == 0 ? static_cast<int>(order_[static_cast<size_t>(parent.row())].size())
                                                 : 0;
}

QVariant CListModel::headerData(int section, Qt::Orientation orientation, int role) const {
  const bool isText = role == Qt::DisplayRole || role == Qt::ToolTipRole;  // a heading may be cut
  return orientation == Qt::Horizontal && isText ? columns_.value(section) : QVariant();
}

QVariant CListModel::data(const QModelIndex& index, int role) const {
  if (IsGroup(index)) {
    const SListGroup& group = content_.Groups[static_cast<size_t>(index.row())];
    if (index.column() > 0) return {};
    if (role == Qt::DisplayRole) return group.Name;
    if (role == Qt::DecorationRole && !group.Icon.isEmpty()) return GetIcon(group.Icon);
    if (role == Qt::FontRole) {
      QFont font = QApplication::font("QAbstractItemView");
      font.setBold(true);
      return font;
    }
    return {};
  }
  const SListRow* const row = GetRow(index);
  if (!row) return {};
  const SListCell& cell = GetCell(*row, index.column());
  switch (role) {
    case Qt::DisplayRole:
      return cell.Text;
    case Qt::ToolTipRole:
      return cell.Text.isEmpty() ? QVariant() : cell.Text;
    case Qt::AccessibleTextRole:  // a picture alone says nothing
      return cell.Text.isEmpty() ? cell.Icon : cell.Text;
    case Qt::DecorationRole:
      return cell.Icon.isEmpty() ? QVariant() : GetIcon(cell.Icon);
    case Qt::ForegroundRole:
      return row->IsGrey ? QVariant(QPalette().brush(QPalette::Disabled, QPalette::Text)) : QVariant();
    case Qt::CheckStateRole:
      if (!hasCheckBoxes_ || index.column() > 0 || row->IsLast) return {};
      return row->IsChecked ? Qt::Checked : Qt::Unchecked;
    default:
      return {};
  }
}

Qt::ItemFlags CListModel::flags(const QModelIndex& index) const {
  const SListRow* const row = GetRow(index);
  if (!row) return Qt::ItemIsEnabled;
  if (row->IsLast) return Qt::ItemIsEnabled | Qt::ItemNeverHasChildren;
  Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemNeverHasChildren;
  if (hasCheckBoxes_ && index.column() == 0) flags |= Qt::ItemIsUserCheckable;
  if (!GetCell(*row, index.column()).Choices.isEmpty()) flags |= Qt::ItemIsEditable;
  return flags;
}

}  // namespace ReactiveMFC
