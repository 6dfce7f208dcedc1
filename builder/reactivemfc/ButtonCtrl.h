#pragma once

#include <QPushButton>
#include <functional>

namespace ReactiveMFC {

/// A push button.
class CButtonCtrl : public QPushButton {
 public:
  struct Settings {
    QString Icon;  // name of a picture, see Icons.h
    enum EImagePosition { Above, Right, Left } ImagePosition = Left;
    bool TabStop = true;
  };
  /// The window that the button stands in may be closed or destroyed in the callback.
  CButtonCtrl(const QString& text, std::function<void()> onClick, const Settings& settings);
  explicit CButtonCtrl(const QString& text, std::function<void()> onClick = {})
      : CButtonCtrl(text, std::move(onClick), Settings()) {}

  void OnClick(std::function<void()> onClick) { onClick_ = std::move(onClick); }
  QSize sizeHint() const override;

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  const Settings::EImagePosition imagePosition_;
  std::function<void()> onClick_;
};

}  // namespace ReactiveMFC
