#include "foundation/shapes/MeshAlgorithms.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

#include "foundation/math/Pi.h"
#include "tests/support/Meshes.h"

using namespace Geometry;
using namespace TestMeshes;
using testing::ElementsAre;

namespace {

size_t CountDifferent(const auto& values) { return std::set(values.begin(), values.end()).size(); }

TEST(MeshAlgorithms, AppendFillsMissingAttributes) {
  CTriangulation a = MakeBox({0, 0, 0}, {1, 1, 1}), b = MakeBox({2, 0, 0}, {3, 1, 1});
  a.GetOrCreate(Attributes::TriangleType)[0] = 5;
  b.GetOrCreate(Attributes::Color)[0] = KvColorRGBA::c_RED;
  Append(a, b);
  Append(a, a);
  EXPECT_EQ(a.GetVertexCount(), 32u);
  EXPECT_FLOAT_EQ(GetVolume(a), 4);
  const auto& colors = *a.Find(Attributes::Color);
  const auto& types = *a.Find(Attributes::TriangleType);
  EXPECT_EQ(colors[0], KvColorRGBA::c_WHITE);
  EXPECT_EQ(colors[8], KvColorRGBA::c_RED);
  EXPECT_EQ(colors[24], KvColorRGBA::c_RED);
  EXPECT_EQ(types[12], -1);
  EXPECT_EQ(types[24], 5);
}

TEST(MeshAlgorithms, TransformationsKeepTheOutsideOutside) {
  CTriangulation mesh = MakeBall(2);
  ComputeNormals(mesh);
  const float volume = GetVolume(mesh);
  Transform(mesh, CbMatrix4Rf::CreateScaling({-1, 3, 0.5f}) * CbMatrix4Rf::CreateRotation({1, 2, 3}, 1) *
                      CbMatrix4Rf::CreateTranslation({100, 0, 0}));
  EXPECT_NEAR(GetVolume(mesh), 1.5f * volume, 0.01f);
  MirrorY(mesh);
  EXPECT_NEAR(GetVolume(mesh), 1.5f * volume, 0.01f);
  const std::vector<CbVector3f> normals = *mesh.Find(Attributes::Normal);
  ComputeNormals(mesh);
  for (size_t i = 0; i < normals.size(); ++i) EXPECT_GT(Dot(normals[i], (*mesh.Find(Attributes::Normal))[i]), 0.97f);
}

TEST(MeshAlgorithms, MassOfABoxFarFromTheOrigin) {
  CTriangulation box = MakeBox({1000, 2000, -3000}, {1002, 2003, -2995});
  const auto mass = ComputeMassProperties(box);
  ASSERT_TRUE(mass);
  EXPECT_NEAR(mass->volume, 30, 1e-4);
  EXPECT_LT((mass->centre - CbVector3f{1001, 2001.5f, -2997.5f}).Length(), 1e-3f);
  for (int i = 0; i < 3; ++i) {
    const float expected[] = {30.0f * (9 + 25) / 12, 30.0f * (4 + 25) / 12, 30.0f * (4 + 9) / 12};
    for (int k = 0; k < 3; ++k) EXPECT_NEAR(mass->inertia[i][k], i == k ? expected[i] : 0, 1e-3);
  }
  box.FlipTriangles();
  EXPECT_FALSE(ComputeMassProperties(box));
  EXPECT_FALSE(ComputeMassProperties({}));
}

TEST(MeshAlgorithms, NormalSetsEndAtCreases) {
  CTriangulation box = MakeBox({0, 0, 0}, {1, 1, 1}), ball = MakeBall(1);
  IdentifyNormalSets(box);
  EXPECT_EQ(CountDifferent(*box.Find(Attributes::NormalSet)), 6u);
  EXPECT_EQ(box.Find(Attributes::NormalSet)->front(), 0);
  IdentifyNormalSets(ball);
  EXPECT_EQ(CountDifferent(*ball.Find(Attributes::NormalSet)), 1u);
  IdentifyNormalSets(ball, 0.01f);
  EXPECT_GT(CountDifferent(*ball.Find(Attributes::NormalSet)), 100u);
}

TEST(MeshAlgorithms, ComponentsAreNumberedByFirstTriangle) {
  CTriangulation mesh = MakeBox({0, 0, 0}, {1, 1, 1});
  Append(mesh, MakeRing(3, 1));
  Append(mesh, MakeBox({5, 0, 0}, {6, 1, 1}));
  const std::vector<uint32_t> components = FindComponents(mesh);
  EXPECT_EQ(components.front(), 0u);
  EXPECT_EQ(components[12], 1u);
  EXPECT_EQ(components.back(), 2u);
  EXPECT_EQ(CountDifferent(components), 3u);
}

TEST(FillHoles, ClosesSmallRimsAndLeavesLargeOnes) {
  CTriangulation mesh = MakeBall(5);
  const float volume = GetVolume(mesh);
  std::vector<bool> remove(mesh.GetTriangleCount());
  const auto positions = mesh.GetPositions();
  for (uint32_t t = 0; t < remove.size(); ++t) {
    const auto& [a, b, c] = mesh.GetTriangles()[t];
    const CbVector3f middle = (positions[a] + positions[b] + positions[c]) / 3;
    remove[t] = middle.z > 4.9f || middle.x < -4.9f || middle.z < -2 || t == 700;
  }
  mesh.RemoveTriangles(remove);
  FillHoles(mesh, 35);
  EXPECT_EQ(CountOpenEdges(mesh), 96u);  // the lower rim runs up and down between 48 corners
  FillHoles(mesh, 100);
  EXPECT_EQ(CountOpenEdges(mesh), 0u);
  EXPECT_EQ(CountDisconnectedEdges(mesh), 0);
  EXPECT_LT(GetVolume(mesh), volume);
  EXPECT_GT(GetVolume(mesh), 0.7f * volume);
}

TEST(FillHoles, RimsThatTouchInAPointAndLongOnes) {
  CTriangulation box = MakeBox({0, 0, 0}, {1, 1, 1});
  std::vector<bool> remove(12);
  remove[0] = remove[6] = true;  // a corner in common
  box.RemoveTriangles(remove);
  FillHoles(box, 10);
  EXPECT_EQ(CountDisconnectedEdges(box), 0);
  EXPECT_FLOAT_EQ(GetVolume(box), 1);

  CTriangulation ring = MakeRing(10, 2, 400, 8);  // rims too long for the exact way
  const float volume = GetVolume(ring);
  std::vector<bool> upper(ring.GetTriangleCount());
  for (uint32_t t = 0; t < upper.size(); ++t) {
    const auto& [a, b, c] = ring.GetTriangles()[t];
    upper[t] = ring.GetPositions()[a].z + ring.GetPositions()[b].z + ring.GetPositions()[c].z > 0.01f;
  }
  ring.RemoveTriangles(upper);
  FillHoles(ring, 1000);
  EXPECT_EQ(CountDisconnectedEdges(ring), 0);
  EXPECT_GT(GetVolume(ring), volume / 2);
}

/// Whether a triangle in the floor of a solid has its outside up.
bool HasFoldInFloor(const CTriangulation& mesh, float floor) {
  const auto at = mesh.GetPositions();
  return std::ranges::any_of(mesh.GetTriangles(), [&](const auto& t) {
    return at[t[0]].z == floor && at[t[1]].z == floor && at[t[2]].z == floor &&
           Cross(at[t[1]] - at[t[0]], at[t[2]] - at[t[0]]).z > 1e-4f;
  });
}

TEST(CutToBox, ClosedSolidsStayClosed) {
  const CTriangulation solids[] = {MakeBox({-5, -5, -5}, {5, 5, 5}), MakeBall(6), MakeRing(5, 2)};
  std::mt19937 random(1);
  for (int i = 0; i < 300; ++i) {
    CTriangulation mesh = solids[i % 3];
    // Whole numbers hit vertices, edges and faces exactly.
    std::uniform_int_distribution<int> whole(-6, 6);
    std::uniform_real_distribution<float> any(-6, 6);
    KvBoundingBox3D box;
    while (box.GetVolume() == 0)
      for (int k = 0; k < 2; ++k)
        box.Extend(i % 2 ? CbVector3f{any(random), any(random), any(random)}
                         : CbVector3f{float(whole(random)), float(whole(random)), float(whole(random))});
    if (i % 5 == 0) Transform(mesh, CbMatrix4Rf::CreateRotation({1, 1, 0}, 0.5f));
    const float before = GetVolume(mesh);
    CTriangulation rest = mesh;
    CutToBox(mesh, box);
    EXPECT_EQ(CountDisconnectedEdges(mesh), 0) << i;
    // Both halves of a cut make up the whole.
    KvBoundingBox3D lower({-99, -99, -99}, {99, 99, box.GetMin().z}), upper({-99, -99, box.GetMin().z}, {99, 99, 99});
    CTriangulation other = rest;
    CutToBox(rest, lower);
    CutToBox(other, upper);
    EXPECT_NEAR(GetVolume(rest) + GetVolume(other), before, 1e-3 * before) << i;
    EXPECT_EQ(CountDisconnectedEdges(rest) + CountDisconnectedEdges(other), 0) << i;
    EXPECT_FALSE(HasFoldInFloor(other, box.GetMin().z)) << i;
  }
}

TEST(CutToBox, FacesInThePlaneLeaveNoSheets) {
  CTriangulation mesh = MakeBox({0, 0, 0}, {2, 2, 2});
  CutToBox(mesh, KvBoundingBox3D({-1, -1, -1}, {3, 3, 0}));
  EXPECT_TRUE(mesh.IsEmpty());
  mesh = MakeBox({0, 0, 0}, {2, 2, 2});
  Append(mesh, MakeBox({0, 0, 1}, {1, 1, 3}));  // enters the first one
  mesh.GetOrCreate(Attributes::TriangleType)[0] = 3;
  CutToBox(mesh, KvBoundingBox3D({0, 0, 0}, {2, 2, 2}));
  EXPECT_EQ(CountDisconnectedEdges(mesh), 0);
  EXPECT_FLOAT_EQ(GetVolume(mesh), 9);
  EXPECT_EQ(std::ranges::count(*mesh.Find(Attributes::TriangleType), 3), 1);
}

TEST(Simplify, StaysClosedAndInShape) {
  for (uint32_t target : {2000u, 200u, 4u}) {
    CTriangulation ball = MakeBall(10, 60), ring = MakeRing(10, 4, 100, 50);
    const float volume = GetVolume(ring);
    Simplify(ball, target);
    Simplify(ring, target);
    EXPECT_EQ(CountDisconnectedEdges(ball) + CountDisconnectedEdges(ring), 0) << target;
    EXPECT_LE(ball.GetTriangleCount(), target);
    if (target < 100) continue;
    EXPECT_LE(ring.GetTriangleCount(), target);
    EXPECT_NEAR(GetVolume(ball), 4.0f / 3 * c_pi * 1000, target > 1000 ? 40 : 200);
    EXPECT_NEAR(GetVolume(ring), volume, volume * (target > 1000 ? 0.01f : 0.05f));
  }
}

Polygon MakeRegularPolygon(CbVector2f centre, float radius, int corners, float turn = 0) {
  Polygon polygon;
  for (int i = 0; i < corners; ++i) {
    const float a = 2 * c_pi * i / corners + turn;
    polygon.push_back(centre + CbVector2f{radius * std::cos(a), radius * std::sin(a)});
  }
  return polygon;
}

TEST(Extrude, HolesIslandsAndStraightCorners) {
  const Polygon square{{0, 0}, {5, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 5}}, hole{{2, 2}, {8, 2}, {8, 8}, {2, 8}};
  const Polygon island{{4, 4}, {6, 4}, {6, 6}, {4, 6}}, touching{{0, 5}, {1, 4.5f}, {1, 5.5f}};
  const struct {
    const char* name;
    std::vector<Polygon> polygons;
    float area;
  } cases[] = {
      {"flat corners", {square}, 100},
      {"hole", {square, hole}, 64},
      {"hole given first", {hole, square}, 64},
      {"island", {square, hole, island}, 68},
      {"hole that touches the border", {square, touching}, 99.5f},
      {"two side by side", {hole, {{8, 2}, {9, 2}, {9, 8}, {8, 8}}}, 42},
      {"nothing", {}, 0},
  };
  for (const auto& c : cases) {
    const CTriangulation solid = Extrude(c.polygons, -1, 1);
    EXPECT_NEAR(GetVolume(solid), 2 * c.area, 1e-3) << c.name;
    EXPECT_EQ(CountDisconnectedEdges(solid), 0) << c.name;
  }
  EXPECT_THROW(Extrude({}, 1, 1), CbExceptionPreconditionViolation);
}

TEST(Extrude, ManyHoles) {
  for (const bool inLine : {true, false}) {
    std::vector<Polygon> plate{{{0, 0}, {50, 0}, {50, 50}, {0, 50}}};
    double area = 2500, walls = 200;
    for (int x = 0; x < 15; ++x)
      for (int y = 0; y < 15; ++y) {
        const int corners = inLine ? 6 : 3 + (x + y) % 9;
        plate.push_back(MakeRegularPolygon({2.0f + 3 * x, 2.0f + 3 * y}, 1, corners, inLine ? c_pi / 6 : x));
        area -= corners / 2.0 * std::sin(2 * std::numbers::pi / corners);
        walls += 2 * corners * std::sin(std::numbers::pi / corners);
      }
    const CTriangulation solid = Extrude(plate, 0, 1);
    EXPECT_NEAR(GetVolume(solid), area, 0.01);
    EXPECT_NEAR(GetSurfaceArea(solid), 2 * area + walls, 0.01);
    EXPECT_EQ(CountDisconnectedEdges(solid), 0);
  }
}

TEST(Extrude, JaggedPolygons) {
  std::mt19937 random(3);
  std::uniform_real_distribution<float> radius(1, 10);
  for (int i = 0; i < 200; ++i) {
    Polygon star = MakeRegularPolygon({0, 0}, 1, 5 + i);
    double area = 0, walls = 14 * 0.3 * std::sin(c_pi / 7);
    for (CbVector2f& point : star) point *= radius(random);
    for (size_t k = 0; k < star.size(); ++k) {
      const CbVector2f next = star[(k + 1) % star.size()];
      area += Cross(star[k], next) / 2;
      walls += (next - star[k]).Length();
    }
    const CTriangulation solid = Extrude(std::vector{star, MakeRegularPolygon({0, 0}, 0.3f, 7)}, 0, 1);
    area -= 3.5 * 0.09 * std::sin(2 * c_pi / 7);
    EXPECT_NEAR(GetVolume(solid), area, 1e-3 * area) << i;
    EXPECT_NEAR(GetSurfaceArea(solid), 2 * area + walls, 1e-3 * area) << i;
    EXPECT_EQ(CountDisconnectedEdges(solid), 0) << i;
  }
}

}  // namespace
