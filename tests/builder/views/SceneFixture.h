#pragma once

#include <gtest/gtest.h>

#include "builder/actions/PlatformActions.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/Platform3DScene.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/scenegraph/SceneGraph.h"

/// A platform of 100 x 50 mm with three balls in a row on it and one beside it, in the program's own state.
class Platform3DScene : public ::testing::Test {
 protected:
  void SetUp() override {
    EnsureGuiApplication();
    State().Modify([this](CVNBState& state) {
      CPlatform& platform = state.Platforms.Append();
      id = platform.UUID;
      state.AuxiliaryData.PlatformData.Set(id, std::make_unique<CAuxiliaryPlatformData>());
      base = platform.AddLayer(0).UUID;
      platform.SetWorkingLayer(base);
      for (const float x : {20.0f, 50.0f, 80.0f, 120.0f}) {
        auto model = std::make_unique<CModel>();
        model->Triangulation = TestMeshes::MakeBall(8, 8);
        KvTransformation place;
        place.SetTranslation({x, 25, 10});
        model->Transformation = place;
        models.push_back(model->UUID);
        platform.MoveModelToLayer(platform.AddModel(std::move(model)).UUID,
                                  x < 100 ? base : platform.TemporaryLayer.UUID.Get());
      }
      platform.SelectAllModels(false);
    });
    scene.SetWindowVisibilityIgnored(true);
    ASSERT_TRUE(scene.Create(240, 150));
    scene.AttachPlatform(id);
    State().Update();
  }
  void TearDown() override {
    State().Execute(CClosePlatformAction{id});
    State().Update();
  }

  const CPlatform& Platform() { return *State()->FindPlatform(id); }
  template <class Action>
  void Execute(const Action& action) {
    State().Execute(action);
    State().Update();
  }
  template <class F>
  void Modify(F change) {
    State().Modify([&](CVNBState& state) { change(*state.FindPlatform(id)); });
    State().Update();
  }
  KvSceneObject::EObjectState GetState(int model) {
    return scene.FindObject(models[model], EObjectKind::Model)->GetCurrentState();
  }
  const CModel& Model(int model) { return *Platform().FindModel(models[model]); }
  KvCamera& Camera() { return scene.GetSceneGraph().GetActiveCameraObject()->GetCamera(); }
  QPoint GetPixel(const CbVector3f& point) {
    QPoint pixel;
    Camera().GetDeviceCoordinates(point, pixel);
    return pixel;
  }
  QPoint GetPixel(int model) { return GetPixel(Model(model).Transformation->GetTranslation()); }
  std::set<int> GetSelection() {
    std::set<int> selection;
    for (int i = 0; i < 4; ++i) {
      if (Platform().SelectedModelUUIDs->contains(models[i])) selection.insert(i);
    }
    return selection;
  }

  QUuid id, base;
  std::vector<QUuid> models;
  CPlatform3DScene scene;
};
