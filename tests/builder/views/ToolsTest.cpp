// The tools that move models, driven through the scene's mouse input.

#include <QDeadlineTimer>
#include <thread>

#include "builder/actions/ModelActions.h"
#include "builder/actions/PlatformComputer.h"
#include "builder/actions/RigidBodySimulator.h"
#include "tests/builder/views/SceneFixture.h"

using namespace EventManager;
namespace Orientation = VNB::ModelProperties::Orientation;

namespace {

/// The models are boxes of 12 x 8 x 6 mm here, on supports.
class Tools : public Platform3DScene {
 protected:
  void SetUp() override {
    Platform3DScene::SetUp();
    scene.OnSize(960, 600);
    Modify([&](CPlatform& platform) {
      for (CModel& model : platform.Models) {
        model.Triangulation = TestMeshes::MakeBox({-6, -4, -3}, {6, 4, 3});
        model.Properties.Modify().Set(Orientation::VerticalOffset, 3);
      }
      CPlatformComputer(platform).PlaceSupports({models.begin(), models.end()});
    });
    scene.ApplyCameraPreset(ECameraPreset::Default);
  }

  void UseTool(const char* tool) {
    Modify([&](CPlatform& platform) { platform.GUI.Settings.Modify().Set(VNB::GUISettings::Tools::Mode, tool); });
  }
  /// Each step is followed by an update cycle, as in the program.
  void Press(SClick click, QPoint point) {
    button_ = click.button;
    scene.OnMousePress(click, point);
    State().Update();
  }
  void Move(QPoint point) {
    scene.OnMouseMove(point, button_);
    State().Update();
  }
  void Release(QPoint point) {
    scene.OnMouseRelease(std::exchange(button_, Qt::NoButton), point);
    State().Update();
  }
  void Drag(SClick click, QPoint from, QPoint to) {
    Press(click, from);
    if (to != from) Move(to);
    Release(to);
  }

  /// A point of the model's mesh, where it is shown.
  CbVector3f GetShown(int model, const CbVector3f& point) {
    return scene.FindObject(models[model], EObjectKind::Model)->GetWorldXform().TransformPoint(point);
  }
  CbVector3f GetStoredDirection(int model, const CbVector3f& direction) {
    return Model(model).Transformation->GetMatrix().TransformDirection(direction);
  }
  bool IsShownAsStored(int model) {
    return scene.FindObject(models[model], EObjectKind::Model)->GetLocalXform() ==
           Model(model).Transformation->GetMatrix();
  }
  void RunUntilAtRest(CRigidBodySimulator& simulator) {
    const QDeadlineTimer deadline(60'000);
    while (simulator.Synchronize() && !deadline.hasExpired()) {
      State().Update();
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    State().Update();
  }

  static constexpr CbVector3f c_onTop{3, 1, 3}, c_onFront{2, 4, 1};
  static constexpr QPoint c_emptySpace{5, 595};

 private:
  Qt::MouseButton button_ = Qt::NoButton;
};

}  // namespace

// Drag

TEST_F(Tools, DraggingKeepsTheGrabbedPointUnderTheMouse) {
  CRigidBodySimulator simulator;
  simulator.AttachPlatform(id);
  simulator.Start();
  for (const SClick click : {ClickRight, ClickLeft}) {
    const QPoint from = GetPixel(GetShown(1, c_onTop)), to = from + QPoint(-40, 15);
    const CbMatrix4Rf before = Model(1).Transformation->GetMatrix();
    Press(click, from);
    RunUntilAtRest(simulator);
    EXPECT_EQ(GetSelection(), std::set{1});
    EXPECT_EQ(Model(1).Transformation->GetMatrix(), before) << "not before the mouse moves";

    Move(to);
    RunUntilAtRest(simulator);
    Release(to);
    RunUntilAtRest(simulator);
    EXPECT_LE((GetPixel(GetShown(1, c_onTop)) - to).manhattanLength(), 3);
    EXPECT_EQ(GetStoredDirection(1, {1, 0, 0}).x > 0.9999f, click == ClickRight) << "only the left button turns it";
  }
}

TEST_F(Tools, AGrabbedModelIsLetGoWhenTheReleaseNeverComes) {
  const std::pair<const char*, std::function<void()>> interruptions[] = {
      {"another window", [&] { scene.OnCaptureLost(); }},
      {"another tool", [&] { UseTool("Rotate"); }},
      {"the view closes", [&] { scene.Destroy(); }},
  };
  for (const auto& [name, interrupt] : interruptions) {
    UseTool("Drag");
    Press(ClickLeft, GetPixel(0));
    EXPECT_EQ(Platform().Simulation.PickInformation->model, models[0]) << name;
    interrupt();
    State().Update();
    EXPECT_TRUE(Platform().Simulation.PickInformation->model.isNull()) << name;
  }
}

TEST_F(Tools, NoToolMovesAModelInThePreview) {
  Modify([](CPlatform& platform) { platform.GUI.Settings.Modify().Set(VNB::GUISettings::View::Preview, true); });
  const auto before = Platform().Models.ComputeHash();
  for (const char* tool : {"Drag", "Rotate", "Align"}) {
    UseTool(tool);
    const QPoint point = GetPixel(GetShown(0, c_onTop));
    Press(ClickLeft, point);
    EXPECT_TRUE(Platform().Simulation.PickInformation->model.isNull()) << tool;
    Move(point + QPoint(20, 0));
    Release(point + QPoint(20, 0));
    EXPECT_EQ(Platform().Models.ComputeHash(), before) << tool;
  }
}

// Rotate

TEST_F(Tools, AnUnselectedLinkedModelTurnsAboutTheRingThatWasGrabbed) {
  Execute(CLinkModelsAction{id, {models[0], models[1]}, true});
  UseTool("Rotate");
  scene.ApplyCameraPreset(ECameraPreset::Top);
  const auto partner = Model(0).ComputeHash(), supports = Model(1).SupportsTriangulation.ComputeHash();

  // From above the ring about y is a horizontal line. The selection and a picture come in the middle of the drag.
  const QPoint from = GetPixel(1) + QPoint(15, 0), to = from + QPoint(30, 25);
  Press(ClickLeft, from);
  Move(from + QPoint(10, 0));
  Modify([&](CPlatform& platform) { platform.Simulation.CollisionInformation = std::set{models[2]}; });
  EXPECT_FALSE(IsShownAsStored(1));
  scene.Render();
  Move(to);
  Release(to);

  EXPECT_EQ(GetSelection(), (std::set{0, 1}));
  EXPECT_NEAR(GetStoredDirection(1, {0, 1, 0}).y, 1, 1e-4);
  EXPECT_GT(GetStoredDirection(1, {0, 0, 1}).x, 0.1) << "the top follows the mouse to the right";
  EXPECT_NEAR(Model(1).Transformation->GetMatrix().GetDeterminant(), 1, 1e-4);
  EXPECT_NE(Model(1).SupportsTriangulation.ComputeHash(), supports);
  EXPECT_TRUE(IsShownAsStored(1));
  EXPECT_EQ(Model(0).ComputeHash(), partner);

  // The rings stay with it: a press within them takes it, also beside its surface.
  const QPoint beside = GetPixel(Model(1).Transformation->GetTranslation() + CbVector3f{0, 8, 0});
  const CbMatrix4Rf turned = Model(1).Transformation->GetRotation();
  Drag(ClickLeft, beside, beside + QPoint(20, 0));
  EXPECT_NE(Model(1).Transformation->GetRotation(), turned);
  Drag(ClickLeft, c_emptySpace, c_emptySpace);
  EXPECT_TRUE(GetSelection().empty());
}

TEST_F(Tools, ADragIsStoredForTheGrabbedModelThoughItsSelectionStillWaits) {
  UseTool("Rotate");
  Modify([&](CPlatform& platform) { platform.SelectModel(models[0], true); });
  const auto selected = Model(0).ComputeHash();
  const QPoint from = GetPixel(2), to = from + QPoint(-30, 0);
  scene.OnMousePress(ClickRight, from);
  scene.OnMouseMove(to, Qt::RightButton);
  scene.OnMouseRelease(Qt::RightButton, to);
  State().Update();
  EXPECT_LT(Model(2).Transformation->GetTranslation().x, 79);
  EXPECT_EQ(Model(0).ComputeHash(), selected);
}

TEST_F(Tools, TheRightButtonMovesATiltedModelOverThePlatform) {
  UseTool("Rotate");
  Modify([&](CPlatform& platform) {
    CPlatformComputer(platform).SetModelsRotation({models[1]}, CbMatrix4Rf::CreateRotation({1, 2, 0}, 0.4f));
  });
  const float height = Model(1).Transformation->GetTranslation().z;
  const QPoint from = GetPixel(GetShown(1, c_onTop)), to = from + QPoint(40, 20);
  Drag(ClickRight, from, to);
  EXPECT_LE((GetPixel(GetShown(1, c_onTop)) - to).manhattanLength(), 2);
  EXPECT_NEAR(Model(1).Transformation->GetTranslation().z, height, 1e-4);

  // From the front the platform is seen edge-on.
  scene.ApplyCameraPreset(ECameraPreset::Front);
  const CbVector3f before = Model(1).Transformation->GetTranslation();
  Drag(ClickRight, GetPixel(1), GetPixel(1) + QPoint(-40, 20));
  const CbVector3f move = Model(1).Transformation->GetTranslation() - before;
  EXPECT_LT(move.x, -1);
  EXPECT_NEAR(move.y, 0, 0.1);
}

TEST_F(Tools, ShiftAndTheRightButtonChangeOnlyTheVerticalOffset) {
  UseTool("Rotate");
  const auto getOffset = [&] { return Model(1).Properties->Get(Orientation::VerticalOffset); };
  const KvTransformation before = Model(1).Transformation;
  const CbVector3f grabbed = GetShown(1, c_onFront);
  Drag(ClickRight + Shift, GetPixel(grabbed), GetPixel(grabbed + CbVector3f{4, 0, 2}));
  EXPECT_NEAR(getOffset(), 3 + 2, 0.3);
  EXPECT_EQ(Model(1).Preset.Get(), "<Custom>");
  EXPECT_EQ(Model(1).Transformation->GetRotation(), before.GetRotation());
  const CbVector3f move = Model(1).Transformation->GetTranslation() - before.GetTranslation();
  EXPECT_LT((move - CbVector3f{0, 0, getOffset() - 3}).Length(), 1e-4);

  // At its limit the offset no longer changes, and neither does the state.
  const CbVector3f farBelow{0, 0, -150};
  Drag(ClickRight + Shift, GetPixel(1), GetPixel(GetShown(1, farBelow)));
  const float limit = getOffset();
  Drag(ClickRight + Shift, GetPixel(1), GetPixel(1) + QPoint(0, 50));
  EXPECT_EQ(getOffset(), limit);
  EXPECT_TRUE(IsShownAsStored(1));
}

TEST_F(Tools, TheVerticalOffsetFollowsOnlyTheMousesVerticalMovement) {
  UseTool("Rotate");
  const auto getOffset = [&] { return Model(0).Properties->Get(Orientation::VerticalOffset); };
  for (const ECameraPreset preset : {ECameraPreset::Top, ECameraPreset::Default}) {
    scene.ApplyCameraPreset(preset);  // the model stands far from the middle
    const float before = getOffset();
    Drag(ClickRight + Shift, GetPixel(0), GetPixel(0) + QPoint(20, 0));
    EXPECT_NEAR(getOffset(), before, 1e-3);
    const auto pixels = [&](const CbVector3f& way) { return GetPixel(GetShown(0, way)) - GetPixel(0); };
    Drag(ClickRight + Shift, GetPixel(0), GetPixel(0) - QPoint(0, pixels({3, 0, 0}).manhattanLength()));
    EXPECT_NEAR(getOffset(), before + 3, 0.6) << "as far as the same way is long on the screen";
  }
}

TEST_F(Tools, AClickWithoutMovementStoresNothing) {
  UseTool("Rotate");
  const auto before = Platform().Models.ComputeHash();
  for (const SClick click : {ClickLeft, ClickRight, ClickRight + Shift}) Drag(click, GetPixel(1), GetPixel(1));
  EXPECT_EQ(GetSelection(), std::set{1});
  EXPECT_EQ(Platform().Models.ComputeHash(), before);
}

TEST_F(Tools, AModelMayBeRemovedWhileItIsTurned) {
  UseTool("Rotate");
  const QPoint point = GetPixel(1);
  Press(ClickLeft, point);
  Execute(CRemoveModelsAction{id, {models[1]}});
  Move(point + QPoint(10, 0));
  EXPECT_TRUE(scene.Render());
  Release(point);
  Move(point);
  EXPECT_TRUE(scene.Render());
}

// Align

TEST_F(Tools, TheArrowPointsAtTheFaceUnderTheMouse) {
  Execute(CLinkModelsAction{id, {models[0], models[1]}, true});
  UseTool("Align");
  const KvSceneObject& arrow = *scene.GetSceneGraph().GetObject("vm_align_model::hint");
  const CbVector3f point = GetShown(1, c_onFront);
  Move(GetPixel(point));
  scene.Render();
  EXPECT_EQ(GetSelection(), (std::set{0, 1}));
  EXPECT_TRUE(arrow.IsVisible());
  EXPECT_LT((arrow.GetTranslation() - (point + CbVector3f{0, 8, 0})).Length(), 0.3);
  EXPECT_NEAR(arrow.GetWorldXform().TransformDirection({0, 0, 1}).y, -1, 1e-4);

  // Selecting models would deselect the files.
  State().Modify([](CVNBState& state) { state.AvailableModels.FilePathsOfSelectedItems = std::set<QString>{"a"}; });
  scene.OnMouseMove(GetPixel(point) + QPoint(1, 0), Qt::NoButton);
  EXPECT_EQ(State().Modify([](CVNBState& state) { return state.AvailableModels.FilePathsOfSelectedItems->size(); }), 1);

  Move(c_emptySpace);
  scene.Render();
  EXPECT_TRUE(GetSelection().empty());
  EXPECT_FALSE(arrow.IsVisible());
}

TEST_F(Tools, AClickLaysTheFaceUnderTheMouseDown) {
  UseTool("Align");
  const auto align = [&](ECameraPreset view, const CbVector3f& onFace) {
    scene.ApplyCameraPreset(view);  // without a mouse move or a picture since
    const QPoint pixel = GetPixel(GetShown(1, onFace));
    Drag(ClickLeft, pixel, pixel);
    return Model(1).Transformation->GetMatrix();
  };
  align(ECameraPreset::Top, c_onTop);
  EXPECT_NEAR(GetStoredDirection(1, {0, 0, 1}).z, -1, 1e-5);
  EXPECT_NEAR(Model(1).Transformation->GetMatrix().GetDeterminant(), 1, 1e-5);

  const bool looksAtOperator = GetStoredDirection(1, {0, 1, 0}).y > 0;
  const CbMatrix4Rf pose = align(looksAtOperator ? ECameraPreset::Front : ECameraPreset::Back, c_onFront);
  EXPECT_NEAR(GetStoredDirection(1, {0, 1, 0}).z, -1, 1e-5);
  EXPECT_EQ(align(ECameraPreset::Bottom, c_onFront), pose) << "the same face again";
}
