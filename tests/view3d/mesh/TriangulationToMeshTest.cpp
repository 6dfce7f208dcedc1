#include "view3d/mesh/TriangulationToMesh.h"

#include <gmock/gmock.h>

#include <QBuffer>
#include <cstring>
#include <set>

#include "foundation/base/StreamBinary.h"
#include "tests/support/Meshes.h"
#include "view3d/mesh/MeshOperatorNormal.h"
#include "view3d/mesh/MeshOperatorTriangleType.h"
#include "view3d/mesh/MeshOperatorVertexAttribute.h"

namespace {

using Geometry::CTriangulation;
using Kv3DView::EMeshUpdateMode;
using testing::ElementsAre;
namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;
namespace Attributes = Geometry::Attributes;

constexpr Graphics::CVertexElement c_position{Usage::Position, 0, Format::Float3};
constexpr Graphics::CVertexElement c_normal{Usage::Normal, 0, Format::Float3};
constexpr Graphics::CVertexElement c_color{Usage::Color, 0, Format::Color};

/// The operators of a triangulation object, and the mesh they fill.
struct SConverter {
  std::shared_ptr<KvMeshOperatorNormal> normal = std::make_shared<KvMeshOperatorNormal>(c_normal, 0, false);
  KvMpTriangulationToMesh::OperatorList operators{
      std::make_shared<KvMeshOperatorPosition>(c_position), normal,
      std::make_shared<KvMeshOperatorVertexAttribute<KvColorRGBA>>(c_color, Attributes::Color)};
  Graphics::CVertexDeclarationBuilderDynamic builder{{Usage::Position, Usage::Normal, Usage::Color, Usage::TexCoord}};
  KvMpTriangulationToMesh::KvConnectivityCache connectivity;
  KvMesh mesh;

  bool Run(const CTriangulation& source, EMeshUpdateMode mode = EMeshUpdateMode::FullBuild, bool duplicates = false) {
    KvMpTriangulationToMesh conversion;
    conversion.SetInput(mode, source, builder, operators, mesh);
    conversion.SetConnectivityCache(connectivity);
    if (duplicates) conversion.SetGenerateDuplicateTable();
    return conversion.Compute();
  }
  template <class T = CbVector3f>
  T Get(uint32_t vertex, uint32_t usage) const {
    T value;
    std::memcpy(
        &value,
        mesh.GetVertexBuffer().GetVertex(vertex) + mesh.GetVertexBuffer().GetVertexDeclaration().GetOffset(usage),
        sizeof value);
    return value;
  }
  std::vector<std::byte> GetVertices() const {
    const KvMeshVertexBuffer& vertices = mesh.GetVertexBuffer();
    return {vertices.GetData(), vertices.GetVertex(vertices.GetEntryCount())};
  }
};

/// A cube whose sides are the normal sets.
CTriangulation MakeHardCube() {
  CTriangulation cube = TestMeshes::MakeBox({-1, -1, -1}, {1, 1, 1});
  auto& sets = cube.GetOrCreate(Attributes::NormalSet);
  for (size_t i = 0; i < sets.size(); ++i) sets[i] = static_cast<int32_t>(i / 2);
  return cube;
}

// Every corner must carry the normal of its side, and the triangles must stay where they were.
void ExpectHardEdges(const CTriangulation& cube, const SConverter& converter) {
  for (uint32_t triangle = 0; triangle < cube.GetTriangleCount(); ++triangle) {
    const auto& corners = cube.GetTriangles()[triangle];
    const auto positions = cube.GetPositions();
    const CbVector3f normal =
        Cross(positions[corners[1]] - positions[corners[0]], positions[corners[2]] - positions[corners[0]])
            .GetNormalized();
    for (uint32_t i = 0; i < 3; ++i) {
      const uint32_t vertex = converter.mesh.GetIndices()[3 * triangle + i];
      EXPECT_EQ(converter.Get(vertex, Usage::Position), positions[corners[i]]);
      EXPECT_LT((converter.Get(vertex, Usage::Normal) - normal).Length(), 1e-6f);
    }
  }
}

TEST(TriangulationToMesh, NormalSetsGiveHardEdges) {
  const CTriangulation cube = MakeHardCube();
  SConverter converter;
  ASSERT_TRUE(converter.Run(cube));
  EXPECT_EQ(converter.mesh.GetVertexCount(), 24u);
  ExpectHardEdges(cube, converter);
}

TEST(TriangulationToMesh, FlatTrianglesShareNothing) {
  const CTriangulation ball = TestMeshes::MakeBall(5);
  SConverter converter;
  converter.normal->SetFlatNormals(true);
  ASSERT_TRUE(converter.Run(ball));
  EXPECT_EQ(converter.mesh.GetVertexCount(), 3 * ball.GetTriangleCount());
  ExpectHardEdges(ball, converter);
}

TEST(TriangulationToMesh, SmoothNormals) {
  CTriangulation ball = TestMeshes::MakeBall(5);
  SConverter converter;
  ASSERT_TRUE(converter.Run(ball));
  EXPECT_EQ(converter.mesh.GetVertexCount(), ball.GetVertexCount());
  for (uint32_t i = 0; i < ball.GetVertexCount(); ++i) {
    EXPECT_GT(Dot(converter.Get(i, Usage::Normal), ball.GetPositions()[i] / 5), 0.99f);
  }

  // Normals that the triangulation brings along are taken as they are, until they shall be smoothed.
  ball.GetOrCreate(Attributes::Normal).assign(ball.GetVertexCount(), {0, 0, 2});
  ASSERT_TRUE(converter.Run(ball));
  EXPECT_EQ(converter.Get(7, Usage::Normal), (CbVector3f{0, 0, 2}));
  converter.normal->SetSmoothNormalsIterations(1);
  ASSERT_TRUE(converter.Run(ball));
  EXPECT_EQ(converter.Get(7, Usage::Normal), (CbVector3f{0, 0, 1}));
}

// Colours, and elements that nobody writes, also in the copies of split vertices.
TEST(TriangulationToMesh, OtherElements) {
  CTriangulation cube = MakeHardCube();
  SConverter converter;
  ASSERT_TRUE(converter.Run(cube));
  EXPECT_FALSE(converter.mesh.GetVertexBuffer().GetVertexDeclaration().FindUsage(Usage::Color));

  auto& colors = cube.GetOrCreate(Attributes::Color);
  for (uint32_t i = 0; i < colors.size(); ++i) colors[i] = {i};
  struct SReader : KvMeshOperator {
    SReader() { addElementAccess(EAccessType::Read, {Usage::TexCoord, 0, Format::Float2}); }
    const CbRTTI& GetRTTI() const override { return RTTI; }
  };
  converter.operators.push_back(std::make_shared<SReader>());
  ASSERT_TRUE(converter.Run(cube));
  for (uint32_t i = 0; i < 36; ++i) {
    const uint32_t vertex = converter.mesh.GetIndices()[i];
    EXPECT_EQ(converter.Get<uint32_t>(vertex, Usage::Color), cube.GetTriangles()[i / 3][i % 3]);
    EXPECT_EQ(converter.Get<CbVector2f>(vertex, Usage::TexCoord), CbVector2f{});
  }
}

TEST(TriangulationToMesh, TriangleTypes) {
  CTriangulation cube = MakeHardCube();
  auto& types = cube.GetOrCreate(Attributes::TriangleType);
  for (size_t i = 0; i < types.size(); ++i) types[i] = i % 2 ? 8 : 3;  // cuts every side along its diagonal
  SConverter converter;
  converter.operators.push_back(std::make_shared<KvMeshOperatorTriangleType>());
  ASSERT_TRUE(converter.Run(cube));
  EXPECT_EQ(converter.mesh.GetVertexCount(), 24u);
  EXPECT_EQ(converter.mesh.GetAttributes().GetIDBuffer()[1], 8u);

  converter.operators.back() = std::make_shared<KvMeshOperatorTriangleType>(true);
  ASSERT_TRUE(converter.Run(cube));
  EXPECT_EQ(converter.mesh.GetVertexCount(), 36u);
  ExpectHardEdges(cube, converter);
}

// Models have vertices that no triangle uses.
TEST(TriangulationToMesh, StrayVertices) {
  CTriangulation triangle({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
  for (int i = 0; i < 7; ++i) triangle.AddVertex({9, 9, 9});
  SConverter converter;
  for (const bool flat : {true, false}) {
    converter.normal->SetFlatNormals(flat);
    ASSERT_TRUE(converter.Run(triangle));
    EXPECT_EQ(converter.mesh.GetVertexCount(), 10u);
  }
  ASSERT_TRUE(converter.Run({}));
  EXPECT_EQ(converter.mesh.GetVertexCount(), 0u);
}

TEST(TriangulationToMesh, Connectivity) {
  KvMpTriangulationToMesh::KvConnectivityCache cache;
  cache.Update({0, 1, 2, 2, 1, 3}, 5);
  using CCorner = KvMeshOperator::CCorner;
  EXPECT_THAT(cache.GetCorners(0), ElementsAre(CCorner(0, 0)));
  EXPECT_THAT(cache.GetCorners(1), ElementsAre(CCorner(0, 1), CCorner(1, 1)));
  EXPECT_THAT(cache.GetCorners(2), ElementsAre(CCorner(0, 2), CCorner(1, 0)));
  EXPECT_THAT(cache.GetCorners(3), ElementsAre(CCorner(1, 2)));
  EXPECT_THAT(cache.GetCorners(4), testing::IsEmpty());
}

// After a change of some vertices, an update must give what a full build gives.
TEST(TriangulationToMesh, UpdateEqualsFullBuild) {
  for (const int way : {0, 1, 2, 3}) {
    CTriangulation ball = TestMeshes::MakeBall(5, 12);
    if (way == 1) Geometry::IdentifyNormalSets(ball, 0.1f);
    ball.GetOrCreate(Attributes::Color);
    SConverter converter;
    converter.normal->SetFlatNormals(way == 2);
    converter.normal->SetSmoothNormalsIterations(way == 3 ? 2 : 0);
    EXPECT_FALSE(converter.Run(ball, EMeshUpdateMode::Update)) << "nothing to update yet";
    ASSERT_TRUE(converter.Run(ball, EMeshUpdateMode::FullBuild, true));

    KvMeshVertexBitArray changed(ball.GetVertexCount());
    for (const uint32_t vertex : {0u, 1u, 40u, 41u}) {
      ball.SetPosition(vertex, ball.GetPositions()[vertex] * 1.5f);
      ball.GetOrCreate(Attributes::Color)[vertex] = KvColorRGBA::c_RED;
      changed.Set(vertex);
    }
    converter.mesh.AddDirtyVertexBits(changed, true);
    ASSERT_TRUE(converter.Run(ball, EMeshUpdateMode::Update)) << way;
    const auto updated = converter.GetVertices();
    ASSERT_TRUE(converter.Run(ball));
    EXPECT_TRUE(updated == converter.GetVertices()) << way;
  }
}

TEST(TriangulationToMesh, UpdateOfOneElementLeavesTheOthers) {
  CTriangulation cube = MakeHardCube();
  cube.GetOrCreate(Attributes::Color);
  SConverter converter;
  ASSERT_TRUE(converter.Run(cube, EMeshUpdateMode::FullBuild, true));
  const CbVector3f before = cube.GetPositions()[2];
  cube.SetPosition(2, {7, 7, 7});
  cube.GetOrCreate(Attributes::Color)[2] = KvColorRGBA::c_BLUE;
  KvMeshVertexBitArray changed(8);
  changed.Set(2);
  const std::vector<Graphics::CVertexElementUsage> colors{{Usage::Color}};
  converter.mesh.AddDirtyVertexBits(changed, true);
  converter.mesh.AddVertexElementUsages(&colors, true);
  ASSERT_TRUE(converter.Run(cube, EMeshUpdateMode::Update));
  uint32_t blue = 0;
  for (uint32_t i = 0; i < 24; ++i) {
    if (converter.Get<KvColorRGBA>(i, Usage::Color) != KvColorRGBA::c_BLUE) continue;
    ++blue;
    EXPECT_EQ(converter.Get(i, Usage::Position), before);
  }
  EXPECT_EQ(blue, 3u) << "the vertex and its copies";
}

TEST(MeshOperator, StoredForm) {
  const auto store = [](const KvMeshOperator& meshOperator) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    CbStreamWriteBinary stream(buffer);
    meshOperator.Serialize(stream);
    return buffer.data();
  };
  const auto read = [](KvMeshOperator& meshOperator, QByteArray data) {
    QBuffer buffer(&data);
    buffer.open(QIODevice::ReadOnly);
    CbStreamReadBinary stream(buffer);
    meshOperator.Serialize(stream);
    EXPECT_TRUE(buffer.atEnd());
  };
  const std::array<std::byte, 4> color{std::byte{1}, std::byte{2}, std::byte{3}, std::byte{4}};
  EXPECT_THROW(KvMeshOperatorConstant(c_color, std::span(color).first(3)), CbException);
  const std::shared_ptr<KvMeshOperator> all[] = {
      std::make_shared<KvMeshOperatorConstant>(c_color, color), std::make_shared<KvMeshOperatorPosition>(c_position),
      std::make_shared<KvMeshOperatorNormal>(c_normal, 3, true), std::make_shared<KvMeshOperatorTriangleType>(true),
      std::make_shared<KvMeshOperatorVertexAttribute<KvColorRGBA>>(c_color, Attributes::Color)};
  for (const auto& each : all) {
    const CbRTTI* type = CbRTTI::Find(each->GetRTTI().name);
    ASSERT_TRUE(type && type->create);
    const auto object = type->create();
    auto& copy = dynamic_cast<KvMeshOperator&>(*object);
    const QByteArray stored = store(*each);
    read(copy, stored);
    EXPECT_EQ(store(copy), stored) << type->name;
  }

  // The oldest form of a constant: its size stands where a mark is now.
  QByteArray old = store(*all[0]);
  old.remove(old.size() - 20, 8);
  KvMeshOperatorConstant constant;
  read(constant, old);
  EXPECT_EQ(store(constant), store(*all[0]));

  // An element of another size would be written beyond its end.
  KvMeshOperatorNormal normal;
  EXPECT_THROW(read(normal, store(*all[0])), CbException);

  // Nor is one of no known format taken from an operator that writes none itself.
  QByteArray types = store(KvMeshOperatorTriangleType());
  types[8] = 1;  // the number of elements
  types.insert(12, QByteArray::fromHex("00000000630000000400000000"));
  KvMeshOperatorTriangleType triangleType;
  EXPECT_THROW(read(triangleType, types), CbException);

  // Smoothing four billion times would take for ever.
  QByteArray endless = store(*all[2]);
  endless.replace(endless.size() - 4, 4, QByteArray::fromHex("ffffffff"));
  EXPECT_THROW(read(normal, endless), CbException);
}

}  // namespace
