#include "view3d/render/Effect.h"

#include <gtest/gtest.h>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "view3d/passes/EffectTransparencyDepthPeelingSRT.h"
#include "view3d/render/ConstantBufferManager.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

TEST(Effects, AllTechniquesCompile) {
  std::vector<std::string> phong;
  for (const std::string base : {"Phong", "PhongVC", "PhongVCMultAlpha"}) {
    for (const std::string suffix : {"", "_TransparencyWeightedAverage", "_TransparencyLinkedLists"}) {
      phong.push_back(base + suffix);
    }
    for (const std::string pass : {"Complexity", "FirstPass", "PeelLayer"}) {
      phong.push_back(base + "_TransparencyDepthPeelingSRT" + pass);
      phong.push_back(base + "_TransparencyDepthPeelingMRT" + pass);
    }
    phong.push_back(base + "_TransparencyDepthPeelingSRTDrawColors");
  }
  const struct {
    EEffectResource id;
    std::vector<std::string> techniques;
  } effects[] = {{EEffectResource::Phong, phong},
                 {EEffectResource::DepthPeelingSRT, {"TransparencyDepthPeelingSingleRTCompositing"}},
                 {EEffectResource::WideLine, {"WideLine", "WideLineVC"}},
                 {EEffectResource::Simple,
                  {"PositionColor", "PositionClipColor", "PositionClipColorTexture", "PositionClipDepthTexture"}}};
  Graphics::CDevice device(1, 1);
  testing::internal::CaptureStderr();  // where programs that don't compile are reported
  for (const auto& [id, techniques] : effects) {
    const std::shared_ptr<Graphics::CEffect> effect = device.CreateEffect();
    EXPECT_TRUE(effect->Load(GetEffectFileName(id))) << GetEffectFileName(id);
    for (const std::string& technique : techniques) EXPECT_TRUE(effect->SetTechnique(technique)) << technique;
  }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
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
