#include "view3d/mesh/PolylineToTubeMesh.h"

#include <gmock/gmock.h>

#include <cstring>

#include "foundation/math/Pi.h"
#include "foundation/shapes/Polyline3D.h"
#include "tests/support/Meshes.h"

namespace {

class TubeMesh : public testing::Test {
 protected:
  struct SVertex {
    CbVector3f position, normal;
    KvColorRGBA color;
  };

  void SetLine(uint32_t vertexCount, bool isClosed) {
    const CbVector3f c_points[] = {{0, 0, 0}, {6, 0, 8}, {6, 9, 8}, {0, 9, 0}};
    line_.Reset();
    line_.SetClosed(isClosed);
    line_.SetHasColors(true);
    for (uint32_t i = 0; i < vertexCount; ++i) line_.AppendVertexTail(c_points[i]).color = {i};
    tube_.SetInput(line_, mesh_, ranges_);
  }
  SVertex GetVertex(uint32_t i) const {
    SVertex vertex;
    std::memcpy(&vertex, mesh_.GetVertexBuffer().GetVertex(i), sizeof vertex);
    return vertex;
  }

  KvPolyline3D line_;
  KvMesh mesh_;
  std::vector<KvMeshRange> ranges_;
  KvMpPolylineToTubeMesh tube_;
};

TEST_F(TubeMesh, HasCapsWhereRunsOfSegmentsEnd) {
  const struct {
    bool isClosed;
    std::vector<bool> flags;
    uint32_t vertexCount;
    std::vector<KvMeshRange> ranges;
  } c_cases[] = {
      {false, {}, 64, {{0, 112}, {112, 0}}},
      {true, {}, 32, {{0, 16}, {16, 16}, {32, 16}}},
      {true, {true, false, true}, 80, {{0, 64}, {64, 0}, {64, 64}}},
      {false, {false, true, true}, 72, {{0, 0}, {0, 64}, {64, 64}, {128, 0}}},
      {false, {false}, 0, {{0, 0}, {0, 0}}},
  };
  tube_.SetParameters(0.5f, 1);  // both are ignored
  tube_.SetParameters(-1, 16);
  for (const auto& c : c_cases) {
    SetLine(static_cast<uint32_t>(c.ranges.size()), c.isClosed);
    tube_.SetParameters(c.flags);
    ASSERT_TRUE(tube_.Compute());
    EXPECT_EQ(mesh_.GetVertexCount(), c.vertexCount);
    EXPECT_EQ(ranges_, c.ranges);
    if (c.vertexCount == 0) continue;
    EXPECT_EQ(std::ranges::max(mesh_.GetIndices()), c.vertexCount - 1);
    EXPECT_EQ(GetVertex(c.vertexCount - 1).color.value, line_.GetSegmentCount() - 1);
  }
  tube_.SetParameters({true, true});
  EXPECT_FALSE(tube_.Compute()) << "one flag too many";
}

TEST_F(TubeMesh, IsAClosedCapsule) {
  SetLine(2, false);
  tube_.SetParameters(2, 32);
  ASSERT_TRUE(tube_.Compute());
  Geometry::CTriangulation solid;
  for (uint32_t i = 0; i < mesh_.GetVertexCount(); ++i) {
    const SVertex vertex = GetVertex(i);
    const CbVector3f onAxis = vertex.position - vertex.normal * 2;
    EXPECT_LT(std::min(onAxis.Length(), (onAxis - CbVector3f{6, 0, 8}).Length()), 1e-5f);
    solid.AddVertex(vertex.position);
  }
  const std::vector<uint32_t>& indices = mesh_.GetIndices();
  for (size_t i = 0; i < indices.size(); i += 3) solid.AddTriangle(indices[i], indices[i + 1], indices[i + 2]);
  EXPECT_EQ(TestMeshes::CountDisconnectedEdges(solid), 0);
  EXPECT_NEAR(TestMeshes::GetVolume(solid) / (c_pi * 4 * 10 + 4 * c_pi * 8 / 3), 1, 0.02);
}

}  // namespace
