#include <gtest/gtest.h>

#include <cfloat>
#include <random>

#include "foundation/shapes/FieldDistance.h"
#include "foundation/shapes/RegionTriangulation.h"
#include "tests/support/Meshes.h"

using namespace Geometry;

namespace {

/// Positive when the line runs from x towards y.
float GetEnclosedArea(const KvPolyline3D& line) {
  float area = 0;
  CbVector3f previous = line.GetVertices().back().position;
  for (const KvPolylineVertex& vertex : line.GetVertices()) {
    area += Cross(std::exchange(previous, vertex.position), vertex.position).z / 2;
  }
  return area;
}

/// How far the triangle lies from the middle of a grid of 10, along x or y.
float GetOffCentre(const CTriangulation& grid, uint32_t triangle) {
  const CbVector3f centroid = TestMeshes::GetCentroid(grid, triangle);
  return std::max(std::abs(centroid.x - 5), std::abs(centroid.y - 5));
}

TEST(Region, KeepsItsOrderAndRefusesWhatTheMeshLacks) {
  const CTriangulation grid = TestMeshes::MakeGrid(2);
  CVertexRegion region(grid);
  for (const uint32_t vertex : {8, 2, 8}) region.Add(vertex);
  EXPECT_TRUE(std::ranges::equal(region.GetElements(), std::vector{8u, 2u}));
  EXPECT_FALSE(region.IsInside(3) || region.IsInside(c_none));
  EXPECT_THROW(region.Add(9), CbException);
  EXPECT_THROW(region.CheckFits(TestMeshes::MakeGrid(1)), CbException);
}

TEST(Region, BorderLinesRunAroundItAndAgainstThatAroundHoles) {
  const auto grid = std::make_shared<CTriangulation>(TestMeshes::MakeGrid(10));
  KvPolylineTriangulationList lines =
      FindBorderVertexLines(grid, CTriangleRegion(*grid, [&](uint32_t t) { return GetOffCentre(*grid, t) > 2; }));
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(GetEnclosedArea(lines[0]), 100);
  EXPECT_EQ(GetEnclosedArea(lines[1]), -16);
  EXPECT_EQ(lines[1].GetParametrizationMax(), 16);
  ReverseDirections(lines);
  EXPECT_EQ(GetEnclosedArea(lines[0]), -100);

  EXPECT_EQ(FindBorderVertexLines(grid).size(), 1u);
  EXPECT_TRUE(FindBorderVertexLines(std::make_shared<CTriangulation>(TestMeshes::MakeBall(1))).empty());
}

TEST(Region, BorderDistancesRiseInwardsUpToTheLimit) {
  const CTriangulation grid = TestMeshes::MakeGrid(10);
  const std::vector<float> distances =
      ComputeBorderDistances(grid, CTriangleRegion(grid, [&](uint32_t t) { return GetOffCentre(grid, t) < 4; }), 2.5f);
  for (uint32_t vertex = 0; vertex < grid.GetVertexCount(); ++vertex) {
    const CbVector3f& p = grid.GetPositions()[vertex];
    const float depth = 4 - std::max(std::abs(p.x - 5), std::abs(p.y - 5));
    EXPECT_EQ(distances[vertex], depth < 0 || depth > 2.5f ? INFINITY : depth) << vertex;
  }
  EXPECT_NEAR(ComputeMeanEdgeLength(grid), (2 + std::sqrt(2.0f)) / 3, 1e-6f);
}

TEST(FieldDistance, EqualsTheSearchThroughAllSetCells) {
  std::mt19937 random;
  for (const int count : {0, 1, 7, 200}) {
    KvField2D<bool> mask(37, 23);
    std::vector<CbVector2f> cells;
    for (int i = 0; i < count; ++i) {
      const int x = int(random() % 37), y = int(random() % 23);
      mask.SetValue(x, y, true);
      cells.push_back({float(x), float(y)});
    }
    const KvField2D<float> distances = ComputeFieldDistance(mask);
    for (int y = 0; y < 23; ++y) {
      for (int x = 0; x < 37; ++x) {
        float nearest = FLT_MAX;
        for (const CbVector2f& cell : cells)
          nearest = std::min(nearest, (cell - CbVector2f{float(x), float(y)}).Length());
        ASSERT_FLOAT_EQ(distances.GetValue(x, y), nearest) << count << ": " << x << ", " << y;
      }
    }
  }
}

}  // namespace
