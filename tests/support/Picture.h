#pragma once

#include <gtest/gtest.h>

#include <QDir>
#include <QFileInfo>
#include <QImage>
#include <algorithm>
#include <cstdlib>

#include "tests/support/SourceTree.h"

/// How far a picture may be from the stored one. Drivers and font versions round edges differently, so some pixels may
/// differ by any amount, all others by the few steps of rounding.
struct SPictureTolerance {
  int step = 3;             // per channel, of 255
  double differing = 0.01;  // part of the pixels that may differ more
};

/// Compares with the stored picture `<folder of the test>/pictures/<name>.png`. A picture that fails is written to the
/// working directory. With VNB_STORE_PICTURES=1 the stored one is replaced instead; look at it before you commit it.
#define EXPECT_PICTURE(image, name, ...) ExpectPicture(__FILE__, __LINE__, image, name, SPictureTolerance{__VA_ARGS__})

inline void ExpectPicture(const char* file, int line, const QImage& image, const QString& name,
                          const SPictureTolerance& tolerance) {
  const ::testing::ScopedTrace trace(file, line, "picture " + name.toStdString());
  const QString source = QFileInfo(file).path();  // may be relative to the build folder
  const QString folder = InSourceTree(source.mid(source.lastIndexOf("tests/"))) + "/pictures";
  const QString path = folder + "/" + name + ".png";
  if (std::getenv("VNB_STORE_PICTURES")) {
    QDir().mkpath(folder);
    ASSERT_TRUE(image.save(path));
    return;
  }
  const QImage stored = QImage(path).convertToFormat(QImage::Format_ARGB32);
  ASSERT_EQ(image.size().width(), stored.width());
  ASSERT_EQ(image.size().height(), stored.height());
  int differing = 0;
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x) {
      const QRgb a = image.pixel(x, y), b = stored.pixel(x, y);
      const int worst = std::max({std::abs(qRed(a) - qRed(b)), std::abs(qGreen(a) - qGreen(b)),
                                  std::abs(qBlue(a) - qBlue(b)), std::abs(qAlpha(a) - qAlpha(b))});
      differing += worst > tolerance.step;
    }
  }
  const int allowed = int(tolerance.differing * image.width() * image.height());
  EXPECT_LE(differing, allowed) << "of " << image.width() * image.height() << " pixels";
  if (differing > allowed) image.save(name + ".failed.png");
}
