#include <gtest/gtest.h>

#include <random>

#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/SpatialIndex.h"
#include "tests/support/Meshes.h"

using namespace Geometry;
using namespace TestMeshes;

namespace {

/// Random points on a mesh, evenly by area, with the normals of their triangles.
std::pair<std::vector<CbVector3f>, std::vector<CbVector3f>> Scan(const CTriangulation& mesh, int count) {
  std::vector<double> areas;
  std::vector<CbVector3f> points, normals;
  const auto at = mesh.GetPositions();
  for (const auto& [a, b, c] : mesh.GetTriangles()) areas.push_back(Cross(at[b] - at[a], at[c] - at[a]).Length());
  std::mt19937 random(7);
  std::discrete_distribution<size_t> triangle(areas.begin(), areas.end());
  std::uniform_real_distribution<float> share(0, 1);
  for (int i = 0; i < count; ++i) {
    const auto& [a, b, c] = mesh.GetTriangles()[triangle(random)];
    float u = share(random), v = share(random);
    if (u + v > 1) u = 1 - u, v = 1 - v;
    points.push_back(KvBarycentricCoordinates{u, v}.ToCartesian(at[a], at[b], at[c]));
    normals.push_back(Cross(at[b] - at[a], at[c] - at[a]).GetNormalized());
  }
  return {points, normals};
}

float GetLargestDistance(const CTriangulation& from, const CTriangulation& to) {
  const CSpatialIndex index(to);
  float largest = 0;
  for (const CbVector3f& p : from.GetPositions()) largest = std::max(largest, index.FindNearest(p)->distance);
  return largest;
}

TEST(SurfaceFromPoints, ClosedAndNearTheOriginal) {
  const CTriangulation ring = MakeRing(8, 3, 200, 100);
  const auto [points, normals] = Scan(ring, 20000);
  std::vector<CbVector3f> inwards;
  for (const CbVector3f& normal : normals) inwards.push_back(-normal);
  const struct {
    const char* name;
    std::vector<CbVector3f> normals;
  } cases[] = {{"given", normals}, {"inwards", inwards}, {"missing", {}}};
  for (const auto& c : cases) {
    const CTriangulation mesh = SurfaceFromPoints(points, c.normals);
    EXPECT_EQ(CountDisconnectedEdges(mesh), 0) << c.name;
    EXPECT_NEAR(GetVolume(mesh), GetVolume(ring), 0.02f * GetVolume(ring)) << c.name;
    EXPECT_LT(GetLargestDistance(mesh, ring), 0.2f) << c.name;
    EXPECT_LT(GetLargestDistance(ring, mesh), 0.2f) << c.name;
  }
}

TEST(SurfaceFromPoints, TakesPointsAsScannersGiveThem) {
  const CTriangulation ring = MakeRing(8, 3, 200, 100), rows = MakeRing(8, 3, 1000, 40);
  const std::vector<CbVector3f> once = Scan(ring, 10000).first;
  std::vector<CbVector3f> repeated;
  for (int i = 0; i < 6; ++i) repeated.insert(repeated.end(), once.begin(), once.end());
  std::vector<CbVector3f> noisy = Scan(ring, 150000).first;
  std::mt19937 random;
  std::uniform_real_distribution<float> noise(-0.1f, 0.1f);
  for (CbVector3f& p : noisy) p += CbVector3f{noise(random), noise(random), noise(random)};
  const struct {
    const char* name;
    std::span<const CbVector3f> points;
  } cases[] = {
      {"once for each triangle", repeated}, {"in dense rows", rows.GetPositions()}, {"closer than their noise", noisy}};
  for (const auto& c : cases) {
    const CTriangulation mesh = SurfaceFromPoints(c.points);
    EXPECT_NEAR(GetVolume(mesh), GetVolume(ring), 0.02f * GetVolume(ring)) << c.name;
    EXPECT_LT(GetLargestDistance(mesh, ring), 0.2f) << c.name;
  }
}

TEST(SurfaceFromPoints, KeepsThinWallsAndWhatIsHollow) {
  CTriangulation shell = MakeBall(6, 60), cavity = MakeBall(5.3f, 60);
  cavity.FlipTriangles();
  Append(shell, cavity);
  auto [points, normals] = Scan(shell, 20000);
  normals[7] = {};
  for (const auto& given : {normals, {}}) {
    const CTriangulation mesh = SurfaceFromPoints(points, given);
    EXPECT_NEAR(GetVolume(mesh), GetVolume(shell), 0.02f * GetVolume(shell)) << given.size();
    EXPECT_LT(GetLargestDistance(mesh, shell), 0.2f) << given.size();
  }
}

TEST(SurfaceFromPoints, BridgesGaps) {
  const CTriangulation ball = MakeBall(8, 60);
  auto [points, normals] = Scan(ball, 20000);
  for (size_t i = points.size(); i-- > 0;)
    if (points[i].z < -6 || (points[i] - CbVector3f{8, 0, 0}).Length() < 1.5f)
      points.erase(points.begin() + i), normals.erase(normals.begin() + i);
  const CTriangulation mesh = SurfaceFromPoints(points, normals);
  EXPECT_EQ(CountDisconnectedEdges(mesh), 0);
  EXPECT_NEAR(GetVolume(mesh), GetVolume(ball), 0.05f * GetVolume(ball));
}

TEST(SurfaceFromPoints, RefusesOrSurvivesNonsense) {
  const float nan = std::numeric_limits<float>::quiet_NaN();
  EXPECT_THROW(SurfaceFromPoints({}), CbException);
  EXPECT_THROW(SurfaceFromPoints(std::vector<CbVector3f>(10)), CbException);
  EXPECT_THROW(SurfaceFromPoints(std::vector<CbVector3f>{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, nan}}), CbException);
  std::vector<CbVector3f> line, outlier(1000);
  for (int i = 0; i < 1000; ++i) line.push_back({float(i), 0, 0});
  outlier.back() = {1e30f, -1e30f, 1};
  EXPECT_EQ(CountDisconnectedEdges(SurfaceFromPoints(line)), 0);
  EXPECT_THROW(SurfaceFromPoints(outlier), CbException);
}

}  // namespace
