#include "view3d/render/Effect.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "foundation/base/FileSystem.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/EffectFile.h"
#include "foundation/graphics/Resources.h"
#include "foundation/shapes/Primitive.h"
#include "tests/view3d/Scenes.h"
#include "view3d/effects/EffectPhong.h"
#include "view3d/passes/EffectTransparencyDepthPeelingSRT.h"
#include "view3d/render/ConstantBufferManager.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

TEST(Effects, AllTechniquesCompile) {
  const QFileInfoList files =
      QDir(":/view3d").entryInfoList({"*.effect"}) + QDir(":/graphics").entryInfoList({"*.effect"});
  ASSERT_FALSE(files.isEmpty());
  for (const QFileInfo& info : files) {
    SCOPED_TRACE(info.fileName().toStdString());
    QFile file(info.filePath());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray text = file.readAll();
    if (!text.contains("\ntechnique ")) continue;  // others include it
    const auto parsed = Graphics::SEffectFile::Parse(text.toStdString(), {info.path()});
    ASSERT_TRUE(parsed);

    Graphics::CDevice device(1, 1);
    const std::shared_ptr<Graphics::CEffect> effect = device.CreateEffect();
    ASSERT_TRUE(effect->LoadFile(info.filePath()));
    for (const auto& [name, technique] : parsed->techniques) {
      EXPECT_TRUE(effect->SetTechnique(name)) << name;
      for (uint32_t pass = 0; pass < technique.passCount; ++pass) EXPECT_NO_THROW(effect->Apply(pass)) << name;
    }
  }
}

TEST(Effects, ACallersFileBuildsOnTheLibrarysAndIsReadAnewAfterRelease) {
  const QTemporaryDir folder;
  KvFileSystem::ReplaceFile(folder.filePath("own.effect"),
                            "include lit_surface.effect\nprogram phong own\ntechnique Phong\n");
  CTestScene scene;
  KvTriangulationObject& ball =
      scene.Add(Geometry::MakePrimitive(Geometry::EPrimitiveType::Sphere), KvColorRGBA::c_WHITE);
  scene.LookFrom({0, 2, 0});
  auto& effect = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvEffectPhong>());
  ball.GetMaterial(KvSceneObject::eOS_Normal).SetShader(0, &effect);
  const auto edit = [&](const QByteArray& color) {
    KvFileSystem::ReplaceFile(folder.filePath("own.frag"),
                              "#include \"output.glsl\"\nvoid main() { writeColor(" + color + "); }\n");
    effect.Release();
    effect.SetEffectFile(folder.filePath("own.effect"));
  };
  edit("vec4(1, 0, 0, 1)");
  EXPECT_EQ(scene.Draw().pixel(40, 40), 0xFFFF0000);
  edit("no colour");
  EXPECT_FALSE(scene.Render());
  edit("vec4(0, 0, 1, 1)");
  EXPECT_EQ(scene.Draw().pixel(40, 40), 0xFF0000FF);
}

TEST(Effects, FailToLoadOnceAndDrawNothing) {
  Graphics::CDevice device(1, 1);
  KvSceneGraph graph;
  auto& effect = graph.AppendViewItem(std::make_unique<KvEffect>("test"));
  EXPECT_EQ(effect.Init(device), 1) << "no source";
  effect.SetEffectResource(EEffectResource{4711});
  EXPECT_EQ(effect.Init(device), 1);
  EXPECT_TRUE(effect.GetForceInit());
  KvSceneObject object;
  effect.DrawShader(device, &object, 0, nullptr);
  effect.SetEffectResource(EEffectResource::Simple);
  EXPECT_EQ(effect.Init(device), 0);
  EXPECT_FALSE(effect.GetForceInit());
  effect.Release();
  EXPECT_TRUE(effect.GetForceInit());
}

TEST(Effects, RefuseRecordsOfAnotherSize) {
  Graphics::CDevice device(1, 1);
  const std::shared_ptr<Graphics::CBuffer> buffer = device.CreateConstantBuffer(80);
  const char record[80] = {};
  EXPECT_NO_THROW(KvEffect::FillConstantBuffer(device, *buffer, record, 80));
  EXPECT_THROW(KvEffect::FillConstantBuffer(device, *buffer, record, 64), CbException);
}

TEST(ConstantBufferManager, SharesOneBufferPerRecord) {
  struct SOne {
    float values[4];
  };
  struct SOther {
    float values[4];
  };
  Graphics::CDevice device(1, 1);
  KvConstantBufferManager manager;
  const std::shared_ptr<Graphics::CBuffer> one = manager.GetBuffer<SOne>(device);
  EXPECT_EQ(manager.GetBuffer<SOne>(device), one);
  EXPECT_NE(manager.GetBuffer<SOther>(device), one);
  EXPECT_EQ(KvConstantBufferManager(manager).GetBuffer<SOne>(device), one);
  manager.Release();
  EXPECT_NE(manager.GetBuffer<SOne>(device), one);
}

TEST(TransparencyManager, OwnsTheEffectOfItsRenderer) {
  using ERenderer = KvTransparencyManager::ETransparencyRenderer;
  KvSceneGraph graph;
  KvTransparencyManager& manager = *graph.GetTransparencyManager();
  EXPECT_EQ(manager.GetTransparencyRenderer(), ERenderer::DepthPeelingSRT);
  ASSERT_TRUE(manager.GetTransparencyEffect());
  EXPECT_TRUE(graph.GetViewObjects().Exists(*manager.GetTransparencyEffect()));

  const uint32_t count = graph.GetViewObjects().GetObjectCount();
  manager.SetTransparencyRenderer(ERenderer::None);
  EXPECT_FALSE(manager.GetTransparencyEffect());
  EXPECT_EQ(graph.GetViewObjects().GetObjectCount(), count - 1);
  manager.SetTransparencyRenderer(ERenderer::DepthPeelingSRT);
  delete manager.GetTransparencyEffect();  // as when the view group is emptied
  EXPECT_FALSE(manager.GetTransparencyEffect());
  EXPECT_EQ(manager.GetTransparencyRenderer(), ERenderer::None);
}

}  // namespace
