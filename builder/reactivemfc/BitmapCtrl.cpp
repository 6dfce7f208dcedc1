#include "builder/reactivemfc/BitmapCtrl.h"

#include <QPainter>

#include "builder/reactivemfc/Icons.h"

namespace ReactiveMFC {

CBitmapCtrl::CBitmapCtrl(const QString& picture, const QSize& size) : picture_(GetIcon(picture)), size_(size) {
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void CBitmapCtrl::SetBitmap(const QString& picture) {
  picture_ = GetIcon(picture);
  update();
}

void CBitmapCtrl::SetBitmap(const QPixmap& picture) {
  picture_ = picture;
  update();
}

void CBitmapCtrl::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  picture_.paint(&painter, rect());
}

}  // namespace ReactiveMFC
