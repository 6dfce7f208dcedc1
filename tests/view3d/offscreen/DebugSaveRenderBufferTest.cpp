#include "view3d/offscreen/DebugSaveRenderBuffer.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QImage>
#include <QTemporaryDir>

#include "foundation/base/Color.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"
#include "foundation/math/Vector.h"

namespace {

using Dump = KvDebugSaveRenderBuffer;
using C = KvColorRGBA;

class DumpTest : public testing::Test {
 protected:
  QImage Load() const { return QImage(name + ".png"); }
  void Fill(float depth, uint8_t stencil) {
    device.Clear(*device.GetTargets().depthStencil, Graphics::EClear::DepthAndStencil, depth, stencil);
  }

  QTemporaryDir folder;
  QString name = folder.filePath("dump");
  Graphics::CDevice device{5, 3};
};

TEST_F(DumpTest, ColorsStencilValuesUnderTheMask) {
  const std::tuple<uint8_t, uint8_t, C> cases[] = {{0, 255, C::c_BLACK},    {2, 255, C::c_CYAN},
                                                   {255, 255, C::c_WHITE},  {9, 255, C::c_DARKGOLDENROD},
                                                   {0x83, 0x3F, C::c_LIME}, {63, 0x3F, C::c_RED}};
  for (const auto& [value, mask, color] : cases) {
    Fill(1, value);
    Dump::ExtendedSaveStencilBuffer(device, name, mask);
    EXPECT_EQ(Load().pixel(4, 2), color.value) << int(value);
  }
}

TEST_F(DumpTest, ShowsDepthsAsGreysAndAsBands) {
  const std::tuple<float, int, QRgb> cases[] = {
      {1, 255, C::c_RED.value}, {0.97495f, 36, C::c_MAGENTA.value}, {0.47495f, 6, C::c_MAGENTA.value}};
  for (const auto& [depth, grey, band] : cases) {
    Fill(depth, 0);
    Dump::ExtendedSaveZBuffer(device, name, true);
    EXPECT_EQ(Load().pixel(0, 0), qRgb(grey, grey, grey)) << depth;
    Dump::ExtendedSaveZBuffer(device, name, false);
    EXPECT_EQ(Load().pixel(0, 0), band) << depth;
  }
}

TEST_F(DumpTest, SavesTargetsAndTexturesOrNothing) {
  device.Clear(*device.GetTargets().colors[0], {0, 1, 0, 1});
  device.SetViewport({1, 1, 3, 2});
  Dump::ExtendedSaveCurrentRenderTarget(device, name);
  EXPECT_EQ(Load().size(), QSize(3, 2));
  EXPECT_EQ(Load().pixel(2, 1), C::c_LIME.value);

  const auto depths = device.CreateTexture(3, 1, Graphics::EFormat::R32F);
  const float values[] = {0.75f, 0.25f, 0.5f};
  device.WriteTexels(*depths, values);
  Dump::ExtendedSaveDepthTexture(device, name, *depths);
  EXPECT_EQ(Load().pixel(0, 0), C::c_RED.value);
  EXPECT_EQ(Load().pixel(1, 0), C::c_BLUE.value);
  EXPECT_THROW(Dump::ExtendedSaveDepthTexture(device, "/no such folder/dump", *depths), CbException);

  QFile::remove(name + ".png");
  Dump::SaveTexture(device, name, *depths);  // floats are no picture
  device.SetTargets({}, nullptr);
  Dump::ExtendedSaveCurrentRenderTarget(device, name);
  Dump::ExtendedSaveZBuffer(device, name, true);
  EXPECT_TRUE(Load().isNull());
}

}  // namespace
