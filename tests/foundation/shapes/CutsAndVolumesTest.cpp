#include <gtest/gtest.h>

#include <algorithm>

#include "foundation/shapes/Plane.h"
#include "foundation/shapes/Segment.h"
#include "foundation/shapes/Tetrahedralization.h"
#include "tests/support/Meshes.h"

namespace {

TEST(Plane, CutsAnotherInALineOnBoth) {
  const KvPlane a({1, 2, 3}, 4.0f), b({-2, 1, 1}, -7.0f);
  const std::optional<KvLine> line = a.Intersect(b);
  ASSERT_TRUE(line);
  for (const CbVector3f& point : {line->point, line->point + line->direction * 10}) {
    EXPECT_NEAR(a.GetDistance(point), 0, 1e-5f);
    EXPECT_NEAR(b.GetDistance(point), 0, 1e-5f);
    EXPECT_NEAR(a.GetTransformationToXY().TransformPoint(point + a.GetNormal()).z, 1, 1e-5f);
  }
  EXPECT_FALSE(a.Intersect(KvPlane({-1, -2, -3}, 1.0f)));
}

TEST(Cylinder, IsMetOnItsSideOnly) {
  const KvSegment axis{{1, 1, 0}, {0, 0, 4}};
  const KvLineHits through = Intersect(axis, 2, {{-9, 1, 1}, {3, 0, 0}});
  ASSERT_EQ(through.count, 2);
  EXPECT_LT((through.points[0] - CbVector3f{-1, 1, 1}).Length(), 1e-5f);
  const KvLineHits outOfTheTop = Intersect(axis, 2, {{1, 1, 3}, {1, 0, 1}});
  ASSERT_EQ(outOfTheTop.count, 1);
  EXPECT_LT((outOfTheTop.points[0] - CbVector3f{-1, 1, 1}).Length(), 1e-5f);
  EXPECT_EQ(Intersect(axis, 2, {{1, 1, -1}, {0, 0, 1}}).count, 0);
  EXPECT_EQ(Intersect(axis, 2, {{-9, 3.1f, 1}, {1, 0, 0}}).count, 0);
}

TEST(Tetrahedralization, OuterFacesEncloseItsVolume) {
  using namespace Geometry;
  // Vertex 0 is not used, and the corners of the two tetrahedra run opposite ways.
  KvTetrahedralization volume{{{9, 9, 9}, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, -2}},
                              {{1, 2, 3, 4}, {1, 2, 3, 5}}};
  CTriangulation faces = MakeFaces(volume, true);
  ASSERT_EQ(faces.GetTriangleCount(), 8u);
  std::vector<bool> isInner;
  for (uint32_t i = 0; i < faces.GetTriangleCount(); ++i) {
    isInner.push_back((*faces.Find(Attributes::TriangleType))[i] == c_innerFaceType);
    const auto& corners = volume.tetrahedra[(*faces.Find(Attributes::ElementIndex))[i]];
    for (const uint32_t vertex : faces.GetTriangles()[i]) {
      const uint32_t origin = (*faces.Find(Attributes::VertexIndex))[vertex];
      EXPECT_EQ(std::ranges::count(corners, origin), 1);
      EXPECT_NE(origin, corners[(*faces.Find(Attributes::SideIndex))[i]]);
    }
  }
  faces.RemoveTriangles(isInner);
  EXPECT_EQ(CountOpenEdges(faces), 0u);
  EXPECT_NEAR(TestMeshes::GetVolume(faces), 0.5f, 1e-6f);
  EXPECT_EQ(MakeFaces(volume, false).GetTriangleCount(), 7u);
  volume.tetrahedra[0][2] = 6;
  EXPECT_THROW(MakeFaces(volume, false), CbExceptionPreconditionViolation);
}

}  // namespace
