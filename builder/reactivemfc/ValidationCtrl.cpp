#include "builder/reactivemfc/ValidationCtrl.h"

#include <QPainter>
#include <QStyle>

#include "builder/reactivemfc/Icons.h"
#include "builder/reactivemfc/Layouter.h"

namespace ReactiveMFC {

CValidationCtrl::CValidationCtrl() {
  setTextFormat(Qt::PlainText);
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void CValidationCtrl::SetValue(const CStateValidation& value) {
  icon_ = value.Status == CStateValidation::Error ? "Error" : "Warning";
  setText(value.Message);
  setToolTip(value.Message);
}

QSize CValidationCtrl::sizeHint() const {
  const int height = fontMetrics().height() + 2 * c_textPadding;
  return {height + fontMetrics().horizontalAdvance(text()) + c_textPadding + 1, height};
}

QSize CValidationCtrl::minimumSizeHint() const { return {sizeHint().height(), sizeHint().height()}; }

void CValidationCtrl::paintEvent(QPaintEvent*) {
  if (text().isEmpty()) return;
  QPainter painter(this);
  const int size = fontMetrics().height();
  GetIcon(icon_).paint(&painter, QRect(0, (height() - size) / 2, size, size));
  const QRect inside = rect().adjusted(size + c_textPadding, 0, 0, 0);
  style()->drawItemText(&painter, inside, Qt::AlignLeft | Qt::AlignVCenter, palette(), isEnabled(),
                        fontMetrics().elidedText(text(), Qt::ElideRight, inside.width()), QPalette::WindowText);
}

}  // namespace ReactiveMFC
