#include "foundation/graphics/SpriteBatch.h"

#include <gtest/gtest.h>

#include <QImage>
#include <optional>

#include "foundation/base/Color.h"
#include "foundation/base/Rect.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"
#include "foundation/graphics/StateDescriptions.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Picture.h"

using namespace Graphics;

namespace {

class SpriteBatchTest : public testing::Test {
 protected:
  SpriteBatchTest() {
    EnsureGuiApplication();
    device.Clear(*device.GetTargets().colors[0], {0.2f, 0.2f, 0.4f, 1});
    device.Clear(*device.GetTargets().depthStencil, EClear::DepthAndStencil, 1, 0);
  }

  CDevice device{96, 48};
  CSpriteBatch batch;
};

TEST_F(SpriteBatchTest, DrawsText) {
  batch.Begin(device);
  batch.DrawText("Left\nLayer 2", {0, 96, 0, 48}, ETextAlignment::Center, KvColorRGBA::c_YELLOW, 0, {"Arial", 16, 700});
  batch.End();
  // Hinting differs between versions of the font library, so the letters' edges may.
  EXPECT_PICTURE(device.Present(), "text", .step = 3, .differing = 0.08);
}

TEST_F(SpriteBatchTest, DrawsATurnedTexture) {
  QImage image(2, 2, QImage::Format_ARGB32);
  image.setPixel(0, 0, 0xFFFFFFFF);
  image.setPixel(1, 0, 0xFFFF0000);
  image.setPixel(0, 1, 0xFF00FF00);
  image.setPixel(1, 1, 0x00000000);
  const std::shared_ptr<CTexture2D> texture = device.CreateTexture(image);
  CSpriteTransformation place = CSpriteTransformation::CreateScalingRotation({16, 8}, {16, 8}, 0.3f);
  place.Translate({32, 12});
  batch.Begin(device);
  batch.DrawTexture(*texture, place, KvColorRGBA::c_WHITE, 0);
  batch.End();
  EXPECT_PICTURE(device.Present(), "sprite");
}

TEST_F(SpriteBatchTest, GoesOnWithANewDeviceInTheOldOnesPlace) {
  std::optional<CDevice> place;
  QImage pictures[2];
  for (QImage& picture : pictures) {
    place.emplace(32, 32);
    batch.Begin(*place);
    batch.DrawText("X", {0, 32, 0, 32}, ETextAlignment::Center, KvColorRGBA::c_WHITE, 0, {"Arial", 30});
    batch.End();
    picture = place->Present();
  }
  EXPECT_EQ(pictures[0], pictures[1]);
  EXPECT_NE(pictures[0], CDevice(32, 32).Present());
}

TEST_F(SpriteBatchTest, MinifiesWithMipmaps) {
  const std::shared_ptr<CTexture2D> texture = device.CreateTexture(64, 64, EFormat::Color, true);
  std::vector<uint32_t> stripes(64 * 64);
  for (size_t i = 0; i < stripes.size(); ++i) stripes[i] = i % 2 ? 0xFFFFFFFF : 0xFF000000;
  device.WriteTexels(*texture, stripes.data());
  device.GenerateMipmaps(*texture);
  batch.Begin(device);
  batch.DrawTexture(*texture, CSpriteTransformation::CreateScalingRotation({}, {1 / 16.0f, 1 / 16.0f}, 0),
                    KvColorRGBA::c_WHITE, 0);
  batch.End();
  EXPECT_NEAR(qRed(device.Present().pixel(2, 2)), 128, 2);
}

TEST_F(SpriteBatchTest, AlignsInTheRectangle) {
  const CTextFormatDesc format{"Arial", 12};
  const CbVector2f size = batch.Measure("Hi", format);
  EXPECT_GT(batch.Measure("Hi\nHi", format).y, 1.8f * size.y);
  EXPECT_EQ(batch.Measure("Hi\nH", format).x, size.x);

  const struct {
    ETextAlignment alignment;
    int left, top;  // of the text
  } cases[] = {{ETextAlignment::TopLeft, 0, 0},
               {ETextAlignment::Center, (96 - int(size.x)) / 2, (48 - int(size.y)) / 2},
               {ETextAlignment::BottomRight, 96 - int(size.x), 48 - int(size.y)}};
  for (const auto& c : cases) {
    device.Clear(*device.GetTargets().colors[0], {0, 0, 0, 1});
    batch.Begin(device);
    batch.DrawText("Hi", {0, 96, 0, 48}, c.alignment, KvColorRGBA::c_WHITE, 0, format);
    batch.End();
    const QImage image = device.Present();
    QRect drawn;
    for (int y = 0; y < 48; ++y) {
      for (int x = 0; x < 96; ++x) {
        if (qRed(image.pixel(x, y)) > 64) drawn |= QRect(x, y, 1, 1);
      }
    }
    EXPECT_TRUE(QRect(c.left, c.top, int(size.x), int(size.y)).contains(drawn))
        << "alignment " << static_cast<int>(c.alignment);
  }
}

TEST_F(SpriteBatchTest, PutsStatesBackAndStaysBehindWhatIsNearer) {
  CDepthStencilStateDesc mine;
  mine.SetDepthFunc(EComparisonFunction::Greater);
  device.SetDepthStencil(mine, 3);
  device.Clear(*device.GetTargets().depthStencil, EClear::Depth, 0.5f, 0);
  const QImage before = device.Present();
  batch.Begin(device);
  batch.DrawText("Hidden", {0, 96, 0, 48}, ETextAlignment::Center, KvColorRGBA::c_WHITE, 0.6f, {"Arial", 16});
  batch.End();
  EXPECT_EQ(device.Present(), before);
  EXPECT_EQ(device.GetDepthStencil(), mine);
  EXPECT_EQ(device.GetStencilReference(), 3u);
}

}  // namespace
