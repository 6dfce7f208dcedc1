#include "foundation/shapes/Tetrahedralization.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "foundation/base/Exception.h"

namespace Geometry {
namespace {

struct SSide {
  CTriangulation::Triangle sorted;  // equal for both sides of a face
  uint32_t element, side;

  auto operator<=>(const SSide&) const = default;
};

std::vector<SSide> GetSortedSides(const KvTetrahedralization& volume) {
  std::vector<SSide> sides;
  for (uint32_t element = 0; element < volume.tetrahedra.size(); ++element) {
    const std::array<uint32_t, 4>& corners = volume.tetrahedra[element];
    if (std::ranges::max(corners) >= volume.vertices.size()) {
      throw CbExceptionPreconditionViolation("A tetrahedron names a vertex that is not there.");
    }
    for (uint32_t k = 0; k < 4; ++k) {
      sides.push_back({{corners[(k + 1) % 4], corners[(k + 2) % 4], corners[(k + 3) % 4]}, element, k});
      std::ranges::sort(sides.back().sorted);
    }
  }
  std::ranges::sort(sides);
  return sides;
}

CTriangulation::Triangle TurnOutwards(const KvTetrahedralization& volume, const SSide& side) {
  const auto [a, b, c] = side.sorted;
  const std::vector<CbVector3f>& at = volume.vertices;
  const CbVector3f inwards = at[volume.tetrahedra[side.element][side.side]] - at[a];
  return Dot(Cross(at[b] - at[a], at[c] - at[a]), inwards) > 0 ? CTriangulation::Triangle{a, c, b} : side.sorted;
}

}  // namespace

CTriangulation MakeFaces(const KvTetrahedralization& volume, bool bothSides) {
  const std::vector<SSide> sides = GetSortedSides(volume);
  std::vector<CTriangulation::Triangle> triangles;
  std::vector<uint32_t> elements, sideIndices;
  std::vector<int32_t> types;
  for (size_t i = 0; i < sides.size(); ++i) {
    const bool isSecond = i > 0 && sides[i - 1].sorted == sides[i].sorted;
    const bool isInner = isSecond || (i + 1 < sides.size() && sides[i + 1].sorted == sides[i].sorted);
    if (isSecond && !bothSides) continue;
    triangles.push_back(TurnOutwards(volume, sides[i]));
    elements.push_back(sides[i].element);
    sideIndices.push_back(sides[i].side);
    types.push_back(isInner ? c_innerFaceType : c_outerFaceType);
  }
  CTriangulation faces(volume.vertices, std::move(triangles));
  faces.GetOrCreate(Attributes::ElementIndex) = std::move(elements);
  faces.GetOrCreate(Attributes::SideIndex) = std::move(sideIndices);
  faces.GetOrCreate(Attributes::TriangleType) = std::move(types);
  std::vector<uint32_t>& origins = faces.GetOrCreate(Attributes::VertexIndex);
  std::iota(origins.begin(), origins.end(), 0u);
  faces.RemoveUnusedVertices();
  return faces;
}

}  // namespace Geometry
