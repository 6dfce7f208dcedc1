#pragma once

#include <QCheckBox>

#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

class CCheckBoxCtrl : public TStateControl<QCheckBox> {
 public:
  explicit CCheckBoxCtrl(const QString& text, bool isReadOnly = false);

  static constexpr bool c_isChoice = true;
  bool GetValue(bool& value) const;
  void SetValue(bool value) { setChecked(value); }
  void SetReadOnly(bool isReadOnly) { setEnabled(!isReadOnly); }
  QSize sizeHint() const override;

 protected:
  QPalette::ColorRole getBackgroundRole() const override { return QPalette::Window; }
};

}  // namespace ReactiveMFC
