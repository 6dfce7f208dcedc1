#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "builder/geometry/ModelFile.h"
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
  EXPECT_EQ(SaveModelFileSTL(folder_.filePath("a.ply"), box).message, "Unknown file format specified.");
  EXPECT_EQ(SaveModelFileSTL(folder_.filePath("no/where.stl"), box).message, "Serialization failed.");
  EXPECT_EQ(SaveModelFileSTL(folder_.filePath("a.STL"), box).message, "Successfully saved.");
}

}  // namespace
