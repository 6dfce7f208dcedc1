#pragma once

#include <QIcon>
#include <QWidget>

namespace ReactiveMFC {

/// A picture by name (see Icons.h), sharp at any size, or one that the program has made.
class CBitmapCtrl : public QWidget {
 public:
  CBitmapCtrl(const QString& picture, const QSize& size);
  void SetBitmap(const QString& picture);
  void SetBitmap(const QPixmap& picture);
  QSize sizeHint() const override { return size_; }

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  QIcon picture_;
  const QSize size_;
};

}  // namespace ReactiveMFC
