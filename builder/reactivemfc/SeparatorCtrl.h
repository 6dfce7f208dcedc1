#pragma once

#include <QWidget>

namespace ReactiveMFC {

/// A line or band between controls.
class CSeparatorCtrl : public QWidget {
 public:
  struct Settings {
    QColor LineColor;   // that of frames unless set
    int Thickness = 8;  // 0: as high as a line of text
    enum EPattern { Solid, VerticalStripes, HorizontalStripes, DiagonalStripes } Pattern = Solid;
    bool Horizontal = true;
  };
  explicit CSeparatorCtrl(const Settings& settings);
  QSize sizeHint() const override;

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  const Settings settings_;
};

}  // namespace ReactiveMFC
