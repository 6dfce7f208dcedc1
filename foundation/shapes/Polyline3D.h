#pragma once

#include <list>

#include "foundation/base/Color.h"
#include "foundation/base/RTTI.h"
#include "foundation/math/Matrix4.h"
#include "foundation/shapes/BoundingBox3D.h"
#include "foundation/shapes/BoundingSphere.h"

struct KvPolylineVertex {
  CbVector3f position;
  CbVector3f normal;
  KvColorRGBA color = KvColorRGBA::c_WHITE;  // counts when the polyline has colours
  uint32_t flags = 0;
  void* user = nullptr;  // not stored
};

/// A line through points in space, open or closed. The addresses of its vertices last as long as they are part of it.
class KvPolyline3D : public IObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  const std::list<KvPolylineVertex>& GetVertices() const { return vertices_; }
  std::list<KvPolylineVertex>& GetVertices() { return vertices_; }
  uint32_t GetVertexCount() const { return uint32_t(vertices_.size()); }
  uint32_t GetSegmentCount() const;  // a closed line has one more, from the last vertex to the first
  KvPolylineVertex& AppendVertexTail(const CbVector3f& position);
  void RemoveAllVertices() { vertices_.clear(); }
  void Reset() { *this = {}; }  // also open again, and without colours

  bool IsClosed() const { return isClosed_; }
  bool IsOpen() const { return !isClosed_; }
  void SetClosed(bool isClosed = true) { isClosed_ = isClosed; }
  void SetOpen() { isClosed_ = false; }

  bool HasColors() const { return hasColors_; }  // vertex attribute 8
  void SetHasColors(bool hasColors) { hasColors_ = hasColors; }

  /// Positions and normals.
  void TransformVertices(const CbMatrix4Rf& matrix);

  KvBoundingBox3D ComputeBoundingBox() const;
  KvBoundingSphere ComputeBoundingSphere() const;

  /// The length of the line from its first vertex. Throws CbExceptionPreconditionViolation for a foreign vertex.
  float GetParametrization(const KvPolylineVertex& vertex) const;
  float GetParametrizationMax() const;                  // the whole length
  CbVector3f GetPosition(float parametrization) const;  // clamped to the ends; without vertices the origin

  virtual void Serialize(CbStreamWriteBinary& stream) const;
  virtual void Serialize(CbStreamReadBinary& stream);

 private:
  std::list<KvPolylineVertex> vertices_;
  bool isClosed_ = false;
  bool hasColors_ = false;
};
