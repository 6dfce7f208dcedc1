#include <gtest/gtest.h>

#include "builder/geometry/PlatformSolids.h"
#include "builder/geometry/PrintGeometry.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"

namespace Geometry {
namespace {

const SBuildVolume c_rectangle{EContour::Rectangle, 80, 50, 60}, c_ellipse{EContour::Ellipse, 80, 50, 60};

CTriangulation MakeGrid() {
  std::vector<Polygon> polygons{{{-70, -40}, {70, -40}, {70, 40}, {-70, 40}}};
  for (float x = -65; x < 64; x += 10)
    for (float y = -35; y < 34; y += 10) polygons.push_back({{x, y}, {x + 7, y}, {x + 7, y + 7}, {x, y + 7}});
  return Extrude(polygons, 5, 7);
}

TEST(PlatformSolids, AreClosedAndInsideTheBuildArea) {
  EnsureGuiApplication();
  const CTriangulation grid = MakeGrid(), cross = TestMeshes::MakeBox({-5, -5, 0}, {5, 5, 5});
  for (const SBuildVolume& volume : {c_rectangle, c_ellipse}) {
    const SColumns columns = PlaceColumns({.addColumnsInBetween = true}, volume, {});
    const std::pair<const char*, CTriangulation> solids[] = {
        {"volume", MakeVolume(volume)},
        {"solid", MakeBaseplate(volume, 0.6f)},
        {"file", FitBaseplate(grid, volume, 1.5f)},
        {"cropped", CropBaseplate(FitBaseplate(grid, volume, 1.5f), {{33, 20, 0}, {47, 31, 20}}, 1, {}, volume)},
        {"label", MakeLabel("Äbc 17", 3, volume, 0.6f)},
        {"long label", MakeLabel(QString(60, 'W'), 5, volume, 0.6f)},
        {"block", PlaceReferenceBlock(cross, volume, {1000, -1000, 0}, {2, 1, 1})},
        {"sunk block", PlaceReferenceBlock(cross, volume, {0, 0, -2}, {1, 1, 1})},
        {"large block", PlaceReferenceBlock(cross, volume, {}, {20, 1, 1})},
        {"ties", MakeColumnTies(columns, 3, 6)},
        {"shafts", MakeColumnShafts(columns, 30)},
        {"arches", MakeColumnArches(columns, 6, 30)}};
    for (const auto& [name, solid] : solids) {
      SCOPED_TRACE(name);
      EXPECT_GT(TestMeshes::GetVolume(solid), 0);
      EXPECT_EQ(TestMeshes::CountDisconnectedEdges(solid), 0);
      EXPECT_TRUE(volume.IsInside(solid, {}, 5e-3f));
    }
    const KvBoundingBox3D plate = ComputeBoundingBox(solids[2].second);
    EXPECT_NEAR(plate.GetMin().z, 0, 1e-5f);
    EXPECT_NEAR(plate.GetMax().z, 1.5f, 1e-5f);
  }
}

TEST(PlatformSolids, ALabelOfAnyLengthCanBePrintedAndKeepsItsEnd) {
  EnsureGuiApplication();
  const auto make = [](const QString& text) { return MakeLabel(text, 3, c_rectangle, 1); };
  const QString rest(10000, 'x');
  const CTriangulation label = make("A" + rest + "4711");
  EXPECT_GT(ComputeBoundingBox(label).GetHeight(), 1.8f) << "the letters are lower than 0.8 mm";
  EXPECT_TRUE(std::ranges::equal(label.GetPositions(), make("B" + rest + "4711").GetPositions()));
  EXPECT_FALSE(std::ranges::equal(label.GetPositions(), make("A" + rest + "4712").GetPositions()));
}

TEST(PlatformSolids, LabelStaysOnACroppedBaseplate) {
  EnsureGuiApplication();
  const struct {
    const char* name;
    KvBoundingBox3D models;
    bool hasRoom;  // for the label beside the models
  } cases[] = {{"room in front", {{30, 15, 0}, {50, 25, 9}}, true},
               {"narrower than the label", {{14, 15, 0}, {17, 25, 9}}, true},
               {"room to the right", {{14, 9, 0}, {30, 49, 9}}, true},
               {"full", {{1, 1, 0}, {79, 49, 9}}, false}};
  for (const SBuildVolume& volume : {c_rectangle, c_ellipse})
    for (const auto& [name, models, hasRoom] : cases) {
      SCOPED_TRACE(name);
      CTriangulation label = MakeLabel("Monday", 3, volume, 1);
      const CTriangulation plate =
          CropBaseplate(MakeBaseplate(volume, 1), models, 1, ComputeBoundingBox(label), volume);
      const KvBoundingBox3D kept = ComputeBoundingBox(plate);
      MoveLabelOntoPlate(label, kept, volume);
      const KvBoundingBox3D box = ComputeBoundingBox(label);
      EXPECT_TRUE(volume.IsInside(label, {}, 5e-3f));
      for (int axis : {0, 1}) {
        EXPECT_GT(box.GetMin()[axis], kept.GetMin()[axis] - 1e-3f);
        EXPECT_LT(box.GetMax()[axis], kept.GetMax()[axis] + 1e-3f);
      }
      EXPECT_EQ(box.Intersects(models), !hasRoom);
      EXPECT_EQ(kept.GetWidth() < 40, hasRoom);
    }
}

TEST(PlatformSolids, CutBaseplateLeavesNoCrumbs) {
  // An opening cuts off one corner of the build area.
  const std::vector<Polygon> polygons{{{-70, -40}, {70, -40}, {70, 40}, {-70, 40}},
                                      {{34, 28}, {43, 19}, {44, 20}, {35, 29}}};
  const CTriangulation plate = FitBaseplate(Extrude(polygons, 0, 1), c_rectangle, 1);
  EXPECT_EQ(std::ranges::max(FindComponents(plate)), 0u);
  EXPECT_GT(TestMeshes::GetVolume(plate), 3980);
}

TEST(PlatformSolids, ColumnsStepAsideButAreNeverLeftOut) {
  const SColumnOptions options{.countAlongWidth = 3, .countAlongDepth = 2, .thickness = 4, .cornerThickness = 6};
  const SColumns free = PlaceColumns(options, c_rectangle, {});
  ASSERT_EQ(free.columns.size(), 6u);
  EXPECT_EQ(free.columns[0].middle, (CbVector2f{3, 3}));
  EXPECT_EQ(free.columns[1].middle, (CbVector2f{40, 2}));

  const CShadow standing[] = {{TestMeshes::MakeBox({36, 0, 0}, {42, 10, 5}), {}},
                              {TestMeshes::MakeBox({20, 20, 0}, {80, 50, 5}), {}}};
  const SColumns moved = PlaceColumns(options, c_rectangle, standing);
  ASSERT_EQ(moved.columns.size(), 6u);
  EXPECT_EQ(moved.columns[0].middle, free.columns[0].middle);
  EXPECT_TRUE(moved.columns[1].middle.x >= 44.4f || moved.columns[1].middle.x <= 33.6f);
  EXPECT_EQ(moved.columns[4].middle, free.columns[4].middle);  // no room anywhere near
  EXPECT_TRUE(moved.columns[4].isBlocked);
  EXPECT_FALSE(moved.columns[1].isBlocked);
}

TEST(PlatformSolids, ColumnsFindTheGapThatNestingLeft) {
  // The only room is a bay of one piece, 3 mm beside the wanted place, and a little tighter than the full clearance.
  const Polygon piece{{20, 0}, {40.55f, 0}, {40.55f, 4.45f}, {45.45f, 4.45f}, {45.45f, 0}, {60, 0}, {60, 20}, {20, 20}};
  const CShadow standing[] = {{Extrude(std::span(&piece, 1), 0, 5), {}}};
  const SColumns placed = PlaceColumns({.countAlongWidth = 3, .countAlongDepth = 2}, c_rectangle, standing);
  EXPECT_FALSE(placed.columns[1].isBlocked);
  EXPECT_NEAR(placed.columns[1].middle.x, 43, 0.3f);
}

TEST(PrintGeometry, SplitsAndPlacesForThePrinter) {
  const CTriangulation model = TestMeshes::MakeBox({0, 0, 0}, {1, 2, 3}),
                       plate = TestMeshes::MakeBox({0, 0, 0}, {9, 9, 1});
  const SPrintPart parts[] = {{&plate, {}, true}, {&model, CbMatrix4Rf::CreateTranslation({5, 5, 1}), false}};
  CTriangulation print, separate;
  CombinePrintGeometry(parts, print, nullptr);
  EXPECT_EQ(print.GetTriangleCount(), 24u);
  CombinePrintGeometry(parts, print, &separate);
  EXPECT_EQ(ComputeBoundingBox(print), KvBoundingBox3D({5, 5, 1}, {6, 7, 4}));
  EXPECT_EQ(ComputeBoundingBox(separate), KvBoundingBox3D({0, 0, 0}, {9, 9, 1}));

  // The writer negates y afterwards, as MirrorY does here. Then the build area begins at the origin.
  CTriangulation corner = print;
  Transform(corner, GetShiftToPrinterCoordinates(c_rectangle, EOriginPosition::Corner));
  MirrorY(corner);
  EXPECT_EQ(ComputeBoundingBox(corner), KvBoundingBox3D({5, 43, 1}, {6, 45, 4}));
  Transform(print, CbMatrix4Rf::CreateTranslation({1, 0, 0}) *
                       GetShiftToPrinterCoordinates(c_rectangle, EOriginPosition::Centre));
  EXPECT_EQ(ComputeBoundingBox(print), KvBoundingBox3D({-34, -20, -29}, {-33, -18, -26}));
}

}  // namespace
}  // namespace Geometry
