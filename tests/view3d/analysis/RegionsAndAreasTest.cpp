#include <gtest/gtest.h>

#include <random>

#include "tests/support/Meshes.h"
#include "tests/support/Threads.h"
#include "tests/view3d/Placed.h"
#include "view3d/analysis/RegionSelectionObject.h"
#include "view3d/analysis/TriangleRegionVisOpWeighted.h"
#include "view3d/analysis/VisualizeOperatorAreaSphere.h"
#include "view3d/analysis/VisualizeOperatorAreaVertexColoring.h"
#include "view3d/objects/GlyphObject.h"
#include "view3d/objects/TriangulationObjectRegion.h"
#include "view3d/scenegraph/PickInfo.h"

namespace {

using Geometry::CTriangleRegion;
using Geometry::CTriangulation;
using Geometry::CVertexRegion;
using Color = KvColorRGBA;
using Hits = std::span<const RayCheck::SHit>;

/// The squares of a grid from `from` to `to` in both x and y.
CTriangleRegion MakeSquare(const CTriangulation& grid, float from, float to) {
  return {grid, [&](uint32_t triangle) {
            const CbVector3f p = TestMeshes::GetCentroid(grid, triangle);
            return std::min(p.x, p.y) > from && std::max(p.x, p.y) < to;
          }};
}

Color GetColor(const KvTriangulationObject& object, uint32_t vertex) {
  return object.GetData()->Find(Geometry::Attributes::Color)->at(vertex);
}

/// Whatever the light: white, or the channels that are clearly there at their full value.
QImage Posterize(QImage picture) {
  for (int i = 0; i < picture.width() * picture.height(); ++i) {
    const QPoint at(i % picture.width(), i / picture.width());
    const QRgb p = picture.pixel(at);
    const int least = std::min({qRed(p), qGreen(p), qBlue(p)}), most = std::max({qRed(p), qGreen(p), qBlue(p)});
    const auto full = [&](int channel) { return 2 * channel >= least + most ? 255 : 0; };
    picture.setPixel(at, qRgb(full(qRed(p)), full(qGreen(p)), full(qBlue(p))));
  }
  return picture;
}

/// The region in a colour on the red object.
testing::AssertionResult Shows(CPlacedScene& scene, const CTriangleRegion& region, Color color) {
  return RayCheck::Matches(Posterize(scene.Draw()), scene.Paint([&](const RayCheck::SRay&, Hits hits) {
    return hits.empty() ? Color::c_WHITE : region.IsInside(hits[0].triangle) ? color : Color::c_RED;
  }));
}

TEST(TriangulationObjectRegion, DrawsPicksAndBoundsOnlyWhatItsOperatorNames) {
  for (const auto projection : c_projections) {
    CPlacedScene scene(projection, TestMeshes::MakeGrid(10));
    scene.object.SetVisible(false);
    const auto chooser = std::make_shared<KvTriObjRegionOpRegion>();
    auto& part =
        scene.father.AppendItem(std::make_unique<KvTriangulationObjectRegion>(scene.object.GetData(), chooser));
    part.SetTransformation(scene.object.GetTransformation());
    part.GetCurrentMaterial().SetProperty(0, MakeUnlitProperty(Color::c_BLUE));
    for (const float to : {0.0f, 5.0f, 9.0f}) {
      const CTriangleRegion region = MakeSquare(*part.GetData(), 2, to);
      chooser->SetRegion(region);
      part.Update();
      EXPECT_TRUE(RayCheck::Matches(scene.Draw(), scene.Paint([&](const RayCheck::SRay&, Hits hits) {
        return !hits.empty() && region.IsInside(hits[0].triangle) ? Color::c_BLUE : Color::c_WHITE;
      })));
      EXPECT_EQ(part.GetBoundingBox(), to > 0 ? KvBoundingBox3D({2, 2, 0}, {to, to, 0}) : KvBoundingBox3D());
      scene.Pick(scene.GetView().Project(scene.world.TransformPoint({7, 7.3f, 0})).toPoint());
      EXPECT_EQ(scene.GetPickInfo() != nullptr, to > 7);
    }
  }
}

TEST(TriangleRegionVisOp, TriangleTypesShowTheRegionInTheNextFrame) {
  for (const auto projection : c_projections) {
    CPlacedScene scene(projection, TestMeshes::MakeGrid(10));
    scene.Draw();
    const CTriangleRegion region = MakeSquare(*scene.object.GetData(), 2, 7), none(*scene.object.GetData());
    KvTriangleRegionVisOpTriangleType op;
    op.Initialize(&scene.object);
    const uint32_t id = op.RegisterRegion(region);
    op.DefineRegionColor(id, Color::c_BLUE);
    op.VisualizeRegion(id, false, true);
    EXPECT_TRUE(Shows(scene, region, Color::c_BLUE));
    op.ClearRegion(id);
    EXPECT_TRUE(Shows(scene, none, Color::c_BLUE));
  }
}

TEST(TriangleRegionVisOp, IdsAreBitsUsedAgainOldestFirstAndRunOut) {
  KvTriangulationObject object(std::make_shared<CTriangulation>(TestMeshes::MakeGrid(1)));
  const CTriangleRegion region(*object.GetData());
  KvTriangleRegionVisOpTriangleType op;
  op.Initialize(&object);
  for (uint32_t bit = 0; bit < 32; ++bit) EXPECT_EQ(op.RegisterRegion(region), 1u << bit);
  EXPECT_THROW(op.RegisterRegion(region), CbException);
  for (const uint32_t id : {8, 2, 8}) op.UnregisterRegion(id);
  EXPECT_THROW(op.ClearRegion(8), CbException);
  EXPECT_EQ(op.RegisterRegion(region), 8u);
  EXPECT_EQ(op.RegisterRegion(region), 2u);
  EXPECT_FALSE(op.IsHasSpace());
}

TEST(TriangleRegionVisOp, ThrowsInsteadOfWaitingForALock) {
  const auto manager = std::make_shared<KvDataManager>();
  KvTriangulationObject object(std::make_shared<KvNode>("", manager, std::make_shared<CTriangulation>()));
  const CLockedElsewhere lock(*manager);
  EXPECT_THROW(KvTriangleRegionVisOpVertexColor().Initialize(&object), CbException);
}

/// Shows and clears three overlapping regions at random, beside a model of sets.
void ExpectColorsOfSets(KvTriangleRegionVisOp&& op, bool countsHiddenRegions) {
  KvTriangulationObject object(std::make_shared<CTriangulation>(TestMeshes::MakeGrid(8)));
  const auto own = std::make_shared<KvPropertyMetallic>();
  object.GetCurrentMaterial().SetProperty(0, own);
  const CTriangulation& grid = *object.GetData();
  const std::array regions{MakeSquare(grid, 0, 4), MakeSquare(grid, 2, 6), MakeSquare(grid, 4, 8)};
  const auto colorOf = [](uint32_t flags) { return flags ? Color{0xFF000000 + flags} : Color::c_GRAY; };
  op.Initialize(&object);
  for (const CTriangleRegion& region : regions) op.RegisterRegion(region);
  for (uint32_t flags = 1; flags < 8; ++flags) op.DefineRegionColor(flags, colorOf(flags));

  std::vector<uint32_t> expected(grid.GetVertexCount());
  std::mt19937 random;
  for (int step = 0; step < 40; ++step) {
    const uint32_t id = 1u << random() % 3;
    const bool clear = random() % 2;
    op.VisualizeRegion(id, clear, true);
    for (uint32_t vertex = 0; vertex < expected.size(); ++vertex) {
      const CbVector3f& p = grid.GetPositions()[vertex];
      uint32_t touching = 0;
      for (int i = 0; i < 3; ++i) touching |= (std::min(p.x, p.y) >= 2 * i && std::max(p.x, p.y) <= 2 * i + 4) << i;
      const uint32_t before = countsHiddenRegions ? touching : expected[vertex];
      if (touching & id) expected[vertex] = clear ? before & ~id : before | id;
      ASSERT_EQ(GetColor(object, vertex).value, colorOf(expected[vertex]).value) << step << ", " << vertex;
    }
  }
  op.ReleaseTriangulationObject();
  EXPECT_EQ(object.GetCurrentMaterial().GetProperty(0), own);
}

TEST(TriangleRegionVisOp, VertexColorsFollowTheSets) {
  ExpectColorsOfSets(KvTriangleRegionVisOpVertexColor(), true);
  ExpectColorsOfSets(KvTriangleRegionVisOpVertexColorArray(), false);
  ExpectColorsOfSets(KvTriangleRegionVisOpWeighted(), false);
}

TEST(TriangleRegionVisOp, TheFadeIsNothingAtTheBorderAndRisesInwards) {
  KvTriangulationObject object(std::make_shared<CTriangulation>(TestMeshes::MakeGrid(16)));
  object.GetCurrentMaterial().SetProperty(0, std::make_shared<KvPropertyPhong>());
  const CTriangleRegion region = MakeSquare(*object.GetData(), 1, 15);
  KvTriangleRegionVisOpBorderFade op;
  op.Initialize(&object);
  op.DefineRegionColor(op.RegisterRegion(region), Color::c_BLUE);
  for (const uint32_t smoothness : {5, 0}) {
    op.SetSmoothness(smoothness);
    op.VisualizeRegion(1, false, true);
    for (uint32_t x = 1; x <= 8; ++x) {
      const float weight = smoothness ? std::min(float(x - 1) / (5 * (2 + std::sqrt(2.0f)) / 3), 1.0f) : 1;
      const Color color = GetColor(object, 8 * 17 + x);
      EXPECT_NEAR(color.GetRed(), 255 * (1 - weight), 1) << x;
      EXPECT_NEAR(color.GetGreen(), color.GetRed(), 1);
    }
    op.ClearRegion(1);
    EXPECT_EQ(GetColor(object, 8 * 17 + 3), Color::c_WHITE);
  }
}

TEST(RegionSelection, FollowsItsObjectThroughModesAndMethods) {
  using Selection = KvRegionSelectionObject;
  for (const auto projection : c_projections) {
    CPlacedScene scene(projection, TestMeshes::MakeGrid(10));
    const CTriangulation& grid = *scene.object.GetData();
    const CTriangleRegion region = MakeSquare(grid, 2, 7), other = MakeSquare(grid, 4, 9), none(grid);
    auto& selection = scene.father.AppendItem(std::make_unique<Selection>(scene.object, CVertexRegion(grid), region));
    selection.SetColor(Color::c_BLUE);
    scene.world = Place(scene.object, {1, 0, 3}, 0.6f, {3, -1, 1}) * scene.father.GetLocalXform();
    EXPECT_TRUE(Shows(scene, region, Color::c_BLUE));

    selection.SetShowMode(Selection::eSM_Vertices);
    selection.SetColor(Color::c_MAGENTA);
    EXPECT_TRUE(Shows(scene, none, Color::c_MAGENTA));
    selection.SetShowMode(Selection::eSM_Triangles);
    selection.SetTriangleRegionVisMethod(Selection::eVM_VertexColor);
    selection.SetRegions(CVertexRegion(grid), other);
    scene.Draw();
    EXPECT_EQ(selection.GetObject(1u)->GetBoundingBox(), KvBoundingBox3D({4, 4, 0}, {9, 9, 0}));
    EXPECT_LT(GetColor(scene.object, 6 * 11 + 6).GetGreen(), GetColor(scene.object, 6 * 11 + 5).GetGreen());
    selection.SetTriangleRegionVisMethod(Selection::eVM_TriangleType);
    EXPECT_TRUE(Shows(scene, other, Color::c_MAGENTA));

    scene.object.SetVisible(false);
    EXPECT_FALSE(selection.IsVisible());
    scene.object.SetVisible(true);
    EXPECT_TRUE(Shows(scene, other, Color::c_MAGENTA));

    selection.SetRegions(CVertexRegion(grid, [](uint32_t vertex) { return vertex == 13; }), none);
    const auto& glyphs = static_cast<const KvGlyphObject*>(selection.GetObjectList().front())->GetGlyphList();
    ASSERT_EQ(glyphs.size(), 1u);
    EXPECT_EQ(glyphs.front().GetTransformation().GetTranslation(), (CbVector3f{2, 1, 0}));
  }
}

TEST(RegionSelection, ShowsNothingOnceItsMeshHasOtherTriangles) {
  using Selection = KvRegionSelectionObject;
  const std::pair<const char*, void (*)(CPlacedScene&)> changes[] = {
      {"smaller",
       [](CPlacedScene& scene) {
         *scene.object.GetData() = TestMeshes::MakeGrid(5);
         scene.object.Update();
       }},
      {"larger, and only the father is told",
       [](CPlacedScene& scene) {
         *scene.object.GetData() = TestMeshes::MakeGrid(11);
         scene.father.Update();
       }},
      {"another", [](CPlacedScene& scene) {
         scene.object.SetData(std::make_shared<CTriangulation>(TestMeshes::MakeGrid(5)));
         scene.object.Update();
       }}};
  for (const auto& [name, change] : changes) {
    for (const auto method : {Selection::eVM_VertexColor, Selection::eVM_TriangleType}) {
      SCOPED_TRACE(testing::Message() << name << ", method " << method);
      CPlacedScene scene(c_projections[0], TestMeshes::MakeGrid(10));
      const auto getGrid = [&]() -> const CTriangulation& { return *scene.object.GetData(); };
      auto& selection = scene.father.AppendItem(
          std::make_unique<Selection>(scene.object, CVertexRegion(getGrid()), MakeSquare(getGrid(), 2, 7)));
      selection.SetTriangleRegionVisMethod(method);
      selection.SetColor(Color::c_BLUE);
      scene.Draw();
      change(scene);
      EXPECT_TRUE(Shows(scene, CTriangleRegion(getGrid()), Color::c_BLUE));
      scene.object.SetVisible(false);
      scene.object.SetVisible(true);
      scene.GetSceneGraph().Release();
      EXPECT_TRUE(Shows(scene, CTriangleRegion(getGrid()), Color::c_BLUE));

      selection.SetTriangleRegionVisMethod(Selection::eVM_TriangleType);
      const CTriangleRegion region = MakeSquare(getGrid(), 1, 4);
      selection.SetRegions(CVertexRegion(getGrid()), region);
      EXPECT_TRUE(Shows(scene, region, Color::c_BLUE));
    }
  }
}

TEST(RegionSelection, GoesWithItsObjectOrAMember) {
  for (const int destroyed : {0, 1, 2}) {
    CTestScene scene;
    KvTriangulationObject& object = scene.Add(TestMeshes::MakeGrid(2), Color::c_RED);
    const KvObservablePointerWeak selection =
        &scene.GetSceneGraph().AppendItem(std::make_unique<KvRegionSelectionObject>(object));
    selection->Update();
    delete (destroyed == 2 ? &object : selection->GetObject(uint32_t(destroyed)));
    EXPECT_FALSE(selection);
    scene.Draw();
  }
}

struct SBlueSphere : KvVisualizeOperatorAreaSphere {
  std::shared_ptr<KvShaderProperty> createUnaffectedProperty() const override {
    return MakeUnlitProperty(Color::c_LIME);
  }
  Color getAffectedColor() const override { return Color::c_BLUE; }
  Color getUnaffectedColor() const override { return Color::c_LIME; }
};

TEST(AreaSphere, IsADiscWhileChangingAndARingAtRest) {
  for (const auto projection : c_projections) {
    CPlacedScene scene(projection, TestMeshes::MakeGrid(10));
    const uint32_t viewItems = scene.GetSceneGraph().GetViewObjects().GetObjectCount();
    const CbVector3f centre = scene.world.TransformPoint({5, 4.5f, 0});
    const auto showsRing = [&](float inner, float outer) {
      return RayCheck::Matches(Posterize(scene.Draw()), scene.Paint([&](const RayCheck::SRay&, Hits hits) {
        if (hits.empty()) return Color::c_WHITE;
        const float distance = (hits[0].point - centre).Length();
        return distance >= inner && distance < outer ? Color::c_BLUE : Color::c_LIME;
      }));
    };
    SBlueSphere area;
    for (int round = 0; round < 2; ++round) {
      ASSERT_TRUE(area.Initialize(scene.object, scene));
      area.EnableVisualization();
      area.SetPosition(centre);
      EXPECT_TRUE(showsRing(0, 0));
      area.SetRadius(4);
      EXPECT_TRUE(showsRing(2, 4));
      area.SetChanging(true);
      EXPECT_TRUE(showsRing(0, 4));
      area.SetChanging(false);
      area.SetRadius(1.5f);
      EXPECT_TRUE(showsRing(0, 1.5f));
      area.Invalidate();
      area.Reset();
      EXPECT_TRUE(Shows(scene, CTriangleRegion(*scene.object.GetData()), {}));
      EXPECT_LE(scene.GetSceneGraph().GetViewObjects().GetObjectCount(), viewItems + 1);  // the transparency effect
    }
  }
}

TEST(AreaVertexColoring, PalesWithTheWeightAndResetLeavesNothing) {
  struct SRed : KvVisualizeOperatorAreaVertexColoring {
    Color getAffectedColor() const override { return Color::c_RED; }
    Color getUnaffectedColor() const override { return {0xFFFFFF00}; }
  } area;
  KvTriangulationObject object(std::make_shared<CTriangulation>(TestMeshes::MakeGrid(1)));
  const float weights[] = {1, 0.4f, 0, 1};
  area.Initialize(object);
  area.EnableVisualization();
  area.SetRegion(std::make_shared<CVertexRegion>(*object.GetData(), [](uint32_t vertex) { return vertex < 3; }),
                 weights);
  const uint32_t expected[] = {0xFFFF0000, 0xFFFF9900, 0xFFFFFF00, 0xFFFFFF00};
  for (uint32_t vertex = 0; vertex < 4; ++vertex) EXPECT_EQ(GetColor(object, vertex).value, expected[vertex]);
  area.Reset();
  EXPECT_FALSE(object.GetData()->Find(Geometry::Attributes::Color));
  EXPECT_EQ(object.GetCurrentMaterial().GetPropertyCount(), 0u);
}

TEST(AreaVertexColoring, TheCursorLiesOverTheSelection) {
  KvTriangulationObject object(std::make_shared<CTriangulation>(TestMeshes::MakeGrid(1)));
  KvVisualizeOperatorAreaVertexColoringSelection area;
  area.Initialize(object);
  area.EnableVisualization();
  area.SetCursorRegion(std::make_shared<CVertexRegion>(*object.GetData(), [](uint32_t vertex) { return vertex == 0; }));
  area.SetRegion(std::make_shared<CVertexRegion>(*object.GetData(), [](uint32_t vertex) { return vertex < 2; }),
                 nullptr);
  EXPECT_EQ(GetColor(object, 0), Color::c_RED);
  EXPECT_EQ(GetColor(object, 1), Color::c_YELLOW);
  EXPECT_EQ(GetColor(object, 2), Color::c_WHITE);
}

TEST(AreaVertexColoring, DraggingSeveralRegionsDrawsAsAFullBuildDoes) {
  CPlacedScene scene(c_projections[0], TestMeshes::MakeGrid(10));
  const CTriangulation& grid = *scene.object.GetData();
  const CVertexRegion all(grid, [](uint32_t) { return true; });
  KvVisualizeOperatorAreaVertexColoringMultipleSelection area;
  area.Initialize(scene.object);
  area.EnableVisualization();
  area.SetColors({Color::c_BLUE, Color::c_LIME});
  QImage dragged;
  for (const uint32_t end : {20, 80, 50}) {
    const CVertexRegion first(grid, [&](uint32_t vertex) { return vertex < end; });
    area.SetRegions({&first, &all}, nullptr);
    EXPECT_NE(std::exchange(dragged, scene.Draw()), scene.GetPicture());
  }
  EXPECT_EQ(GetColor(scene.object, 49), Color::c_BLUE);
  EXPECT_EQ(GetColor(scene.object, 50), Color::c_LIME);
  scene.object.Update();
  EXPECT_EQ(scene.Draw(), dragged);
}

}  // namespace
