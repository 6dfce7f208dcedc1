#include "foundation/graphics/Device.h"

#include <epoxy/egl.h>
#include <gmock/gmock.h>
#include <malloc.h>

#include <QDir>
#include <QImage>
#include <QScopedValueRollback>
#include <cmath>
#include <cstring>
#include <fstream>
#include <thread>

#include "foundation/base/Color.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Exception.h"
#include "foundation/graphics/Resources.h"
#include "foundation/graphics/StateDescriptions.h"
#include "foundation/math/Matrix4.h"
#include "tests/support/Picture.h"
#include "tests/support/SourceTree.h"

using namespace Graphics;

namespace {

const QString c_effects = InSourceTree("tests/foundation/graphics/effects/");

struct SVertex {
  CbVector3f position, normal;
  KvColorRGBA color;
};
const CVertexDeclaration c_declaration{{VertexUsage::Position, 0, VertexFormat::Float3},
                                       {VertexUsage::Normal, 0, VertexFormat::Float3},
                                       {VertexUsage::Color, 0, VertexFormat::Color}};

struct SLitBlock {
  CbMatrix4Rf matrix;
  CbVector3f lightDirection;
  float pad = 0;
};

std::shared_ptr<CBuffer> MakeBuffer(CDevice& device, const std::vector<SVertex>& vertices) {
  const std::shared_ptr<CBuffer> buffer = device.CreateVertexBuffer(c_declaration, uint32_t(vertices.size()));
  device.WriteBuffer(*buffer, vertices.data(), vertices.size() * sizeof(SVertex));
  return buffer;
}

/// A device with the lit effect applied, and squares to draw.
class DeviceTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(effect->LoadFile(c_effects + "lit.effect"));
    SetConstants({});
    Clear();
  }

  void SetConstants(const CbMatrix4Rf& world) {
    device.SetTransform(ETransform::World, world);
    const SLitBlock block{device.GetTransformForShader(ETransform::WorldViewProjection), {0, 0, 1}};
    device.WriteBuffer(*constants, &block, sizeof block);
    effect->SetConstantBuffer("cbLit", constants);
  }

  void Clear() {
    device.Clear(*device.GetTargets().colors[0], {0, 0, 0, 1});
    device.Clear(*device.GetTargets().depthStencil, EClear::DepthAndStencil, 1, 0);
  }

  /// A square around the middle, half as wide as the view, clockwise on the screen unless turned.
  void DrawSquare(KvColorRGBA color, float depth, bool turned = false) {
    const float x = turned ? -0.5f : 0.5f;
    const CbVector3f n{0, 0, 1};
    const std::shared_ptr<CBuffer> buffer = MakeBuffer(device, {{{-x, 0.5f, depth}, n, color},
                                                                {{x, 0.5f, depth}, n, color},
                                                                {{-x, -0.5f, depth}, n, color},
                                                                {{x, -0.5f, depth}, n, color}});
    effect->SetTechnique("Lit");
    effect->Apply(0);
    device.Draw(ETopology::TriangleStrip, *buffer, 4);
  }

  QRgb GetMiddle() { return device.Present().pixel(16, 16); }

  CDevice device{32, 32};
  std::shared_ptr<CEffect> effect = device.CreateEffect();
  std::shared_ptr<CBuffer> constants = device.CreateConstantBuffer(sizeof(SLitBlock));
};

TEST_F(DeviceTest, DrawsALitTriangle) {
  const float s = std::sqrt(0.5f);
  const std::shared_ptr<CBuffer> vertices = MakeBuffer(device, {{{0, 0.8f, 0.5f}, {0, 0, 1}, {0xFFFF0000}},
                                                                {{0.8f, -0.6f, 0.5f}, {s, 0, s}, {0xFF00FF00}},
                                                                {{-0.8f, -0.6f, 0.5f}, {1, 0, 0}, {0xFF0000FF}}});
  const std::shared_ptr<CBuffer> indices = device.CreateIndexBuffer(EIndexFormat::UInt16, 3);
  const uint16_t corners[] = {0, 1, 2};
  device.WriteBuffer(*indices, corners, sizeof corners);
  CRasterizerStateDesc culling;
  culling.SetCullMode(ECullMode::Back);
  device.SetRasterizer(culling);  // the corners run clockwise

  effect->SetTechnique("Lit");
  effect->Apply(0);
  device.DrawIndexed(ETopology::Triangles, *vertices, *indices, 3);
  EXPECT_PICTURE(device.Present(), "lit_triangle");
}

TEST_F(DeviceTest, PicksTechniquesAndPasses) {
  EXPECT_TRUE(effect->SetTechnique("Lit_Textured"));
  EXPECT_FALSE(effect->SetTechnique("Textured"));
  EXPECT_TRUE(effect->SetTechnique("Twice"));
  EXPECT_EQ(effect->GetPassCount(), 2u);
  EXPECT_FALSE(effect->SetTechnique("Unknown"));
  EXPECT_EQ(effect->GetPassCount(), 0u);
  EXPECT_FALSE(effect->LoadFile(c_effects + "nothing.effect"));
  EXPECT_FALSE(effect->IsValid());

  EXPECT_TRUE(effect->LoadFile(c_effects + "lit.effect"));
  effect->SetTechnique("Unknown");
  effect->Apply(0);
  device.Draw(ETopology::Triangles, *MakeBuffer(device, std::vector<SVertex>(3)), 3);
  EXPECT_EQ(GetMiddle(), 0xFF000000);
}

/// What the action throws.
CException GetFailure(const std::function<void()>& action) {
  try {
    action();
  } catch (const CException& failure) {
    return failure;
  }
  return {-1, "none"};
}

TEST_F(DeviceTest, ARefusedProgramFailsEveryTimeAndNamesTheRenderer) {
  for (int i = 0; i < 2; ++i) {
    effect->SetTechnique("Broken");
    const std::string text = GetFailure([&] { effect->Apply(0); }).what();
    EXPECT_THAT(text, testing::HasSubstr("\"broken\""));
    EXPECT_THAT(text, testing::HasSubstr(reinterpret_cast<const char*>(glGetString(GL_RENDERER))));
  }
}

TEST_F(DeviceTest, LeavesNoBlockOfAProgramUnbound) {
  effect->SetConstantBuffer("cbLit", nullptr);
  effect->SetTechnique("Lit");
  effect->Apply(0);
  constexpr GLuint c_binding = 7;  // as in lit.glsl
  GLint buffer = 0;
  glGetIntegeri_v(GL_UNIFORM_BUFFER_BINDING, c_binding, &buffer);
  EXPECT_NE(buffer, 0);
}

TEST_F(DeviceTest, IsLostForGoodAfterAResetOfTheDriver) {
  if (epoxy_has_egl_extension(eglGetCurrentDisplay(), "EGL_EXT_create_context_robustness")) {
    GLint strategy = 0;
    glGetIntegerv(GL_RESET_NOTIFICATION_STRATEGY, &strategy);
    EXPECT_EQ(strategy, GL_LOSE_CONTEXT_ON_RESET);
  }
  {
    const QScopedValueRollback<PFNGLGETGRAPHICSRESETSTATUSPROC> reset(
        epoxy_glGetGraphicsResetStatus, []() -> GLenum { return GL_INNOCENT_CONTEXT_RESET; });
    EXPECT_EQ(GetFailure([&] { device.Present(); }).kind, CException::DeviceLost);
  }
  // A frame meets other failures before it gets to its picture. Only this kind makes the scene take a new device.
  const QScopedValueRollback<PFNGLMAPNAMEDBUFFERRANGEPROC> map(
      epoxy_glMapNamedBufferRange, [](GLuint, GLintptr, GLsizeiptr, GLbitfield) -> void* { return nullptr; });
  EXPECT_EQ(GetFailure([&] { SetConstants({}); }).kind, CException::DeviceLost);
  effect->SetTechnique("Broken");
  EXPECT_EQ(GetFailure([&] { effect->Apply(0); }).kind, CException::DeviceLost);
}

TEST_F(DeviceTest, BuffersKeepWhatIsNotWritten) {
  const std::shared_ptr<CBuffer> buffer = MakeBuffer(device, {{{-1, 1, 0.5f}, {0, 0, 1}, {0xFF00FF00}},
                                                              {{1, 1, 0.5f}, {0, 0, 1}, {0xFF00FF00}},
                                                              {{-1, -1, 0.5f}, {0, 0, 1}, {0xFF00FF00}},
                                                              {{9, 9, 0.5f}, {0, 0, 1}, {0xFF00FF00}}});
  static_cast<SVertex*>(device.Map(*buffer, EMap::WriteSome))[3].position = {1, -1, 0.5f};
  device.Unmap(*buffer);
  effect->SetTechnique("Lit");
  effect->Apply(0);
  device.Draw(ETopology::TriangleStrip, *buffer, 4);
  EXPECT_EQ(device.Present().pixel(30, 30), 0xFF00FF00);
}

TEST_F(DeviceTest, TexturesKeepTheirTexels) {
  for (const EFormat format : {EFormat::Color, EFormat::ColorTarget, EFormat::RGBA16F, EFormat::R16F, EFormat::RG16F,
                               EFormat::RG32F, EFormat::R32F, EFormat::RG8, EFormat::R8}) {
    const std::shared_ptr<CTexture2D> texture = device.CreateTexture(3, 2, format);
    std::vector<std::byte> texels = device.ReadTexels(*texture);
    EXPECT_EQ(texels, std::vector<std::byte>(texels.size())) << "new texture of format " << int(format);
    for (size_t i = 0; i < texels.size(); ++i) texels[i] = std::byte(i + 1);
    device.WriteTexels(*texture, texels.data());
    const std::shared_ptr<CTexture2D> copy = device.CreateTexture(3, 2, format);
    device.Copy(*texture, *copy);
    EXPECT_EQ(device.ReadTexels(*copy), texels) << "format " << int(format);
  }
  QImage picture(3, 2, QImage::Format_ARGB32);
  picture.fill(0x80FF4020);
  picture.setPixel(2, 0, 0xFF0000FF);
  const QString path = QDir::temp().filePath("texture.png");
  device.SaveTexture(*device.CreateTexture(picture), path, EImageFileFormat::Png);
  EXPECT_EQ(QImage(path).convertToFormat(QImage::Format_ARGB32), picture);
  QFile::remove(path);
  EXPECT_FALSE(device.IsFormatSupported(EFormat(3)));
  EXPECT_THROW(device.CreateTexture(1, 1, EFormat(3)), CException);
}

TEST_F(DeviceTest, StatesDecideWhatIsDrawn) {
  const KvColorRGBA red{0xFFFF0000}, blue{0xFF0000FF}, halfGreen{0x8000FF00};
  DrawSquare(red, 0.5f);
  DrawSquare(blue, 0.6f);
  EXPECT_EQ(GetMiddle(), red.value) << "what is nearer hides the rest";

  CDepthStencilStateDesc behind;
  behind.SetDepthFunc(EComparisonFunction::Greater);
  device.SetDepthStencil(behind, 0);
  DrawSquare(blue, 0.6f);
  EXPECT_EQ(GetMiddle(), blue.value);
  device.SetDepthStencil({}, 0);

  device.SetBlend(CBlendStateDesc::CreateAlphaBlending());
  DrawSquare(halfGreen, 0.1f);
  EXPECT_NEAR(qGreen(GetMiddle()), 128, 1);
  EXPECT_NEAR(qBlue(GetMiddle()), 127, 1);
  CBlendStateDesc masked;
  masked.SetWriteMask(1);
  device.SetBlend(masked);
  DrawSquare(KvColorRGBA::c_WHITE, 0.05f);
  EXPECT_NEAR(qGreen(GetMiddle()), 128, 1);
  EXPECT_EQ(qRed(GetMiddle()), 255);
  Clear();
  EXPECT_EQ(GetMiddle(), 0xFF000000) << "clearing ignores the write mask";
  device.SetBlend({});

  CRasterizerStateDesc culling;
  culling.SetCullMode(ECullMode::Back);
  device.SetRasterizer(culling);
  DrawSquare(red, 0.5f, true);
  EXPECT_EQ(GetMiddle(), 0xFF000000);
  DrawSquare(red, 0.5f);
  EXPECT_EQ(GetMiddle(), red.value);

  culling.SetDepthClamp(true);
  DrawSquare(blue, -0.5f);
  EXPECT_EQ(GetMiddle(), red.value) << "cut off before the near plane";
  device.SetRasterizer(culling);
  DrawSquare(blue, -0.5f);
  EXPECT_EQ(GetMiddle(), blue.value);
}

TEST_F(DeviceTest, StencilCountsFacesByTheirSide) {
  CDepthStencilStateDesc count;
  count.SetStencilEnable(true);
  count.SetDepthEnable(false);
  count.front.pass = EStencilOperation::Increment;
  count.back.pass = EStencilOperation::Decrement;
  device.SetDepthStencil(count, 0);
  DrawSquare(KvColorRGBA::c_RED, 0.5f);
  DrawSquare(KvColorRGBA::c_RED, 0.5f);
  DrawSquare(KvColorRGBA::c_RED, 0.5f, true);

  CDepthStencilStateDesc compare;
  compare.SetStencilEnable(true);
  compare.SetDepthEnable(false);
  compare.front.function = EComparisonFunction::Equal;
  device.SetDepthStencil(compare, 2);
  DrawSquare(KvColorRGBA::c_BLUE, 0.5f);
  EXPECT_EQ(GetMiddle(), KvColorRGBA::c_RED.value);
  device.SetDepthStencil(compare, 1);
  DrawSquare(KvColorRGBA::c_BLUE, 0.5f);
  EXPECT_EQ(GetMiddle(), KvColorRGBA::c_BLUE.value);
}

TEST_F(DeviceTest, DrawsIntoTargetsAndBack) {
  const std::shared_ptr<CRenderTarget> target = device.CreateRenderTarget(32, 32, EFormat::Color);
  const std::shared_ptr<CDepthStencil> depth = device.CreateDepthStencil(32, 32, EDepthFormat::Depth32F);
  {
    const CRenderTargetsSnapshot snapshot(device);
    CRenderTarget* const targets[] = {target.get()};
    device.SetTargets(targets, depth.get());
    device.Clear(*target, {0, 0, 1, 1});
    device.Clear(*depth, EClear::Depth, 1, 0);
    DrawSquare(KvColorRGBA::c_RED, 0.25f);
  }
  const std::vector<std::byte> colors = device.ReadTexels(*target->GetTexture());
  const std::vector<std::byte> depths = device.ReadTexels(*depth->GetTexture());
  const auto at = [](const std::vector<std::byte>& texels, size_t i, auto value) {
    std::memcpy(&value, texels.data() + i * sizeof value, sizeof value);
    return value;
  };
  EXPECT_EQ(at(colors, 16 * 32 + 16, 0u), 0xFFFF0000u);
  EXPECT_EQ(at(colors, 0, 0u), 0xFF0000FFu);
  EXPECT_FLOAT_EQ(at(depths, 16 * 32 + 16, 0.0f), 0.25f);
  EXPECT_FLOAT_EQ(at(depths, 0, 0.0f), 1.0f);
  EXPECT_EQ(GetMiddle(), 0xFF000000) << "the picture itself was not touched";

  effect->SetTechnique("Lit_Textured");
  effect->SetTexture("tex", target->GetTexture());
  effect->Apply(0);
  device.Draw(ETopology::TriangleStrip,
              *MakeBuffer(device, {{{-1, 1, 0.5f}, {0, 0, 1}, {0xFFFFFFFF}},
                                   {{1, 1, 0.5f}, {0, 0, 1}, {0xFFFFFFFF}},
                                   {{-1, -1, 0.5f}, {0, 0, 1}, {0xFFFFFFFF}}}),
              3);
  EXPECT_EQ(device.Present().pixel(2, 2), 0xFF0000FF) << "a missing texture coordinate reads zero";
}

TEST_F(DeviceTest, KnowsWhatFollowsFromItsTransformations) {
  const CbMatrix4Rf world = CbMatrix4Rf::CreateTranslation({1, 2, 3}), view = CbMatrix4Rf::CreateScaling({2, 2, 2});
  device.SetTransform(ETransform::World, world);
  device.SetTransform(ETransform::View, view);
  EXPECT_EQ(device.GetTransform(ETransform::WorldViewProjection), world * view);
  EXPECT_EQ(device.GetTransform(ETransform::WorldInverseTranspose), world.GetInverse().GetTransposed());
  EXPECT_EQ(device.GetTransformForShader(ETransform::World), world.GetTransposed());
  device.SetTransform(ETransform::World, CbMatrix4Rf::CreateScaling({1, 1, 0}));
  EXPECT_EQ(device.GetTransform(ETransform::WorldInverseTranspose).GetRow(0), CbVector3f());
  EXPECT_THROW(device.SetTransform(ETransform::WorldView, world), CbExceptionPreconditionViolation);
}

TEST_F(DeviceTest, ChangesItsThread) {
  std::thread([&] { EXPECT_THROW(device.Present(), CException); }).join();
  device.ReleaseThread();
  std::thread([&] {
    DrawSquare(KvColorRGBA::c_LIME, 0.5f);
    EXPECT_EQ(GetMiddle(), KvColorRGBA::c_LIME.value);
    device.ReleaseThread();
  }).join();
  std::thread([this] { constants = nullptr; }).join();  // released by a thread that never had the device
  EXPECT_EQ(GetMiddle(), KvColorRGBA::c_LIME.value);
}

TEST(Device, ResourcesOutliveIt) {
  std::shared_ptr<CTexture2D> texture;
  std::shared_ptr<CEffect> effect;
  {
    CDevice device(4, 4);
    texture = device.CreateTexture(4, 4, EFormat::Color);
    effect = device.CreateEffect();
    effect->LoadFile(c_effects + "lit.effect");
    effect->SetTechnique("Lit");
  }
  texture = nullptr;
  effect = nullptr;
}

TEST(Device, DeletesItsTexturesBeforeItGoes) {
  static GLsizei deleted;
  deleted = 0;
  const QScopedValueRollback<PFNGLDELETETEXTURESPROC> count(epoxy_glDeleteTextures,
                                                            [](GLsizei n, const GLuint*) { deleted += n; });
  CDevice(4, 4).CreateTexture(4, 4, EFormat::Color);
  EXPECT_EQ(deleted, 3) << "with the picture's colours and depths";
}

TEST(Device, HasAtLeastOnePixel) {
  CDevice device(0, 0);
  EXPECT_EQ(device.Present().size(), QSize(1, 1));
}

TEST(Device, RefusesSizesThatItCannotHaveAndGoesOn) {
  CDevice device(3, 2);
  EXPECT_THROW(device.CreateTexture(0, 4, EFormat::Color), CException);
  EXPECT_THROW(device.CreateDepthStencil(1, 1 << 20, EDepthFormat::Depth32F), CException);
  EXPECT_THROW(device.Resize(1 << 20, 1), CException);
  EXPECT_EQ(device.Present().size(), QSize(3, 2));
}

size_t GetResidentBytes() {
  std::ifstream statm("/proc/self/statm");
  size_t total = 0, resident = 0;
  statm >> total >> resident;
  return resident * 4096;
}

TEST(Device, ResizingAndMakingManyKeepsMemoryFlat) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "The sanitizer keeps what was freed.";
#endif
  const auto run = [](int devices, int resizes) {
    for (int i = 0; i < devices; ++i) {
      CDevice device(64, 64);
      device.Present();
    }
    CDevice device(64, 64);
    for (int i = 0; i < resizes; ++i) {
      device.Resize(uint32_t(200 + i % 100), 300);
      device.Clear(*device.GetTargets().colors[0], {1, 0, 0, 1});
      device.Present();
    }
  };
  run(10, 100);
  const size_t before = GetResidentBytes();
  run(50, 500);
  EXPECT_LT(double(GetResidentBytes()) - double(before), 16e6);  // one leaked picture a resize would be 120 MB
}

}  // namespace
