#include "foundation/shapes/Primitive.h"

#include <gtest/gtest.h>

#include "foundation/math/Pi.h"
#include "foundation/shapes/MeshAlgorithms.h"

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

}  // namespace
