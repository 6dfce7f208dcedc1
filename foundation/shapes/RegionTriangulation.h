#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "foundation/base/Exception.h"
#include "foundation/shapes/PolylineTriangulation.h"
#include "foundation/shapes/Triangulation.h"

namespace Geometry {

/// A set of vertices or of triangles, in the order in which they were added. The mesh is borrowed. Whoever removes
/// elements from it changes the indices, and must make its regions anew.
template <EDomain Domain>
class CRegionTriangulation {
 public:
  explicit CRegionTriangulation(const CTriangulation& mesh) : mesh_(&mesh) {}
  /// Those whose index the predicate accepts.
  template <std::predicate<uint32_t> Predicate>
  CRegionTriangulation(const CTriangulation& mesh, Predicate isInside) : mesh_(&mesh) {
    for (uint32_t index = 0; index < getSize(mesh); ++index) {
      if (isInside(index)) Add(index);
    }
  }

  const CTriangulation& GetTriangulation() const { return *mesh_; }
  std::span<const uint32_t> GetElements() const { return elements_; }
  uint32_t GetCount() const { return static_cast<uint32_t>(elements_.size()); }
  bool IsInside(uint32_t index) const { return index < isInside_.size() && isInside_[index]; }

  /// Adding twice counts once. Throws CbExceptionPreconditionViolation for an index beyond the mesh.
  void Add(uint32_t index) {
    if (index >= getSize(*mesh_)) throw CbExceptionPreconditionViolation(c_beyond);
    if (IsInside(index)) return;
    if (index >= isInside_.size()) isInside_.resize(size_t{index} + 1);
    isInside_[index] = true;
    elements_.push_back(index);
  }
  void RemoveAll() {
    elements_.clear();
    isInside_.clear();
  }
  /// Throws CbExceptionPreconditionViolation unless that mesh has all the elements.
  void CheckFits(const CTriangulation& mesh) const {
    if (isInside_.size() > getSize(mesh)) throw CbExceptionPreconditionViolation(c_beyond);
  }

 private:
  static constexpr const char* c_beyond = "A region names a vertex or triangle that does not exist.";
  static uint32_t getSize(const CTriangulation& mesh) {
    return Domain == EDomain::Vertex ? mesh.GetVertexCount() : mesh.GetTriangleCount();
  }

  const CTriangulation* mesh_;
  std::vector<uint32_t> elements_;
  std::vector<bool> isInside_;  // up to the largest element
};

using CVertexRegion = CRegionTriangulation<EDomain::Vertex>;
using CTriangleRegion = CRegionTriangulation<EDomain::Triangle>;

/// The closed lines around a region of the mesh; the rim of the mesh is a border too. They run as the corners of the
/// region's triangles do. The first form takes all triangles for the region.
KvPolylineTriangulationList FindBorderVertexLines(const std::shared_ptr<const CTriangulation>& mesh);
KvPolylineTriangulationList FindBorderVertexLines(const std::shared_ptr<const CTriangulation>& mesh,
                                                  const CTriangleRegion& region);
void ReverseDirections(KvPolylineTriangulationList& lines);

/// For each vertex of the mesh the shortest way to the region's border along the edges of the region. Infinite outside
/// the region and where the way is longer than the limit.
std::vector<float> ComputeBorderDistances(const CTriangulation& mesh, const CTriangleRegion& region, float limit);

}  // namespace Geometry
