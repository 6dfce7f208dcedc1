#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "tests/support/Meshes.h"
#include "view3d/mesh/Mesh.h"
#include "view3d/mesh/MeshOperatorTangentBasis.h"
#include "view3d/mesh/MeshOperatorVertexAttribute.h"
#include "view3d/mesh/TriangulationToMesh.h"

namespace {

namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;
using Kv3DView::EMeshUpdateMode;

constexpr Graphics::CVertexElement c_position{Usage::Position, 0, Format::Float3},
    c_normal{Usage::Normal, 0, Format::Float3}, c_texCoord{Usage::TexCoord, 0, Format::Float2},
    c_tangent{Usage::Tangent, 0, Format::Float4};
const Geometry::CAttributeId<CbVector2f> c_uv{Geometry::EDomain::Vertex, "uv", {}, false};

struct SConversion {
  /// The texture coordinates are the positions' parts along two directions.
  SConversion(Geometry::CTriangulation source, const CbVector3f& alongU, const CbVector3f& alongV, bool flat = false)
      : triangulation(std::move(source)) {
    std::vector<CbVector2f> uv;
    for (const CbVector3f& p : triangulation.GetPositions()) uv.push_back({Dot(p, alongU), Dot(p, alongV)});
    triangulation.GetOrCreate(c_uv) = uv;
    const auto normals = std::make_shared<KvMeshOperatorNormal>(c_normal, 0, flat);
    operators = {std::make_shared<KvMeshOperatorPosition>(c_position), normals,
                 std::make_shared<KvMeshOperatorVertexAttribute<CbVector2f>>(c_texCoord, c_uv),
                 std::make_shared<KvMeshOperatorTangentBasis>(normals, c_position, c_normal, c_texCoord, c_tangent)};
    Run(EMeshUpdateMode::FullBuild);
  }

  void Run(EMeshUpdateMode mode) {
    const Graphics::CVertexDeclarationBuilderDynamic builder{Usage::Position, Usage::Normal, Usage::Tangent,
                                                             Usage::TexCoord};
    KvMpTriangulationToMesh conversion;
    conversion.SetInput(mode, triangulation, builder, operators, mesh);
    conversion.SetConnectivityCache(connectivity);
    if (mode == EMeshUpdateMode::FullBuild) conversion.SetGenerateDuplicateTable();
    EXPECT_TRUE(conversion.Compute());
  }

  template <class T>
  T Get(uint32_t vertex, const Graphics::CVertexElement& element) const {
    const KvMeshVertexBuffer& vertices = mesh.GetVertexBuffer();
    T value;
    std::memcpy(&value, vertices.GetVertex(vertex) + vertices.GetVertexDeclaration().GetOffset(element.usage),
                sizeof value);
    return value;
  }
  CbVector4f GetTangent(uint32_t vertex) const { return Get<CbVector4f>(vertex, c_tangent); }

  Geometry::CTriangulation triangulation;
  KvMpTriangulationToMesh::OperatorList operators;
  KvMpTriangulationToMesh::KvConnectivityCache connectivity;
  KvMesh mesh;
};

TEST(TangentBasis, PointsWhereUGrowsAndTellsMirroredTextures) {
  const Geometry::CTriangulation tiny({{0, 0, 0}, {0.1f, 0, 0}, {0.1f, 0.1f, 0}, {0, 0.1f, 0}}, {{0, 1, 2}, {0, 2, 3}});
  const CbVector3f u{std::sqrt(0.75f), 0.5f, 0}, v{-0.5f, std::sqrt(0.75f), 0};
  for (const float side : {1.0f, -1.0f}) {
    const SConversion conversion(tiny, u * 10, v * 10 * side);
    for (uint32_t vertex = 0; vertex < 4; ++vertex) {
      EXPECT_LT((conversion.GetTangent(vertex).GetXYZ() - u).Length(), 1e-4f);
      EXPECT_EQ(conversion.GetTangent(vertex).w, side);
    }
  }
}

TEST(TangentBasis, SplitsWhereTheNormalsSplit) {
  const CbVector3f alongU{1, 2, 3}, alongV{3, -1, 2};
  Geometry::CTriangulation box = TestMeshes::MakeBox({0, 0, 0}, {1, 2, 3});
  box.GetOrCreate(Geometry::Attributes::NormalSet) = {0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5};
  for (const bool flat : {false, true}) {
    const SConversion conversion(box, alongU, alongV, flat);
    ASSERT_EQ(conversion.mesh.GetVertexCount(), flat ? 36u : 24u);
    for (uint32_t vertex = 0; vertex < conversion.mesh.GetVertexCount(); ++vertex) {
      // Within its face, the way on which v stays and u grows.
      const CbVector3f level = Cross(conversion.Get<CbVector3f>(vertex, c_normal), alongV).GetNormalized();
      EXPECT_LT((conversion.GetTangent(vertex).GetXYZ() - (Dot(level, alongU) > 0 ? level : -level)).Length(), 1e-4f);
    }
  }
}

TEST(TangentBasis, IsAnyDirectionInTheSurfaceWithoutTextureCoordinates) {
  const SConversion conversion(TestMeshes::MakeBox({0, 0, 0}, {1, 1, 1}), {}, {}, true);
  for (uint32_t vertex = 0; vertex < conversion.mesh.GetVertexCount(); ++vertex) {
    const CbVector3f tangent = conversion.GetTangent(vertex).GetXYZ();
    EXPECT_NEAR(Cross(tangent, conversion.Get<CbVector3f>(vertex, c_normal)).Length(), 1, 1e-5f);
  }
}

TEST(TangentBasis, AnUpdateEqualsAFullBuild) {
  SConversion updated(TestMeshes::MakeBall(1, 6), {1, 0, 0.2f}, {0, 1, 0.3f});
  constexpr uint32_t c_moved = 5;
  updated.triangulation.GetOrCreate(c_uv)[c_moved] = {0.1f, 0.3f};
  KvMeshVertexBitArray changed(updated.mesh.GetVertexCount());
  changed.Set(c_moved);
  updated.mesh.AddDirtyVertexBits(changed, true);
  updated.Run(EMeshUpdateMode::Update);
  std::vector<CbVector4f> tangents;
  for (uint32_t vertex = 0; vertex < updated.mesh.GetVertexCount(); ++vertex)
    tangents.push_back(updated.GetTangent(vertex));

  updated.Run(EMeshUpdateMode::FullBuild);
  for (uint32_t vertex = 0; vertex < tangents.size(); ++vertex)
    EXPECT_EQ(updated.GetTangent(vertex), tangents[vertex]) << vertex;
}

TEST(TangentBasis, RefusesElementsOfOtherSizes) {
  EXPECT_THROW(KvMeshOperatorTangentBasis(nullptr, c_position, c_normal, c_normal, c_tangent), CbException);
  EXPECT_THROW(KvMeshOperatorTangentBasis(nullptr, c_position, c_normal, c_texCoord, c_normal), CbException);
}

}  // namespace
