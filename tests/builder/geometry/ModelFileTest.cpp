#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>
#include <random>

#include "builder/geometry/ModelFile.h"
#include "foundation/base/Exception.h"
#include "foundation/modelfiles/ModelFiles.h"
#include "tests/support/Meshes.h"

namespace {

constexpr SLoadModelOptions c_all{.repair = true, .identifyNormalSets = true, .centre = true};

class ModelFile : public testing::Test {
 protected:
  QString Write(const QString& name, Geometry::CTriangulation mesh, const std::vector<uint32_t>& without = {}) {
    std::vector<bool> remove(mesh.GetTriangleCount());
    for (uint32_t triangle : without) remove[triangle] = true;
    mesh.RemoveTriangles(remove);
    ModelFiles::WriteStl(folder_.filePath(name), mesh, "test");
    return folder_.filePath(name);
  }

  QTemporaryDir folder_;
  Geometry::CTriangulation mesh_;
};

TEST_F(ModelFile, ClosesSmallHolesAndRefusesLargeOnes) {
  const Geometry::CTriangulation ball = TestMeshes::MakeBall(10);
  const SModelFileResult closed = LoadModelFile(c_all, Write("a.stl", ball, {500, 501}), mesh_);
  EXPECT_TRUE(closed.success);
  EXPECT_EQ(closed.message, "Successfully loaded.");
  EXPECT_EQ(Geometry::CountOpenEdges(mesh_), 0u);

  std::vector<uint32_t> half(ball.GetTriangleCount() / 2);
  for (uint32_t i = 0; i < half.size(); ++i) half[i] = i;
  const uint64_t revision = mesh_.GetRevision();
  const SModelFileResult open = LoadModelFile(c_all, Write("b.stl", ball, half), mesh_);
  EXPECT_FALSE(open.success);
  EXPECT_EQ(open.message, "Invalid geometry found (open edges).");
  EXPECT_EQ(mesh_.GetRevision(), revision);
  EXPECT_TRUE(LoadModelFileDefault(folder_.filePath("b.stl"), mesh_).success);
}

TEST_F(ModelFile, CentresAndTurnsOutwards) {
  Geometry::CTriangulation box = TestMeshes::MakeBox({10, 20, 30}, {12, 24, 36});
  box.FlipTriangles();
  const QString path = Write("a.stl", box);
  ASSERT_TRUE(LoadModelFile(c_all, path, mesh_).success);
  EXPECT_EQ(Geometry::ComputeBoundingBox(mesh_), KvBoundingBox3D({-1, -2, -3}, {1, 2, 3}));
  EXPECT_FLOAT_EQ(TestMeshes::GetVolume(mesh_), 48);
  EXPECT_EQ(std::ranges::max(*mesh_.Find(Geometry::Attributes::NormalSet)), 5);
  ASSERT_TRUE(LoadModelFileDefault(path, mesh_).success);
  EXPECT_EQ(Geometry::ComputeBoundingBox(mesh_), KvBoundingBox3D({10, 20, 30}, {12, 24, 36}));
}

/// Each triangle with corners of its own, moved by up to `noise`.
Geometry::CTriangulation Unweld(const Geometry::CTriangulation& mesh, float noise) {
  std::mt19937 random(1);
  std::uniform_real_distribution<float> shift(-noise, noise);
  Geometry::CTriangulation soup;
  for (const auto& triangle : mesh.GetTriangles()) {
    const uint32_t first = soup.GetVertexCount();
    for (uint32_t corner : triangle)
      soup.AddVertex(mesh.GetPositions()[corner] + CbVector3f{shift(random), shift(random), shift(random)});
    soup.AddTriangle(first, first + 1, first + 2);
  }
  return soup;
}

/// The first `count` triangles are wound the other way.
Geometry::CTriangulation Flip(const Geometry::CTriangulation& mesh, size_t count = SIZE_MAX) {
  std::vector triangles(mesh.GetTriangles().begin(), mesh.GetTriangles().end());
  for (size_t i = 0; i < std::min(count, triangles.size()); ++i) std::swap(triangles[i][0], triangles[i][1]);
  return {{mesh.GetPositions().begin(), mesh.GetPositions().end()}, triangles};
}

Geometry::CTriangulation Join(Geometry::CTriangulation a, const Geometry::CTriangulation& b) {
  Geometry::Append(a, b);
  return a;
}

Geometry::CTriangulation Scale(Geometry::CTriangulation mesh, CbVector3f scale) {
  Geometry::Transform(mesh, CbMatrix4Rf::CreateScaling(scale) * CbMatrix4Rf::CreateRotation({1, 2, 3}, 1));
  return mesh;
}

TEST_F(ModelFile, WeldsSeamsAndMendsTheWinding) {
  using TestMeshes::MakeBox;
  const Geometry::CTriangulation ball = TestMeshes::MakeBall(10), cube = MakeBox({0, 0, 0}, {10, 10, 10});
  const Geometry::CTriangulation hollow = Join(cube, Flip(MakeBox({2, 2, 2}, {7, 7, 7})));
  const Geometry::CTriangulation ring = TestMeshes::MakeRing(8, 2);
  const float ballVolume = TestMeshes::GetVolume(ball);
  const struct {
    const char* name;
    Geometry::CTriangulation mesh;
    float volume;
  } cases[] = {
      {"unwelded", Unweld(ball, 1e-5f), ballVolume},
      {"unwelded with long edges", Unweld(cube, 1e-5f), 1000},
      {"flipped patch", Flip(ball, 300), ballVolume},
      {"one flipped triangle", Flip(ball, 1), ballVolume},
      {"mostly flipped and unwelded", Unweld(Flip(ball, 2000), 1e-5f), ballVolume},
      {"second shell inside out", Join(cube, Flip(MakeBox({12, 0, 0}, {14, 2, 2}))), 1008},
      {"inside out and sticking out", Join(cube, Flip(MakeBox({9, 1, 1}, {11, 3, 3}))), 1008},
      {"inside out in a ring's hole", Join(ring, Flip(MakeBox({-1, -1, -1}, {1, 1, 1}))),
       TestMeshes::GetVolume(ring) + 8},
      {"void", hollow, 875},
      {"void, all inside out", Flip(hollow), 875},
      {"void with a flipped patch", Flip(hollow, 3), 875},
  };
  for (const auto& [name, mesh, volume] : cases) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(LoadModelFile(c_all, Write("a.stl", mesh), mesh_).success);
    EXPECT_NEAR(TestMeshes::GetVolume(mesh_), volume, 0.05f);
    EXPECT_EQ(mesh_.GetTriangleCount(), mesh.GetTriangleCount());
    EXPECT_EQ(TestMeshes::CountDisconnectedEdges(mesh_), 0);
  }
}

TEST_F(ModelFile, DropsPartsWithoutVolume) {
  const Geometry::CTriangulation cube = TestMeshes::MakeBox({0, 0, 0}, {10, 10, 10});
  const Geometry::CTriangulation triangle{{{1, 1, -8}, {3.1f, 1.2f, -7.7f}, {1.3f, 2.9f, -7.1f}}, {{0, 1, 2}}};
  const struct {
    const char* name;
    Geometry::CTriangulation part;
    float height;
  } cases[] = {
      {"triangle", triangle, 10},
      {"triangle with a back side", Join(triangle, Flip(triangle)), 10},
      {"sheet", TestMeshes::MakeBox({0, 0, -8}, {20, 20, -8 + 1e-5f}), 10},
      {"small solid", TestMeshes::MakeBox({0, 0, -8}, {0.2f, 0.2f, -7.9f}), 18},
      {"thin solid", TestMeshes::MakeBox({0, 0, -8}, {20, 20, -7.95f}), 18},
  };
  for (const auto& [name, part, height] : cases) {
    ASSERT_TRUE(LoadModelFile(c_all, Write("a.stl", Join(part, cube)), mesh_).success) << name;
    EXPECT_EQ(Geometry::ComputeBoundingBox(mesh_).GetSize().z, height) << name;
  }
}

TEST_F(ModelFile, RefusesWhatCannotBePrinted) {
  const Geometry::CTriangulation ball = TestMeshes::MakeBall(10);
  const struct {
    const char* name;
    Geometry::CTriangulation mesh;
    const char* reason;
  } cases[] = {
      {"triangle", {{{0, 0, 0}, {3, 0, 0}, {0, 3, 1}}, {{0, 1, 2}}}, "no volume"},
      {"line", {{{0, 0, 0}, {1, 1, 1}, {2, 2, 2}}, {{0, 1, 2}}}, "no volume"},
      {"flat", Scale(ball, {1, 1, 1e-7f}), "no volume"},
      {"in metres", Scale(ball, {1e-3f, 1e-3f, 1e-3f}), "may not be in millimetres"},
      {"in micrometres", Scale(ball, {1e3f, 1e3f, 1e3f}), "may not be in millimetres"},
  };
  for (const auto& [name, mesh, reason] : cases) {
    const SModelFileResult result = LoadModelFile(c_all, Write("a.stl", mesh), mesh_);
    EXPECT_TRUE(!result.success && result.message.contains(reason)) << name << ": " << result.message.toStdString();
  }
}

TEST_F(ModelFile, TellsWhatIsWrong) {
  QFile empty(folder_.filePath("empty.ply"));
  ASSERT_TRUE(empty.open(QIODevice::WriteOnly));
  empty.write(
      "ply\nformat ascii 1.0\nelement vertex 0\nproperty float x\nproperty float y\nproperty float z\nend_header\n");
  empty.close();
  for (const auto& [name, message] :
       {std::pair{"missing.stl", "File not found."}, {"empty.ply", "No geometry found."}}) {
    const SModelFileResult result = LoadModelFile(c_all, folder_.filePath(name), mesh_);
    EXPECT_FALSE(result.success);
    EXPECT_EQ(result.message, message);
  }
  const Geometry::CTriangulation box = TestMeshes::MakeBox({}, {1, 1, 1});
  EXPECT_THROW(SaveModelFileSTL(folder_.filePath("a.ply"), box), CbException);
  EXPECT_THROW(SaveModelFileSTL(folder_.filePath("no/where.stl"), box), CbException);
  EXPECT_NO_THROW(SaveModelFileSTL(folder_.filePath("a.STL"), box));
}

}  // namespace
