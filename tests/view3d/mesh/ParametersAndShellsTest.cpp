#include <gtest/gtest.h>

#include <cstring>

#include "tests/support/Meshes.h"
#include "tests/support/Stored.h"
#include "view3d/mesh/MeshOperatorParameters.h"
#include "view3d/mesh/MeshOperatorThinShell.h"
#include "view3d/objects/TriangulationObject.h"

namespace {

namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;
using Geometry::CTriangulation;

constexpr Graphics::CVertexElement c_position{Usage::Position, 0, Format::Float3},
    c_normal{Usage::Normal, 0, Format::Float3}, c_uv{Usage::TexCoord, 0, Format::Float2};

/// The mesh that the usual operators and one more make.
struct SConverted : KvTriangulationObject {
  SConverted(const CTriangulation& source, std::shared_ptr<KvMeshOperator> last, bool flat = false)
      : KvTriangulationObject(std::make_shared<CTriangulation>(source)) {
    GetMeshOperatorList().push_back(std::move(last));
    SetFlatNormals(flat);
    PrepareInit();
  }

  template <class T>
  T AtCorner(size_t corner, const Graphics::CVertexElement& element) const {
    const KvMeshVertexBuffer& vertices = GetMesh().GetVertexBuffer();
    T value;
    std::memcpy(
        &value,
        vertices.GetVertex(GetMesh().GetIndices()[corner]) + vertices.GetVertexDeclaration().GetOffset(element.usage),
        sizeof value);
    return value;
  }
  double GetVolume() const {
    double volume = 0;
    for (size_t i = 0; i < GetMesh().GetIndices().size(); i += 3) {
      const auto at = [&](size_t k) { return AtCorner<CbVector3f>(i + k, c_position); };
      volume += Dot(at(0), Cross(at(1), at(2))) / 6;
    }
    return volume;
  }
};

/// Open, of 32 segments and three rings, with the seam's u at either end of its range.
CTriangulation MakeCylinder(float seamU) {
  CTriangulation mesh;
  for (uint32_t i = 0; i < 3 * 32; ++i) {
    const float angle = 2 * c_pi * float(i % 32) / 32;
    mesh.AddVertex({std::cos(angle), std::sin(angle), float(i / 32)});
  }
  for (uint32_t i = 0; i < 2 * 32; ++i) {
    const uint32_t next = i / 32 * 32 + (i + 1) % 32;
    mesh.AddTriangle(i, next, next + 32);
    mesh.AddTriangle(i, next + 32, i + 32);
  }
  KvParametrizationCylindrical::Apply(mesh);
  for (const uint32_t vertex : {0, 32, 64}) mesh.GetOrCreate(Geometry::Attributes::Parameters)[vertex].x = seamU;
  return mesh;
}

TEST(ParametersUnfold, NoTriangleOfACylinderSpansMoreThanItsSegment) {
  struct STwins : KvParametrizationCylindrical {
    EClass Classify(CbVector2f pair) const override { return pair.x == 0 ? EClass::TwinSeam : EClass::OffSeam; }
  };
  CTriangulation twins = MakeCylinder(0);
  twins.SetParametrization(std::make_shared<STwins>());
  for (const CTriangulation& cylinder : {MakeCylinder(0), MakeCylinder(1), twins}) {
    for (const bool flat : {false, true}) {
      const SConverted mesh(cylinder, std::make_shared<KvMeshOperatorParametersUnfold>(c_uv), flat);
      EXPECT_EQ(mesh.GetMesh().GetVertexCount(), flat ? 3 * 128u : 3 * 33u);
      for (size_t i = 0; i < 3 * 128; ++i) {
        const CbVector2f pair = mesh.AtCorner<CbVector2f>(i, c_uv);
        ASSERT_LE(std::abs(pair.x - mesh.AtCorner<CbVector2f>(i / 3 * 3 + (i + 1) % 3, c_uv).x), 1.001f / 32) << i;
        ASSERT_EQ(pair.y, mesh.AtCorner<CbVector3f>(i, c_position).z / 2);
      }
    }
  }
}

TEST(ParametersUnfold, DeclinesWithoutAParametrization) {
  CTriangulation cylinder = MakeCylinder(0);
  cylinder.SetParametrization(nullptr);
  EXPECT_FALSE(SConverted(cylinder, std::make_shared<KvMeshOperatorParametersUnfold>(c_uv))
                   .GetVertexDeclaration()
                   ->FindUsage(Usage::TexCoord));
}

TEST(TriangleParameters, EachCornerGetsItsPair) {
  CTriangulation grid = TestMeshes::MakeGrid(2);
  auto& pairs = grid.GetOrCreate(Geometry::Attributes::TriangleParameters);
  for (size_t i = 0; i < 24; ++i) pairs[i / 3][i % 3] = {float(i), 1};
  const SConverted mesh(grid, std::make_shared<KvMeshOperatorTriangleParameters>(c_uv));
  EXPECT_EQ(mesh.GetMesh().GetVertexCount(), 24u);
  for (size_t i = 0; i < 24; ++i) EXPECT_EQ(mesh.AtCorner<CbVector2f>(i, c_uv), (CbVector2f{float(i), 1}));
}

TEST(ThinShell, HollowsASphereAlsoWhenBuiltAgain) {
  const CTriangulation ball = TestMeshes::MakeBall(10);
  SConverted shell(ball, std::make_shared<KvMeshOperatorThinShell>(c_position, c_normal, 1));
  shell.CachedUpdate(KvMeshVertexBitArray(ball.GetVertexCount()));
  shell.PrepareInit();
  EXPECT_EQ(shell.GetMesh().GetVertexCount(), 2 * ball.GetVertexCount());
  EXPECT_NEAR(shell.GetVolume() / Geometry::ComputeSignedVolume(ball), 0.271, 0.00271);
  const size_t back = 3 * size_t{ball.GetTriangleCount()};
  EXPECT_EQ(shell.AtCorner<CbVector3f>(back, c_normal), -shell.AtCorner<CbVector3f>(0, c_normal));
}

TEST(ThinShell, MeetsTheSurfaceAlongItsRim) {
  for (const bool flat : {false, true}) {
    const SConverted shell(TestMeshes::MakeGrid(2), std::make_shared<KvMeshOperatorThinShell>(c_position, c_normal, 3),
                           flat);
    EXPECT_NEAR(shell.GetVolume(), 3, 1e-5);  // six triangles around the one inner vertex, each a pyramid of 1/2
  }
}

TEST(ThinShell, ARegionRepeatsItsTrianglesWithTheirTypes) {
  CTriangulation ball = TestMeshes::MakeBall(10, 6);
  const auto make = [] { return std::make_shared<KvMeshOperatorThinShellRegion>(c_position, c_normal, 1); };
  ball.GetOrCreate(KvMeshOperatorThinShellRegion::GetRegion());
  EXPECT_EQ(SConverted(ball, make()).GetMesh().GetVertexCount(), ball.GetVertexCount());

  ball.GetOrCreate(KvMeshOperatorThinShellRegion::GetRegion())[20] = 1;
  ball.GetOrCreate(Geometry::Attributes::TriangleType)[20] = 7;
  const SConverted shell(ball, make());
  EXPECT_EQ(shell.GetMesh().GetVertexCount(), ball.GetVertexCount() + 3);
  ASSERT_EQ(shell.GetMesh().GetTriangleCount(), ball.GetTriangleCount() + 1);
  EXPECT_EQ(shell.GetMesh().GetAttributes().GetIDBuffer().back(), 7u);
  for (size_t k = 0; k < 3; ++k) {
    const size_t front = 3 * 20 + k, back = 3 * size_t{ball.GetTriangleCount()} + (3 - k) % 3;
    EXPECT_EQ(shell.AtCorner<CbVector3f>(back, c_position),
              shell.AtCorner<CbVector3f>(front, c_position) - shell.AtCorner<CbVector3f>(front, c_normal));
  }
}

TEST(ParametersAndShells, AreStoredAndRefuseOtherElements) {
  ExpectSoundStoredForm(KvMeshOperatorParametersUnfold(c_uv));
  ExpectSoundStoredForm(KvMeshOperatorTriangleParameters(c_uv));
  ExpectSoundStoredForm(KvMeshOperatorThinShell(c_position, c_normal, 2));
  ExpectSoundStoredForm(KvMeshOperatorThinShellRegion(c_position, c_normal, 2));
  EXPECT_THROW(KvMeshOperatorParametersUnfold{c_normal}, CbException);
  EXPECT_THROW(KvMeshOperatorThinShell(c_position, c_uv, 1), CbException);
  KvMeshOperatorTriangleParameters read;
  EXPECT_THROW(Load(read, Store(KvMeshOperatorPosition(c_position))), CbException);
  EXPECT_EQ(
      SConverted(TestMeshes::MakeGrid(1), std::make_shared<KvMeshOperatorThinShell>()).GetMesh().GetTriangleCount(),
      2u);
}

}  // namespace
