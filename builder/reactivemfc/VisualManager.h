#pragma once

#include <QProxyStyle>

namespace ReactiveMFC {

/// The look of the whole program: `QApplication::setStyle(new CVisualManager)`. The caption of the pane with the focus
/// is blue, the others are grey.
class CVisualManager : public QProxyStyle {
 public:
  CVisualManager();

  void drawControl(ControlElement, const QStyleOption*, QPainter*, const QWidget*) const override;
  void drawPrimitive(PrimitiveElement, const QStyleOption*, QPainter*, const QWidget*) const override;
};

}  // namespace ReactiveMFC
