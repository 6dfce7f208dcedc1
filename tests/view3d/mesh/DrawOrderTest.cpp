#include "view3d/mesh/DrawOrder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <numeric>
#include <random>
#include <set>

#include "tests/support/Meshes.h"
#include "view3d/mesh/Mesh.h"

namespace {

/// A ring whose triangles and vertices stand in no order at all, with two attributes.
KvMesh MakeShuffledMesh() {
  const Geometry::CTriangulation ring = TestMeshes::MakeRing(20, 8, 120, 60);
  std::mt19937 random(1);
  std::vector<uint32_t> places(ring.GetVertexCount()), triangles(ring.GetTriangleCount());
  std::iota(places.begin(), places.end(), 0u);
  std::iota(triangles.begin(), triangles.end(), 0u);
  std::ranges::shuffle(places, random);
  std::ranges::shuffle(triangles, random);

  KvMesh mesh;
  mesh.GetVertexBuffer().GetVertexDeclaration() = {
      {Graphics::VertexUsage::Position, 0, Graphics::VertexFormat::Float3}};
  mesh.GetVertexBuffer().Allocate(ring.GetVertexCount());
  for (uint32_t i = 0; i < ring.GetVertexCount(); ++i) {
    std::memcpy(mesh.GetVertexBuffer().GetVertex(places[i]), &ring.GetPositions()[i], sizeof(CbVector3f));
  }
  for (const uint32_t triangle : triangles) {
    for (const uint32_t corner : ring.GetTriangles()[triangle]) mesh.GetIndices().push_back(places[corner]);
    mesh.GetAttributes().GetIDBuffer().push_back(triangle < ring.GetTriangleCount() / 3);
  }
  mesh.GetAttributes().UpdateTriangleMap(0, mesh.GetTriangleCount());
  return mesh;
}

TEST(DrawOrder, KeepsTheTrianglesOfEachAttribute) {
  const KvMesh mesh = MakeShuffledMesh();
  const KvDrawOrder order(mesh);
  ASSERT_EQ(order.indices.size(), mesh.GetIndices().size());
  for (const KvMeshRange& range : mesh.GetAttributes().GetRanges()) {
    std::multiset<std::array<uint32_t, 3>> before, after;
    for (uint32_t i = range.start; i < range.start + range.count; ++i) {
      const uint32_t* const corners = &mesh.GetIndices()[3 * mesh.GetAttributes().GetInverseTriangleMap()[i]];
      before.insert({corners[0], corners[1], corners[2]});
      const uint32_t* const drawn = &order.indices[3 * i];
      after.insert({order.vertices[drawn[0]], order.vertices[drawn[1]], order.vertices[drawn[2]]});
    }
    EXPECT_EQ(before, after);
  }
}

TEST(DrawOrder, DrawsNeighboursTogether) {
  const KvDrawOrder order(MakeShuffledMesh());
  // As the software renderer does it: in each run of 1024 corners every vertex is computed once.
  size_t computed = 0;
  for (size_t begin = 0; begin < order.indices.size(); begin += 1024) {
    const size_t end = std::min(begin + 1024, order.indices.size());
    computed += std::set<uint32_t>(&order.indices[begin], &order.indices[0] + end).size();
  }
  EXPECT_LT(double(computed) / double(order.indices.size() / 3), 1.0);  // 2.9 in the order that the mesh came in
}

}  // namespace
