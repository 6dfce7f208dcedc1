#include <gtest/gtest.h>

#include <cmath>

#include "builder/geometry/Orientation.h"
#include "tests/support/Meshes.h"

namespace Geometry {
namespace {

using enum EOrientationStrategy;

KvBoundingBox3D GetPosed(const CTriangulation& mesh, EOrientationStrategy strategy) {
  return ComputeBoundingBox(mesh, ComputeOrientation(mesh, {strategy, 1.2f}));
}

/// A long brick, lying askew.
CTriangulation MakeBrick(const CbVector3f& size) {
  CTriangulation brick = TestMeshes::MakeBox(size * -0.5f, size * 0.5f);
  Transform(brick, CbMatrix4Rf::CreateRotation({1, 2, 3}, 0.7f));
  return brick;
}

TEST(Orientation, EachStrategyReachesItsAim) {
  const CTriangulation brick = MakeBrick({6, 10, 25});
  const KvBoundingBox3D smallest = GetPosed(brick, MinimumArea);
  EXPECT_NEAR(smallest.GetDepth(), 25, 0.6f);  // it stands on its smallest face
  const KvBoundingBox3D steadiest = GetPosed(brick, MinimumTorque);
  EXPECT_NEAR(steadiest.GetDepth(), 6, 0.6f);  // it lies flat

  // A slim cone can stand so that nothing that faces down is flatter than 45 degrees.
  std::vector<CbVector3f> positions{{0, 0, 15}, {0, 0, 0}};
  std::vector<CTriangulation::Triangle> triangles;
  for (uint32_t i = 0; i < 32; ++i) {
    const float angle = float(i) * 0.19634954f;
    positions.push_back({6 * std::cos(angle), 6 * std::sin(angle), 0});
    triangles.push_back({0, 2 + i, 2 + (i + 1) % 32});
    triangles.push_back({1, 2 + (i + 1) % 32, 2 + i});
  }
  const CTriangulation cone(positions, triangles);
  CTriangulation posed = cone;
  Transform(posed, ComputeOrientation(cone, {MinimumUndercut, 1.2f}));
  const auto points = posed.GetPositions();
  for (const auto& [a, b, c] : posed.GetTriangles())
    EXPECT_GT(Cross(points[b] - points[a], points[c] - points[a]).GetNormalized().z, -0.72f);
}

TEST(Orientation, KeepsTheDesignedDirectionWhenAsked) {
  const CTriangulation brick = MakeBrick({6, 10, 25});
  for (auto strategy : {Original, None}) EXPECT_EQ(ComputeOrientation(brick, {strategy, 1}), CbMatrix4Rf());
  const CbVector3f up = ComputeOrientation(brick, {SearchMaximumTilt30, 1}).TransformDirection({0, 0, 1});
  EXPECT_GE(up.z, std::cos(0.5237f));
}

TEST(Orientation, SearchPrefersPosesWithFewSupports) {
  // A funnel: down on its wide face it needs pillars all over, on its spout hardly any.
  CTriangulation funnel = TestMeshes::MakeBall(10);
  for (CbVector3f& p : funnel.ModifyPositions()) {
    const float wide = p.z < 0 ? 1 : 0.3f + 0.7f * (10 - p.z) / 10;
    p = {p.x * wide, p.y * wide, p.z < 0 ? p.z * 0.1f : p.z * 1.6f};
  }
  const CbMatrix4Rf pose = ComputeOrientation(funnel, {Search, 1.2f});
  EXPECT_LT(pose.TransformDirection({0, 0, 1}).z, 0.5f);
  EXPECT_EQ(ComputeOrientation(funnel, {Search, 1.2f}), pose);
}

}  // namespace
}  // namespace Geometry
