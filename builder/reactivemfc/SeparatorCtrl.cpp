#include "builder/reactivemfc/SeparatorCtrl.h"

#include <QPainter>

#include "builder/reactivemfc/VisualManager.h"

namespace ReactiveMFC {

CSeparatorCtrl::CSeparatorCtrl(const Settings& settings) : settings_(settings) {
  setSizePolicy(settings.Horizontal ? QSizePolicy::Preferred : QSizePolicy::Fixed,
                settings.Horizontal ? QSizePolicy::Fixed : QSizePolicy::Preferred);
}

QSize CSeparatorCtrl::sizeHint() const {
  const int thickness = settings_.Thickness > 0 ? settings_.Thickness : fontMetrics().height();
  return {thickness, thickness};
}

void CSeparatorCtrl::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  const QColor line = settings_.LineColor.isValid() ? settings_.LineColor : GetFrameColor(palette());
  if (settings_.Pattern == Settings::Solid) return painter.fillRect(rect(), line);

  QImage pattern(16, 16, QImage::Format_ARGB32);
  pattern.fill(Qt::transparent);
  for (int y = 0; y < 16; ++y) {
    for (int x = 0; x < 16; ++x) {
      const int place = settings_.Pattern == Settings::VerticalStripes     ? x
                        : settings_.Pattern == Settings::HorizontalStripes ? y
                                                                           : (x + y) % 16;
      if (place < 8) pattern.setPixelColor(x, y, line);
    }
  }
  painter.fillRect(rect(), QBrush(pattern));
}

}  // namespace ReactiveMFC
