#include "builder/reactivemfc/ButtonCtrl.h"

#include <QIcon>
#include <QStyle>
#include <QStyleOptionButton>
#include <QStylePainter>

#include "builder/reactivemfc/Icons.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

CButtonCtrl::CButtonCtrl(const QString& text, std::function<void()> onClick, const Settings& settings)
    : QPushButton(text), imagePosition_(settings.ImagePosition), onClick_(std::move(onClick)) {
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  if (!settings.Icon.isEmpty()) setIcon(GetIcon(settings.Icon));
  if (!settings.TabStop) setFocusPolicy(Qt::NoFocus);
  connect(this, &QPushButton::clicked, this, [this] {
    if (const auto callback = onClick_) RunGuarded(callback);  // which may destroy the button
  });
}

QSize CButtonCtrl::sizeHint() const {
  QSize size = QPushButton::sizeHint().expandedTo(GetMinimumButtonSize(*this));
  if (imagePosition_ == Settings::Above) size.rheight() += iconSize().height();
  return size;
}

void CButtonCtrl::paintEvent(QPaintEvent* event) {
  if (icon().isNull()) return QPushButton::paintEvent(event);
  QStylePainter painter(this);
  QStyleOptionButton button;
  initStyleOption(&button);
  button.text.clear();
  button.icon = {};
  painter.drawControl(QStyle::CE_PushButton, button);

  // Picture and text stand at opposite sides of a place in the middle.
  const QSize image = iconSize(), words = fontMetrics().size(Qt::TextShowMnemonic, text());
  const int gap = text().isEmpty() ? 0 : c_textPadding;
  const bool isAbove = imagePosition_ == Settings::Above, isLeft = imagePosition_ == Settings::Left;
  QSize size = image.expandedTo(words);
  if (isAbove) {
    size.setHeight(image.height() + gap + words.height());
  } else {
    size.setWidth(image.width() + gap + words.width());
  }
  const QRect place = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, rect());
  const Qt::Alignment left = Qt::AlignLeft | Qt::AlignVCenter, right = Qt::AlignRight | Qt::AlignVCenter;
  const Qt::Alignment imageSide = isAbove ? Qt::AlignHCenter | Qt::AlignTop : isLeft ? left : right;
  const Qt::Alignment textSide = isAbove ? Qt::AlignHCenter | Qt::AlignBottom : isLeft ? right : left;
  icon().paint(&painter, QStyle::alignedRect(Qt::LeftToRight, imageSide, image, place), Qt::AlignCenter,
               isEnabled() ? QIcon::Normal : QIcon::Disabled);
  painter.drawItemText(place, textSide | Qt::TextShowMnemonic, palette(), isEnabled(), text(), QPalette::ButtonText);
}

}  // namespace ReactiveMFC
