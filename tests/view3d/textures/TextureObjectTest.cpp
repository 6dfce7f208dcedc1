#include <gtest/gtest.h>

#include <cstring>

#include "foundation/base/ColorMap.h"
#include "foundation/graphics/Resources.h"
#include "tests/support/Stored.h"
#include "tests/view3d/Scenes.h"
#include "view3d/textures/ColorMapTextureObject.h"
#include "view3d/textures/Texture2DMRTObject.h"
#include "view3d/textures/Texture2DProjectedObject.h"
#include "view3d/textures/Texture3DObject.h"

namespace {

using Graphics::EFormat;
using EUsage = KvTexture2DObject::EUsage;

class TextureObjectTest : public testing::Test {
 protected:
  /// Bytes that count upwards from 1, row after row; returns them without the rows' padding.
  static std::vector<std::byte> Number(QImage& texels) {
    std::vector<std::byte> bytes;
    for (int y = 0; y < texels.height(); ++y) {
      for (int x = 0; x < texels.width() * texels.depth() / 8; ++x) {
        texels.scanLine(y)[x] = uchar(bytes.size() + 1);
        bytes.push_back(std::byte(bytes.size() + 1));
      }
    }
    return bytes;
  }

  Graphics::CDevice device{1, 1};
};

TEST_F(TextureObjectTest, TexelsSurviveUploadAndReadBack) {
  for (const EFormat format : {EFormat::Color, EFormat::R8, EFormat::R32F}) {
    KvTexture2DObject plain(5, 3, format), target(5, 3, format, EUsage::RenderTarget);
    const std::vector<std::byte> bytes = Number(plain.GetTexelArray());
    EXPECT_EQ(device.ReadTexels(*plain.GetInitialized(device)), bytes);

    target.Init(device);
    EXPECT_NE(target.GetTexels(), plain.GetTexels());
    device.Copy(*plain.Get(), *target.GetRenderTarget()->GetTexture());
    EXPECT_EQ(target.GetTexels(), plain.GetTexels()) << "read back a second time";
    target.OnBeforeResizeBuffers(device);
    plain.OnBeforeResizeBuffers(device);
    EXPECT_TRUE(plain.Get() && !target.Get() && target.GetForceInit());
  }
}

TEST_F(TextureObjectTest, SizesAndFormatsAtTheLimits) {
  KvTexture2DObject texture(4, 4);
  EXPECT_EQ(device.ReadTexels(*texture.GetInitialized(device)), std::vector<std::byte>(64));
  texture.GetTexelArray().fill(Qt::red);
  texture.SetCreateMips(true);
  for (const auto& [width, height, hasMipmaps] : {std::tuple{8u, 8u, true}, {8u, 4u, false}, {6u, 6u, false}}) {
    texture.SetSize(width, height);
    EXPECT_EQ(texture.Init(device), 0);
    EXPECT_EQ(texture.Get()->HasMipmaps(), hasMipmaps);
    EXPECT_EQ(device.ReadImage(*texture.Get()).pixel(3, 3), KvColorRGBA::c_RED.value);
    EXPECT_EQ(device.ReadImage(*texture.Get()).pixel(5, 3), 0u);
  }
  texture.ResetSize(0, 4);
  EXPECT_TRUE(texture.GetTexelArray().isNull());
  EXPECT_EQ(texture.Init(device), E_FAIL);
  EXPECT_EQ(KvTexture2DObject(2, 2, EFormat::RG32F).Init(device), E_FAIL);
  EXPECT_EQ(KvTexture2DObject(2, 2, EFormat::RG32F, EUsage::RenderTarget).Init(device), 0);
  EXPECT_EQ(KvTexture2DObject(2, 2, EFormat{99}, EUsage::RenderTarget).Init(device), E_FAIL);

  KvTexture2DObject missing(QString(":/no such picture.png"));
  EXPECT_EQ(missing.Init(device), 0);
  EXPECT_FALSE(missing.Get());

  KvTexture2DObject outliving(2, 2, EFormat::Color, EUsage::RenderTarget);
  outliving.Init(*std::make_unique<Graphics::CDevice>(1, 1));
  EXPECT_EQ(outliving.GetTexels().pixel(0, 0), 0u);
}

TEST_F(TextureObjectTest, IsStoredColumnByColumn) {
  for (const EFormat format : {EFormat::R8, EFormat::Color}) {
    KvTexture2DObject texture(2, 3, format), read;
    Number(texture.GetTexelArray());
    texture.SetWrapMode(Graphics::ETextureWrapMode::Repeat);
    texture.SetBorderColor(KvColorRGBA::c_GOLD, true);
    ExpectSoundStoredForm(texture);
    Load(read, Store(texture));
    EXPECT_EQ(read.GetTexels(), texture.GetTexels());
    EXPECT_EQ(read.GetBorderColor(), KvColorRGBA::c_GOLD);
    if (format == EFormat::R8) {
      EXPECT_EQ(Store(texture).right(24).toHex(), "010000000300000005000000020000000400000006000000");
    }
  }
}

TEST_F(TextureObjectTest, VoxelsSurviveUpload) {
  const auto check = [&]<class T>(EFormat format, T) {
    const auto voxels = std::make_shared<KvArray3D<T>>(3, 4, 5);
    const std::span bytes = std::as_writable_bytes(voxels->GetElements());
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = std::byte(i);
    EXPECT_EQ(&(*voxels)(2, 1, 3), &voxels->GetElements()[2 + 3 * 1 + 12 * 3]);
    ExpectSoundStoredForm(*voxels);
    KvTexture3DObject texture(3, 4, 5, format);
    texture.SetVoxelArray(voxels);
    EXPECT_TRUE(std::ranges::equal(device.ReadTexels(*texture.GetInitialized(device)), bytes));
    texture.SetSize(3, 4, 6);
    EXPECT_EQ(texture.Init(device), E_FAIL);
    EXPECT_FALSE(texture.Get());
  };
  check(EFormat::R8, uint8_t{});
  check(EFormat::Color, KvColorRGBA{});
}

TEST_F(TextureObjectTest, ProjectionsSpanTheirBoxes) {
  KvBoundingBox3D box;
  box.Extend(CbVector3f{1, 2, 3});
  box.Extend(CbVector3f{3, 6, 11});
  const CbVector3f point{1.2f, 2.8f, 5.4f};  // at 0.1, 0.2 and 0.3 of the box
  const CbVector3f bySide[] = {{0.1f, 0.2f, 0.15f}, {0.9f, 0.2f, 0.35f}, {0.9f, 0.3f, 0.1f},
                               {0.1f, 0.3f, 0.4f},  {0.2f, 0.3f, 0.05f}, {0.8f, 0.3f, 0.45f}};
  KvTexture2DProjectedObject slide(5, 3);
  CbMatrix4Rf toTexture;
  for (uint32_t side = 0; side <= 6; ++side) {
    slide.SetDimension(box, KvTexture2DProjectedObject::ESide{side});
    slide.GetTransformation(toTexture);
    EXPECT_LT((toTexture.TransformPoint(point) - bySide[std::min(side, 5u)]).Length(), 1e-5) << side;
  }

  KvTexture3DProjectedObject volume(2, 4, 8);
  volume.SetTranslation({1, 2, 3});
  volume.GetTransformation(toTexture);
  EXPECT_LT((toTexture.TransformPoint(point) - CbVector3f{0.1f, 0.2f, 0.3f}).Length(), 1e-5);
  volume.SetTranslation({0, 0, 0});
  volume.SetBoundingBox(box);
  volume.GetTransformation(toTexture);
  EXPECT_LT((toTexture.TransformPoint(point) - CbVector3f{0.1f, 0.2f, 0.3f}).Length(), 1e-5);
  volume.SetScaling(0);
  volume.GetTransformation(toTexture);
  EXPECT_EQ(toTexture, CbMatrix4Rf::IDENTITY);
}

TEST_F(TextureObjectTest, SeveralTargetsKeepTheirDescriptions) {
  KvTexture2DMRTObject targets({{4, 2, EFormat::Color}, {4, 2, EFormat::R32F}});
  targets.Init(device);
  EXPECT_EQ(targets.GetRenderTarget(1)->GetTexture()->GetFormat(), EFormat::R32F);
  EXPECT_FALSE(targets.GetRenderTarget(2));
  targets.Release();
  EXPECT_FALSE(targets.GetRenderTarget(0));
}

TEST_F(TextureObjectTest, AColorMapSamplesItsTableFromTheStartOfEachTexel) {
  constexpr KvColorRGBA c_low = KvColorRGBA::c_LIME, c_high = KvColorRGBA::c_RED, c_below{0x0000FF00},
                        c_above{0xFF123456};
  const auto table = std::make_shared<KvColorTable>(256);
  table->SetRange(-0.3f, 0.7f);
  table->AddColor(-0.3f, 0.2f, c_low);
  table->AddColor(0.2f, 0.7f, c_high);
  table->SetUnderflowColor(c_below);
  table->SetOverflowColor(c_above);
  const auto sample = [&](uint32_t width, bool border) {
    std::vector<KvColorRGBA> texels(width);
    KvColorMapTextureObject texture(table, width, border);
    std::memcpy(static_cast<void*>(texels.data()), device.ReadTexels(*texture.GetInitialized(device)).data(),
                4 * width);
    return texels;
  };
  EXPECT_EQ(std::ranges::count(sample(256, false), c_low), 128);
  EXPECT_EQ(sample(3, false), (std::vector{c_low, c_low, c_high}));
  EXPECT_EQ(sample(4, true), (std::vector{c_below, c_low, c_high, c_above}));
  EXPECT_EQ(sample(2, true), (std::vector{c_below, c_above}));
}

}  // namespace
