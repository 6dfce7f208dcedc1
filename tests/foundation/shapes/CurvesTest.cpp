#include <gtest/gtest.h>

#include <cmath>

#include "foundation/math/Pi.h"
#include "foundation/shapes/HermiteSpline.h"
#include "foundation/shapes/Tube.h"
#include "tests/support/Meshes.h"
#include "tests/support/Stored.h"

namespace {

KvPolyline3D MakeLine(std::initializer_list<CbVector3f> points) {
  KvPolyline3D line;
  for (const CbVector3f& point : points) line.AppendVertexTail(point);
  return line;
}

/// A trefoil: frames that are carried around it come back turned by more than a radian.
KvPolyline3D MakeKnot() {
  KvPolyline3D knot;
  knot.SetClosed();
  for (int i = 0; i < 400; ++i) {
    const float t = 2 * c_pi * float(i) / 400;
    knot.AppendVertexTail({std::sin(t) + 2 * std::sin(2 * t), std::cos(t) - 2 * std::cos(2 * t), -std::sin(3 * t)});
  }
  return knot;
}

TEST(TubeFrames, AreRigidWhateverTheLineDoes) {
  const KvPolyline3D c_lines[] = {
      MakeKnot(),
      MakeLine({{0, 0, 0}, {0, 0, 0}, {1, 0, 0}, {1, 0, 0}, {1, 1, 0}}),  // points come twice
      MakeLine({{0, 0, 0}, {1, 0, 0}, {0, 0, 0}, {1, 0, 0}}),             // turns straight back
      MakeLine({{1, 2, 3}, {1, 2, 3}}),
  };
  for (const KvPolyline3D& line : c_lines) {
    const std::vector<CbMatrix4Rf> frames = Geometry::ComputeTubeFrames(line);
    ASSERT_EQ(frames.size(), line.GetVertexCount());
    for (const CbMatrix4Rf& frame : frames) {
      EXPECT_NEAR(frame.GetDeterminant(), 1, 1e-5f);
      for (int row = 0; row < 3; ++row) EXPECT_NEAR(frame.GetRow(row).Length(), 1, 1e-5f);
    }
  }
}

TEST(TubeFrames, DoNotTwistAtTheSeam) {
  const std::vector<CbMatrix4Rf> frames = Geometry::ComputeTubeFrames(MakeKnot());
  for (size_t i = 0; i < frames.size(); ++i) {
    EXPECT_LT((frames[i].GetRow(1) - frames[(i + 1) % frames.size()].GetRow(1)).Length(), 0.06f) << i;
  }
}

TEST(Tube, HasTheVolumeOfItsLengthTimesItsSection) {
  for (const KvPolyline3D& line : {MakeKnot(), MakeLine({{0, 0, 0}, {1, 2, 3}})}) {
    const Geometry::CTriangulation tube = Geometry::MakeTube(line, 0.2f, 32);
    EXPECT_EQ(Geometry::CountOpenEdges(tube), 0u);
    EXPECT_NEAR(TestMeshes::GetVolume(tube) / (c_pi * 0.04f * line.GetParametrizationMax()), 1, 0.01);
  }
}

KvHermiteSpline MakeCircle() {
  KvHermiteSpline spline;
  spline.SetClosed();
  for (int i = 0; i < 12; ++i) {
    spline.AppendControlVertex({10 * std::cos(c_pi * float(i) / 6), 10 * std::sin(c_pi * float(i) / 6), 0});
  }
  return spline;
}

void ExpectLinked(KvHermiteSpline& spline) {
  const KvPolyline3D& line = spline.GetSubdivision();
  for (const KvHermiteSplineVertex& vertex : spline.GetControlVertices()) {
    EXPECT_NO_THROW(line.GetParametrization(*vertex.subdivisionVertex));
    EXPECT_EQ(vertex.subdivisionVertex->user, &vertex);
    EXPECT_EQ(vertex.subdivisionVertex->position, vertex.position);
  }
}

TEST(HermiteSpline, FollowsACircleInShortSteps) {
  KvHermiteSpline spline = MakeCircle();
  spline.SetMaxSubdivisionLength(0.3f);
  EXPECT_NEAR(spline.ComputeBoundingSphere().GetRadius(), 10, 0.1f) << "also while it is dirty";
  ExpectLinked(spline);
  const KvPolyline3D& line = spline.GetSubdivision();
  CbVector3f previous = line.GetVertices().back().position;
  for (const KvPolylineVertex& vertex : line.GetVertices()) {
    EXPECT_NEAR(vertex.position.Length(), 10, 0.1f);
    EXPECT_LE((vertex.position - std::exchange(previous, vertex.position)).Length(), 0.3f);
  }
  EXPECT_NEAR(line.GetParametrizationMax() / (20 * c_pi), 1, 0.005);
}

TEST(HermiteSpline, RunsStraightBetweenCornersAndMakesNoLoops) {
  KvHermiteSpline corner, uneven;
  for (const CbVector3f& p : {CbVector3f{0, 0, 0}, {3, 0, 0}, {3, 4, 0}}) {
    corner.AppendControlVertex(p, KvHermiteSplineVertex::EContinuity::Corner);
  }
  for (const float x : {0.0f, 50.0f, 51.0f, 100.0f}) uneven.AppendControlVertex({x, 0, 0});
  EXPECT_NEAR(corner.GetSubdivision().GetParametrizationMax(), 7, 1e-4f);
  EXPECT_NEAR(uneven.GetSubdivision().GetParametrizationMax(), 100, 1e-3f);
  ExpectLinked(corner);
}

TEST(HermiteSpline, KeepsAChangedSubdivisionUntilItIsDirty) {
  KvHermiteSpline spline = MakeCircle();
  std::next(spline.GetSubdivision().GetVertices().begin())->position.z = 5;
  spline.ModifyControlVertices().front().flags = KvHermiteSplineVertex::c_smallDot;
  spline.SetSubdivisionDirty(false);

  KvHermiteSpline copy = spline, read;
  Load(read, Store(spline));
  for (KvHermiteSpline* each : {&spline, &copy, &read}) {
    ExpectLinked(*each);
    EXPECT_EQ(each->ComputeBoundingBox().GetMax().z, 5);
    each->SetClosed(false);
    EXPECT_EQ(each->ComputeBoundingBox().GetMax().z, 0);
  }
  spline.GetSubdivision();
  ExpectSoundStoredForm(spline);
}

}  // namespace
