#pragma once

#include <QPlainTextEdit>

#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

/// A field of several lines.
class CMultiLineEditCtrl : public TStateControl<QPlainTextEdit> {
 public:
  explicit CMultiLineEditCtrl(bool isReadOnly = false);

  static constexpr bool c_isChoice = false;
  bool GetValue(QString& value) const;
  void SetValue(const QString& value);

 private:
  bool isFilling_ = false;
};

}  // namespace ReactiveMFC
