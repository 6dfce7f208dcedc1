#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "foundation/graphics/Resources.h"
#include "tests/support/Meshes.h"
#include "tests/view3d/Scenes.h"
#include "view3d/markers/BackgroundTextureObject.h"
#include "view3d/passes/EffectPostProcessSMAA.h"
#include "view3d/passes/EffectPostProcessZoom.h"
#include "view3d/passes/SMAATables.h"

namespace {

using EDetection = KvEffectPostProcessSMAA::EEdgeDetection;
using Shape = std::function<bool(double x, double y)>;
constexpr int c_size = 128;

/// A scene that shows a given picture, pixel by pixel, to its post process.
template <class TEffect>
class CPostProcessTest : public testing::Test {
 protected:
  CPostProcessTest() { scene.GetSceneGraph().AppendViewItem(std::make_unique<KvBackgroundTextureObject>(texture)); }

  QImage Process(const QImage& picture) {
    texture.GetTexelArray() = picture;
    texture.Update();
    return scene.Draw();
  }

  CTestScene scene{{c_size, c_size}};
  KvTexture2DObject& texture =
      scene.GetSceneGraph().AppendViewItem(std::make_unique<KvTexture2DObject>(c_size, c_size));
  TEffect& effect = scene.GetSceneGraph().AppendPostProcess(std::make_unique<TEffect>());
};
using SMAATest = CPostProcessTest<KvEffectPostProcessSMAA>;
using ZoomTest = CPostProcessTest<KvEffectPostProcessZoom>;

QImage Paint(const std::function<QRgb(int x, int y)>& color) {
  QImage picture(c_size, c_size, QImage::Format_ARGB32);
  for (int y = 0; y < c_size; ++y) {
    for (int x = 0; x < c_size; ++x) picture.setPixel(x, y, color(x, y));
  }
  return picture;
}

QImage Rasterize(const Shape& shape, QRgb inside = 0xFFFFFFFF, QRgb outside = 0xFF000000) {
  return Paint([&](int x, int y) { return shape(x + 0.5, y + 0.5) ? inside : outside; });
}

/// Summed over all pixels, against the part of each that the shape covers.
double GetError(const QImage& picture, const Shape& shape) {
  constexpr int c_samples = 24;
  double error = 0;
  for (int y = 0; y < c_size; ++y) {
    for (int x = 0; x < c_size; ++x) {
      const int corners = shape(x, y) + shape(x + 1, y) + shape(x, y + 1) + shape(x + 1, y + 1);
      double covered = corners / 4;
      for (int i = 0; corners % 4 != 0 && i < c_samples * c_samples; ++i) {
        covered += shape(x + (i % c_samples + 0.5) / c_samples, y + (i / c_samples + 0.5) / c_samples) /
                   double(c_samples * c_samples);
      }
      error += std::abs(qGreen(picture.pixel(x, y)) / 255.0 - covered);
    }
  }
  return error;
}

Shape MakeHalfPlane(double slope) {
  return [=](double x, double y) { return y - 64.2 > slope * (x - 64.1); };
}

TEST_F(SMAATest, BringsEdgesNearToTheirTrueCoverage) {
  const auto getRemainingError = [&](const Shape& shape) {
    const QImage jagged = Rasterize(shape);
    return GetError(Process(jagged), shape) / GetError(jagged, shape);
  };
  for (const double slope : {1 / 5.3, 1 / 12.7, 5.3, 12.7, 0.87, 1.15}) {
    for (const double sign : {-1, 1}) {
      EXPECT_LT(getRemainingError(MakeHalfPlane(sign * slope)), 0.5) << sign * slope;
    }
  }
  const Shape disc = [](double x, double y) { return std::hypot(x - 63.7, y - 64.4) < 50.3; };
  EXPECT_LT(getRemainingError(disc), 0.75);

  // At 45 degrees the line runs through the middles of the steps, and cuts an eighth off the pixels on both sides.
  const QImage diagonal = Process(Rasterize(MakeHalfPlane(1)));
  EXPECT_NEAR(qGreen(diagonal.pixel(64, 64)), 255 / 8, 2);
  EXPECT_NEAR(qGreen(diagonal.pixel(64, 65)), 255 * 7 / 8, 2);
}

TEST_F(SMAATest, LeavesAloneWhatIsNoStaircase) {
  for (const QImage& picture :
       {Rasterize(MakeHalfPlane(0)), Rasterize([](double x, double) { return x > 40 && x < 41; }),
        Rasterize(MakeHalfPlane(0.2), qRgb(100, 100, 100), qRgb(110, 110, 110))}) {
    EXPECT_EQ(Process(picture), picture);
  }
  const QImage square = Process(Rasterize([](double x, double y) { return x > 40 && x < 80 && y > 40 && y < 80; }));
  EXPECT_GT(qGreen(square.pixel(40, 40)), 215) << "a corner stays sharp";
}

TEST_F(SMAATest, EachDetectionSeesItsOwnKindOfEdge) {
  const QImage equalLuma = Rasterize(MakeHalfPlane(0.2), qRgb(255, 0, 0), qRgb(0, 76, 0));
  const QImage blackAndWhite = Rasterize(MakeHalfPlane(0.2));
  const struct {
    EDetection detection;
    bool seesHue, seesLuma;
  } cases[] = {{EDetection::Luma, false, true},   {EDetection::LumaAlpha, false, true},
               {EDetection::Color, true, true},   {EDetection::ColorAlpha, true, true},
               {EDetection::Depth, false, false}, {EDetection{5}, false, false}};
  for (const auto& [detection, seesHue, seesLuma] : cases) {
    effect.SetEdgeDetection(detection);
    EXPECT_EQ(Process(equalLuma) != equalLuma, seesHue) << int(detection);
    EXPECT_EQ(Process(blackAndWhite) != blackAndWhite, seesLuma) << int(detection);
  }

  scene.AddUnlit(TestMeshes::MakeBall(1), KvColorRGBA::c_WHITE);
  scene.LookFrom({0, 5, 0});
  texture.GetTexelArray().fill(Qt::black);
  texture.Update();
  scene.OnSize(90, 70);
  const QImage jagged = scene.Draw();
  effect.SetEdgeDetection(EDetection::Luma);
  const QImage smooth = scene.Draw();
  effect.SetEdgeDetection(EDetection::Depth);
  EXPECT_NE(smooth, jagged);
  EXPECT_EQ(scene.Draw(), smooth) << "the ball's outline is the only edge of both kinds";
}

TEST_F(SMAATest, AlphaCanMakeAnEdgeAndWeighsPremultipliedColors) {
  Graphics::CDevice& device = *scene.GetDevice();
  Graphics::CTexture2D& target = *device.GetTargets().colors[0]->GetTexture();
  const QImage redOnNothing = Rasterize(MakeHalfPlane(1), qRgba(255, 0, 0, 255), qRgba(0, 76, 0, 0));
  const auto getEdgePixel = [&](EDetection detection, bool premultiplied) {
    effect.SetEdgeDetection(detection);
    effect.SetPremultipliedAlphaBorder(premultiplied);
    device.WriteTexels(target, redOnNothing.constBits());
    effect.Draw(device, false);
    return device.ReadImage(target).pixel(64, 65);
  };
  EXPECT_EQ(getEdgePixel(EDetection::Luma, false), qRgba(255, 0, 0, 255));
  EXPECT_EQ(getEdgePixel(EDetection::LumaAlpha, false), qRgba(223, 10, 0, 223));
  EXPECT_EQ(getEdgePixel(EDetection::LumaAlpha, true), qRgba(255, 0, 0, 223));
}

TEST(SMAATables, AreasAreThoseUnderTheRedrawnLine) {
  using namespace SMAATables;
  const struct {
    uint32_t leftEnd, rightEnd;
    double first, last;
  } shapes[] = {{c_crossesOwnRow, c_crossesOtherRow, 0.5, -0.5},
                {c_crossesOtherRow, c_crossesOtherRow, -0.5, -0.5},
                {0, c_crossesOwnRow, 0, 0.5},
                {c_crossesOwnRow | c_crossesOtherRow, c_crossesOwnRow, -0.5, 0.5},
                {c_crossesOwnRow | c_crossesOtherRow, 0, 0, 0}};
  for (const auto& [leftEnd, rightEnd, first, last] : shapes) {
    for (const uint32_t left : {0u, 1u, 6u, 64u}) {
      for (const uint32_t right : {0u, 1u, 7u, 64u}) {
        constexpr int c_strips = 1000;
        const double half = (left + 1 + right) / 2.0;
        double own = 0, other = 0;
        for (int i = 0; i < c_strips; ++i) {
          const double x = left + (i + 0.5) / c_strips,
                       height = x < half ? first * (1 - x / half) : last * (x / half - 1);
          (height > 0 ? own : other) += std::abs(height) / c_strips;
        }
        const uint32_t x = leftEnd * c_lineBlock + left, y = rightEnd * c_lineBlock + right;
        EXPECT_NEAR(GetAreas().At(x, y, 0), 255 * own, 1) << x << " " << y;
        EXPECT_NEAR(GetAreas().At(x, y, 1), 255 * other, 1) << x << " " << y;
      }
    }
  }
}

TEST_F(ZoomTest, EnlargesBilinearlyAndTouchesNothingElse) {
  const QImage picture = Paint([](int x, int y) { return qRgb(0, (x * 37 + y * y * 11) % 256, 0); });
  effect.SetSourceRect({.left = 10, .right = 30, .top = 5, .bottom = 15});
  effect.SetTargetRect(effect.GetSourceRect());
  EXPECT_EQ(Process(picture), picture);

  const KvRect target{.left = 40, .right = 120, .top = 60, .bottom = 100};
  effect.SetTargetRect(target);
  for (const bool blend : {false, true}) {
    effect.SetAlphaBlend(blend);  // the picture is opaque
    const QImage zoomed = Process(picture);
    int worst = 0;
    for (int y = 0; y < c_size; ++y) {
      for (int x = 0; x < c_size; ++x) {
        const bool isInside = target.Contains({x, y});
        const double u = isInside ? 10 + (x + 0.5 - 40) / 4 - 0.5 : x, v = isInside ? 5 + (y + 0.5 - 60) / 4 - 0.5 : y;
        const auto getRow = [&](int row) {
          return std::lerp(qGreen(picture.pixel(int(u), row)), qGreen(picture.pixel(int(std::ceil(u)), row)),
                           u - int(u));
        };
        const double expected = std::lerp(getRow(int(v)), getRow(int(std::ceil(v))), v - int(v));
        worst = std::max(worst, std::abs(qGreen(zoomed.pixel(x, y)) - int(std::lround(expected))));
      }
    }
    EXPECT_LE(worst, 2);
  }
}

TEST(PostProcess, OneThatThrowsLeavesThePictureAndTheTargets) {
  struct CFailing : KvEffectPostProcess {
    CFailing() : KvEffectPostProcess("failing") { SetEffectResource(EEffectResource::Zoom); }
    int32_t PostProcess(Graphics::CDevice& device, Graphics::CRenderTarget&) override {
      device.SetTargets({}, nullptr);
      throw CbException("It fails.");
    }
  };
  CTestScene scene;
  scene.AddUnlit(TestMeshes::MakeBall(1), KvColorRGBA::c_RED);
  scene.LookFrom({0, 5, 0});
  const QImage before = scene.Draw();
  scene.GetSceneGraph().AppendPostProcess(std::make_unique<CFailing>());
  EXPECT_EQ(scene.Draw(), before);
  EXPECT_TRUE(scene.GetSceneGraph().IsClippingAllowed());
  EXPECT_EQ(scene.GetDevice()->GetTargets().colors.size(), 1u);
}

}  // namespace
