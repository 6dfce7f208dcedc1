#include "view3d/tools/SceneObjectFactory.h"

#include <gtest/gtest.h>

#include "foundation/shapes/HermiteSpline.h"
#include "foundation/shapes/SurfelCollection.h"
#include "tests/support/RayCheck.h"
#include "tests/view3d/Scenes.h"
#include "view3d/objects/GlyphObject.h"

namespace {

using KvSceneObjectFactory::Create;
using EAttribute = KvSurfelCollectionBase::ESurfelAttribute;

constexpr KvColorRGBA c_lime = KvColorRGBA::c_LIME;

std::shared_ptr<KvPolyline3D> MakeLine() {
  const auto line = std::make_shared<KvPolyline3D>();
  for (const float x : {-3.0f, 3.0f}) line->AppendVertexTail(CbVector3f{x, 0, 0});
  return line;
}

std::shared_ptr<KvSurfelCollectionBase> MakeSurfel(std::initializer_list<EAttribute> attributes) {
  const auto surfels = std::make_shared<KvSurfelCollectionBase>(attributes);
  surfels->GetSurfels().push_back({.normal = CbVector3f{0, 1, 1}.GetNormalized(), .color = c_lime});
  return surfels;
}

std::vector<std::string> ListPaths(KvSceneGraph& graph) {
  std::vector<std::string> paths;
  KvSceneGraph::ForEachSceneObject(graph.GetSceneObjects(), [&](KvSceneObject& object) {
    if (!object.IsKindOf(KvGroupObject::RTTI)) paths.push_back(object.GetPath().section('/', 2).toStdString());
    return true;
  });
  return paths;
}

}  // namespace

TEST(SceneObjectFactory, AGlyphStandsInItsPlaceInAMovedGroup) {
  CTestScene scene({80, 80}, false);  // without light it is black
  const CbMatrix4Rf place = CbMatrix4Rf::CreateRotation({1, 2, 3}, 0.7f) * CbMatrix4Rf::CreateTranslation({4, -2, 1});
  auto& group = scene.GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
  group.SetTransformation(KvTransformation(place));
  Create(scene, c_lime, {1, 2, 3}, 2, Geometry::EPrimitiveType::Cube, &group);
  scene.LookFrom({1, 5, 2});
  RayCheck::CWorld world;
  world.Add(Geometry::MakePrimitive(Geometry::EPrimitiveType::Cube),
            CbMatrix4Rf::CreateFromRows({2, 0, 0}, {0, 2, 0}, {0, 0, 2}, {1, 2, 3}) * place);
  for (const auto projection : {KvCamera::EProjectionMode::Perspective, KvCamera::EProjectionMode::Orthographic}) {
    scene.GetSceneGraph().SetCameraMode(projection);
    EXPECT_TRUE(RayCheck::Matches(scene.Draw(), world.Paint(RayCheck::ViewOf(scene.camera->GetCamera()))));
  }
}

TEST(SceneObjectFactory, EveryKindShowsItsColourInTheNextFrame) {
  const auto spline = std::make_shared<KvHermiteSpline>();
  for (const float x : {-3.0f, 0.0f, 3.0f}) spline->AppendControlVertex({x, 0, x * x / 3});
  const auto ball =
      std::make_shared<Geometry::CTriangulation>(Geometry::MakePrimitive(Geometry::EPrimitiveType::Sphere));
  KvPolylineTriangulationList lines(1);
  lines[0].GetVertices() = MakeLine()->GetVertices();
  const std::function<void(KvD3DScene&)> creators[] = {
      [&](KvD3DScene& scene) { Create(scene, c_lime, spline); },
      [&](KvD3DScene& scene) { Create(scene, c_lime, MakeLine()); },
      [&](KvD3DScene& scene) { Create(scene, {0x8000FF00}, ball); },
      [&](KvD3DScene& scene) { Create(scene, c_lime, {MakeLine(), MakeLine()}, nullptr); },
      [&](KvD3DScene& scene) { Create(scene, c_lime, lines); },
      [&](KvD3DScene& scene) { Create(scene, MakeSurfel({}), c_lime); },
      [&](KvD3DScene& scene) { Create(scene, MakeSurfel({EAttribute::Normal}), c_lime); },
      [&](KvD3DScene& scene) { Create(scene, MakeSurfel({EAttribute::Color})); },
      [&](KvD3DScene& scene) { Create(scene, MakeSurfel({EAttribute::Normal, EAttribute::Color})); },
  };
  CTestScene scene;
  scene.camera->GetCamera().LookAt(KvBoundingSphere({0, 0, 0}, 4), {0, -1, 0}, 0);
  for (const auto& create : creators) {
    SCOPED_TRACE(&create - creators);
    scene.GetSceneGraph().RemoveAllItems();
    scene.Draw();
    create(scene);
    EXPECT_TRUE(scene.IsRenderingInitiated());
    const QImage picture = scene.Draw();
    int green = 0;
    for (int i = 0; i < picture.width() * picture.height(); ++i) {
      const QRgb pixel = picture.pixel(i % picture.width(), i / picture.width());
      green += qGreen(pixel) > qRed(pixel) + 50;
    }
    EXPECT_GT(green, 20);
  }
}

TEST(SceneObjectFactory, ListsOfLinesAreNamedAndGrouped) {
  CTestScene scene;
  KvSceneObjectList created;
  Create(scene, {MakeLine()}, &created, nullptr, true);
  Create(scene, KvColorRGBA{0x3300FF00}, {MakeLine(), MakeLine()}, &created, nullptr, true);
  Create(scene, std::make_shared<Geometry::CTriangulation>(), KvPolylineTriangulationList(1));
  EXPECT_EQ(ListPaths(scene.GetSceneGraph()),
            (std::vector<std::string>{"polyline object [0]",
                                      "polyline group (created by KvSceneObjectFactory)/polyline object [0]",
                                      "polyline group (created by KvSceneObjectFactory)/polyline object [1]",
                                      "triangulation lines list/triangulation lines/triangulation",
                                      "triangulation lines list/triangulation lines/line 0"}));
  ASSERT_EQ(created.size(), 3u);
  EXPECT_FLOAT_EQ(created.back()->GetCurrentMaterial().GetProperty(0)->GetOpacity(), 0.2f);
}
