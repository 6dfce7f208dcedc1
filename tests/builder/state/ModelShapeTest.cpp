#include "builder/state/ModelShape.h"

#include <gtest/gtest.h>

#include <array>

#include "tests/support/Meshes.h"

namespace {

Geometry::Polygon MakeCircle(CbVector2f centre, float radius) {
  Geometry::Polygon circle;
  for (int i = 0; i < 60; ++i) {
    const float angle = 2 * c_pi * i / 60;
    circle.push_back(centre + CbVector2f{std::cos(angle), std::sin(angle)} * radius);
  }
  return circle;
}

/// A mould that is thicker on one side, with a vent through it and a number of two digits on top.
Geometry::CTriangulation MakeMould(float ventRadius, std::array<float, 2> digitWidths = {0.5f, 1}) {
  const Geometry::Polygon outline{{0, 0}, {14, 0}, {11, 9}, {0, 7}};
  Geometry::CTriangulation mould = Geometry::Extrude(std::vector{outline, MakeCircle({4, 3}, ventRadius)}, 0, 12);
  Geometry::Append(mould, TestMeshes::MakeBox({0, 0, 12}, {5, 4, 15}));
  for (int i = 0; i < 2; ++i) {
    const float left = 7 + 1.5f * i;
    Geometry::Append(mould, TestMeshes::MakeBox({left, 5, 12}, {left + digitWidths[i], 7, 12.3f}));
  }
  return mould;
}

TEST(ModelShape, TellsPiecesApartButNotTheirFiles) {
  const Geometry::CTriangulation mould = MakeMould(1);
  const std::vector<CbVector3f> positions(mould.GetPositions().rbegin(), mould.GetPositions().rend());
  std::vector<Geometry::CTriangulation::Triangle> triangles(mould.GetTriangles().begin(), mould.GetTriangles().end());
  for (auto& triangle : triangles)
    for (uint32_t& corner : triangle) corner = mould.GetVertexCount() - 1 - corner;
  Geometry::CTriangulation rewritten(positions, triangles), mirrored = mould;
  for (CbVector3f& position : rewritten.ModifyPositions()) {
    for (int i = 0; i < 3; ++i) position[i] = std::round(position[i] * 1000) / 1000 + 30;
  }
  Geometry::MirrorY(mirrored);

  const SModelShape shape = SModelShape::Measure(mould);
  EXPECT_TRUE(shape.IsSameAs(SModelShape::Measure(rewritten)));
  EXPECT_FALSE(shape.IsSameAs(SModelShape::Measure(mirrored)));
  EXPECT_FALSE(shape.IsSameAs(SModelShape::Measure(MakeMould(1.05f)))) << "the vent is 0.1 mm wider";
  EXPECT_FALSE(shape.IsSameAs(SModelShape::Measure(MakeMould(1, {1, 0.5f})))) << "its digits were swapped";
}

}  // namespace
