#pragma once

#include <QUuid>
#include <set>

#include "builder/framework/Operator.h"
#include "builder/framework/PropletData.h"
#include "foundation/base/Text.h"

// What several actions say about themselves, and to the operator.

/// " [uuid='...']" for each model.
inline QString DescribeModels(const std::set<QUuid>& models) {
  QString text;
  for (const QUuid& model : models) text += Text(" [uuid='%s']", model);
  return text;
}

/// " [key='value']" for each value.
inline QString DescribeValues(const vns::KvPropletData& values) {
  QString text;
  for (const auto& [key, value] : values) text += Text(" [%s='%s']", key, value.ConvertTo<QString>());
  return text;
}

inline void ShowError(const QString& text) { Operator().Ask(EIcon::Error, "VNBuilder", text); }
