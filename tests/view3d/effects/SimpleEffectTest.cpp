#include "view3d/effects/EffectSimple.h"

#include <gtest/gtest.h>

#include <QImage>
#include <cstring>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"
#include "foundation/graphics/StateDescriptions.h"
#include "view3d/render/QuadObject.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

using ETechnique = KvEffectSimple::ETechnique;

struct SVertex {
  float x, y, z, w, u, v;
};
constexpr SVertex c_fullScreen[] = {
    {-1, 1, 0.5f, 1, 0, 0}, {1, 1, 0.5f, 1, 1, 0}, {-1, -1, 0.5f, 1, 0, 1}, {1, -1, 0.5f, 1, 1, 1}};

class SimpleEffectTest : public testing::Test {
 protected:
  SimpleEffectTest() {
    quad.SetVertexDeclaration({{Graphics::VertexUsage::Position, 0, Graphics::VertexFormat::Float4},
                               {Graphics::VertexUsage::TexCoord, 0, Graphics::VertexFormat::Float2}});
    quad.SetVertexData(device, c_fullScreen);
    device.Clear(*device.GetTargets().colors[0], {0, 0, 0, 1});
    device.Clear(*device.GetTargets().depthStencil, Graphics::EClear::DepthAndStencil, 1, 0);
  }

  Graphics::CDevice device{4, 4};
  KvSceneGraph graph;
  KvEffectSimple& effect = graph.AppendViewItem(std::make_unique<KvEffectSimple>());
  KvQuadObject quad;
};

TEST_F(SimpleEffectTest, DrawsNothingBeforeATechniqueIsChosen) {
  effect.DrawShader(device, &quad, 0, nullptr);
  EXPECT_EQ(device.Present().pixel(1, 1), 0xFF000000);
  effect.SetTechnique(ETechnique::PositionClipColor);
  effect.DrawShader(device, &quad, 0, nullptr);
  EXPECT_EQ(device.Present().pixel(1, 1), 0xFFFFFFFF) << "a missing colour is white";
  quad.Release();
  device.Clear(*device.GetTargets().colors[0], {0, 0, 0, 1});
  effect.DrawShader(device, &quad, 0, nullptr);
  EXPECT_EQ(device.Present().pixel(1, 1), 0xFF000000) << "the quad has lost its vertices";
}

TEST_F(SimpleEffectTest, DrawsTextures) {
  QImage image(4, 4, QImage::Format_ARGB32);
  image.fill(0xFF102030);
  image.setPixel(3, 0, 0xFFFF0000);
  effect.SetTexture(device.CreateTexture(image));
  effect.SetTechnique(ETechnique::PositionClipColorTexture);
  effect.DrawShader(device, &quad, 0, nullptr);
  EXPECT_EQ(device.Present(), image);
}

TEST_F(SimpleEffectTest, PutsDepthsBack) {
  std::vector<float> depths(16);
  for (size_t i = 0; i < depths.size(); ++i) depths[i] = float(i) / 32;
  const auto texture = device.CreateTexture(4, 4, Graphics::EFormat::R32F);
  device.WriteTexels(*texture, depths.data());
  effect.SetTexture(texture);
  effect.SetTechnique(ETechnique::PositionClipDepthTexture);
  effect.DrawShader(device, &quad, 0, nullptr);
  const std::vector<std::byte> texels = device.ReadTexels(*device.GetTargets().depthStencil->GetTexture());
  std::vector<float> written(16);
  std::memcpy(written.data(), texels.data(), texels.size());
  for (size_t i = 0; i < depths.size(); ++i) EXPECT_NEAR(written[i], depths[i], 1e-6) << i;  // 24 bits
}

}  // namespace
