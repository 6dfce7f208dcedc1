#include "foundation/shapes/SpatialIndex.h"

#include <gtest/gtest.h>

#include <random>

#include "tests/support/Meshes.h"

using namespace Geometry;
using namespace TestMeshes;

namespace {

TEST(SpatialIndex, AgreesWithTryingEveryTriangle) {
  const CTriangulation mesh = MakeRing(10, 3);
  const CSpatialIndex index(mesh);
  const auto positions = mesh.GetPositions();
  std::mt19937 random(5);
  std::uniform_real_distribution<float> any(-15, 15);
  int hits = 0;
  for (int i = 0; i < 500; ++i) {
    const KvRay ray{{any(random), any(random), any(random)}, {any(random), any(random), any(random)}};
    std::vector<float> expected;
    float distance = 1e9f;
    for (const auto& [a, b, c] : mesh.GetTriangles()) {
      if (const auto hit = Intersect(ray, positions[a], positions[b], positions[c])) expected.push_back(hit->t);
      for (int u = 0; u <= 20; ++u)
        for (int v = 0; u + v <= 20; ++v)
          distance = std::min(distance, (KvBarycentricCoordinates{u / 20.0f, v / 20.0f}.ToCartesian(
                                             positions[a], positions[b], positions[c]) -
                                         ray.origin)
                                            .Length());
    }
    std::sort(expected.begin(), expected.end());
    const auto all = index.FindAllHits(ray);
    ASSERT_EQ(all.size(), expected.size()) << i;
    for (size_t k = 0; k < all.size(); ++k) {
      EXPECT_NEAR(all[k].t, expected[k], 1e-3f);
      const auto& [a, b, c] = mesh.GetTriangles()[all[k].triangle];
      const CbVector3f place = all[k].coordinates.ToCartesian(positions[a], positions[b], positions[c]);
      EXPECT_LT((place - ray.GetCoordinates(all[k].t)).Length(), 1e-3f);
    }
    const auto first = index.FindFirstHit(ray);
    ASSERT_EQ(first.has_value(), !expected.empty());
    if (first) {
      ++hits;
      EXPECT_NEAR(first->t, expected[0], 1e-3f);
      EXPECT_FALSE(index.FindFirstHit(ray, 0.9f * first->t));
    }
    const auto nearest = index.FindNearest(ray.origin);
    ASSERT_TRUE(nearest);
    EXPECT_LE(nearest->distance, distance + 1e-4f);
    EXPECT_GT(nearest->distance, distance - 0.05f);
    EXPECT_NEAR((nearest->position - ray.origin).Length(), nearest->distance, 1e-5f);
    EXPECT_FALSE(index.FindNearest(ray.origin, 0.9f * nearest->distance));
  }
  EXPECT_GT(hits, 100);
}

TEST(SpatialIndex, EmptyAndFlatMeshes) {
  EXPECT_FALSE(CSpatialIndex(CTriangulation()).FindNearest({}));
  EXPECT_TRUE(CSpatialIndex(CTriangulation()).FindAllHits({{0, 0, 0}, {0, 0, 1}}).empty());
  const CSpatialIndex flat(CTriangulation({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, {{0, 1, 2}}));
  EXPECT_FLOAT_EQ(flat.FindNearest({1.5f, 2, 0})->distance, 2);
}

}  // namespace
