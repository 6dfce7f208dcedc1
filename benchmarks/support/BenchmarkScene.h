#pragma once

#include <benchmark/benchmark.h>

#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

/// A scene of 1280 x 800 pixels with a light and a camera, whose frames are timed.
class CBenchmarkScene : public KvD3DScene {
 public:
  CBenchmarkScene() : KvD3DScene(std::make_unique<IMessageDisplayer>(), "Benchmark") {
    SetWindowVisibilityIgnored(true);
    Create(1280, 800);
    AddLightAndCamera(*this, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::FrontAbove);
  }

  KvTriangulationObject& Add(Geometry::CTriangulation mesh) {
    auto& object = GetSceneGraph().AppendItem(
        std::make_unique<KvTriangulationObject>(std::make_shared<Geometry::CTriangulation>(std::move(mesh))));
    object.GetCurrentMaterial().SetProperty(0, MakePhongProperty(KvColorRGBA::c_GOLD));
    return object;
  }
  template <class T, class... Arguments>
  T& AddToView(Arguments&&... arguments) {
    return GetSceneGraph().AppendViewItem(std::make_unique<T>(std::forward<Arguments>(arguments)...));
  }
  template <class TEffect>
  TEffect& Use(KvSceneObject& object) {
    auto& effect = AddToView<TEffect>();
    object.GetCurrentMaterial().SetShader(0, &effect);
    return effect;
  }

  void Measure(benchmark::State& state) {
    LookAt(GetSceneGraph().GetSceneObjects(), 0);
    Render();
    for (auto _ : state) {
      if (!Render()) state.SkipWithError("The scene could not be drawn.");
    }
  }
};
