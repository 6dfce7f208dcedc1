#pragma once

#include <QLabel>

#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

/// Says in words what is the matter with a value, for windows where the tool tip of its field would come too late:
///
///     form.Add(new CValidationCtrl, &CExportOptions::PlatformPathValidation, nullptr);
class CValidationCtrl : public TStateControl<QLabel> {
 public:
  CValidationCtrl();
  void SetValue(const CStateValidation& value);
  QSize minimumSizeHint() const override;
  QSize sizeHint() const override;

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  QString icon_;
};

}  // namespace ReactiveMFC
