#include "view3d/mesh/MeshBuffers.h"

#include <gmock/gmock.h>

#include <cstring>

#include "tests/support/Meshes.h"
#include "tests/view3d/Scenes.h"

namespace {

using testing::ElementsAre;
using STriangleList = KvMeshDeviceBuffers::STriangleList;

/// A real device with any limits, which notes what is asked of it.
class CLimitedDevice : public KvMeshDeviceBuffers::CDeviceWrapper {
 public:
  using CDeviceWrapper::CDeviceWrapper;

  uint32_t GetMaxVertexIndex() const override { return maxVertexIndex; }
  std::shared_ptr<Graphics::CBuffer> CreateIndexBuffer(Graphics::EIndexFormat format, uint32_t count) override {
    indexFormat = format;
    return CDeviceWrapper::CreateIndexBuffer(format, count);
  }
  void* Map(Graphics::CBuffer& part, Graphics::EMap map) override {
    ++maps;
    return CDeviceWrapper::Map(part, map);
  }

  uint32_t maxVertexIndex = 0xFFFFFFFF;
  Graphics::EIndexFormat indexFormat{};
  int maps = 0;
};

/// Triangles (0, 1, 2), (2, 3, 4), and so on.
KvMesh MakeChain(uint32_t triangles, std::vector<uint32_t> ids = {}) {
  KvMesh mesh;
  KvMeshVertexBuffer& vertices = mesh.GetVertexBuffer();
  vertices.GetVertexDeclaration() = {{Graphics::VertexUsage::Position, 0, Graphics::VertexFormat::Float3}};
  vertices.Allocate(2 * triangles + 1);
  std::memset(vertices.GetData(), 0, size_t{vertices.GetEntryCount()} * vertices.GetVertexSize());
  for (uint32_t i = 0; i < triangles; ++i)
    mesh.GetIndices().insert(mesh.GetIndices().end(), {2 * i, 2 * i + 1, 2 * i + 2});
  mesh.GetAttributes().GetIDBuffer() = std::move(ids);
  mesh.GetAttributes().UpdateTriangleMap(0, triangles);
  return mesh;
}

class MeshBuffers : public testing::Test {
 protected:
  Graphics::CDevice real_{1, 1};
  CLimitedDevice device_{real_};
  KvMeshDeviceBuffers buffers_;
};

TEST_F(MeshBuffers, CutListsWherePartsAreFull) {
  buffers_.SetTriangleLimit(4);
  buffers_.Update(device_, MakeChain(9, {7, 7, 7, 8, 8, 8, 8, 8, 8}), false);
  EXPECT_THAT(buffers_.GetTriangleLists(), ElementsAre(STriangleList{7, 0, 0, 0, 3}, STriangleList{8, 0, 0, 3, 1},
                                                       STriangleList{8, 1, 0, 0, 4}, STriangleList{8, 2, 0, 0, 1}));
  for (const uint32_t limit : {5u, 1u}) {
    buffers_.SetVertexLimit(limit);
    buffers_.Update(device_, MakeChain(3), false);
    EXPECT_THAT(buffers_.GetTriangleLists(),
                ElementsAre(STriangleList{0, 0, 0, 0, 1}, STriangleList{0, 0, 1, 1, 1}, STriangleList{0, 0, 2, 2, 1}));
  }
}

TEST_F(MeshBuffers, TakeShortIndicesOnlyForSmallVertexParts) {
  const KvMesh mesh = MakeChain(40000);
  buffers_.SetTriangleLimit(30000);
  buffers_.Update(device_, mesh, false);
  EXPECT_EQ(device_.indexFormat, Graphics::EIndexFormat::UInt32);
  device_.maxVertexIndex = 0xFFFF;
  buffers_.Update(device_, mesh, false);
  EXPECT_EQ(device_.indexFormat, Graphics::EIndexFormat::UInt16);
  EXPECT_EQ(buffers_.GetTriangleLists().back().vertexPart, 1u);
}

TEST_F(MeshBuffers, UpdateOnlyPartsWithDirtyVertices) {
  KvMesh mesh = MakeChain(4);
  buffers_.SetVertexLimit(5);
  buffers_.Update(device_, mesh, false);
  EXPECT_THROW(buffers_.CachedUpdate(device_, mesh), CbException) << "without a cache";
  buffers_.Update(device_, mesh, true);
  EXPECT_THROW(buffers_.CachedUpdate(device_, mesh), CbException) << "without marks";
  KvMeshVertexBitArray dirty(9);
  dirty.Set(2);  // in the first two parts
  mesh.AddDirtyVertexBits(dirty, true);
  device_.maps = 0;
  buffers_.CachedUpdate(device_, mesh);
  EXPECT_EQ(device_.maps, 2);
  mesh.GetVertexBuffer().SetEntryCount(8);
  EXPECT_THROW(buffers_.CachedUpdate(device_, mesh), CbException);
}

class CCutObject : public KvTriangulationObject {
 public:
  explicit CCutObject(std::shared_ptr<Geometry::CTriangulation> mesh) : KvTriangulationObject(std::move(mesh)) {
    buffers_.SetVertexLimit(100);
    buffers_.SetTriangleLimit(333);
  }
  size_t CountLists() const { return buffers_.GetTriangleLists().size(); }
};

TEST(CutMesh, DrawsTheSamePictureAsTheWholeOne) {
  CTestScene whole, inParts;
  KvTriangulationObject& original = whole.Add(TestMeshes::MakeRing(2, 1), KvColorRGBA::c_GOLD);
  Geometry::CTriangulation& mesh = *original.GetData();
  std::vector<int32_t>& types = mesh.GetOrCreate(Geometry::Attributes::TriangleType);
  for (size_t i = 0; i < types.size(); ++i) types[i] = i % 200 < 90;
  original.GetCurrentMaterial().SetProperty(1, MakePhongProperty(KvColorRGBA::c_BLUE));
  CCutObject& cut = inParts.GetSceneGraph().AppendItem(std::make_unique<CCutObject>(original.GetData()));
  cut.GetCurrentMaterial() = original.GetCurrentMaterial();
  whole.LookFrom({1, 2, 3});
  inParts.LookFrom({1, 2, 3});
  EXPECT_TRUE(inParts.Draw() == whole.Draw());
  EXPECT_GT(cut.CountLists(), 15u);

  for (const uint32_t first : {0u, 300u}) {  // the second is a partial upload
    KvMeshVertexBitArray dirty(mesh.GetVertexCount());
    for (uint32_t vertex = first; vertex < first + 100; ++vertex) {
      mesh.SetPosition(vertex, mesh.GetPositions()[vertex] * 0.8f);
      dirty.Set(vertex);
    }
    const QImage before = whole.GetPicture();
    original.CachedUpdate(dirty);
    cut.CachedUpdate(dirty);
    EXPECT_TRUE(inParts.Draw() == whole.Draw());
    EXPECT_FALSE(whole.GetPicture() == before);
  }
}

}  // namespace
