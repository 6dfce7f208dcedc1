#include <gtest/gtest.h>

#include <cmath>

#include "builder/geometry/Supports.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/SpatialIndex.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"

namespace Geometry {
namespace {

CbMatrix4Rf Lift(float z) { return CbMatrix4Rf::CreateTranslation({0, 0, z}); }

std::vector<SSupportPoint> Place(const CTriangulation& mesh, const CbMatrix4Rf& pose, const SSupportOptions& options) {
  return PlaceSupports(mesh, CSpatialIndex(mesh), pose, options);
}

/// A table: a plate on a column, with room below the plate.
CTriangulation MakeTable() {
  CTriangulation table = TestMeshes::MakeBox({-12, -12, 10}, {12, 12, 12});
  Append(table, TestMeshes::MakeBox({-3, -3, 0}, {3, 3, 10.5f}));
  return table;
}

/// A bowl upside down: its hollow opens towards the plate.
CTriangulation MakeHood() {
  const Polygon outside{{-10, -10}, {10, -10}, {10, 10}, {-10, 10}}, inside{{-9, -9}, {9, -9}, {9, 9}, {-9, 9}};
  CTriangulation hood = Extrude(std::vector<Polygon>{outside, inside}, 0, 10);
  Append(hood, Extrude(std::span(&outside, 1), 9.9f, 11));
  return hood;
}

TEST(Supports, CoverAllOverhang) {
  const CTriangulation table = MakeTable();
  const SSupportOptions options;
  const CbMatrix4Rf pose = Lift(3);
  const auto points = Place(table, pose, options);
  for (float x = -11.5f; x < 12; x += 1)
    for (float y = -11.5f; y < 12; y += 1) {
      const bool isLeg = std::abs(x) < 3 && std::abs(y) < 3;
      float nearest = 1e9f;
      for (const SSupportPoint& point : points)
        nearest = std::min(nearest, std::hypot(point.position.x - x, point.position.y - y));
      EXPECT_TRUE(isLeg || nearest <= options.minimumDistance * 1.2f) << x << ", " << y;
    }
  for (size_t a = 0; a < points.size(); ++a) {
    EXPECT_LT(points[a].direction.z, -0.9f);
    EXPECT_FALSE(points[a].onModel);
  }
}

TEST(Supports, ReachEachLowestPoint) {
  CTriangulation feet = TestMeshes::MakeBox({-10, -2, 5}, {10, 2, 8});
  for (float x : {-8.0f, -7.0f, 0.0f, 8.0f}) {  // two of them are close together
    CTriangulation foot = TestMeshes::MakeBall(0.4f, 8);
    Transform(foot, CbMatrix4Rf::CreateScaling({1, 1, 6}) * CbMatrix4Rf::CreateTranslation({x, 0, 3.5f}));
    Append(feet, foot);
  }
  const auto points = Place(feet, Lift(2), {});
  for (float x : {-8.0f, -7.0f, 0.0f, 8.0f})
    EXPECT_TRUE(std::ranges::any_of(points, [&](const SSupportPoint& point) {
      return std::hypot(point.position.x - x, point.position.y) < 0.2f && point.position.z < 1.3f;
    })) << x;
}

TEST(Supports, HoldShallowMinimaAndTheLowestEdge) {
  // A ring whose underside waves by a tenth of a millimetre: a thin layer would start with six separate spots.
  constexpr int c_waves = 6;
  CTriangulation ring = TestMeshes::MakeRing(4, 2, 96);
  for (CbVector3f& p : ring.ModifyPositions()) p.z -= 0.05f * std::cos(c_waves * std::atan2(p.y, p.x));
  const auto points = Place(ring, Lift(5), {});
  for (int i = 0; i < c_waves; ++i) {
    const float angle = 2 * c_pi * float(i) / c_waves;
    EXPECT_TRUE(std::ranges::any_of(points, [&](const SSupportPoint& point) {
      return std::hypot(point.position.x - 4 * std::cos(angle), point.position.y - 4 * std::sin(angle)) < 1.5f &&
             point.position.z < -2;
    })) << i;
  }

  // The lowest edge, although there is a wider place to stand beside it.
  const CTriangulation box = TestMeshes::MakeBox({-5, -5, -5}, {5, 5, 5});
  const CbMatrix4Rf pose = CbMatrix4Rf::CreateRotation({0, 1, 0}, 0.35f) * Lift(10);
  float nearest = 1e9f;
  for (const SSupportPoint& point : Place(box, pose, {}))
    nearest = std::min(nearest, pose.TransformPoint(point.position).z);
  EXPECT_LT(nearest, ComputeBoundingBox(box, pose).GetMin().z + 0.1f);
}

TEST(Supports, PillarsSideBySideNeedNoStruts) {
  const CTriangulation box = TestMeshes::MakeBox({-5, -5, 0}, {5, 5, 5});
  const std::vector<SSupportPoint> points{{{0, 0, 0}, {0, 0, -1}}, {{0, 0.001f, 0}, {0, 0, -1}}};
  const CTriangulation supports =
      BuildSupports(CSpatialIndex(box), Lift(50), points, {.connectors = EConnectors::DiagonalStruts});
  EXPECT_LT(supports.GetTriangleCount(), 500u);
}

TEST(Supports, CavitiesAndTallPartsOnlyWhenAsked) {
  const CTriangulation hood = MakeHood();
  const auto countInside = [&](const SSupportOptions& options) {
    const auto points = Place(hood, Lift(3), options);
    return std::ranges::count_if(points, [](const SSupportPoint& point) { return point.position.z > 5; });
  };
  EXPECT_EQ(countInside({}), 0);
  EXPECT_GT(countInside({.addWithinCavity = true}), 5);
  EXPECT_EQ(countInside({.maximumSupportedHeight = 9, .addWithinCavity = true}), 0);
  EXPECT_TRUE(Place(hood, Lift(3), {.type = ESupportType::None}).empty());
}

TEST(Supports, MaximumHeightCountsFromTheLowestPoint) {
  const auto points = Place(MakeTable(), Lift(40), {.maximumSupportedHeight = 3});
  EXPECT_FALSE(points.empty());
  for (const SSupportPoint& point : points) EXPECT_NEAR(point.position.z, 0, 1e-4f);
}

TEST(Supports, AreSpreadEvenlyAlongARim) {
  for (float radius = 4; radius < 11; radius += 0.3f) {
    std::vector<Polygon> wall(2);
    for (int i = 0; i < 60; ++i) {
      const CbVector2f direction{std::cos(c_pi * float(i) / 30), 0.8f * std::sin(c_pi * float(i) / 30)};
      wall[0].push_back(direction * radius);
      wall[1].push_back(direction * (radius - 0.9f));
    }
    auto points = Place(Extrude(wall, 0, 8), Lift(3), {.minimumDistance = 5});
    std::ranges::sort(points, {}, [](const auto& point) { return std::atan2(point.position.y, point.position.x); });
    ASSERT_GE(points.size(), 3u);
    for (size_t i = 0; i < points.size(); ++i) {
      const float gap = (points[i].position - points[(i + 1) % points.size()].position).Length();
      EXPECT_TRUE(gap > 3 && gap <= 7) << radius << ": " << gap;
    }
  }
}

TEST(Supports, LowestPointInACavityStandsOnTheModelsFloor) {
  // A closed box with a spike that hangs from its ceiling.
  CTriangulation box = TestMeshes::MakeBox({-9, -9, 1}, {9, 9, 10}), spike = TestMeshes::MakeBall(2, 8);
  box.FlipTriangles();
  Append(box, TestMeshes::MakeBox({-10, -10, 0}, {10, 10, 11}));
  Transform(spike, Lift(8.5f));
  Append(box, spike);
  using enum EIntersectionResolution;
  const auto isSpikeHeld = [&](bool addWithinCavity, EIntersectionResolution resolution) {
    const auto points = Place(box, Lift(3), {.intersectionResolution = resolution, .addWithinCavity = addWithinCavity});
    return std::ranges::any_of(points, [](const auto& p) { return p.onModel && std::abs(p.position.z - 6.5f) < 0.1f; });
  };
  EXPECT_TRUE(isSpikeHeld(true, None));
  EXPECT_TRUE(isSpikeHeld(true, RemoveIntersectingPillars));
  EXPECT_FALSE(isSpikeHeld(true, RemoveAllPillars));
  EXPECT_FALSE(isSpikeHeld(false, RemoveIntersectingPillars));
}

TEST(Supports, LyingHollowShellStaysFreeInside) {
  // Its opening looks to the side and a little down, so that pillars could reach the ceiling.
  CTriangulation hood = MakeHood();
  const CbMatrix4Rf pose = CbMatrix4Rf::CreateRotation({0, 1, 0}, 1.1f) * Lift(20);
  const auto countInside = [&](bool addWithinCavity) {
    return std::ranges::count_if(Place(hood, pose, {.addWithinCavity = addWithinCavity}), [](const auto& point) {
      const CbVector3f& p = point.position;
      return p.z > 0.1f && p.z < 10 && std::abs(p.x) < 9.1f && std::abs(p.y) < 9.1f;
    });
  };
  EXPECT_EQ(countInside(false), 0);
  EXPECT_GT(countInside(true), 0);
}

TEST(Supports, PillarsThatPassThroughTheModel) {
  // The upper plate hangs over the lower one.
  CTriangulation shelf = TestMeshes::MakeBox({0, 0, 0}, {2, 10, 20});
  Append(shelf, TestMeshes::MakeBox({1.5f, 0, 2}, {12, 10, 4}));
  Append(shelf, TestMeshes::MakeBox({1.5f, 0, 14}, {12, 10, 16}));
  using enum EIntersectionResolution;
  const auto above = [&](EIntersectionResolution resolution) {
    auto points = Place(shelf, Lift(3), {.intersectionResolution = resolution, .addWithinCavity = true});
    const size_t all = points.size();
    std::erase_if(points, [](const SSupportPoint& point) { return point.position.z < 10; });
    return std::pair{all, points};
  };
  EXPECT_GT(above(RemoveIntersectingPillars).first, 3u);
  EXPECT_TRUE(above(RemoveIntersectingPillars).second.empty());
  EXPECT_EQ(above(RemoveAllPillars).first, 0u);
  const auto kept = above(None).second;
  EXPECT_GT(kept.size(), 2u);
  for (const SSupportPoint& point : kept) EXPECT_TRUE(point.onModel);

  const auto solid = BuildSupports(CSpatialIndex(shelf), Lift(3), kept, {.connectors = EConnectors::None});
  EXPECT_GT(ComputeBoundingBox(solid, Lift(3)).GetMin().z, 6.5f);  // they stand on the lower plate, 7 mm up
}

TEST(Supports, PillarsKeepClearOfTheWallsTheyPass) {
  // The first place for a pillar below the roof, 5 mm from the one in the tower's corner, is right beside the tower.
  for (float width = 4; width < 7; width += 0.25f) {
    CTriangulation tower = TestMeshes::MakeBox({0, 0, 0}, {width, 3, 10});
    Append(tower, TestMeshes::MakeBox({0, 0, 9.9f}, {20, 3, 12}));
    int passing = 0;
    for (const SSupportPoint& point : Place(tower, Lift(3), {.addWithinCavity = true})) {
      if (point.position.z < 9) continue;
      ++passing;
      EXPECT_GT(point.position.x - width, 0.6f) << width;
    }
    EXPECT_GE(passing, 2);
  }
}

TEST(Supports, SunkModelsGetNoPillarsBelowTheGround) {
  const CTriangulation ball = TestMeshes::MakeBall(8);
  const CSpatialIndex index(ball);
  for (auto type : {ESupportType::CrossPillar, ESupportType::CrossPillarWithSphere, ESupportType::SlopedCrossPillar}) {
    const SSupportOptions options{.type = type};
    const CTriangulation supports = BuildSupports(index, Lift(7), Place(ball, Lift(7), options), options);
    ASSERT_FALSE(supports.IsEmpty());
    EXPECT_GT(ComputeBoundingBox(supports, Lift(7)).GetMin().z, -1e-4f) << int(type);
  }
}

TEST(Supports, EverySolidIsClosedAndStandsOnTheGround) {
  const CTriangulation ball = TestMeshes::MakeBall(8);
  const CSpatialIndex index(ball);
  const CbMatrix4Rf pose = CbMatrix4Rf::CreateRotation({1, 2, 0}, 1) * Lift(14);
  using enum EConnectors;
  for (auto type : {ESupportType::CrossPillar, ESupportType::CrossPillarWithSphere, ESupportType::SlopedCrossPillar})
    for (auto connectors : {None, MinimumSpanningTree, DiagonalStruts, Walls}) {
      const SSupportOptions options{.type = type, .connectors = connectors};
      const auto points = PlaceSupports(ball, index, pose, options);
      ASSERT_GE(points.size(), 3u);
      CTriangulation supports = BuildSupports(index, pose, points, options);
      SCOPED_TRACE(testing::Message() << int(type) << " " << int(connectors));
      EXPECT_EQ(TestMeshes::CountDisconnectedEdges(supports), 0);
      EXPECT_GT(TestMeshes::GetVolume(supports), 0);
      Transform(supports, pose);
      const KvBoundingBox3D box = ComputeBoundingBox(supports);
      EXPECT_NEAR(box.GetMin().z, 0, 1e-4f);
      // The pillars end in the surface, not behind it.
      for (const CbVector3f& p : supports.GetPositions())
        EXPECT_GT((p - CbVector3f{0, 0, 14}).Length(), 8 - 2 * options.penetrationDepth - 0.35f);
      const auto components = FindComponents(supports);
      for (uint32_t c = 0; c <= std::ranges::max(components); ++c) {
        CTriangulation part = supports;
        std::vector<bool> others;
        for (uint32_t component : components) others.push_back(component != c);
        part.RemoveTriangles(others);
        EXPECT_GT(TestMeshes::GetVolume(part), 0) << c;  // none is turned inside out
      }
    }
}

TEST(Supports, LabelIsASolidFlatOnOneSide) {
  EnsureGuiApplication();
  const CTriangulation box = TestMeshes::MakeBox({-12, -3, -2}, {12, 3, 8});
  const CbMatrix4Rf pose = Lift(5);
  const CTriangulation label = MakeModelLabel(box, CSpatialIndex(box), pose, {}, "17");
  ASSERT_FALSE(label.IsEmpty());
  EXPECT_EQ(TestMeshes::CountDisconnectedEdges(label), 0);
  EXPECT_GT(TestMeshes::GetVolume(label), 0);
  const KvBoundingBox3D letters = ComputeBoundingBox(label);
  const CbVector3f size = letters.GetSize();
  EXPECT_NEAR(std::min({size.x, size.y, size.z}), 0.65f, 1e-3f);  // flat on one of the sides
}

TEST(Supports, LabelIsNotOnTheUnderside) {
  EnsureGuiApplication();
  // The flattest part of a dome is its underside.
  CTriangulation dome = TestMeshes::MakeBall(12);
  for (CbVector3f& p : dome.ModifyPositions()) p.z = std::max(p.z, p.z / 1000);
  const CTriangulation label = MakeModelLabel(dome, CSpatialIndex(dome), Lift(3), {}, "17");
  ASSERT_FALSE(label.IsEmpty());
  EXPECT_GT(ComputeBoundingBox(label).GetMin().z, 0);
}

}  // namespace
}  // namespace Geometry
