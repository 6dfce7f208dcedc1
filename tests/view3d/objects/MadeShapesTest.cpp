// Objects that make their triangulation themselves: primitives, 3D text and tetrahedra.

#include <gtest/gtest.h>

#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/Stored.h"
#include "tests/view3d/Placed.h"
#include "view3d/mesh/MeshOperatorNormal.h"
#include "view3d/objects/PickInfoTriangulation.h"
#include "view3d/objects/PrimitiveObject.h"
#include "view3d/objects/TetrahedralizationObject.h"
#include "view3d/objects/Text3DObject.h"
#include "view3d/render/RenderStates.h"

namespace {

using Geometry::EPrimitiveType;

TEST(PrimitiveObject, AdjustsItsUsualForms) {
  const std::pair<EPrimitiveType, KvBoundingBox3D> c_boxes[] = {
      {EPrimitiveType::Cone, {{-0.5f, -0.5f, 0}, {0.5f, 0.5f, 3}}},
      {EPrimitiveType::Cylinder, {{-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f}}},
      {EPrimitiveType::Square, {{-0.5f, -0.5f, 0}, {0.5f, 0.5f, 0}}},
      {EPrimitiveType::CylinderSegment, {{0, -0.5f, -0.5f}, {0.5f, 0, 0.5f}}},
  };
  KvPrimitiveObject object;
  for (const auto& [type, box] : c_boxes) {
    ASSERT_TRUE(object.SetPrimitiveType(type));
    const KvBoundingBox3D& own = object.GetBoundingBox();
    EXPECT_LT((own.GetMin() - box.GetMin()).Length() + (own.GetMax() - box.GetMax()).Length(), 1e-5f);
  }
  object.SetPrimitiveType(EPrimitiveType::Cone);
  EXPECT_NEAR(Geometry::ComputeMassProperties(*object.GetData())->centre.z, 0.75f, 1e-4f) << "it stands on its base";
}

TEST(PrimitiveObject, KeepsItsShapeWhenThereIsNoNewOne) {
  KvPrimitiveObject object(EPrimitiveType::WireBox);
  const Graphics::CRasterizerStateDesc& rasterizer = object.GetRenderStates().GetRasterizerState();
  EXPECT_EQ(rasterizer.fillMode, Graphics::EFillMode::Wireframe);
  EXPECT_FALSE(object.SetPrimitiveType(EPrimitiveType{8}, {}));
  EXPECT_EQ(object.GetPrimitiveType(), EPrimitiveType::WireBox);
  EXPECT_FALSE(object.SetPrimitiveType(EPrimitiveType::TorusElliptical));
  EXPECT_EQ(object.GetPrimitiveType(), EPrimitiveType::TorusElliptical);
  EXPECT_EQ(object.GetData()->GetVertexCount(), 8u);
  EXPECT_EQ(rasterizer, (Graphics::CRasterizerStateDesc{.cullMode = Graphics::ECullMode::Back}));
  ExpectSoundStoredForm(object);
  EXPECT_TRUE(object.SetPrimitiveType(EPrimitiveType::TorusElliptical, {}));
}

TEST(PrimitiveObject, ShadesFacesFlatAndRoundSidesSmooth) {
  const auto getLeastCosine = [](EPrimitiveType type) {  // between the normals at a corner and of its triangle
    KvPrimitiveObject object(type, {.tessellation = 0});
    object.PrepareInit();
    const auto at = object.GetData()->GetPositions();
    float least = 1;
    KvPickInfoTriangulation corner;
    corner.SetTriangleU(0);
    corner.SetTriangleV(0);
    for (uint32_t i = 0; i < object.GetData()->GetTriangleCount(); ++i) {
      const auto [a, b, c] = object.GetData()->GetTriangles()[i];
      corner.SetTriangleIndex(i);
      least = std::min(least, Dot(object.GetPickNormal(corner), Cross(at[b] - at[a], at[c] - at[a]).GetNormalized()));
    }
    return least;
  };
  for (const auto type : {EPrimitiveType::Cube, EPrimitiveType::Dodecahedron, EPrimitiveType::Icosahedron}) {
    EXPECT_NEAR(getLeastCosine(type), 1, 1e-5f);
  }
  EXPECT_NEAR(getLeastCosine(EPrimitiveType::Cylinder), std::cos(c_pi / 8), 0.07f);
}

TEST(TriangulationObject, HandsNormalSettingsToItsOperatorsAtOnce) {
  KvTriangulationObject object;
  const auto& normals = dynamic_cast<KvMeshOperatorNormal&>(*object.FindMeshOperator(KvMeshOperatorNormal::RTTI));
  object.SetSmoothNormalsIterations(3);
  EXPECT_EQ(normals.GetSmoothNormalsIterations(), 3u);
  object.SetFlatNormals(true);
  EXPECT_TRUE(normals.GetFlatNormals());
}

class MadeShapes : public CPlacedObjectsTest {};
IN_BOTH_PROJECTIONS(MadeShapes);

TEST_P(MadeShapes, TextShowsInTheFirstPictureAfterAChange) {
  EnsureGuiApplication();
  // Two, so that their group prepares them side by side.
  KvText3DObject &text = Add<KvText3DObject>(), &other = Add<KvText3DObject>();
  SetColor(text, 0, KvColorRGBA::c_RED);
  EXPECT_TRUE(text.GetBoundingBox().IsValid());
  EXPECT_EQ(text.GetTextWidth(), 0);
  Frame(1.5f, {0.2f, 0.1f, -1});
  scene_.Draw();
  EXPECT_GT(text.GetTextWidth(), 3);

  text.SetText("F");
  text.SetTextDepth(0.3f);
  other.SetText("");
  const QImage picture = scene_.Draw();
  RayCheck::CWorld world;
  world.Add(*text.GetData(), world_, KvColorRGBA::c_RED);
  EXPECT_TRUE(RayCheck::Matches(picture, world.Paint(GetView())));
  EXPECT_EQ(other.GetTextWidth(), 0);

  // An F is heavy at the top and on the left.
  const CbVector3f centre = Geometry::ComputeMassProperties(*text.GetData()).value().centre;
  const KvBoundingBox3D& box = text.GetBoundingBox();
  EXPECT_NEAR(box.GetMin().y, 0, 1e-3f);
  EXPECT_NEAR(text.GetTextHeight(), 0.7f, 0.05f);
  EXPECT_FLOAT_EQ(box.GetMax().z, 0.3f);
  EXPECT_GT(centre.y, box.GetCenter().y);
  EXPECT_LT(centre.x, box.GetCenter().x);

  text.SetTextDepth(0);
  EXPECT_EQ(CountPixels(scene_.Draw(), KvColorRGBA::c_RED), 0);
  EXPECT_TRUE(text.GetForceInit());
}

TEST_P(MadeShapes, InnerFacesOfTetrahedraShowOnlyInAWireFrame) {
  const auto volume = std::make_shared<KvTetrahedralization>(
      KvTetrahedralization{{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, -1}}, {{0, 1, 2, 3}}});
  auto& object = Add<KvTetrahedralizationObject>(volume, false);
  SetColor(object, 0, KvColorRGBA::c_RED);
  SetColor(object, 1, {0x800000FF});
  Frame(1.2f);
  scene_.Draw();

  KvObservable owner;
  object.Observe(owner);
  volume->tetrahedra.push_back({0, 1, 2, 4});
  owner.NotifyObservers(EMessage::Changed);
  const QImage solid = scene_.Draw();
  RayCheck::CWorld world;
  world.Add({volume->vertices, {{0, 1, 3}, {1, 2, 3}, {2, 0, 3}, {0, 1, 4}, {1, 2, 4}, {2, 0, 4}}}, world_,
            {0x800000FF});
  EXPECT_TRUE(RayCheck::Matches(solid, world.Paint(GetView())));

  object.GetRenderStates().GetRasterizerState().SetFillMode(Graphics::EFillMode::Wireframe);
  object.SetVisible(1, false);
  EXPECT_GT(CountPixels(scene_.Draw(), KvColorRGBA::c_RED), 50);
  ExpectSoundStoredForm(object);
}

}  // namespace
