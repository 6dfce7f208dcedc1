#include "view3d/tools/RigidBodySimulationManager.h"

#include <gtest/gtest.h>

#include <thread>

#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "view3d/objects/Text3DObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/scenegraph/GroupObject.h"

namespace {

class SimulationManager : public testing::Test, public KvRigidBodySimulationManager {
 protected:
  KvTriangulationObject& Add(const CbVector3f& place, Geometry::CTriangulation mesh = TestMeshes::MakeBall(5, 8)) {
    auto& object = group.AppendItem(
        std::make_unique<KvTriangulationObject>(std::make_shared<Geometry::CTriangulation>(std::move(mesh))));
    object.SetTranslation(place);
    AddTriangulationObject(object);
    return object;
  }
  void WriteBack() {
    const std::scoped_lock lock(GetCriticalSectionSimulation());
    for (const Body& body : GetSimulation().GetBodies())
      UpdateTransformationFromSimulation(body, GetSimulation().GetMatrix(body));
  }
  void Settle() {
    do Simulate(0.01f);
    while (!IsSimulationSleeping());
    WriteBack();
  }
  static float GetDistance(const KvSceneObject& object, const CbVector3f& point, const CbVector3f& to) {
    return (object.GetLocalXform().TransformPoint(point) - to).Length();
  }

  /// Of the only body.
  KvRigidBodyMassProperties GetMass() {
    Simulate(0.01f);
    UpdateObjectState(GetSimulation().GetBodies().front(), false, false);
    return mass_;
  }

  KvGroupObject group;

 private:
  void updateObjectState(SObjectData& data, bool, bool) override { mass_ = data.massProperties; }

  KvRigidBodyMassProperties mass_;
};

TEST_F(SimulationManager, MassesAreThoseOfTheSolidOrWithAConstraintOfItsBox) {
  using enum ERotationConstraint;
  const Geometry::CTriangulation box = TestMeshes::MakeBox({0, 0, 0}, {10, 20, 30}), ball = TestMeshes::MakeBall(5, 48);
  constexpr float c_ofBall = 4 * c_pi * 125 / 3, c_aboutBall = 0.4f * c_ofBall * 25;
  struct SCase {
    const char* name;
    Geometry::CTriangulation mesh;
    ERotationConstraint constraint;
    float inverseDensity, mass;
    CbVector3f inertia;  // 0: it does not turn about that axis
  };
  const SCase cases[] = {
      {"box", box, None, 1, 6000, {650'000, 500'000, 250'000}},
      {"any density is 1", box, None, 2, 6000, {650'000, 500'000, 250'000}},
      {"immovable", box, None, 0, 0, {}},
      {"about y", box, AboutY, 1, 6000, {0, 500'000, 0}},
      {"ball", ball, None, 1, c_ofBall, {c_aboutBall, c_aboutBall, c_aboutBall}},
      {"ball that does not turn", ball, NoRotation, 1, 1000, {}},
  };
  const auto invert = [](float value) { return value == 0 ? 0 : 1 / value; };
  for (const SCase& test : cases) {
    KvSceneObject& object = Add({}, test.mesh);
    SetRotationConstraint(object, test.constraint);
    SetInverseDensity(object, test.inverseDensity);
    const KvRigidBodyMassProperties found = GetMass();
    EXPECT_NEAR(invert(found.inverseMass), test.mass, test.mass * 0.01f) << test.name;
    for (int axis = 0; axis < 3; ++axis) {
      EXPECT_NEAR(invert(found.inverseInertia[size_t(axis)][axis]), test.inertia[axis], test.inertia[axis] * 0.01f)
          << test.name;
    }
    RemoveSimulatedObject(object);
  }
}

TEST_F(SimulationManager, OverlappingSpheresPartAboutTheirCommonCentre) {
  KvSceneObject &a = Add({-4, 0, 0}), &b = Add({4, 0, 0});
  Settle();
  EXPECT_EQ(b.GetTranslation().x, 4);
  EnableCollisionDetection(true);
  Settle();
  EXPECT_GT((a.GetTranslation() - b.GetTranslation()).Length(), 9.5f);
  EXPECT_LT((a.GetTranslation() + b.GetTranslation()).Length() / 2, 0.1f);
}

TEST_F(SimulationManager, ALoneBodyKeepsItsMatrixAndItsPickedPointGoesToTheLine) {
  KvSceneObject& object = Add({3, 4, 5}, TestMeshes::MakeBox({10, 10, 10}, {14, 16, 18}));
  object.SetRotation(CbMatrix4Rf::CreateRotation({1, 2, 3}, 1));
  object.SetRotationPivot({1, 1, 0});
  object.SetScalingPivot({0, 2, 2});
  object.GetTransformation().SetScaling({2, -0.5f, 1.5f});
  const KvTransformation before = object.GetTransformation();
  const CbVector3f corner{14, 10, 18}, held = object.GetLocalXform().TransformPoint(corner);
  SetPickedBody(&object, held, false);
  Settle();
  EXPECT_TRUE(object.GetTransformation().IsEqualTol(before, 1e-4f));

  SetPickPosition(held + CbVector3f{7, 3, 0}, {0, 0, 1});
  Settle();
  const CbVector3f way = object.GetLocalXform().TransformPoint(corner) - held;
  EXPECT_LT((CbVector2f{way.x - 7, way.y - 3}).Length(), 0.1f);
}

TEST_F(SimulationManager, LettingGoForgetsTheLine) {
  KvSceneObject &a = Add({0, 0, 0}), &b = Add({50, 50, 0});
  SetPickedBody(&a, {0, 0, 0}, true);
  SetPickPosition({-30, 0, 0}, {0, 0, 1});
  Settle();
  SetPickedBody(nullptr, {}, true);
  SetPickedBody(&b, {50, 50, 0}, true);
  a.SetTranslation({0, 0, 0});
  Settle();
  EXPECT_LT(GetDistance(a, {}, {0, 0, 0}), 0.01f);
  EXPECT_LT(GetDistance(b, {}, {50, 50, 0}), 0.01f);
}

TEST_F(SimulationManager, ATextHasItsShapeBeforeItsFirstPicture) {
  EnsureGuiApplication();
  auto& text = group.AppendItem(std::make_unique<KvText3DObject>());
  const auto getWidth = [&] {
    return Geometry::ComputeBoundingBox(*GetSimulation().GetGeometry(GetBody(text)).mesh).GetWidth();
  };
  text.SetText("H");
  AddTriangulationObject(text);
  const float narrow = getWidth();
  EXPECT_GT(narrow, 0.3f);
  text.SetText("HHH");
  EXPECT_GT(getWidth(), 3 * narrow);
}

TEST_F(SimulationManager, AJointHoldsThroughChangesOfShapeAndVisibility) {
  KvTriangulationObject &a = Add({-6, 0, 0}), &b = Add({6, 0, 0});
  const auto joint = std::make_shared<KvRigidBodyJoint>();
  AddJoint(joint, a, b);
  const auto getGapAfterPullTo = [&](const CbVector3f& point) {
    SetPositionConstraint(a, point, 2);
    Settle();
    EXPECT_LT(GetDistance(a, {}, point), 0.5f);
    return GetDistance(a, {6, 0, 0}, b.GetLocalXform().TransformPoint({-6, 0, 0}));
  };
  b.SetVisible(false);
  EXPECT_FALSE(GetBody(b));
  b.SetVisible(true);
  EXPECT_LT(getGapAfterPullTo({-20, 5, 0}), 0.5f);
  *b.GetData() = TestMeshes::MakeBox({-1, -2, -3}, {3, 3, 4});
  b.Update();
  EXPECT_LT(getGapAfterPullTo({-40, -5, 3}), 0.5f);
  RemoveJoint(*joint);
  EXPECT_GT(getGapAfterPullTo({-70, 0, 0}), 10);
}

TEST_F(SimulationManager, SpringsMoveAndTurnOnlyWhatMayMove) {
  KvSceneObject &free = Add({20, 0, 0}), &hinged = Add({0, 20, 0}), &fixed = Add({0, 0, 20});
  SetRotationConstraint(hinged, ERotationConstraint::AboutZ);
  SetInverseDensity(fixed, 0);
  for (KvSceneObject* const object : {&free, &hinged, &fixed}) {
    SetOrientationConstraint(*object, {1, 0, 0}, 1);
    SetAttractionEnabled(*object, true);
  }
  Settle();
  EXPECT_LT(GetDistance(free, {0, 0, 1}, {1, 0, 0}), 0.1f);
  EXPECT_LT(GetDistance(hinged, {0, 0, 1}, {0, 0, 1}), 0.1f);
  EXPECT_LT(GetDistance(fixed, {0, 0, 1}, {0, 0, 21}), 1e-4f);
}

TEST_F(SimulationManager, BodiesComeAndGoWithASharedGeometryObject) {
  auto geometry =
      std::make_unique<KvTriangulationObject>(std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeBall(5, 40)));
  auto& first = group.AppendItem(std::make_unique<KvGroupObject>());
  auto& child = first.AppendItem(std::make_unique<KvGroupObject>());
  auto& second = group.AppendItem(std::make_unique<KvGroupObject>());
  AddSimulatedObject(first);
  AddSimulatedObject(
      second, std::make_shared<Geometry::CTriangleRegion>(*geometry->GetData(), [](uint32_t t) { return t < 9; }));
  EXPECT_FALSE(GetBody(child));
  SetGeometryObject(first, *geometry);
  SetGeometryObject(second, *geometry);
  EXPECT_LE(GetSimulation().GetGeometry(GetBody(child)).mesh->GetTriangleCount(), 2000u);
  EXPECT_EQ(GetSimulation().GetGeometry(GetBody(second)).mesh->GetTriangleCount(), 9u);

  AddJoint(std::make_shared<KvRigidBodyJoint>(), first, second);
  SetPickedBody(&child, {}, true);
  EXPECT_TRUE(IsAnyBodyPicked());
  Settle();
  group.RemoveItem(first);
  EXPECT_FALSE(IsAnyBodyPicked());
  EXPECT_EQ(GetSimulation().GetBodies().size(), 1u);
  geometry = nullptr;
  EXPECT_TRUE(IsSimulated(second) && GetSimulation().GetBodies().empty());
}

TEST_F(SimulationManager, StepsOnAWorkerWhileTheSceneIsEdited) {
  KvTriangulationObject& stays = Add({0, 0, 0});
  EnableCollisionDetection(true);
  {
    const std::jthread worker([&](std::stop_token stop) {
      for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::microseconds(200))) Simulate(0.01f);
    });
    for (int i = 0; i < 60; ++i) {
      KvTriangulationObject& guest = Add(stays.GetTranslation() + CbVector3f{9, 0, 0});
      AddJoint(std::make_shared<KvRigidBodyJoint>(), stays, guest);
      SetPickedBody(&guest, guest.GetTranslation(), false);
      SetPickPosition({float(i), 0, 0}, {0, 0, 1});
      *stays.GetData() = TestMeshes::MakeBall(4 + float(i % 2), 6);
      stays.Update();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      WriteBack();
      group.RemoveItem(guest);
    }
  }
  EXPECT_EQ(GetSimulation().GetBodies().size(), 1u);
  EXPECT_TRUE(IsFinite(stays.GetTranslation()));
}

}  // namespace
