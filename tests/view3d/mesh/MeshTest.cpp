#include "view3d/mesh/Mesh.h"

#include <gmock/gmock.h>

#include <cstring>

#include "foundation/base/Exception.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;

constexpr Graphics::CVertexElement c_position{Usage::Position, 0, Format::Float3};
constexpr Graphics::CVertexElement c_normal{Usage::Normal, 0, Format::Float3};
constexpr Graphics::CVertexElement c_color{Usage::Color, 0, Format::Color};

TEST(MeshVertexBuffer, KeepsVerticesWhenItGrows) {
  KvMeshVertexBuffer vertices;
  EXPECT_THROW(vertices.Allocate(10), CbException) << "without a declaration";
  vertices.GetVertexDeclaration() = {c_position, c_color};
  vertices.Allocate(10);
  EXPECT_THROW(vertices.SetEntryCount(11), CbException);
  std::memset(vertices.GetVertex(9), 7, vertices.GetVertexSize());
  vertices.Reallocate(2000, 20);
  EXPECT_EQ(vertices.GetVertex(9)[15], std::byte{7});
  EXPECT_EQ(vertices.GetEntryCount(), 20u);
  EXPECT_EQ(reinterpret_cast<uintptr_t>(vertices.GetData()) % 16, 0u);

  const KvMeshVertexBuffer copy = vertices;
  vertices.RemoveAll();
  EXPECT_THROW(vertices.SetEntryCount(1), CbException);
  EXPECT_EQ(copy.GetVertex(9)[15], std::byte{7});
}

// Larger vertices need more room: the old count must not reach behind the block.
TEST(MeshVertexBuffer, LargerLayout) {
  KvMeshVertexBuffer vertices;
  vertices.GetVertexDeclaration() = {c_color};
  vertices.Allocate(100);
  vertices.GetVertexDeclaration() = {c_position, c_normal};
  vertices.Allocate(10);
  EXPECT_THROW(vertices.SetEntryCount(100), CbException);
  EXPECT_THROW(vertices.Allocate(1, 2), CbException);
}

TEST(MeshAttributes, GroupsTrianglesById) {
  KvMeshAttributes attributes;
  attributes.UpdateTriangleMap(9, 4);
  EXPECT_THAT(attributes.GetIDs(), ElementsAre(9));
  EXPECT_THAT(attributes.GetRanges(), ElementsAre(KvMeshRange{0, 4}));
  EXPECT_THAT(attributes.GetInverseTriangleMap(), IsEmpty());

  attributes.GetIDBuffer() = {5, 3, 5, 7};
  attributes.UpdateTriangleMap(9, 4);
  EXPECT_THAT(attributes.GetIDs(), ElementsAre(5, 3, 7));
  EXPECT_THAT(attributes.GetRanges(), ElementsAre(KvMeshRange{0, 2}, KvMeshRange{2, 1}, KvMeshRange{3, 1}));
  EXPECT_THAT(attributes.GetInverseTriangleMap(), ElementsAre(0, 2, 1, 3));
  EXPECT_EQ(attributes.GetRangeMap().at(7), 2u);

  attributes.GetTriangleFlags() = {KvMeshAttributes::Hidden, 0, 0, 0};
  attributes.UpdateTriangleMap(9, 4);
  EXPECT_THAT(attributes.GetIDs(), ElementsAre(3, 5, 7));
  EXPECT_THAT(attributes.GetInverseTriangleMap(), ElementsAre(1, 2, 3));

  attributes.RemoveAll();
  EXPECT_THROW(attributes.UpdateTriangleMap(0, 5), CbException) << "the flags stay";
  EXPECT_THAT(attributes.GetIDs(), IsEmpty());
}

TEST(Mesh, TracksChanges) {
  KvMesh mesh;
  mesh.GetVertexBuffer().GetVertexDeclaration() = {c_position, c_normal, c_color};
  mesh.GetVertexBuffer().Allocate(70);
  KvMeshVertexBitArray bits(200);
  bits.Set(3);
  bits.Set(150);
  mesh.AddDirtyVertexBits(bits, true);
  EXPECT_EQ(mesh.GetDirtyVertexBits().GetWords().size(), 2u);
  EXPECT_TRUE(mesh.GetDirtyVertexBits().Get(3));

  using Usages = std::vector<Graphics::CVertexElementUsage>;
  const Usages normalAndColor{{Usage::Normal}, {Usage::Color}};
  const Usages positionAndColor{{Usage::Position}, {Usage::Color}};
  mesh.AddVertexElementUsages(&normalAndColor, true);
  EXPECT_THAT(mesh.GetVertexDataCopyRanges(), ElementsAre(KvMeshRange{12, 16}));
  mesh.AddVertexElementUsages(&positionAndColor, true);
  EXPECT_THAT(mesh.GetVertexDataCopyRanges(), ElementsAre(KvMeshRange{0, 12}, KvMeshRange{24, 4}));
  mesh.AddVertexElementUsages(&normalAndColor, false);
  EXPECT_THAT(mesh.GetVertexDataCopyRanges(), ElementsAre(KvMeshRange{0, 28}));

  const KvMesh moved = std::move(mesh);
  EXPECT_EQ(mesh.GetVertexCount(), 0u);
  EXPECT_FALSE(mesh.HasDirtyVertexBits());
  EXPECT_EQ(moved.GetVertexCount(), 70u);
}

}  // namespace
