#include <gtest/gtest.h>

#include "builder/geometry/SlicedSolid.h"
#include "tests/support/Meshes.h"

namespace Geometry {
namespace {

using Boxes = std::vector<KvBoundingBox3D>;

const SBuildVolume c_volume{EContour::Rectangle, 30, 30, 30};
const SPixelWindow c_window({{0, 0, 0}, {30, 30, 30}}, c_volume, 0.1f);

CSlicedSolid Slice(const CTriangulation& mesh, const CbVector3f& place = {}) {
  const SPrintPart part{&mesh, CbMatrix4Rf::CreateTranslation(place)};
  return {{&part, 1}, SPixelWindow(ComputeBoundingBox(mesh, part.placement), c_volume, 0.1f)};
}

CSlicedSolid Slice(const Boxes& boxes) {
  CTriangulation mesh;
  for (const KvBoundingBox3D& box : boxes) Append(mesh, TestMeshes::MakeBox(box.GetMin(), box.GetMax()));
  const SPrintPart part{&mesh, {}};
  return {{&part, 1}, c_window};
}

TEST(SlicedSolid, FindsWhatStartsInTheAir) {
  const KvBoundingBox3D post{{1, 1, 0}, {2, 2, 10}}, beam{{1, 1, 9}, {20, 5, 10}}, plate{{0, 0, 4}, {9, 9, 5}};
  const struct {
    const char* name;
    Boxes solid, ground;
    std::optional<float> height;
    bool isFirstMaterial = false;
  } cases[] = {
      {"overhang", {post, beam}, {}, {}},
      {"floating", {beam}, {}, 9, true},
      {"one slice above the platform", {{{1, 1, 0.05f}, {5, 5, 5}}}, {}, 0.05f, true},
      {"hanging from the overhang", {post, beam, {{10, 2, 7}, {11, 3.1f, 9.5f}}}, {}, 7},
      {"a speck hanging from it", {post, beam, {{10, 2, 7}, {10.9f, 2.9f, 9.5f}}}, {}, {}},
      {"a speck that grows", {post, beam, {{10, 2, 7}, {10.5f, 2.5f, 8}}, {{10, 2, 8}, {12, 4, 9}}}, {}, 8},
      {"on the ground", {{{1, 1, 5}, {5, 5, 9}}}, {plate}, {}},
      {"beside the ground, touching it", {{{9, 1, 4}, {15, 5, 9}}}, {plate}, {}},
      {"above the ground", {{{1, 1, 5.1f}, {5, 5, 9}}}, {plate}, 5.1f, true},
      {"through the ground", {{{1, 1, 3}, {5, 5, 9}}}, {plate}, 3, true},
      // The pixels' middles lie exactly on its edges and on the diagonals of its faces.
      {"between the pixels", {{{1.05f, 1.05f, 0}, {5.05f, 5.05f, 3}}, {{1.05f, 1.05f, 4}, {5.05f, 5.05f, 5}}}, {}, 4},
  };
  for (const auto& [name, solid, ground, height, isFirstMaterial] : cases) {
    const auto island = Slice(solid).FindIsland(Slice(ground), 1);
    ASSERT_EQ(island.has_value(), height.has_value()) << name;
    if (!island) continue;
    EXPECT_NEAR(island->height, *height, 1e-3f) << name;
    EXPECT_EQ(island->isFirstMaterial, isFirstMaterial) << name;
  }
}

TEST(SlicedSolid, IntersectsByMaterialNotByBoxes) {
  const CSlicedSolid ring = Slice(TestMeshes::MakeRing(8, 2), {15, 15, 5});
  const struct {
    const char* name;
    float radius;
    CbVector3f place;
    bool intersects;
  } cases[] = {{"in the hole", 5.9f, {15, 15, 5}, false},
               {"too large for the hole", 6.1f, {15, 15, 5}, true},
               {"wholly in the material", 1, {23, 15, 5}, true},
               {"just above it", 1, {23, 15, 8.1f}, false}};
  for (const auto& [name, radius, place, intersects] : cases) {
    const CSlicedSolid ball = Slice(TestMeshes::MakeBall(radius), place);
    EXPECT_EQ(ring.Intersects(ball, 0), intersects) << name;
    EXPECT_EQ(ball.Intersects(ring, 0), intersects) << name;
    EXPECT_FALSE(ring.Intersects(ball, 7)) << name;
  }
}

}  // namespace
}  // namespace Geometry
