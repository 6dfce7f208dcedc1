#include "view3d/mesh/MeshOperatorVertexAttribute.h"

#include <cstring>

#include "foundation/base/StreamBinary.h"

template <class T>
KvMeshOperatorVertexAttribute<T>::KvMeshOperatorVertexAttribute(const Graphics::CVertexElement& element,
                                                                const Geometry::CAttributeId<T>& attribute)
    : name_(attribute.name) {
  addElementAccess(EAccessType::Write, element);
  checkElementSize(sizeof(T));
}

template <class T>
const std::vector<T>* KvMeshOperatorVertexAttribute<T>::find() const {
  return getTriangulation().Find(Geometry::CAttributeId<T>{Geometry::EDomain::Vertex, name_.c_str(), {}, false});
}

template <class T>
void KvMeshOperatorVertexAttribute<T>::ProcessVertex(uint32_t vertex) {
  std::memcpy(getElement(vertex), &(*values_)[vertex], sizeof(T));
}

template <class T>
void KvMeshOperatorVertexAttribute<T>::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvMeshOperator::Serialize(stream);
  stream.Write(name_);
  stream.Write(uint32_t{0});  // reserved
}

template <class T>
void KvMeshOperatorVertexAttribute<T>::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvMeshOperator::Serialize(stream);
  checkElementSize(sizeof(T));
  name_ = stream.Read<std::string>();
  stream.Read<uint32_t>();
}

#define VNB_VERTEX_ATTRIBUTE_OPERATOR(T, name)                                                         \
  template <>                                                                                          \
  const CbRTTI KvMeshOperatorVertexAttribute<T>::RTTI{"KvMeshOperatorVertexAttribute<" name ">",       \
                                                      {&KvMeshOperator::RTTI},                         \
                                                      CreateObject<KvMeshOperatorVertexAttribute<T>>}; \
  template class KvMeshOperatorVertexAttribute<T>;

VNB_VERTEX_ATTRIBUTE_OPERATOR(float, "float")
VNB_VERTEX_ATTRIBUTE_OPERATOR(CbVector2f, "CbVector2f")
VNB_VERTEX_ATTRIBUTE_OPERATOR(CbVector3f, "CbVector3f")
VNB_VERTEX_ATTRIBUTE_OPERATOR(CbVector4f, "CbVector4f")
VNB_VERTEX_ATTRIBUTE_OPERATOR(KvColorRGBA, "KvColor")
