#include "builder/geometry/Algorithms.h"

#include <gtest/gtest.h>

#include "foundation/shapes/CheckASCScanNormalsOrientedOutside.h"
#include "tests/support/Meshes.h"

namespace {

template <class T>
std::unique_ptr<T> Make(const char* name) {
  auto algorithm = CreateByName<T>(name);
  EXPECT_EQ(algorithm->GetRTTI().bases[0], &KvMpAlgorithm::RTTI) << name;
  EXPECT_FALSE(algorithm->Compute()) << name << " has no input yet";
  return algorithm;
}

TEST(Algorithms, MadeByNameTellTheOutsideOfABallOfPoints) {
  const auto ball = Make<KvMpUniformPointsOnSphere>("KvMpUniformPointsOnSphere");
  ball->count = 500;
  ASSERT_TRUE(ball->Compute());

  const auto check = Make<KvMpCheckASCScanNormalsOrientedOutside>("KvMpCheckASCScanNormalsOrientedOutside");
  check->points = check->normals = ball->result;
  EXPECT_TRUE(check->Compute() && check->result);
  for (CbVector3f& normal : check->normals) normal = -normal;
  EXPECT_TRUE(check->Compute() && !check->result);
}

TEST(Algorithms, MadeByNameStandABrickUpAndSupportIt) {
  const auto brick = std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeBox({-15, -4, -4}, {15, 4, 4}));
  const auto orientation = Make<KvMpTriangulationToMillingOrientation>("KvMpTriangulationToMillingOrientation");
  orientation->model = brick;
  orientation->options.strategy = Geometry::EOrientationStrategy::MinimumArea;
  ASSERT_TRUE(orientation->Compute());
  EXPECT_GT(std::abs(orientation->result.TransformDirection({1, 0, 0}).z), 0.99f);

  const auto supports = Make<KvMpTriangulationToPrintSupportPlacement>("KvMpTriangulationToPrintSupportPlacement");
  supports->model = brick;
  supports->pose = orientation->result * CbMatrix4Rf::CreateTranslation({0, 0, 20});
  ASSERT_TRUE(supports->Compute());
  EXPECT_FALSE(supports->result.empty());
  for (const Geometry::SSupportPoint& point : supports->result)
    EXPECT_LT(supports->pose.TransformPoint(point.position).z, 6);
}

}  // namespace
