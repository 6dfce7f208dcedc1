#include "foundation/shapes/Primitive.h"

#include <gtest/gtest.h>

#include "foundation/math/Pi.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/support/Meshes.h"
#include "tests/support/Stored.h"

namespace {

using namespace Geometry;

TEST(Primitive, IsClosedAndHasItsSize) {
  const struct {
    const char* name;
    EPrimitiveType type;
    CbVector3f min, max;
    float volume;
  } c_cases[] = {
      {"arrow", EPrimitiveType::Arrow, {-0.1f, -0.1f, 0}, {0.1f, 0.1f, 1}, c_pi * (0.0016f * 0.7f + 0.01f * 0.1f)},
      {"cube", EPrimitiveType::Cube, {-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f}, 1},
      {"cylinder", EPrimitiveType::Cylinder, {-0.5f, -0.5f, 0}, {0.5f, 0.5f, 1}, c_pi / 4},
      {"sphere", EPrimitiveType::Sphere, {-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f}, c_pi / 6},
      {"cone", EPrimitiveType::Cone, {-0.5f, -0.5f, 0}, {0.5f, 0.5f, 1}, c_pi / 12},
      // Regular solids by the formulas for circumradius 0.5.
      {"dodecahedron",
       EPrimitiveType::Dodecahedron,
       {-0.467086f, -0.467086f, -0.467086f},
       {0.467086f, 0.467086f, 0.467086f},
       2.785164f / 8},
      {"icosahedron",
       EPrimitiveType::Icosahedron,
       {-0.425325f, -0.425325f, -0.425325f},
       {0.425325f, 0.425325f, 0.425325f},
       2.536151f / 8},
      {"octahedron", EPrimitiveType::Octahedron, {-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f}, 1.0f / 6},
      {"wire box", EPrimitiveType::WireBox, {0, 0, 0}, {1, 1, 1}, 1},
      {"half sphere", EPrimitiveType::SphereSegment, {-0.5f, -0.5f, 0}, {0.5f, 0.5f, 0.5f}, c_pi / 12},
      {"dashed line", EPrimitiveType::DashedLine, {0, -0.01f, -0.01f}, {1, 0.01f, 0.01f}, c_pi * 1e-4f * 10 / 19},
      {"box", EPrimitiveType::Box, {0, 0, 0}, {1, 1, 1}, 1},
      {"torus",
       EPrimitiveType::TorusElliptical,
       {-0.55f, -0.55f, -0.05f},
       {0.55f, 0.55f, 0.05f},
       c_pi * c_pi * 0.0025f},
      {"sector", EPrimitiveType::CylinderSegment, {0, -0.5f, 0}, {0.5f, 0, 1}, c_pi / 16},
  };
  for (const auto& c : c_cases) {
    KvPrimitiveConfiguration configuration;
    configuration.tessellation = 4;
    const CTriangulation mesh = MakePrimitive(c.type, configuration);
    const KvBoundingBox3D box = ComputeBoundingBox(mesh);
    EXPECT_LT((box.GetMin() - c.min).Length() + (box.GetMax() - c.max).Length(), 1e-5f) << c.name;
    EXPECT_EQ(CountOpenEdges(mesh), 0u) << c.name;
    const auto mass = ComputeMassProperties(mesh);  // none when the triangles face inwards
    ASSERT_TRUE(mass) << c.name;
    EXPECT_NEAR(mass->volume / c.volume, 1, 0.005) << c.name;
  }
  EXPECT_TRUE(MakePrimitive(EPrimitiveType(8)).IsEmpty());
  EXPECT_EQ(MakePrimitive(EPrimitiveType::Cylinder, {}).GetVertexCount(), 2 * 32 + 2u);
}

TEST(Primitive, FlatShapesFaceUp) {
  const std::pair<EPrimitiveType, float> c_areas[] = {{EPrimitiveType::Disc, c_pi / 4},
                                                      {EPrimitiveType::Square, 4},
                                                      {EPrimitiveType::FlatArrow, 0.6f * 0.2f + 0.4f * 0.2f}};
  for (const auto& [type, area] : c_areas) {
    const CTriangulation mesh = MakePrimitive(type, {.tessellation = 4});
    const auto at = mesh.GetPositions();
    for (const auto& [a, b, c] : mesh.GetTriangles()) ASSERT_GT(Cross(at[b] - at[a], at[c] - at[a]).z, 0);
    EXPECT_NEAR(TestMeshes::GetSurfaceArea(mesh) / area, 1, 0.001);
  }
  EXPECT_EQ(CountOpenEdges(MakePrimitive(EPrimitiveType::Disc)), 32u) << "one border";
}

TEST(Primitive, FollowsItsConfiguration) {
  const auto getHeightOfCentre = [](bool isTipAtOrigin) {
    return ComputeMassProperties(MakePrimitive(EPrimitiveType::Cone, {.isConeTipAtOrigin = isTipAtOrigin}))->centre.z;
  };
  EXPECT_NEAR(getHeightOfCentre(true), 0.75f, 1e-4f);
  EXPECT_NEAR(getHeightOfCentre(false), 0.25f, 1e-4f);

  const CTriangulation backwards =
      MakePrimitive(EPrimitiveType::TorusElliptical, {.torus = {.startAngle = 0, .endAngle = -c_pi}});
  EXPECT_NEAR(TestMeshes::GetVolume(backwards) / (c_pi * c_pi * 0.00125f), 1, 0.03);
  EXPECT_EQ(CountOpenEdges(backwards), 0u);
  EXPECT_LT(ComputeBoundingBox(backwards).GetMax().y, 0.01f);
  EXPECT_TRUE(MakePrimitive(EPrimitiveType::TorusElliptical, {.torus = {.startAngle = 1, .endAngle = 1}}).IsEmpty());

  for (const float angle : {0.001f, 4.0f, 6.28f, 2 * c_pi}) {
    const CTriangulation sector = MakePrimitive(EPrimitiveType::CylinderSegment, {.cylinderSegmentAngle = angle});
    EXPECT_NEAR(TestMeshes::GetVolume(sector) / (angle / 8), 1, 0.01) << angle;
    EXPECT_EQ(CountOpenEdges(sector), 0u) << angle;
  }
  ExpectSoundStoredForm(KvArrowConfiguration{1, 2, 3, 4});
}

}  // namespace
