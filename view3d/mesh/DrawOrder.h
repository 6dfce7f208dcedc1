#pragma once

#include <cstdint>
#include <vector>

class KvMesh;

/// In which order a mesh is drawn fastest. Devices keep only the last few hundred vertices that they have computed, so
/// triangles that lie together are drawn together, and vertices are numbered as they come. Models from files, and what
/// mesh algorithms made of them, may have any order.
struct KvDrawOrder {
  /// Triangles stay within their attribute. Small meshes keep their order.
  explicit KvDrawOrder(const KvMesh& mesh);

  std::vector<uint32_t> indices;   ///< three per triangle, in the new numbers of the vertices
  std::vector<uint32_t> vertices;  ///< old numbers in their new order
};
