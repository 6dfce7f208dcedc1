#pragma once

#include <QLabel>

#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

/// A line of text, cut with "..." where it does not fit.
class CStaticCtrl : public TStateControl<QLabel> {
 public:
  struct Settings {
    bool IsHeading = false;  // begins a section: on a band of its own
    bool AutoWidth = false;  // as wide as its text, instead of as wide as there is room
    bool Bold = false;
    int FontHeight = 0;  // in pixels; 0: that of the window
    QColor TextColor;
  };
  CStaticCtrl(const QString& text, const Settings& settings);
  explicit CStaticCtrl(const QString& text = {}) : CStaticCtrl(text, Settings()) {}

  void SetValue(const QString& value);
  void Clear() { SetValue({}); }
  QSize minimumSizeHint() const override;
  QSize sizeHint() const override;

 protected:
  void paintEvent(QPaintEvent*) override;
  QPalette getPlainPalette() const override;
  QPalette::ColorRole getBackgroundRole() const override { return QPalette::Window; }

 private:
  const Settings settings_;
};

}  // namespace ReactiveMFC
