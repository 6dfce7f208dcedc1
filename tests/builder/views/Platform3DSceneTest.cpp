#include "builder/views/Platform3DScene.h"

#include <gtest/gtest.h>

#include <QTest>

#include "builder/actions/LayerActions.h"
#include "builder/actions/ModelActions.h"
#include "builder/actions/PlatformActions.h"
#include "builder/actions/PlatformComputer.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/AvailableModelsPreview3DScene.h"
#include "tests/builder/views/SceneFixture.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/Picture.h"
#include "tests/support/SourceTree.h"
#include "tests/support/TestOperator.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/controls/SceneControlStatic.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"
#include "view3d/scenegraph/SceneGraph.h"

using namespace EventManager;

TEST_F(Platform3DScene, ColoursSelectedRelatedAndCollidingModels) {
  Modify([&](CPlatform& platform) {
    for (const int i : {0, 1}) platform.FindModel(models[i])->ExternalID = "4711";
    platform.SelectedModelUUIDs = std::set{models[0]};
    platform.Simulation.CollisionInformation = std::set{models[0], models[1], models[2]};
  });
  EXPECT_EQ(GetState(0), KvSceneObject::eOS_Selected);
  EXPECT_EQ(GetState(1), KvSceneObject::eOS_MarkedSelected);  // the selected piece's id
  EXPECT_EQ(GetState(2), KvSceneObject::eOS_Marked);          // colliding
  EXPECT_EQ(GetState(3), KvSceneObject::eOS_Normal);
  EXPECT_EQ(scene.GetSelectedModelId(), models[0]);
  scene.GetSceneGraph().GetSceneControlObjects().SetVisible(false);
  scene.Render();
  EXPECT_PICTURE(scene.GetPicture(), "highlights", .differing = 0.02);

  Modify([&](CPlatform& platform) { platform.SelectedModelUUIDs = std::set{models[3]}; });
  EXPECT_EQ(GetState(2), KvSceneObject::eOS_Marked) << "models without an id do not belong together";
}

TEST_F(Platform3DScene, MarksTheOtherEarOfASelectedModelWhenItIsAddedLater) {
  Modify([&](CPlatform& platform) {
    platform.FindModel(models[0])->ExternalID = "4711";
    platform.SelectedModelUUIDs = std::set{models[0]};
  });
  Modify([&](CPlatform& platform) {
    auto model = std::make_unique<CModel>();
    model->Triangulation = TestMeshes::MakeBall(8, 8);
    model->ExternalID = "4711";
    models.push_back(model->UUID);
    platform.MoveModelToLayer(platform.AddModel(std::move(model)).UUID, base);
    platform.SelectedModelUUIDs = std::set{models[0]};
  });
  EXPECT_EQ(GetState(4), KvSceneObject::eOS_MarkedSelected);
}

TEST_F(Platform3DScene, TouchesOnlyWhatChanged) {
  scene.Render();
  std::vector<std::shared_ptr<Geometry::CTriangulation>> shown;
  const auto getMesh = [&](int i) {
    return static_cast<KvTriangulationObject*>(scene.FindObject(models[i], EObjectKind::Model))->GetData();
  };
  for (int i = 0; i < 4; ++i) shown.push_back(getMesh(i));

  State().Update();
  EXPECT_FALSE(scene.IsRenderingInitiated());  // at rest

  Modify([&](CPlatform& platform) {
    platform.FindModel(models[0])->Triangulation = TestMeshes::MakeBall(5, 8);
    KvTransformation moved;
    moved.SetTranslation({50, 30, 10});
    platform.FindModel(models[1])->Transformation = moved;
  });
  EXPECT_TRUE(scene.IsRenderingInitiated());
  EXPECT_NE(getMesh(0), shown[0]);
  for (const int i : {1, 2, 3}) EXPECT_EQ(getMesh(i), shown[i]);
  EXPECT_EQ(scene.FindObject(models[1], EObjectKind::Model)->GetTranslation().y, 30);
}

TEST_F(Platform3DScene, ShowsTheWorkingLayerWithTheColumnsOfTheNextOne) {
  Execute(CAddLayerAction{id, 1});
  const QUuid upper = Platform().GetLayerUUID(1);
  Execute(CSelectLayerAction{id, 0});
  EXPECT_TRUE(scene.FindObject(base, EObjectKind::ColumnShafts));

  Execute(CSelectLayerAction{id, 1});
  EXPECT_FALSE(scene.FindObject(base, EObjectKind::LayerVolume));
  EXPECT_TRUE(scene.FindObject(upper, EObjectKind::LayerVolume));
  EXPECT_FALSE(scene.FindObject(models[0], EObjectKind::Model));
  EXPECT_TRUE(scene.FindObject(models[3], EObjectKind::Model));  // beside the platform
  EXPECT_LT(scene.FindObject(id, EObjectKind::BuildVolume)->GetTranslation().z, 0);

  Execute(CSelectLayerAction{id, 0});
  Execute(CRemoveLayerAction{id, upper});
  EXPECT_FALSE(scene.FindObject(base, EObjectKind::ColumnShafts));
}

TEST_F(Platform3DScene, TheLayerVolumeFollowsTheLayerAbove) {
  namespace Columns = VNB::LayerProperties::Columns;
  const auto getTop = [&] { return scene.FindObject(base, EObjectKind::LayerVolume)->GetBoundingBox().GetMax().z; };
  Modify([](CPlatform& platform) { CPlatformComputer(platform).RefitLayers(); });  // as adding a layer will
  const float alone = getTop();
  Execute(CAddLayerAction{id, 1});
  Execute(CSelectLayerAction{id, 0});
  Modify([](CPlatform& platform) {  // without columns only the gap changes
    for (const auto& key : {Columns::CountAlongWidth, Columns::CountAlongDepth})
      platform.Layers[1].Properties.Modify().Set(key, 0);
  });
  Modify([](CPlatform& platform) { platform.Layers[1].Properties.Modify().Set(Columns::GapHeight, 9.0f); });
  EXPECT_NEAR(getTop(), alone + 9 + 6, 1e-3);  // and the arches
  Execute(CRemoveLayerAction{id, Platform().GetLayerUUID(1)});
  EXPECT_NEAR(getTop(), alone, 1e-3);
}

TEST_F(Platform3DScene, KeepsTheWholeLayerInThePictureUntilTheCameraIsMoved) {
  const auto addTower = [&](float height) {
    Modify([&](CPlatform& platform) {
      auto model = std::make_unique<CModel>();
      model->Triangulation = TestMeshes::MakeBall(8, 8);
      KvTransformation place;
      place.SetTranslation({50, 25, height});
      model->Transformation = place;
      platform.MoveModelToLayer(platform.AddModel(std::move(model)).UUID, base);
    });
  };
  const auto isVisible = [&](float height) {
    QPoint pixel;
    scene.GetSceneGraph().GetActiveCameraObject()->GetCamera().GetDeviceCoordinates({50, 25, height}, pixel);
    return QRect(0, 0, 240, 150).contains(pixel);
  };
  EXPECT_FALSE(isVisible(90));
  addTower(90);
  EXPECT_TRUE(isVisible(90));

  scene.OnMouseWheel(0, 120, {120, 75});
  addTower(190);
  EXPECT_FALSE(isVisible(190));
}

TEST_F(Platform3DScene, KeepsMarkingWhatIsOutsideWhenTheBuildVolumeChanges) {
  namespace Keys = VNB::PrinterProperties::BuildVolume;
  const auto getShader = [&] {
    return scene.FindObject(models[0], EObjectKind::Model)->GetMaterial(KvSceneObject::eOS_Normal).GetShader(0);
  };
  EXPECT_TRUE(getShader());
  Modify([](CPlatform& platform) {
    platform.Printer.Properties.Modify().Set(Keys::Contour, QString(Keys::ContourOptions::Ellipse));
  });
  EXPECT_TRUE(getShader());
  State().Modify([&](CVNBState& state) { state.FindAuxiliaryPlatformData(id)->EnableCollisionInformation = true; });
  State().Update();
  EXPECT_TRUE(getShader());
}

TEST_F(Platform3DScene, TextsFollowAllLayersAndModels) {
  const auto getText = [&](const char* name) {
    for (KvSceneControl* root : scene.GetSceneGraph().GetSceneControlObjects().GetChildList())
      for (KvSceneControl* group : static_cast<KvSceneControlGroup*>(root)->GetChildList())
        for (KvSceneControl* text : static_cast<KvSceneControlGroup*>(group)->GetChildList())
          if (text->GetName() == name) return static_cast<KvSceneControlStatic*>(text)->GetText();
    return QString();
  };
  EXPECT_EQ(getText("text_dimension"), "Dimension: 100.0 x 50.0 x 100.0 mm");
  const QString models = getText("text_models"), height = getText("text_height");
  EXPECT_TRUE(models.endsWith("of 4"));
  Execute(CAddLayerAction{id, 1});
  EXPECT_NE(getText("text_height"), height);
  Execute(CRemoveModelsAction{id, {this->models[3]}});
  EXPECT_TRUE(getText("text_models").endsWith("of 3"));
}

TEST_F(Platform3DScene, CtrlAndClickTogglesModels) {
  scene.ApplyCameraPreset(ECameraPreset::Top);
  const auto click = [&](QPoint point) {
    scene.OnMousePress(ClickLeft + Ctrl, point);
    scene.OnMouseRelease(Qt::LeftButton, point);
    State().Update();
    return GetSelection();
  };
  EXPECT_EQ(click(GetPixel(0)), (std::set{0}));
  EXPECT_EQ(click(GetPixel(1)), (std::set{0, 1}));
  EXPECT_EQ(click(GetPixel(0)), (std::set{1}));
  EXPECT_EQ(click({2, 148}), (std::set<int>{}));
}

TEST_F(Platform3DScene, ShiftAndDragSelectsWhatLiesInARectangle) {
  scene.ApplyCameraPreset(ECameraPreset::Top);
  const auto drag = [&](QPoint from, QPoint to) {
    scene.OnMousePress(ClickLeft + Shift, from);
    scene.OnMouseMove(to, Qt::LeftButton);
    scene.OnMouseRelease(Qt::LeftButton, to);
    State().Update();
    return GetSelection();
  };
  const QPoint corner = GetPixel(0) - QPoint(20, 20), opposite = GetPixel(1) + QPoint(20, 20);
  EXPECT_EQ(drag(corner, opposite), (std::set{0, 1}));
  EXPECT_EQ(drag(opposite, corner), (std::set{0, 1}));
  EXPECT_EQ(drag(corner, {corner.x(), opposite.y()}), (std::set<int>{}));

  // From between the models: the one behind the camera would fall into the window, upside down.
  KvCamera& camera = scene.GetSceneGraph().GetActiveCameraObject()->GetCamera();
  camera.SetViewParams({35, 25, 10}, {36, 25, 10}, {0, 0, 1});
  EXPECT_EQ(drag({0, 0}, {240, 150}), (std::set{2, 3}));  // the nearest one reaches beyond all edges
}

TEST_F(Platform3DScene, SelectsOnlyWithTheDragAndSimulateTools) {
  const auto canSelect = [&](const char* tool) {
    Modify([&](CPlatform& platform) { platform.GUI.Settings.Modify().Set(VNB::GUISettings::Tools::Mode, tool); });
    return scene.GetSceneGraph().GetObject("vm_select_models") != nullptr;
  };
  EXPECT_TRUE(canSelect("Drag"));
  EXPECT_FALSE(canSelect("Rotate"));
  EXPECT_TRUE(canSelect("Simulate"));
}

TEST_F(Platform3DScene, IsEmptyOnceThePlatformIsClosed) {
  scene.Render();
  Execute(CClosePlatformAction{id});
  EXPECT_TRUE(scene.GetModelObjects().empty());
  EXPECT_FALSE(scene.FindObject(base, EObjectKind::Baseplate));
  EXPECT_TRUE(scene.Render());
  scene.Destroy();
  EXPECT_TRUE(scene.Create(100, 100));
}

TEST_F(Platform3DScene, TellsOnceThatItHasNoDeviceAndShowsAllWhenOneComes) {
  struct CLateScene : CPlatform3DScene {
    void createDevice() override {
      if (!failure.isEmpty()) throw CbException(failure);
      CPlatform3DScene::createDevice();
    }
    QString failure = QUuid::createUuid().toString();  // one that this run has not told yet
  } late;
  const CTestOperator& user = CTestOperator::Install();
  late.SetWindowVisibilityIgnored(true);
  EXPECT_FALSE(late.Create(scene.GetWidth(), scene.GetHeight()));
  late.AttachPlatform(id);
  for (int retry = 0; retry < 3; ++retry) {
    EXPECT_FALSE(late.Render());
    State().Update();
  }
  EXPECT_EQ(user.texts, QStringList{"The 3D view cannot be drawn.\n\n" + late.failure});
  SetOperator(nullptr);

  late.failure.clear();
  EXPECT_TRUE(late.Render());
  State().Update();
  ASSERT_TRUE(late.Render() && scene.Render());
  EXPECT_EQ(late.GetPicture(), scene.GetPicture());
  EXPECT_TRUE(late.FindObject(id, EObjectKind::BuildVolume));
  EXPECT_TRUE(late.GetSceneGraph().GetObject("vm_select_models"));
}

TEST(AvailableModelsPreview3DScene, ShowsOneFileAtATime) {
  EnsureGuiApplication();
  CAvailableModelsPreview3DScene scene;
  scene.SetWindowVisibilityIgnored(true);
  ASSERT_TRUE(scene.Create(100, 80));
  const QString path = InSourceTree("data/Examples/Modeling Output/Example_MoldL.stl");
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(scene.ShowModel(path));
    EXPECT_EQ(scene.GetSceneGraph().GetSceneObjects().GetObjectCount(), 1);
  }
  EXPECT_PICTURE(scene.GetPicture(), "preview", .differing = 0.02);
  for (const char* nothing : {"", "/missing.stl"}) {
    EXPECT_FALSE(scene.ShowModel(nothing));
    EXPECT_EQ(scene.GetSceneGraph().GetSceneObjects().GetObjectCount(), 0);
  }
}

TEST_F(Platform3DScene, SmoothsThePictureOnceWhenTheViewRests) {
  scene.Render();
  const QImage plain = scene.GetPicture().copy();
  const uint32_t frame = scene.GetFrameNumber();
  ASSERT_TRUE(QTest::qWaitFor([&] { return scene.GetFrameNumber() > frame; }, 60'000));
  EXPECT_NE(scene.GetPicture(), plain);
  QTest::qWait(400);
  EXPECT_EQ(scene.GetFrameNumber(), frame + 1);
  EXPECT_FALSE(scene.IsRenderingInitiated());

  scene.Render();
  EXPECT_EQ(scene.GetPicture(), plain) << "the next motion is drawn fast again";
}

TEST_F(Platform3DScene, SupportFeetDoNotShowThroughTheBaseplate) {
  Modify([&](CPlatform& platform) {
    platform.Layers[0].Properties.Modify().Set(VNB::LayerProperties::Baseplate::Type, "Solid");
    CPlatformComputer(platform).PlaceSupports({models[1]});
  });
  scene.ApplyCameraPreset(ECameraPreset::Bottom);
  Camera().SetEyePt(Camera().GetEyePt() + CbVector3f{7, 11, 0});
  KvSceneObject* const supports = scene.FindObject(models[1], EObjectKind::Supports);
  ASSERT_TRUE(supports);
  scene.Render();
  const QImage withSupports = scene.GetPicture().copy();
  supports->SetVisible(false);
  scene.Render();
  EXPECT_EQ(scene.GetPicture(), withSupports);
}
