#include "builder/reactivemfc/Icons.h"

#include <QGuiApplication>
#include <QHash>
#include <QIconEngine>
#include <QPainter>
#include <QPainterPath>
#include <QPalette>
#include <algorithm>
#include <cmath>

#include "builder/reactivemfc/Pictures.h"
#include "builder/reactivemfc/VisualManager.h"

namespace ReactiveMFC {

namespace {

/// The colours that the pictures are written in. Those of a dark window are lighter, so that they stand out as well.
QColor GetColor(QChar letter, bool isDark) {
  struct SColor {
    QRgb light, dark;
  };
  static const QHash<QChar, SColor> colors = {
      {'i', {0xFF46515B, 0xFFD5DBE0}},  // ink: outlines
      {'p', {0xFFFFFFFF, 0xFF3B4248}},  // paper
      {'s', {0xFFB9C2CA, 0xFF7C868F}},  // shadow
      {'b', {0xFF1F7FD1, 0xFF4FA5EE}},  // blue: what matters; left ears
      {'c', {0xFFBFDDF5, 0xFF2D5577}},  // pale blue
      {'r', {0xFFD23B2E, 0xFFF0665A}},  // red: danger; right ears
      {'g', {0xFF2C9A4B, 0xFF52BE70}},  // green: done, go
      {'y', {0xFFE8A317, 0xFFF0B93C}},  // amber: attention, folders
      {'o', {0xFF8A8420, 0xFFB0A93C}},  // olive
      {'k', {0xFF2B3238, 0xFF2B3238}},  // black on amber
      {'w', {0xFFFFFFFF, 0xFFFFFFFF}},  // white on coloured ground
  };
  const SColor color = colors.value(letter);
  return QColor::fromRgba(isDark ? color.dark : color.light);
}

/// Moves straight horizontal and vertical lines onto whole pixels, so that they are sharp at every size. Curves go
/// along with their ends.
QPainterPath FitToPixels(const QPainterPath& path, double offset) {
  const int count = path.elementCount();
  std::vector<QPointF> shift(static_cast<size_t>(count));
  const auto snap = [&](double value) { return std::round(value - offset) + offset - value; };
  for (int i = 1; i < count; ++i) {
    const QPainterPath::Element a = path.elementAt(i - 1), b = path.elementAt(i);
    if (!b.isLineTo()) continue;
    if (std::abs(a.x - b.x) < 0.01) {
      shift[i - 1].setX(snap(a.x));
      shift[i].setX(snap(b.x));
    }
    if (std::abs(a.y - b.y) < 0.01) {
      shift[i - 1].setY(snap(a.y));
      shift[i].setY(snap(b.y));
    }
  }
  QPainterPath fitted = path;
  for (int i = 0; i < count; ++i) {
    const QPainterPath::Element element = path.elementAt(i);
    size_t from = static_cast<size_t>(i);
    if (element.isCurveTo()) from = static_cast<size_t>(i - 1);               // first control point: the begin
    if (element.type == QPainterPath::CurveToDataElement && i + 1 < count &&  // second one: the end
        path.elementAt(i + 1).type == QPainterPath::CurveToDataElement && path.elementAt(i - 1).isCurveTo()) {
      from = static_cast<size_t>(i + 1);
    }
    fitted.setElementPositionAt(i, element.x + shift[from].x(), element.y + shift[from].y());
  }
  return fitted;
}

/// Draws the pictures of `Pictures.h`; their language is described there.
class CPictureDrawer {
 public:
  CPictureDrawer(QPainter& painter, double scale, bool isDark) : painter_(painter), scale_(scale), isDark_(isDark) {}

  void Draw(const QString& picture) {
    for (const QString& shape : picture.split(';', Qt::SkipEmptyParts)) {
      const QString text = shape.trimmed();
      if (text.startsWith('@')) {
        Draw(FindPicture(text.mid(1)));
      } else {
        drawShape(text.split(' ', Qt::SkipEmptyParts));
      }
    }
  }

 private:
  void drawShape(const QStringList& words) {
    const QString colors = words.front();
    const int line =
        std::max(1, static_cast<int>(std::lround(scale_ * (colors.size() > 2 ? colors.mid(2).toDouble() : 1))));
    if (words.value(1) == "T") return drawText(words, GetColor(colors[0], isDark_));

    const bool hasLine = colors[1] != '-';
    const QPainterPath path = FitToPixels(readPath(words), hasLine && line % 2 == 1 ? 0.5 : 0);
    const bool clears = colors[0] == 'x';
    if (clears) painter_.setCompositionMode(QPainter::CompositionMode_Clear);
    painter_.setBrush(colors[0] == '-' ? QBrush() : QBrush(GetColor(colors[0], isDark_)));
    painter_.setPen(hasLine ? QPen(GetColor(colors[1], isDark_), line, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin)
                            : QPen(Qt::NoPen));
    painter_.drawPath(path);
    if (clears) painter_.setCompositionMode(QPainter::CompositionMode_SourceOver);
  }

  void drawText(const QStringList& words, const QColor& color) {
    QFont font;
    font.setBold(true);
    font.setPixelSize(static_cast<int>(std::lround(words.value(2).toDouble() * scale_)));
    painter_.setFont(font);
    painter_.setPen(color);
    painter_.drawText(QRectF(0, 0, 16 * scale_, 16 * scale_), Qt::AlignCenter, words.value(3));
  }

  QPainterPath readPath(const QStringList& words) const {
    QPainterPath path;
    qsizetype place = 1;
    const auto next = [&] { return words.value(place++).toDouble() * scale_; };
    const auto point = [&] {
      const double x = next();
      return QPointF(x, next());
    };
    while (place < words.size()) {
      const QString command = words[place++];
      const QPointF at = path.currentPosition();
      if (command == "M") {
        path.moveTo(point());
      } else if (command == "L") {
        path.lineTo(point());
      } else if (command == "H") {
        path.lineTo(next(), at.y());
      } else if (command == "V") {
        path.lineTo(at.x(), next());
      } else if (command == "C") {
        const QPointF first = point(), second = point();
        path.cubicTo(first, second, point());
      } else if (command == "Z") {
        path.closeSubpath();
      } else if (command == "O") {
        const QPointF center = point();
        const double radius = next();
        path.addEllipse(center, radius, radius);
      } else if (command == "A") {  // a part of a circle, from an angle over another one, against the clock
        const QPointF center = point();
        const double radius = next(), begin = next() / scale_, length = next() / scale_;
        const QRectF circle(center - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius));
        path.arcMoveTo(circle, begin);
        path.arcTo(circle, begin, length);
      } else if (command == "R") {
        const QPointF corner = point(), size = point();
        path.moveTo(corner);
        path.lineTo(corner.x() + size.x(), corner.y());
        path.lineTo(corner + size);
        path.lineTo(corner.x(), corner.y() + size.y());
        path.closeSubpath();
      }
    }
    return path;
  }

  QPainter& painter_;
  const double scale_;
  const bool isDark_;
};

class CPictureEngine : public QIconEngine {
 public:
  explicit CPictureEngine(const QString& name) : name_(name) {}

  void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override {
    const double ratio = painter->device() ? painter->device()->devicePixelRatio() : 1;
    const int side = std::min(rect.width(), rect.height());
    QPixmap picture = scaledPixmap(QSize(side, side) * ratio, mode, state, ratio);
    picture.setDevicePixelRatio(ratio);
    painter->drawPixmap(rect.x() + (rect.width() - side) / 2, rect.y() + (rect.height() - side) / 2, picture);
  }

  QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override {
    const int side = std::min(size.width(), size.height());
    const bool isDark = IsDark(QGuiApplication::palette()) || mode == QIcon::Selected;  // selected rows are dark
    const auto key = std::make_tuple(side, mode == QIcon::Disabled, isDark);
    if (const auto found = cache_.find(key); found != cache_.end()) return found->second;

    QImage image(side, side, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    {
      QPainter painter(&image);
      painter.setRenderHint(QPainter::Antialiasing);
      CPictureDrawer(painter, side / 16.0, isDark).Draw(FindPicture(name_));
    }
    return cache_[key] = QPixmap::fromImage(mode == QIcon::Disabled ? fade(image) : image);
  }

  QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State state, qreal) override {
    return pixmap(size, mode, state);
  }
  QList<QSize> availableSizes(QIcon::Mode, QIcon::State) override { return {{16, 16}, {24, 24}, {32, 32}}; }
  QString iconName() override { return name_; }
  bool isNull() override { return false; }
  QIconEngine* clone() const override { return new CPictureEngine(*this); }

 private:
  /// Grey and half as strong.
  static QImage fade(QImage image) {
    for (int y = 0; y < image.height(); ++y) {
      auto* const line = reinterpret_cast<QRgb*>(image.scanLine(y));
      for (int x = 0; x < image.width(); ++x) {
        const int alpha = qAlpha(line[x]) * 2 / 5, gray = qGray(line[x]) * 2 / 5;
        line[x] = qRgba(gray, gray, gray, alpha);
      }
    }
    return image;
  }

  const QString name_;
  std::map<std::tuple<int, bool, bool>, QPixmap> cache_;
};

}  // namespace

QIcon GetIcon(const QString& name) {
  static QHash<QString, QIcon> icons;
  if (const auto found = icons.constFind(name); found != icons.constEnd()) return *found;
  if (FindPicture(name).isEmpty()) return {};
  return icons[name] = QIcon(new CPictureEngine(name));
}

QStringList GetIconNames() { return GetPictureNames(); }

}  // namespace ReactiveMFC
