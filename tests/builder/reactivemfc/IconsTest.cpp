#include "builder/reactivemfc/Icons.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QRegularExpression>

#include "tests/support/SourceTree.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

namespace {

/// The part of a picture that is covered.
double GetCover(const QImage& image) {
  double cover = 0;
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x) cover += qAlpha(image.pixel(x, y)) / 255.0;
  }
  return cover / image.width() / image.height();
}

}  // namespace

TEST(Icons, EveryNamedPictureExistsAtEverySize) {
  EnsureWidgetApplication();
  QFile header(InSourceTree("builder/reactivemfc/Icons.h"));
  ASSERT_TRUE(header.open(QIODevice::ReadOnly));
  const QString text = header.readAll();
  static const QRegularExpression word("[A-Z][A-Za-z0-9]+\\b(?!:)");
  int count = 0;
  const QString list =
      text.mid(text.indexOf("/// Commands"), text.indexOf("QIcon GetIcon") - text.indexOf("/// Commands"));
  for (auto found = word.globalMatch(list); found.hasNext(); ++count) {
    const QString name = found.next().captured();
    const QIcon icon = GetIcon(name);
    ASSERT_FALSE(icon.isNull()) << name.toStdString();
    for (const int size : {16, 24, 32, 48}) {
      const QImage image = icon.pixmap(QSize(size, size), 1).toImage();
      EXPECT_EQ(image.width(), size);
      EXPECT_GT(GetCover(image), 0.08) << name.toStdString() << " at " << size;
    }
  }
  EXPECT_GT(count, 80);
  EXPECT_TRUE(GetIcon("Unknown").isNull());
}

TEST(Icons, StraightLinesAreSharp) {
  EnsureWidgetApplication();
  for (const int size : {16, 24, 32}) {
    const QImage image = GetIcon("Local").pixmap(QSize(size, size), 1).toImage();
    const int y = size * 6 / 16;  // through both sides of the screen
    int blurred = 0;
    for (int x = 0; x < size; ++x) blurred += qAlpha(image.pixel(x, y)) % 255 != 0;
    EXPECT_EQ(blurred, 0) << size;
  }
}
