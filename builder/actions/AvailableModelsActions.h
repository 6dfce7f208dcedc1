#pragma once

#include <QStringList>

class CVNBState;

/// Lists the model files whose titles contain the filter.
struct CSetFilterOfAvailableModelsAction {
  QString filter;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Enter was pressed in the filter, or a barcode scanned: in barcode mode the models of that id are added.
struct CConfirmFilterOfAvailableModelsAction {
  void Execute(CVNBState&) const;
};

struct CRefreshAvailableModelsAction {
  void Execute(CVNBState&) const;
};

/// Selecting files takes the selection from the models on the platform.
struct CSelectAvailableModelsAction {
  QStringList keys;  ///< see `CAvailableModels::SItem::GetKey`
  bool select;

  QString Describe() const;
  void Execute(CVNBState&) const;
};
