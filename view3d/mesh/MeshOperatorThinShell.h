#pragma once

#include <span>
#include <vector>

#include "foundation/shapes/Triangulation.h"
#include "view3d/mesh/MeshOperator.h"

/// Gives a surface a thickness in the picture: behind it lies a copy that faces the other way. The two meet along open
/// edges; along hard edges the copy tears. A mesh with such a layer is always built anew, never updated.
///
/// Append it to an object's operator list: UseMeshOperator would put it in place of the normal operator.
class CMeshOperatorBackLayer : public KvMeshOperator {
 public:
  CMeshOperatorBackLayer() = default;
  /// Throws CbException unless both elements have three floats.
  CMeshOperatorBackLayer(const Graphics::CVertexElement& position, const Graphics::CVertexElement& normal,
                         float thickness);

  bool Initialize() override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  /// Copies these triangles. `corners` are the three mesh vertices of every triangle, and `isCopied` has an entry for
  /// every mesh vertex; it must hold for the corners of the copied triangles.
  void addBackLayer(IFinalizeContext& context, std::span<const uint32_t> triangles, std::span<const uint32_t> corners,
                    const std::vector<bool>& isCopied);

 private:
  /// Which mesh vertices lie on an open edge of these triangles.
  std::vector<bool> findRim(std::span<const uint32_t> triangles, std::span<const uint32_t> corners) const;

  float thickness_ = 0;
};

/// A back layer for the whole mesh.
class KvMeshOperatorThinShell : public CMeshOperatorBackLayer {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  using CMeshOperatorBackLayer::CMeshOperatorBackLayer;

  void Finalize(IFinalizeContext& context) override;
};

/// A back layer for the triangles whose attribute "thin shell region" is not 0. Takes no part without the attribute.
class KvMeshOperatorThinShellRegion : public CMeshOperatorBackLayer {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  using CMeshOperatorBackLayer::CMeshOperatorBackLayer;

  static const Geometry::CAttributeId<uint32_t>& GetRegion();

  bool Initialize() override;
  void Finalize(IFinalizeContext& context) override;
};
