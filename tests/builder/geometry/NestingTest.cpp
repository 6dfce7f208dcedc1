#include <gtest/gtest.h>
#include <tbb/global_control.h>

#include <cmath>
#include <numbers>

#include "builder/geometry/Nesting.h"
#include "builder/geometry/SurfaceTree.h"
#include "tests/support/Meshes.h"

namespace Geometry {
namespace {

CbMatrix4Rf Lift(float z) { return CbMatrix4Rf::CreateTranslation({0, 0, z}); }

/// An egg on its side, one end thicker than the other: like a mould seen from above.
CTriangulation MakeEgg(float length, float width, float height) {
  CTriangulation egg = TestMeshes::MakeBall(0.5f, 12);
  for (CbVector3f& p : egg.ModifyPositions()) p = {p.x * length, p.y * width * (1 + 0.4f * p.x), (p.z + 0.5f) * height};
  return egg;
}

/// A mushroom: a thin stem with a wide hat from `bottom` to `top`.
CTriangulation MakeMushroom(float bottom, float top) {
  CTriangulation mesh = TestMeshes::MakeBox({-1, -1, 0}, {1, 1, bottom + 0.5f});
  Append(mesh, TestMeshes::MakeBox({-8, -8, bottom}, {8, 8, top}));
  return mesh;
}

struct SStanding {
  CTriangulation mesh;  // where it was placed
  std::unique_ptr<CSurfaceTree> tree;
};

std::vector<SStanding> Stand(std::span<const SNestingPiece> pieces,
                             std::span<const std::optional<CbMatrix4Rf>> places) {
  std::vector<SStanding> result;
  for (size_t i = 0; i < pieces.size(); ++i) {
    if (!places[i]) continue;
    SStanding standing;
    for (const CTriangulation* mesh : {pieces[i].model, pieces[i].supports})
      if (mesh) Append(standing.mesh, *mesh);
    Transform(standing.mesh, pieces[i].pose * *places[i]);
    const auto positions = standing.mesh.GetPositions();
    const auto triangles = standing.mesh.GetTriangles();
    standing.tree = std::make_unique<CSurfaceTree>(std::vector(positions.begin(), positions.end()),
                                                   std::vector(triangles.begin(), triangles.end()));
    result.push_back(std::move(standing));
  }
  return result;
}

void ExpectApartAndInside(const std::vector<SStanding>& standing, float distance, const SBuildVolume& volume) {
  for (size_t a = 0; a < standing.size(); ++a) {
    EXPECT_TRUE(volume.IsInside(standing[a].mesh, {})) << a;
    for (size_t b = 0; b < a; ++b) {
      EXPECT_TRUE(standing[a].tree->FindClose(*standing[b].tree, {}, distance).empty()) << a << " and " << b;
    }
  }
}

size_t CountPlaced(std::span<const std::optional<CbMatrix4Rf>> places) {
  return size_t(std::ranges::count_if(places, [](const auto& place) { return place.has_value(); }));
}

TEST(Nesting, KeepsTheDistanceInEveryContour) {
  const CTriangulation large = MakeEgg(16, 12, 14), small = MakeEgg(12, 9, 10);
  std::vector<SNestingPiece> pieces;
  for (int i = 0; i < 10; ++i) pieces.push_back({i % 3 ? &small : &large, nullptr, Lift(float(i % 2))});
  for (const auto& volume :
       {SBuildVolume{EContour::Rectangle, 52, 34, 40}, SBuildVolume{EContour::Ellipse, 64, 44, 40}})
    for (bool fromCentre : {false, true}) {
      const auto places = NestPieces(pieces, {}, volume, {.minimumDistance = 0.8f, .fromCentre = fromCentre});
      EXPECT_EQ(CountPlaced(places), pieces.size());
      ExpectApartAndInside(Stand(pieces, places), 0.8f, volume);
    }
}

TEST(Nesting, FewPiecesLeaveRoomForOthers) {
  const CTriangulation egg = MakeEgg(14, 11, 10);
  const std::vector<SNestingPiece> pieces(4, {&egg, nullptr, {}});
  const SBuildVolume volume{EContour::Rectangle, 120, 60, 50};
  const auto reach = [&](bool fromCentre) {
    KvBoundingBox3D box;
    for (const auto& place : NestPieces(pieces, {}, volume, {.fromCentre = fromCentre}))
      box.Extend(ComputeBoundingBox(egg, place.value()));
    return box;
  };
  EXPECT_LT(reach(false).GetMax().x, 30);
  const KvBoundingBox3D middle = reach(true);
  EXPECT_LT(middle.GetWidth(), 50);
  EXPECT_NEAR(middle.GetCenter().x, 60, 8);
}

TEST(Nesting, FillsThePlatePairByPair) {
  const CTriangulation large = MakeEgg(16, 12, 6), small = MakeEgg(13, 10, 6);
  const SBuildVolume volume{EContour::Rectangle, 75, 45, 30};
  for (bool fromCentre : {false, true}) {
    std::vector<SNestingPiece> standing;
    for (size_t added = 0; standing.size() == added; added += 2) {
      const std::vector<SNestingPiece> pair(2, {added % 4 ? &small : &large, nullptr, {}});
      for (const auto& place : NestPieces(pair, standing, volume, {.fromCentre = fromCentre}))
        if (place) standing.push_back({pair[0].model, nullptr, *place});
    }
    EXPECT_GE(standing.size(), fromCentre ? 15u : 17u) << "in the first free places there is room for 12 and 14";
    const std::vector<std::optional<CbMatrix4Rf>> unmoved(standing.size(), CbMatrix4Rf());
    ExpectApartAndInside(Stand(standing, unmoved), 0.5f, volume);
  }
}

TEST(Nesting, SeesWhatIsSunkIntoTheGround) {
  // Above the ground there are only the thin stems.
  CTriangulation sunk = TestMeshes::MakeBox({-8, -8, -9}, {8, 8, -3});
  Append(sunk, TestMeshes::MakeBox({-1, -1, -4}, {1, 1, 5}));
  const std::vector<SNestingPiece> pieces(6, {&sunk, nullptr, {}});
  const auto places = NestPieces(pieces, {}, {EContour::Ellipse, 90, 70, 30}, {});
  EXPECT_EQ(CountPlaced(places), pieces.size());
  auto standing = Stand(pieces, places);
  for (SStanding& piece : standing) Transform(piece.mesh, Lift(9));
  ExpectApartAndInside(standing, 0.5f, {EContour::Ellipse, 90, 70, 30});
}

TEST(Nesting, PiecesOverhangLowerOnes) {
  // Hats of 16 x 16 mm above cubes of 12 x 12 mm: side by side they would need 28 mm.
  const CTriangulation mushroom = MakeMushroom(8, 10), cube = TestMeshes::MakeBox({-6, -6, 0}, {6, 6, 6});
  const std::vector<SNestingPiece> pieces{{&mushroom, nullptr, {}}, {&cube, nullptr, {}}};
  const SBuildVolume volume{EContour::Rectangle, 23, 16.5f, 30};
  const auto places = NestPieces(pieces, {}, volume, {.minimumDistance = 0.5f});
  EXPECT_EQ(CountPlaced(places), 2u);
  ExpectApartAndInside(Stand(pieces, places), 0.5f, volume);
}

TEST(Nesting, AvoidsObstaclesAndLeavesOutWhatDoesNotFit) {
  const CTriangulation cube = TestMeshes::MakeBox({-5, -5, 0}, {5, 5, 10});
  const CTriangulation block = TestMeshes::MakeBox({0, 0, 0}, {20, 30, 5});
  const std::vector<SNestingPiece> pieces(12, {&cube, nullptr, {}}), obstacles{{&block, nullptr, {}}};
  const SBuildVolume volume{EContour::Rectangle, 43, 30, 30};
  const auto places = NestPieces(pieces, obstacles, volume, {.minimumDistance = 0.5f});
  EXPECT_GE(CountPlaced(places), 3u);
  EXPECT_LE(CountPlaced(places), 4u);
  auto standing = Stand(pieces, places);
  for (auto& obstacle : Stand(obstacles, std::vector<std::optional<CbMatrix4Rf>>{CbMatrix4Rf()}))
    standing.push_back(std::move(obstacle));
  ExpectApartAndInside(standing, 0.5f, volume);

  const CTriangulation tower = TestMeshes::MakeBox({-2, -2, 0}, {2, 2, 31});
  const std::vector<SNestingPiece> tooTall{{&tower, nullptr, {}}};
  EXPECT_FALSE(NestPieces(tooTall, {}, volume, {})[0]);
}

TEST(Nesting, PlacesWhatItCanWhenNotAllFit) {
  const CTriangulation bar = TestMeshes::MakeBox({-30, -3, 0}, {30, 3, 4});  // 7 fit, in rows
  const std::vector<SNestingPiece> pieces(9, {&bar, nullptr, {}});
  const SBuildVolume volume{EContour::Rectangle, 100, 50, 30};
  const auto places = NestPieces(pieces, {}, volume, {.minimumDistance = 0.5f});
  EXPECT_EQ(CountPlaced(places), 7u);
  ExpectApartAndInside(Stand(pieces, places), 0.5f, volume);
}

TEST(Nesting, FineMeshesKeepTheDistanceToo) {
  CTriangulation fine = TestMeshes::MakeBall(5, 60), coarse = TestMeshes::MakeBox({-4, -4, 0}, {4, 4, 9});
  Transform(fine, Lift(5));
  std::vector<SNestingPiece> pieces(3, {&fine, nullptr, {}});
  pieces.push_back({&coarse, nullptr, {}});
  const SBuildVolume volume{EContour::Rectangle, 22, 22, 30};
  const auto places = NestPieces(pieces, {}, volume, {.minimumDistance = 0.7f});
  EXPECT_EQ(CountPlaced(places), 4u);
  const auto standing = Stand(pieces, places);
  ExpectApartAndInside(standing, 0.7f, volume);
  for (const SStanding& piece : standing) EXPECT_TRUE(volume.IsInside(piece.mesh, {}, 0));
}

TEST(Nesting, TurnsOnlyWhatMayTurn) {
  const CTriangulation egg = MakeEgg(16, 8, 10);
  std::vector<SNestingPiece> pieces(6, {&egg, nullptr, {}, false});
  pieces[0].mayTurn = true;
  const auto places = NestPieces(pieces, {}, {EContour::Rectangle, 40, 40, 40}, {});
  ASSERT_EQ(CountPlaced(places), 6u);
  for (size_t i = 1; i < places.size(); ++i) {
    EXPECT_FLOAT_EQ(places[i]->m[0][0], 1);
    EXPECT_FLOAT_EQ(places[i]->m[0][1], 0);
  }
}

TEST(Nesting, IsTheSameForAnyNumberOfThreads) {
  const CTriangulation egg = MakeEgg(16, 12, 14);
  const SBuildVolume volume{EContour::Rectangle, 50, 40, 40};
  for (size_t count : {4, 9}) {  // four slide into their places, nine need the search
    const std::vector<SNestingPiece> pieces(count, {&egg, nullptr, {}});
    const auto all = NestPieces(pieces, {}, volume, {});
    const tbb::global_control one(tbb::global_control::max_allowed_parallelism, 1);
    EXPECT_EQ(NestPieces(pieces, {}, volume, {}), all);
  }
}

TEST(Nesting, ArrangesInRowsBesideThePlatform) {
  const SBuildVolume volume{EContour::Rectangle, 100, 50, 40};
  std::vector<KvBoundingBox3D> pieces;
  for (int i = 0; i < 7; ++i) pieces.push_back({{-5, -4, 0}, {5 + float(i), 4, 10}});
  const std::vector<KvBoundingBox3D> standing{{{103, 0, 0}, {120, 15, 10}}};
  const auto shifts = ArrangeNextToPlatform(pieces, standing, volume);
  std::vector<KvBoundingBox3D> all = standing;
  for (size_t i = 0; i < pieces.size(); ++i) {
    const KvBoundingBox3D box{pieces[i].GetMin() + shifts[i], pieces[i].GetMax() + shifts[i]};
    EXPECT_GT(box.GetMin().x, volume.width);
    for (const KvBoundingBox3D& other : all) EXPECT_FALSE(box.Intersects(other)) << i;
    all.push_back(box);
  }
}

}  // namespace
}  // namespace Geometry
