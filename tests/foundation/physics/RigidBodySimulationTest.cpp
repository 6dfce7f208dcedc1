#include "foundation/physics/RigidBodySimulation.h"

#include <gtest/gtest.h>

#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Primitive.h"

namespace {

using namespace Geometry;
using Body = KvRigidBodySimulation::Body;

/// A sphere with diameter 10 whose centre of mass lies at (1, 2, 3) of the mesh.
struct RigidBodySimulation : testing::Test {
  explicit RigidBodySimulation(int tessellation = 2) {
    KvPrimitiveConfiguration configuration;
    configuration.tessellation = tessellation;
    auto sphere = std::make_shared<CTriangulation>(MakePrimitive(EPrimitiveType::Sphere, configuration));
    Transform(*sphere, CbMatrix4Rf::CreateScaling({10, 10, 10}) * CbMatrix4Rf::CreateTranslation({1, 2, 3}));
    mesh = sphere;
  }
  Body Add(const CbVector3f& position, bool isMovable = true) {
    const Body body = simulation.NewBody();
    simulation.SetGeometry(body, {mesh, {1, 2, 3}, {}});
    if (isMovable) {
      const float inverse = 1 / 5000.0f;
      simulation.SetMassProperties(body, {1 / 500.0f, {{{inverse, 0, 0}, {0, inverse, 0}, {0, 0, inverse}}}});
    }
    simulation.SetState(body, {{}, position});
    return body;
  }
  float Distance(const Body& a, const Body& b) const {
    return (simulation.GetState(a).position - simulation.GetState(b).position).Length();
  }
  /// Seconds until rest.
  float Run(float longest = 12) {
    float time = 0;
    for (; time < longest && !simulation.IsSleeping(); time += 0.02f) simulation.Simulate(0.02f);
    return time;
  }

  std::shared_ptr<const CTriangulation> mesh;
  KvRigidBodySimulation simulation;
};

TEST_F(RigidBodySimulation, PushesOverlappingBodiesApartUntilTheyRest) {
  const Body a = Add({0, 0, 0}), b = Add({8.5f, 0.5f, 0}), wall = Add({0, -9, 0}, false), far = Add({50, 0, 0});
  simulation.Simulate(0.01f);
  EXPECT_TRUE(simulation.IsAnyObjectColliding() && simulation.IsColliding(a) && simulation.IsColliding(wall));
  EXPECT_FALSE(simulation.IsColliding(far));
  EXPECT_LT(Run(), 3);
  EXPECT_FALSE(simulation.IsTimeout());
  EXPECT_FALSE(simulation.IsAnyObjectColliding() || simulation.IsColliding(a));
  EXPECT_GT(Distance(a, b), 9.8f);
  EXPECT_LT(Distance(a, b), 11);
  EXPECT_EQ(simulation.GetState(wall).position, (CbVector3f{0, -9, 0}));
  EXPECT_EQ(simulation.GetState(far).position, (CbVector3f{50, 0, 0}));
  EXPECT_FALSE(simulation.Simulate(0.1f));
  simulation.SetState(b, {{}, simulation.GetState(a).position + CbVector3f{0, 9, 0}});
  EXPECT_TRUE(simulation.Simulate(0.1f));
}

TEST_F(RigidBodySimulation, KeepsTheDistanceFromThePlane) {
  const Body a = Add({0, 0, 5}), b = Add({5, 0, 11}), c = Add({-5, 2, 11});
  simulation.SetPlaneConstraint(a, KvPlane({0, 0, 1}, 0));
  simulation.SetPlaneConstraint(b, KvPlane({1, 0, 1}, 0));
  const float distance = KvPlane({1, 0, 1}, 0).GetDistance({5, 0, 11});
  Run();
  EXPECT_NEAR(simulation.GetState(a).position.z, 5, 1e-4);
  EXPECT_NEAR(KvPlane({1, 0, 1}, 0).GetDistance(simulation.GetState(b).position), distance, 1e-3);
  EXPECT_GT(Distance(a, b), 9.8f);
  EXPECT_GT(Distance(a, c), 9.8f);
}

TEST_F(RigidBodySimulation, LetsPairsPass) {
  const Body a = Add({0, 0, 0}), b = Add({9, 0, 0});
  simulation.EnableCollisions(a, b, false);
  simulation.EnableCollisions(a, nullptr, false);
  EXPECT_FALSE(simulation.Simulate(0.1f));
  simulation.EnableCollisions(b, a, true);
  simulation.EnableCollisionDetection(false);
  EXPECT_FALSE(simulation.Simulate(0.1f));
  EXPECT_FALSE(simulation.IsAnyObjectColliding());
  simulation.EnableCollisionDetection(true);
  EXPECT_TRUE(simulation.Simulate(0.1f));
}

TEST_F(RigidBodySimulation, PulledBodiesFollowAndPushOthers) {
  for (bool isTranslationOnly : {true, false}) {
    const Body body = Add({0, 100, 0}), obstacle = Add({15, 100, 0});
    const CbVector3f point{0, 5, 0};
    simulation.SetPickedBody(body, point);
    simulation.SetPick({30, 90, -70}, {0, 0, 2}, isTranslationOnly);
    Run();
    const KvRigidBodyState state = simulation.GetState(body);
    const CbVector3f picked = state.position + state.orientation.Rotate(point);
    EXPECT_NEAR(picked.x, 30, 0.1f);
    EXPECT_NEAR(picked.y, 90, 0.1f);
    EXPECT_EQ(state.orientation == KvQuaternion::ONE, isTranslationOnly);
    EXPECT_GT(Distance(body, obstacle), 9.8f);
    simulation.SetPickedBody(nullptr, {});
    simulation.RemoveBody(body);
    simulation.RemoveBody(obstacle);
  }
}

TEST_F(RigidBodySimulation, PushedBodiesGiveWayByThePush) {
  const Body body = Add({0, 0, 0}), neighbour = Add({10.1f, 0, 0});
  simulation.SetPickedBody(body, {});
  simulation.SetPick({5, 0, 0}, {0, 0, 1}, true);
  Run();
  EXPECT_NEAR(simulation.GetState(body).position.x, 5, 0.1f);
  EXPECT_NEAR((simulation.GetState(neighbour).position - CbVector3f{10.1f, 0, 0}).Length(), 5, 1);
}

TEST_F(RigidBodySimulation, ReleasedBodiesStay) {
  const Body body = Add({0, 0, 0});
  simulation.SetPickedBody(body, {0, 5, 0});
  simulation.SetPick({500, 0, 0}, {0, 0, 1}, false);
  simulation.Simulate(0.05f);
  const CbMatrix4Rf released = simulation.GetMatrix(body);
  ASSERT_GT(simulation.GetState(body).position.x, 5);
  simulation.SetPickedBody(nullptr, {});
  Run();
  EXPECT_EQ(simulation.GetMatrix(body), released);
}

TEST_F(RigidBodySimulation, TurnsOnlyAboutTheFreeAxis) {
  const Body bar = simulation.NewBody();
  auto cube = std::make_shared<CTriangulation>(MakePrimitive(EPrimitiveType::Cube));
  Transform(*cube, CbMatrix4Rf::CreateScaling({20, 4, 4}));
  simulation.SetGeometry(bar, {cube, {}, {}});
  simulation.SetMassProperties(bar, {1 / 320.0f, {{{}, {}, {0, 0, 1 / 10000.0f}}}});
  const KvQuaternion start({0, 0, 1}, 0.3f);
  simulation.SetState(bar, {start, {0, 0, 0}});
  const Body ball = Add({9, 4, 1}, false);
  Run();
  const KvQuaternion end = simulation.GetState(bar).orientation;
  EXPECT_NEAR(end.x, 0, 1e-4);
  EXPECT_NEAR(end.y, 0, 1e-4);
  EXPECT_GT(std::abs(end.z - start.z), 1e-3);
  EXPECT_FALSE(simulation.IsColliding(ball));
}

struct CoarseSimulation : RigidBodySimulation {
  CoarseSimulation() : RigidBodySimulation(0) {}
};

// Two balls in a cage that has room for less than one.
TEST_F(CoarseSimulation, GivesUpWhereThereIsNoRoom) {
  for (float side : {-9.0f, 9.0f}) {
    Add({side, 0, 0}, false);
    Add({0, side, 0}, false);
    Add({0, 0, side}, false);
  }
  for (int corner = 0; corner < 8; ++corner)  // or they would squeeze out between the six
    Add(CbVector3f{corner & 1 ? 6.0f : -6.0f, corner & 2 ? 6.0f : -6.0f, corner & 4 ? 6.0f : -6.0f}, false);
  Add({0.5f, 0.2f, 0});
  Add({-0.5f, 0, 0.1f});
  Run();
  EXPECT_TRUE(simulation.IsSleeping() && simulation.IsAnyObjectColliding());
}

TEST_F(CoarseSimulation, SpringsMoveTheirLoad) {
  const Body first = Add({0, 0, 0});
  Body last = first;
  for (float x : {-12.0f, -24.0f, -36.0f}) {
    const auto joint = std::make_shared<KvRigidBodyJoint>();
    joint->SetBody1(last);
    last = Add({x, 0, 0});
    joint->SetBody2(last);
    simulation.AddJoint(joint);
  }
  simulation.SetOrientationConstraint(first, {1, 0, 0}, 1);
  EXPECT_LT(Run(), 5);
  EXPECT_NEAR(simulation.GetState(first).orientation.Rotate({0, 0, 1}).x, 1, 1e-3f);

  simulation.SetOrientationConstraint(first, {}, 0);
  simulation.SetPositionConstraint(first, {40, 0, 0}, 1);
  EXPECT_LT(Run(), 5);
  EXPECT_NEAR(simulation.GetState(first).position.x, 40, 0.2f);
}

TEST_F(CoarseSimulation, GivesUpWhenNothingComesToRest) {
  const Body body = Add({0, 0, 0});
  simulation.SetPickedBody(body, {});
  simulation.SetPick({10000, 0, 0}, {0, 0, 1}, true);
  EXPECT_NEAR(Run(), 10, 0.1f);
  simulation.Shift(body, {0, 1, 0});
  EXPECT_NEAR(simulation.GetState(body).position.y, 1, 1e-3f);
  EXPECT_TRUE(simulation.IsSleeping() && simulation.IsTimeout());
  simulation.WakeUp();
  EXPECT_FALSE(simulation.IsSleeping() || simulation.IsTimeout());
}

}  // namespace
