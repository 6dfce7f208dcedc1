#include "builder/reactivemfc/StaticCtrl.h"

#include <QPainter>
#include <QStyle>

#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/VisualManager.h"

namespace ReactiveMFC {

CStaticCtrl::CStaticCtrl(const QString& text, const Settings& settings) : settings_(settings) {
  setTextFormat(Qt::PlainText);
  setText(text);
  setSizePolicy(settings.AutoWidth ? QSizePolicy::Fixed : QSizePolicy::Preferred, QSizePolicy::Fixed);
  QFont own;  // only what is set here differs from the window's font
  if (settings.Bold || settings.IsHeading) own.setBold(true);
  if (settings.FontHeight > 0) own.setPixelSize(settings.FontHeight);
  setFont(own);
  if (settings.TextColor.isValid()) showColors();
}

QPalette CStaticCtrl::getPlainPalette() const {
  QPalette colors;
  if (settings_.TextColor.isValid()) colors.setColor(QPalette::WindowText, settings_.TextColor);
  return colors;
}

void CStaticCtrl::SetValue(const QString& value) {
  if (value == text()) return;
  setText(value);
  updateGeometry();
}

QSize CStaticCtrl::sizeHint() const {
  const QFontMetrics font = fontMetrics();
  return {font.horizontalAdvance(text()) + 2 * c_textPadding + 1, font.height() + 2 * c_textPadding};
}

QSize CStaticCtrl::minimumSizeHint() const {
  return settings_.AutoWidth ? sizeHint() : QSize(2 * c_textPadding, sizeHint().height());
}

void CStaticCtrl::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  if (settings_.IsHeading) painter.fillRect(rect(), GetHeadingColor(palette()));
  const QRect inside = rect().adjusted(c_textPadding, 0, -c_textPadding, 0);
  const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, inside.width());
  style()->drawItemText(&painter, inside, Qt::AlignLeft | Qt::AlignVCenter, palette(), isEnabled(), shown,
                        QPalette::WindowText);
}

}  // namespace ReactiveMFC
