#include "builder/reactivemfc/VisualManager.h"

#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QPainter>
#include <QStyleFactory>
#include <QStyleOption>
#include <algorithm>
#include <cmath>

namespace ReactiveMFC {

/// A line around the place, one device pixel wide. At a scale of 150 % Qt's own line lies half outside and is lost.
static void DrawFrame(QPainter& painter, const QRect& place, const QColor& color) {
  const QTransform toPixels = painter.combinedTransform(), back = toPixels.inverted();
  const QRectF pixels = toPixels.mapRect(QRectF(place));
  const double left = std::ceil(pixels.left()), right = std::floor(pixels.right());
  const double top = std::ceil(pixels.top()), bottom = std::floor(pixels.bottom());
  const double width = std::max(1.0, std::floor(toPixels.m11()));
  for (const QRectF& line : {QRectF(left, top, right - left, width), QRectF(left, bottom - width, right - left, width),
                             QRectF(left, top, width, bottom - top), QRectF(right - width, top, width, bottom - top)}) {
    painter.fillRect(back.mapRect(line), color);
  }
}

bool IsDark(const QPalette& colors) { return colors.color(QPalette::Window).lightness() < 128; }

QColor GetFrameColor(const QPalette& colors) {
  const QColor window = colors.color(QPalette::Window);
  return IsDark(colors) ? window.lighter(160) : window.darker(135);
}

QColor GetHeadingColor(const QPalette& colors) {
  const QColor window = colors.color(QPalette::Window);
  return IsDark(colors) ? window.lighter(140) : window;
}

CVisualManager::CVisualManager() : QProxyStyle(QStyleFactory::create("fusion")) {}

void CVisualManager::polish(QPalette& colors) {
  QProxyStyle::polish(colors);
  const bool isDark = IsDark(colors);
  colors.setColor(QPalette::Highlight, QColor(0, 120, 215));
  colors.setColor(QPalette::HighlightedText, Qt::white);
  colors.setColor(QPalette::Link, isDark ? QColor(100, 170, 240) : QColor(0, 90, 180));
  // What is greyed must still be read: models in use, fields that cannot be changed.
  const QColor gray = isDark ? QColor(150, 155, 160) : QColor(115, 118, 122);
  for (const auto role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText}) {
    colors.setColor(QPalette::Disabled, role, gray);
  }
  colors.setColor(QPalette::PlaceholderText, gray);
}

void CVisualManager::polish(QWidget* widget) {
  QProxyStyle::polish(widget);
  if (widget->inherits("QTipLabel")) static_cast<QLabel*>(widget)->setTextFormat(Qt::PlainText);
}

void CVisualManager::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                                 const QWidget* widget) const {
  const auto* const item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
  if (element == CE_MenuItem && item && qobject_cast<const QComboBox*>(widget)) {
    // What follows a tab is drawn where menus have their keys, and a drop-down list leaves no room there.
    QStyleOptionMenuItem entry = *item;
    entry.reservedShortcutWidth = entry.fontMetrics.horizontalAdvance(entry.text.section('\t', 1));
    return QProxyStyle::drawControl(element, &entry, painter, widget);
  }
  QProxyStyle::drawControl(element, option, painter, widget);
  if (element == CE_MenuItem && option->state & State_Selected && !(option->state & State_Enabled)) {
    DrawFrame(*painter, option->rect, GetFrameColor(option->palette));
  }
}

void CVisualManager::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                                   const QWidget* widget) const {
  if (element == PE_Frame || element == PE_FrameDockWidget)
    return DrawFrame(*painter, option->rect, GetFrameColor(option->palette));
  if (element == PE_PanelItemViewItem && option->state & State_Selected) {
    return painter->fillRect(option->rect, option->palette.brush(QPalette::Highlight));
  }
  if (element != PE_IndicatorBranch || !(option->state & State_Children)) {
    if (element != PE_IndicatorBranch) QProxyStyle::drawPrimitive(element, option, painter, widget);
    return;
  }
  // A chevron, up while the group is open.
  const QPointF center = QRectF(option->rect).center();
  const qreal half = std::min(option->rect.width(), option->rect.height()) / 4.0;
  const qreal tip = option->state & State_Open ? -half / 2 : half / 2;
  painter->save();
  painter->setRenderHint(QPainter::Antialiasing);
  painter->setPen(QPen(option->palette.color(QPalette::Text), 1.3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter->drawPolyline(
      QPolygonF({center + QPointF(-half, -tip), center + QPointF(0, tip), center + QPointF(half, -tip)}));
  painter->restore();
}

int CVisualManager::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                              QStyleHintReturn* result) const {
  return hint == SH_Menu_AllowActiveAndDisabled ? true : QProxyStyle::styleHint(hint, option, widget, result);
}

int CVisualManager::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
  constexpr int c_floatingFrameWidth = 4;
  return metric == PM_DockWidgetFrameWidth ? c_floatingFrameWidth : QProxyStyle::pixelMetric(metric, option, widget);
}

QRect CVisualManager::subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const {
  const QRect place = QProxyStyle::subElementRect(element, option, widget);
  const auto* const frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
  const bool isEdit = element == SE_LineEditContents && frame && frame->lineWidth > 0;
  return isEdit ? place.adjusted(2, 0, -2, 0) : place;
}

QSize CVisualManager::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                                       const QWidget* widget) const {
  QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
  if (option && (type == CT_LineEdit || type == CT_ComboBox || type == CT_PushButton)) {
    size.setHeight(std::max(contents.height(), option->fontMetrics.height() + 10));
  }
  if (option && type == CT_PushButton) size.rwidth() += 10;
  if (option && type == CT_ItemViewItem) size.setHeight(std::max(size.height(), option->fontMetrics.height() + 5));
  return size;
}

}  // namespace ReactiveMFC
