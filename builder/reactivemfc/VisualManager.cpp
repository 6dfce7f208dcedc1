#include "builder/reactivemfc/VisualManager.h"

#include <QApplication>
#include <QPainter>
#include <QStyleFactory>
#include <QStyleOptionDockWidget>

namespace ReactiveMFC {

CVisualManager::CVisualManager() : QProxyStyle(QStyleFactory::create("fusion")) {}

void CVisualManager::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                                 const QWidget* widget) const {
  const auto* const pane = qstyleoption_cast<const QStyleOptionDockWidget*>(option);
  if (element != CE_DockWidgetTitle || !pane) return QProxyStyle::drawControl(element, option, painter, widget);

  const bool isActive = widget && widget->isAncestorOf(QApplication::focusWidget());
  painter->fillRect(pane->rect, isActive ? QColor(0, 120, 215) : QColor(204, 204, 204));
  painter->setPen(isActive ? Qt::white : Qt::black);
  const QRect place = subElementRect(SE_DockWidgetTitleBarText, pane, widget).adjusted(4, 0, 0, 0);
  painter->drawText(place, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextSingleLine,
                    pane->fontMetrics.elidedText(pane->title, Qt::ElideRight, place.width()));
}

void CVisualManager::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                                   const QWidget* widget) const {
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

}  // namespace ReactiveMFC
