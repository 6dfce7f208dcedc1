#include <gtest/gtest.h>

#include <QBuffer>
#include <random>

#include "foundation/math/Pi.h"
#include "foundation/shapes/BoundingBox3D.h"
#include "foundation/shapes/BoundingSphere.h"
#include "foundation/shapes/Field2D.h"
#include "foundation/shapes/Plane.h"
#include "foundation/shapes/Polyline3D.h"
#include "foundation/shapes/Ray.h"
#include "foundation/shapes/Segment.h"

namespace {

void ExpectNear(const CbVector3f& a, const CbVector3f& b, float tolerance = 1e-5f) {
  EXPECT_LE((a - b).Length(), tolerance) << a.x << ' ' << a.y << ' ' << a.z << " is not " << b.x << ' ' << b.y << ' '
                                         << b.z;
}

TEST(BoundingBox3D, StaysEmptyUntilExtended) {
  KvBoundingBox3D box;
  EXPECT_FALSE(box.IsValid());
  EXPECT_FALSE(box.Transform(CbMatrix4Rf::CreateTranslation({1, 1, 1})).IsValid());
  EXPECT_FALSE(box.Inflate(2).IsValid());
  EXPECT_EQ(box.GetVolume(), 0);
  box.Extend(KvBoundingBox3D());
  EXPECT_FALSE(box.IsValid());
  box.Extend(CbVector3f{1, 2, 3});
  EXPECT_TRUE(box.IsValid() && box.IsInside({1, 2, 3}));
}

TEST(BoundingBox3D, TransformsAndInflates) {
  const KvBoundingBox3D box({1, 2, 3}, {3, 6, 9});
  ExpectNear(box.GetCorner(2), {3, 6, 3});
  ExpectNear(box.GetCorner(7), {1, 6, 9});
  const KvBoundingBox3D turned = box.Transform(CbMatrix4Rf::CreateRotation({0, 0, 1}, c_pi / 2));
  ExpectNear(turned.GetMin(), {-6, 1, 3});
  ExpectNear(turned.GetMax(), {-2, 3, 9});
  ExpectNear(box.Inflate(0.5f).GetSize(), {1, 2, 3});
  ExpectNear(box.Inflate(0.5f).GetCenter(), box.GetCenter());
  ExpectNear(box.GetGlyphTransformation().TransformPoint({1, 0, 1}), box.GetCorner(5));
  EXPECT_TRUE(box.Intersects(KvPlane({1, 1, 1}, CbVector3f{3, 6, 9})));
  EXPECT_FALSE(box.Intersects(KvPlane({1, 1, 1}, CbVector3f{3, 6, 9.1f})));
  EXPECT_FALSE(box.Intersects(KvBoundingBox3D({3.1f, 0, 0}, {4, 9, 9})));
}

TEST(BoundingSphere, GrowsJustEnough) {
  KvBoundingSphere sphere;
  EXPECT_FALSE(sphere.IsInside({}));
  sphere.Extend(CbVector3f{-1, 0, 0});
  sphere.Extend(CbVector3f{1, 0, 0});
  ExpectNear(sphere.GetCenter(), {});
  EXPECT_FLOAT_EQ(sphere.GetRadius(), 1);
  sphere.Extend(KvBoundingSphere({2, 0, 0}, 1));
  ExpectNear(sphere.GetCenter(), {1, 0, 0});
  EXPECT_FLOAT_EQ(sphere.GetRadius(), 2);
  sphere.Extend(KvBoundingSphere());
  sphere.Extend(KvBoundingSphere({1, 0, 0}, 1));
  EXPECT_FLOAT_EQ(sphere.GetRadius(), 2);
  EXPECT_FLOAT_EQ(sphere.Transform(CbMatrix4Rf::CreateScaling({1, 3, 2})).GetRadius(), 6);
}

TEST(Plane, MovesWithItsPoints) {
  const CbVector3f a{1, 0, 0}, b{0, 2, 0}, c{0, 0, 3}, outside{5, 5, 5};
  const KvPlane plane(a, b, c);
  const CbMatrix4Rf matrix = CbMatrix4Rf::CreateScaling({1, 2, 5}) * CbMatrix4Rf::CreateRotation({1, 2, 3}, 1) *
                             CbMatrix4Rf::CreateTranslation({-7, 8, 9});
  const KvPlane moved = plane.Transform(matrix);
  for (const CbVector3f& point : {a, b, c}) EXPECT_NEAR(moved.GetDistance(matrix.TransformPoint(point)), 0, 1e-5);
  EXPECT_GT(moved.GetDistance(matrix.TransformPoint(outside)) * plane.GetDistance(outside), 0);
  EXPECT_NEAR(plane.GetDistance(plane.ProjectPosition(outside)), 0, 1e-6);
  EXPECT_NEAR(plane.GetDistance(plane.ProjectOrigin()), 0, 1e-6);

  CbVector3f hit;
  EXPECT_TRUE(KvPlane({0, 0, 2}, 4).Intersect({{1, 1, 0}, {0, 1, 1}}, hit));
  ExpectNear(hit, {1, 5, 4});
  EXPECT_FALSE(KvPlane({0, 0, 1}, 4).Intersect({{1, 1, 5}, {0, 0, 1}}, hit));
  EXPECT_FALSE(KvPlane({0, 0, 1}, 4).Intersect({{1, 1, 4}, {1, 0, 0}}, hit));
}

TEST(Ray, HitsBothFacesInFront) {
  const CbVector3f p0{0, 0, 5}, p1{4, 0, 5}, p2{0, 4, 5};
  const KvRay ray{{1, 2, 0}, {0, 0, 2}};
  for (bool isBack : {false, true}) {
    const auto hit = isBack ? Intersect(ray, p0, p2, p1) : Intersect(ray, p0, p1, p2);
    ASSERT_TRUE(hit);
    EXPECT_FLOAT_EQ(hit->t, 2.5f);
    const CbVector3f point =
        isBack ? hit->coordinates.ToCartesian(p0, p2, p1) : hit->coordinates.ToCartesian(p0, p1, p2);
    ExpectNear(point, {1, 2, 5});
  }
  EXPECT_FALSE(Intersect({{1, 2, 6}, {0, 0, 1}}, p0, p1, p2));  // behind
  EXPECT_FALSE(Intersect({{3, 3, 0}, {0, 0, 1}}, p0, p1, p2));  // beside
  EXPECT_FALSE(Intersect(ray, p0, p1, p1));
}

TEST(Segment, FindsTheNearestPlaces) {
  const KvSegment a{{0, 0, 0}, {2, 0, 0}}, b{{1, 5, 3}, {0, 5, 0}};
  const KvSegment::SNearest nearest = a.SqrDistance(b);
  EXPECT_FLOAT_EQ(nearest.squaredDistance, 9);
  EXPECT_FLOAT_EQ(nearest.parameter, 0.5f);
  EXPECT_FLOAT_EQ(nearest.otherParameter, -1);
  EXPECT_FLOAT_EQ(a.SqrDistance({{5, 4, 0}, {-4, 0, 0}}).squaredDistance, 16);  // parallel
  EXPECT_FLOAT_EQ(a.SqrDistance({{1, 4, 0}, {}}).squaredDistance, 16);          // a point

  const KvSegment slanted{{0, 0, 0}, {30, 0.003f, 0}};  // nearly parallel
  EXPECT_NEAR(slanted.SqrDistance({{0, 0.0015f, 1}, {7, 0, 0}}).parameter, 0.5f, 1e-3f);

  const KvSphere sphere({0, 0, 1}, 1);
  EXPECT_EQ(Intersect(sphere, {{9, 0, 1}, {-3, 0, 0}}).count, 2);
  ExpectNear(Intersect(sphere, {{9, 0, 1}, {-3, 0, 0}}).points[0], {1, 0, 1});
  EXPECT_EQ(Intersect(sphere, {{9, 0, 2}, {-3, 0, 0}}).count, 1);
  EXPECT_EQ(Intersect(sphere, {{9, 0, 2.01f}, {-3, 0, 0}}).count, 0);
}

TEST(Polyline3D, MeasuresAlongItsLength) {
  KvPolyline3D line;
  EXPECT_EQ(line.GetSegmentCount(), 0u);
  line.AppendVertexTail({0, 0, 0});
  const KvPolylineVertex& corner = line.AppendVertexTail({3, 0, 0});
  line.AppendVertexTail({3, 4, 0}).color = KvColorRGBA::c_RED;
  EXPECT_EQ(line.GetSegmentCount(), 2u);
  EXPECT_FLOAT_EQ(line.GetParametrization(corner), 3);
  ExpectNear(line.GetPosition(5), {3, 2, 0});
  ExpectNear(line.GetPosition(99), {3, 4, 0});
  line.SetClosed();
  EXPECT_FLOAT_EQ(line.GetParametrizationMax(), 12);
  ExpectNear(line.GetPosition(9.5f), {1.5f, 2, 0});
  EXPECT_THROW(line.GetParametrization(KvPolylineVertex()), CbExceptionPreconditionViolation);

  QBuffer buffer;
  buffer.open(QIODevice::ReadWrite);
  CbStreamWriteBinary writer(buffer);
  line.Serialize(writer);
  buffer.seek(0);
  KvPolyline3D copy;
  CbStreamReadBinary reader(buffer);
  copy.Serialize(reader);
  EXPECT_TRUE(copy.IsClosed());
  EXPECT_EQ(copy.GetVertices().back().color, KvColorRGBA::c_RED);
  EXPECT_FLOAT_EQ(copy.GetParametrizationMax(), 12);
}

std::string Draw(const KvField2D<char>& field) {
  std::string picture;
  for (int y = 0; y < field.GetHeight(); ++y) {
    for (int x = 0; x < field.GetWidth(); ++x) picture += field.GetValue(x, y);
    picture += '\n';
  }
  return picture;
}

TEST(Field2D, DrawsWhatItCovers) {
  KvField2D<char> field(8, 4, '.');
  field.DrawLine({0.5f, 0.5f}, {7.5f, 3.4f}, 'a');
  field.DrawLine({1e9f, 3.2f}, {-1e9f, 3.2f}, 'b');
  field.DrawLine({NAN, 3.2f}, {-1e9f, 3.2f}, 'c');
  EXPECT_EQ(Draw(field),
            "aa......\n"
            ".aaaa...\n"
            "....aaa.\n"
            "bbbbbbbb\n");
  KvField2D<char> triangle(8, 4, '.');
  triangle.DrawTriangle({1, 0}, {1, 4}, {5, 0}, 'x');
  triangle.DrawTriangle({6, -1e6f}, {1e6f, 1.1f}, {6, 1e6f}, 'y');
  EXPECT_EQ(triangle.GetValue(8, 0), '.');
  EXPECT_EQ(Draw(triangle),
            ".xxxx.yy\n"
            ".xxx..yy\n"
            ".xx...yy\n"
            ".x....yy\n");
  KvField2D<float> heights(4, 4, -1);
  heights.VisitTriangle({0, 0, 0}, {8, 0, 8}, {0, 8, 0}, [](float& cell, float z) { cell = std::max(cell, z); });
  EXPECT_FLOAT_EQ(heights.GetValue(2, 1), 2.5f);
  EXPECT_FLOAT_EQ(heights.GetMaxValue(), 3.5f);
  KvField2D<bool> flags(2, 2);
  flags.DrawLine({0, 0}, {1, 1}, true);
  EXPECT_TRUE(flags.GetValue(0, 0));
}

}  // namespace
