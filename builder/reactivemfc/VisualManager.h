#pragma once

#include <QProxyStyle>

namespace ReactiveMFC {

bool IsDark(const QPalette& colors);  // light letters on a dark window
QColor GetFrameColor(const QPalette& colors);
QColor GetHeadingColor(const QPalette& colors);  // of the band behind a heading

/// The look of the whole program: `QApplication::setStyle(new CVisualManager)`.
class CVisualManager : public QProxyStyle {
 public:
  CVisualManager();

  using QProxyStyle::polish;
  void polish(QPalette& colors) override;
  /// Tool tips show names and paths from outside: their texts are never taken for markup.
  void polish(QWidget* widget) override;
  void drawControl(ControlElement, const QStyleOption*, QPainter*, const QWidget*) const override;
  void drawPrimitive(PrimitiveElement, const QStyleOption*, QPainter*, const QWidget*) const override;
  /// A greyed menu entry can be pointed at, so that the status bar can say what it does or why it is greyed.
  int styleHint(StyleHint, const QStyleOption*, const QWidget*, QStyleHintReturn*) const override;
  /// Floating panes have no frame of the window manager; their own is wide enough to be dragged.
  int pixelMetric(PixelMetric, const QStyleOption*, const QWidget*) const override;
  /// The texts in edits begin where those in combo boxes do.
  QRect subElementRect(SubElement, const QStyleOption*, const QWidget*) const override;
  /// Edits, lists and buttons are of one height, so that they stand well side by side.
  QSize sizeFromContents(ContentsType, const QStyleOption*, const QSize&, const QWidget*) const override;
};

}  // namespace ReactiveMFC
