#include "view3d/markers/PlaneObject.h"

#include <gtest/gtest.h>

#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/support/Meshes.h"
#include "tests/support/Stored.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/objects/GlyphObject.h"

namespace {

const KvPlane c_plane({1, 2, 2}, 5.0f);

/// The patch lies in the plane, faces its way without a twist, and has that area.
void ExpectPatch(const KvPlaneObject& object, double area) {
  const Geometry::CTriangulation& patch = *object.GetTriangulationObject().GetData();
  const auto at = patch.GetPositions();
  for (const CbVector3f& corner : at) EXPECT_NEAR(c_plane.GetDistance(corner), 0, 1e-4f);
  for (const auto& [a, b, c] : patch.GetTriangles())
    EXPECT_GT(Dot(Cross(at[b] - at[a], at[c] - at[a]), c_plane.GetNormal()), 0);
  EXPECT_NEAR(TestMeshes::GetSurfaceArea(patch), area, 1e-2);
}

void ExpectLineOn(KvPlaneObject& object, const QString& name, const KvPlane& bound) {
  const auto* const line = dynamic_cast<const KvPolylineObject*>(object.GetObject(name));
  ASSERT_TRUE(line);
  for (const KvPolylineVertex& end : line->GetData()->GetVertices())
    EXPECT_NEAR(bound.GetDistance(end.position), 0, 1e-4f);
}

TEST(PlaneObject, ShowsAWholePlaneWithItsNormal) {
  KvPlaneObject object(c_plane, 10, true);
  ExpectPatch(object, 400);
  ASSERT_EQ(object.GetObjectCount(), 2u);
  const CbMatrix4Rf arrow =
      dynamic_cast<KvGlyphObject&>(*object.GetObject(1u)).GetGlyphList().front().GetTransformationMatrix();
  EXPECT_LT((arrow.TransformPoint({0, 0, 1}) - c_plane.GetNormal() * (5 + std::sqrt(2.0f))).Length(), 1e-4f);

  KvPlaneObject moved(KvPlane(), 1, {3, 4}, false);
  EXPECT_EQ(moved.GetBoundingBox(), KvBoundingBox3D({2, 3, 0}, {4, 5, 0}));
  Load(moved, Store(object));
  ExpectPatch(moved, 400);
}

TEST(PlaneObject, ShowsAHalfOnThePositiveSideOfItsBound) {
  const KvPlane bound({1, 0, 0}, 2.0f);
  KvPlaneObject object(KvPlaneHalf(c_plane, bound), 10, false);
  ExpectPatch(object, 200);
  ExpectLineOn(object, "partition boundary", bound);
  EXPECT_NEAR(object.GetBoundingBox().GetMin().x, 2, 1e-4f);
  EXPECT_EQ(object.GetObjectCount(), 2u);
}

TEST(PlaneObject, ShowsAStripWhicheverWayItsBoundsFace) {
  const CbVector3f across = CbVector3f{0, 1, -1}.GetNormalized();
  for (const int flips : {0, 1, 2, 3}) {
    const KvPlane first(flips & 1 ? -across : across, across * -1), second(flips & 2 ? -across : across, across * 2);
    KvPlaneObject object(KvPlaneStrip(c_plane, first, second), 10, false);
    ExpectPatch(object, 60);
    ExpectLineOn(object, "partition boundary", first);
    ExpectLineOn(object, "strip boundary", second);
  }
}

TEST(PlaneObject, IsEmptyWithoutARegionThatItKnows) {
  EXPECT_THROW(KvPlaneObject(KvPlanarRegion(), 1, true).GetTriangulationObject(), CbException);
  EXPECT_EQ(KvPlaneObject(KvPlaneHalf(c_plane, c_plane), 1, true).GetObjectCount(), 0u);
}

}  // namespace
