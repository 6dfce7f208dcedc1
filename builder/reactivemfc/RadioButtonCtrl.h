#pragma once

#include <QRadioButton>

#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

/// One of several choices. Bind it to whether it is the present one; it reports only that it has been chosen.
class CRadioButtonCtrl : public TStateControl<QRadioButton> {
 public:
  /// `isFirstInGroup`: the following ones up to the next first one belong to it.
  explicit CRadioButtonCtrl(const QString& text, bool isFirstInGroup = true);

  static constexpr bool c_isChoice = true;
  bool GetValue(bool& value) const;
  void SetValue(bool value);
  QSize sizeHint() const override;

 protected:
  void changeEvent(QEvent*) override;
  QPalette::ColorRole getBackgroundRole() const override { return QPalette::Window; }

 private:
  const bool isFirstInGroup_;
};

}  // namespace ReactiveMFC
