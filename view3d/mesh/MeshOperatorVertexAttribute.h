#pragma once

#include <string>

#include "foundation/shapes/Triangulation.h"
#include "view3d/mesh/MeshOperator.h"

/// Copies an attribute of the triangulation's vertices into a vertex element. Takes no part where the triangulation
/// lacks the attribute; one of that name but another type throws CbExceptionPreconditionViolation.
///
/// For float, CbVector2f, CbVector3f, CbVector4f and KvColorRGBA.
template <class T>
class KvMeshOperatorVertexAttribute : public KvMeshOperator {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvMeshOperatorVertexAttribute() = default;
  KvMeshOperatorVertexAttribute(const Graphics::CVertexElement& element, const Geometry::CAttributeId<T>& attribute);

  bool Initialize() override { return !GetElementAccesses().empty() && find(); }
  bool HasPipelineStage(EPipelineStage stage) const override { return stage == EPipelineStage::Vertex && find(); }
  void Prepare() override { values_ = find(); }
  void ProcessVertex(uint32_t vertex) override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  const std::vector<T>* find() const;

  std::string name_;
  const std::vector<T>* values_ = nullptr;
};

template <>
const CbRTTI KvMeshOperatorVertexAttribute<float>::RTTI;
template <>
const CbRTTI KvMeshOperatorVertexAttribute<CbVector2f>::RTTI;
template <>
const CbRTTI KvMeshOperatorVertexAttribute<CbVector3f>::RTTI;
template <>
const CbRTTI KvMeshOperatorVertexAttribute<CbVector4f>::RTTI;
template <>
const CbRTTI KvMeshOperatorVertexAttribute<KvColorRGBA>::RTTI;

extern template class KvMeshOperatorVertexAttribute<float>;
extern template class KvMeshOperatorVertexAttribute<CbVector2f>;
extern template class KvMeshOperatorVertexAttribute<CbVector3f>;
extern template class KvMeshOperatorVertexAttribute<CbVector4f>;
extern template class KvMeshOperatorVertexAttribute<KvColorRGBA>;
