#include "foundation/shapes/ComputeBoundingSphere.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include "foundation/math/Pi.h"

namespace {

using namespace Geometry;
using Points = std::vector<CbVector3f>;

std::mt19937 g_random;
float Random(float low, float high) { return std::uniform_real_distribution<float>(low, high)(g_random); }
CbVector3f RandomPoint(float size) { return {Random(-size, size), Random(-size, size), Random(-size, size)}; }

CbVector3f RandomAxis() { return RandomPoint(1).GetNormalized(); }

/// Point sets as scenes have them, and the degenerate ones between.
Points MakePoints(int kind) {
  const int count = 1 + int(g_random() % 60);
  const float size = std::pow(10.0f, Random(-3, 4));
  const CbVector3f offset = g_random() % 2 ? CbVector3f{} : RandomPoint(size * 1000);
  const CbVector3f a = RandomAxis() * size, b = Cross(a, RandomAxis()), across = Cross(a, b).GetNormalized();
  Points points;
  for (int i = 0; i < count; ++i) {
    CbVector3f p;
    switch (kind) {
      case 0:
        p = RandomPoint(size);
        break;  // cloud
      case 1:
        p = a * Random(-1, 1);
        break;  // line
      case 2:
        p = a * Random(-1, 1) + b * Random(-1, 1);
        break;  // plane
      case 3:
        p = a;
        break;  // one place
      case 4:
        p = CbVector3f{i & 1 ? size : 0, i & 2 ? 2 * size : 0, i & 4 ? 3 * size : 0};
        break;   // box
      case 5: {  // disc, cylinder
        const float angle = float(i) / float(count) * 2 * c_pi;
        p = {size * std::cos(angle), size * std::sin(angle), g_random() % 2 ? 0 : size * float(i % 2)};
        break;
      }
      case 6:
        p = RandomAxis() * size;
        break;  // on a sphere
      case 7:
        p = a * float(i) + across * (i % 2 ? size * 1e-6f : 0);
        break;  // nearly a line
      default:
        p = {float(int(g_random() % 3)), float(int(g_random() % 3)), float(int(g_random() % 2))};  // grid
    }
    points.push_back(p + offset);
  }
  return points;
}

bool HoldsAll(const KvBoundingSphere& sphere, const Points& points) {
  return std::all_of(points.begin(), points.end(), [&](const CbVector3f& p) {
    return (p - sphere.GetCenter()).Length() <= sphere.GetRadius() * 1.00001f;
  });
}

TEST(ComputeBoundingSphere, IsFiniteAndTightForAnyPoints) {
  double worst = 0;
  for (int i = 0; i < 20000; ++i) {
    const Points points = MakePoints(i % 9);
    const KvBoundingSphere sphere = ComputeBoundingSphere(points);
    ASSERT_TRUE(sphere.IsValid() && std::isfinite(sphere.GetRadius()) && IsFinite(sphere.GetCenter())) << "set " << i;
    ASSERT_TRUE(HoldsAll(sphere, points)) << "set " << i;

    const KvBoundingSphere smallest = ComputeBoundingSphere(points, EBoundingSphereMethod::WelzlMoveToFront);
    ASSERT_TRUE(HoldsAll(smallest, points)) << "set " << i;
    // Far from the origin both are only as good as the floats there.
    const float rounding = smallest.GetCenter().Length() * 1e-6f;
    worst = std::max(worst, double(sphere.GetRadius() - rounding) / double(smallest.GetRadius() + 1e-30f));
  }
  EXPECT_LT(worst, 1.1);  // the extreme points alone do not fix the smallest sphere
  RecordProperty("LargestRatio", std::to_string(worst));
}

TEST(ComputeBoundingSphere, AllMethodsHoldAllPoints) {
  for (int method = 0; method <= 4; ++method) {
    for (int i = 0; i < 900; ++i) {
      const Points points = MakePoints(i % 9);
      ASSERT_TRUE(HoldsAll(ComputeBoundingSphere(points, EBoundingSphereMethod(method)), points)) << method << ' ' << i;
    }
  }
}

TEST(ComputeBoundingSphere, FindsKnownSpheres) {
  const struct {
    const char* name;
    Points points;
    CbVector3f center;
    float radius;
  } c_cases[] = {
      {"one point", {{1, 2, 3}}, {1, 2, 3}, 0},
      {"two points", {{1, 0, 0}, {3, 0, 0}}, {2, 0, 0}, 1},
      {"box",
       {{0, 0, 0}, {10, 0, 0}, {10, 20, 0}, {0, 20, 0}, {0, 0, 30}, {10, 0, 30}, {10, 20, 30}, {0, 20, 30}},
       {5, 10, 15},
       std::sqrt(350.0f)},
      {"obtuse triangle", {{0, 0, 0}, {10, 0, 0}, {5, 1, 0}}, {5, 0, 0}, 5},
      {"square", {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}}, {1, 1, 0}, std::sqrt(2.0f)},
      {"not a number", {{NAN, 0, 0}, {1, 0, 0}, {0, NAN, NAN}, {3, 0, 0}}, {2, 0, 0}, 1},
  };
  for (const auto& c : c_cases) {
    const KvBoundingSphere sphere = ComputeBoundingSphere(c.points);
    EXPECT_LT((sphere.GetCenter() - c.center).Length(), 1e-4f) << c.name;
    EXPECT_NEAR(sphere.GetRadius(), c.radius, 1e-4f) << c.name;
  }
  EXPECT_FALSE(ComputeBoundingSphere(Points()).IsValid());
  EXPECT_FALSE(ComputeBoundingSphere(Points{{NAN, NAN, NAN}}).IsValid());
  EXPECT_FALSE(ComputeBoundingSphere(Points{{1, 0, 0}, {INFINITY, 0, 0}}).IsValid());
  EXPECT_FALSE(ComputeBoundingSphere(Points{{1, 0, 0}, {NAN, 0, 0}}, EBoundingSphereMethod::Centroid).IsValid());
}

}  // namespace
