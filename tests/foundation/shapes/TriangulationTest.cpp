#include "foundation/shapes/Triangulation.h"

#include <gmock/gmock.h>

#include <QBuffer>
#include <set>

#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/support/Meshes.h"

using namespace Geometry;
using namespace TestMeshes;
using testing::ElementsAre;

namespace {

const CAttributeId<float> c_weight{EDomain::Vertex, "weight", 0.5f, true};

QByteArray Store(const CTriangulation& mesh) {
  QByteArray bytes;
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::WriteOnly);
  CbStreamWriteBinary(buffer).Write(mesh);
  return bytes;
}
CTriangulation Restore(QByteArray bytes) {
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::ReadOnly);
  return CbStreamReadBinary(buffer).Read<CTriangulation>();
}

TEST(Triangulation, AttributesFollowTheirElements) {
  CTriangulation mesh = MakeBox({0, 0, 0}, {1, 1, 1});
  std::vector<float>& weights = mesh.GetOrCreate(c_weight);
  std::iota(weights.begin(), weights.end(), 0.0f);
  mesh.GetOrCreate(Attributes::TriangleType)[11] = 7;
  mesh.AddVertex({2, 2, 2});
  EXPECT_EQ(mesh.Find(c_weight)->back(), 0.5f);

  std::vector<bool> all(12, true);
  all[11] = false;  // keeps the vertices 3, 7 and 5
  mesh.RemoveTriangles(all);
  mesh.RemoveUnusedVertices();
  EXPECT_THAT(*mesh.Find(c_weight), ElementsAre(3, 5, 7));
  EXPECT_THAT(*mesh.Find(Attributes::TriangleType), ElementsAre(7));
  EXPECT_THAT(mesh.GetTriangles()[0], ElementsAre(0, 2, 1));
}

TEST(Triangulation, RefusesWhatWouldBreakIt) {
  CTriangulation mesh = MakeBox({0, 0, 0}, {1, 1, 1});
  mesh.GetOrCreate(c_weight);
  const CAttributeId<int32_t> wrongType{EDomain::Vertex, "weight", 0, true};
  EXPECT_THROW(mesh.Find(wrongType), CbExceptionPreconditionViolation);
  EXPECT_THROW(mesh.GetOrCreate(wrongType), CbExceptionPreconditionViolation);
  EXPECT_THROW(mesh.SetStored(EDomain::Triangle, "weight", true), CbExceptionPreconditionViolation);
  EXPECT_THROW(mesh.AddTriangle(0, 1, 8), CbExceptionPreconditionViolation);
  EXPECT_THROW(CTriangulation({{0, 0, 0}}, {{0, 0, 1}}), CbExceptionPreconditionViolation);
}

TEST(Triangulation, EveryStateHasItsOwnRevision) {
  std::set<uint64_t> seen;
  CTriangulation mesh = MakeBox({0, 0, 0}, {1, 1, 1});
  const auto isNew = [&](const CTriangulation& m) { return seen.insert(m.GetRevision()).second; };
  EXPECT_TRUE(isNew(mesh));
  CTriangulation copy = mesh;
  EXPECT_TRUE(isNew(copy));
  copy.SetPosition(0, {-1, 0, 0});
  EXPECT_TRUE(isNew(copy));
  copy.GetOrCreate(Attributes::Color);
  EXPECT_TRUE(isNew(copy));
  mesh = std::move(copy);
  EXPECT_TRUE(isNew(mesh));
  EXPECT_TRUE(isNew(copy));
  EXPECT_EQ(copy.GetVertexCount(), 0u);
  EXPECT_FALSE(isNew(mesh));
}

TEST(Triangulation, StoredFormKeepsWhatIsMarked) {
  CTriangulation mesh = MakeBox({0, 0, 0}, {1, 2, 3});
  mesh.GetOrCreate(c_weight)[2] = 4;
  mesh.GetOrCreate(Attributes::Color)[1] = KvColorRGBA::c_RED;
  ComputeNormals(mesh);
  CTriangulation read = Restore(Store(mesh));
  EXPECT_TRUE(std::ranges::equal(read.GetPositions(), mesh.GetPositions()));
  EXPECT_TRUE(std::ranges::equal(read.GetTriangles(), mesh.GetTriangles()));
  EXPECT_EQ(*read.Find(c_weight), *mesh.Find(c_weight));
  EXPECT_EQ(read.Find(Attributes::Normal), nullptr);
  read.AddVertex({});
  EXPECT_EQ(read.Find(Attributes::Color)->back(), KvColorRGBA::c_WHITE);
}

TEST(Triangulation, DamagedStoredFormThrows) {
  CTriangulation mesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
  mesh.GetOrCreate(c_weight);
  const QByteArray good = Store(mesh);
  for (int size = 0; size < good.size(); ++size) EXPECT_THROW(Restore(good.left(size)), CbException) << size;
  const struct {
    const char* name;
    int offset;
    uint32_t value;
  } cases[] = {
      {"newer version", 0, 1},
      {"four billion vertices", 4, 0xFFFFFFFF},
      {"infinite coordinate", 8, 0x7F800000},
      {"four billion triangles", 44, 0xFFFFFFFF},
      {"index out of range", 48, 3},
      {"unknown attribute type", 75, 99},
  };
  for (const auto& c : cases) {
    QByteArray bytes = good;
    std::memcpy(bytes.data() + c.offset, &c.value, 4);
    EXPECT_THROW(Restore(bytes), CbException) << c.name;
  }
}

TEST(Adjacency, OnlyTrueNeighboursShareAnEdge) {
  const struct {
    const char* name;
    std::vector<CTriangulation::Triangle> triangles;
    uint32_t neighbourOfFirst;
  } cases[] = {
      {"opposite directions", {{0, 1, 2}, {1, 0, 3}}, 1},
      {"same direction", {{0, 1, 2}, {0, 1, 3}}, c_none},
      {"three triangles", {{0, 1, 2}, {1, 0, 3}, {1, 0, 4}}, c_none},
      {"triangle without area", {{0, 1, 2}, {1, 0, 0}}, c_none},
  };
  for (const auto& c : cases) {
    const CAdjacency adjacency(CTriangulation(std::vector<CbVector3f>(5), c.triangles));
    EXPECT_EQ(adjacency.GetNeighbours(0)[0], c.neighbourOfFirst) << c.name;
    EXPECT_EQ(adjacency.GetNeighbours(0)[1], c_none) << c.name;
  }
  const CAdjacency box(MakeBox({0, 0, 0}, {1, 1, 1}));
  EXPECT_THAT(box.GetTriangles(0), ElementsAre(0, 4, 8));
  for (uint32_t t = 0; t < 12; ++t) EXPECT_THAT(box.GetNeighbours(t), testing::Each(testing::Lt(12u)));
}

}  // namespace
