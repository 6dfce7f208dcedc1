#include <gtest/gtest.h>

#include "tests/support/Meshes.h"
#include "tests/view3d/Placed.h"
#include "view3d/lines/HermiteSplineObject.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/scenegraph/ClipPlaneObject.h"
#include "view3d/tools/ProjectLines.h"
#include "view3d/tools/TransformationProjectToSceneObjects.h"

namespace {

using SplineTool = KvFtProjectHermiteSplineSegmentsToMesh;

TEST(ProjectLines, VerticesLandWhereTheirViewingRaysHit) {
  for (const auto projection : c_projections) {
    CPlacedScene scene(projection, TestMeshes::MakeBall(5));  // never drawn
    scene.object.GetTransformation().SetScaling({1, 0.6f, 0.8f});
    RayCheck::CWorld world;
    world.Add(*scene.object.GetData(), CbMatrix4Rf::CreateScaling({1, 0.6f, 0.8f}) * scene.world);
    KvPolylineObject line;
    const CbMatrix4Rf toWorld = Place(line, {3, 1, 1}, 1, {2, 2, 2});
    std::vector<RayCheck::SRay> rays;
    for (double x = 2; x < 96; x += 7) {
      rays.push_back(scene.GetView().GetRay({x, 30 + x / 5}));
      line.GetData()->AppendVertexTail(
          toWorld.GetInverse().TransformPoint(rays.back().origin + rays.back().direction * 3));
    }
    ASSERT_TRUE(KvFtProjectPolylineToTriangulation::Compute(line, line.GetData(), scene.object,
                                                            scene.camera->GetCamera(), 0, nullptr, nullptr));

    size_t i = 0, moved = 0;
    for (const KvPolylineVertex& vertex : line.GetData()->GetVertices()) {
      const RayCheck::SRay& ray = rays[i++];
      const std::vector<RayCheck::SHit> hits = world.Cast(ray);
      EXPECT_LT(
          (toWorld.TransformPoint(vertex.position) - (hits.empty() ? ray.origin + ray.direction * 3 : hits[0].point))
              .Length(),
          1e-3f);
      EXPECT_EQ(vertex.flags, hits.empty() ? 0 : c_projectedVertex);
      if (hits.empty()) continue;
      EXPECT_GT(Dot(toWorld.TransformDirection(vertex.normal), hits[0].normal), 0.99f);
      ++moved;
    }
    EXPECT_TRUE(moved > 2 && moved < rays.size());
  }
}

/// A sheet in z = 0 and a straight spline of three control vertices 3 above it, seen from above.
class ProjectSpline : public testing::Test {
 protected:
  ProjectSpline() {
    camera.SetViewParams({5, 5, 50}, {5, 5, 0}, {0, 1, 0});
    for (const float x : {1.1f, 4.2f, 8.3f}) spline.AppendControlVertex({x, 2.7f, 3});
    tool.SetInput(object, sheet, camera);
  }
  std::vector<float> Run(SplineTool::EMode mode, float maxDistance = 0, const KvHermiteSplineVertex* only = nullptr) {
    tool.SetParameters(mode, maxDistance, only, only);
    EXPECT_TRUE(tool.Compute());
    std::vector<float> heights;
    for (const KvHermiteSplineVertex& vertex : spline.GetControlVertices())
      heights.push_back(std::round(vertex.position.z));
    return heights;
  }

  CTestScene scene;
  KvTriangulationObject& sheet = scene.Add(TestMeshes::MakeGrid(10), KvColorRGBA::c_RED);
  KvCamera camera{KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::Top};
  KvHermiteSplineObject object;
  KvHermiteSpline& spline = *object.GetData();
  SplineTool tool;
};

TEST_F(ProjectSpline, KeepsToItsSegmentsAndItsDistance) {
  constexpr auto c_rays = SplineTool::EMode::ViewingRays;
  EXPECT_EQ(Run(c_rays, 2), (std::vector{3.0f, 3.0f, 3.0f}));
  EXPECT_EQ(Run(c_rays, 0, &spline.GetControlVertices().front()), (std::vector{0.0f, 3.0f, 3.0f}));
  EXPECT_EQ(Run(c_rays), (std::vector{0.0f, 0.0f, 3.0f}));
  EXPECT_FALSE(spline.IsSubdivisionDirty());
  EXPECT_EQ(spline.GetControlVertices().front().flags, c_projectedVertex);
  spline.SetClosed();
  EXPECT_EQ(Run(c_rays), (std::vector{0.0f, 0.0f, 0.0f}));
}

TEST_F(ProjectSpline, AlongNormalsNeedsNormalsAndAFrontFace) {
  for (const float normalZ : {0.0f, -1.0f, 1.0f}) {
    for (KvHermiteSplineVertex& vertex : spline.ModifyControlVertices()) vertex.normal = {0, 0, normalZ};
    EXPECT_EQ(Run(SplineTool::EMode::Normals)[1], normalZ > 0 ? 0 : 3);
  }
}

TEST_F(ProjectSpline, PassesThroughWhatIsClippedOff) {
  Geometry::CTriangulation upper = *sheet.GetData();
  Geometry::Transform(upper, CbMatrix4Rf::CreateTranslation({0, 0, 9}));
  Geometry::Append(*sheet.GetData(), upper);
  auto& plane = scene.GetSceneGraph().AppendViewItem(
      std::make_unique<KvClipPlaneObject>(KvPlane({0, 0, -1}, CbVector3f{0, 0, 5})));
  sheet.GetClipPlaneAttributes().AddClipPlane(plane);
  plane.AddClippedObject(&sheet);
  EXPECT_EQ(Run(SplineTool::EMode::ViewingRays)[0], 9);
  tool.SetFlags(SplineTool::ConsiderClipPlanes);
  EXPECT_EQ(Run(SplineTool::EMode::ViewingRays)[0], 0);
}

TEST(TransformationPlacement, LandsOnAListedObjectAlongItsNormal) {
  CPlacedScene scene(c_projections[0], Geometry::CTriangulation({{-9, -9, -5}, {9, -9, 5}, {0, 9, 0}}, {{0, 1, 2}}));
  scene.object.GetTransformation().SetScaling({3, 1, 0.5f});
  scene.Add(TestMeshes::MakeBox({-99, -99, 50}, {99, 99, 51}), KvColorRGBA::c_RED);  // in the way, but not listed
  scene.Draw();
  RayCheck::CWorld world;
  world.Add(*scene.object.GetData(), CbMatrix4Rf::CreateScaling({3, 1, 0.5f}) * scene.world);
  KvTransformation placed(CbMatrix4Rf::CreateRotation({1, 1, 5}, 0.5f) *
                          CbMatrix4Rf::CreateTranslation(scene.world.TransformPoint({1, 1, 0})));
  const CbVector3f up = placed.GetRotation().GetRow(2);
  const RayCheck::SHit hit = world.Cast({placed.GetTranslation() + up * 40, -up}).at(0);

  KvFtTransformationProjectToSceneObjects tool;
  EXPECT_FALSE(tool.Compute());
  tool.SetInput(scene, {&scene.object});
  tool.SetInput(placed);
  ASSERT_TRUE(tool.Compute() && tool.GetResult());
  EXPECT_LT((placed.GetTranslation() - hit.point).Length(), 2e-3f);
  EXPECT_LT((placed.GetRotation().GetRow(2) - hit.normal).Length(), 1e-4f);

  placed.SetTranslation({500, 0, 0});
  EXPECT_TRUE(tool.Compute() && !tool.GetResult());
  EXPECT_EQ(placed.GetTranslation().x, 500);
}

}  // namespace
