#include "builder/reactivemfc/Icons.h"

#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QHash>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QSvgRenderer>
#include <algorithm>
#include <map>

#include "builder/reactivemfc/VisualManager.h"

namespace ReactiveMFC {

namespace {

constexpr int c_grid = 16;
constexpr int c_toolBarGrid = 24;

/// The colours that the files are drawn in, and what they become in a dark window. Others stay as they are.
constexpr struct {
  const char *light, *dark;
} c_colors[] = {
    {"#46515b", "#d5dbe0"},  // outlines
    {"#fdfdfd", "#3b4248"},  // paper, and the rim around a badge
    {"#b9c2ca", "#7c868f"},  // shadow
    {"#1f7fd1", "#4fa5ee"},  // blue: what matters; left ears
    {"#bfddf5", "#2d5577"},  // pale blue
    {"#d23b2e", "#f0665a"},  // red: danger; right ears
    {"#2c9a4b", "#52be70"},  // green: done, go
    {"#e8a317", "#f0b93c"},  // amber: attention, folders
    {"#8a8420", "#b0a93c"},  // olive
};

QString GetFolder(int grid) { return QString(":/icons/%1/").arg(grid); }

QString GetPath(const QString& name, int grid) { return GetFolder(grid) + name + ".svg"; }

QImage Draw(const QString& name, int side, bool isDark) {
  const bool fitsToolBarGrid = side % c_grid != 0 && QFile::exists(GetPath(name, c_toolBarGrid));
  QFile file(GetPath(name, fitsToolBarGrid ? c_toolBarGrid : c_grid));
  QByteArray svg = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  if (isDark) {
    for (const auto& color : c_colors) svg.replace(color.light, color.dark);
  }
  QImage image(side, side, QImage::Format_ARGB32_Premultiplied);
  image.fill(Qt::transparent);
  QPainter painter(&image);
  QSvgRenderer(svg).render(&painter);
  return image;
}

/// Qt's own engine for SVG files knows nothing of dark windows.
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

    const QImage image = Draw(name_, side, isDark);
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
  if (!QFile::exists(GetPath(name, c_grid))) return {};
  return icons[name] = QIcon(new CPictureEngine(name));
}

QStringList GetIconNames() { return QDir(GetFolder(c_grid)).entryList().replaceInStrings(".svg", ""); }

}  // namespace ReactiveMFC
