#pragma once

#include <QAbstractItemModel>

#include "builder/reactivemfc/ListCtrl.h"

namespace ReactiveMFC {

/// The content of a list in the order in which it is shown. With groups, these are the top level and hold the rows.
class CListModel : public QAbstractItemModel {
 public:
  explicit CListModel(const CListCtrl::Settings& settings);

  void SetContent(SListContent content);
  const SListContent& GetContent() const { return content_; }

  bool IsGroup(const QModelIndex& index) const { return index.isValid() && index.internalId() == c_group; }
  /// Null for groups.
  const SListRow* GetRow(const QModelIndex& index) const;
  QModelIndex GetGroupIndex(int group) const { return createIndex(group, 0, c_group); }
  /// Calls back with the index of every row, in the order shown.
  void ForEachRow(const std::function<void(const QModelIndex&, const SListRow&)>& callback) const;

  /// What the operator does in a cell: checks a row, or takes one of the cell's choices. A choice changes nothing here,
  /// the state does.
  std::function<void(const SListRow&)> OnChecked;
  std::function<void(const SListRow&, int column, const QString& text)> OnChosen;

  QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
  QModelIndex parent(const QModelIndex& index) const override;
  int rowCount(const QModelIndex& parent = {}) const override;
  int columnCount(const QModelIndex& = {}) const override { return static_cast<int>(columns_.size()); }
  QVariant data(const QModelIndex& index, int role) const override;
  bool setData(const QModelIndex& index, const QVariant& value, int role) override;
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
  Qt::ItemFlags flags(const QModelIndex& index) const override;
  void sort(int column, Qt::SortOrder order) override;

 private:
  static constexpr quintptr c_group = ~quintptr(0);  // rows carry the number of their group
  // Scattered: Qt keeps selected rows in a table that gets slow when their indices are nearly the same.
  static constexpr quintptr c_scatter = 0x9E3779B1;
  QModelIndex makeIndex(size_t row, int column, size_t group) const {
    return createIndex(static_cast<int>(row), column, group * c_scatter);
  }
  static size_t GetGroup(const QModelIndex& row) { return row.internalId() / c_scatter; }
  size_t findRow(const QModelIndex& row) const { return order_[GetGroup(row)][static_cast<size_t>(row.row())]; }

  bool hasGroups() const { return !content_.Groups.empty(); }
  void Sort();

  const QStringList columns_;
  const bool hasCheckBoxes_;
  SListContent content_;
  std::vector<std::vector<size_t>> order_;  // by group, the rows as they are shown
  int sortColumn_ = 0;
  Qt::SortOrder sortOrder_ = Qt::AscendingOrder;
};

}  // namespace ReactiveMFC
