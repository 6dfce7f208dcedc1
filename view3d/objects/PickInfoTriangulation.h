#pragma once

#include "view3d/scenegraph/PickInfo.h"

class KvTriangulationObject;

/// A triangle that was hit, with p = (1 - u - v) p0 + u p1 + v p2.
class KvPickInfoTriangulation : public KvPickInfo {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Index in the triangulation that the object shows, none for meshes without one.
  uint32_t GetTriangle() const { return triangle_; }
  void SetTriangle(uint32_t triangle) { triangle_ = triangle; }
  /// Index in the drawn mesh.
  uint32_t GetTriangleIndex() const { return triangleIndex_; }
  void SetTriangleIndex(uint32_t index) { triangleIndex_ = index; }
  float GetTriangleU() const { return u_; }
  void SetTriangleU(float u) { u_ = u; }
  float GetTriangleV() const { return v_; }
  void SetTriangleV(float v) { v_ = v; }
  void SetFrontFace(bool front) { frontFace_ = front; }
  bool IsFrontFace() const override { return frontFace_; }
  KvTriangulationObject* GetTriangulationObject() const;  ///< null when something else was hit

  void Reset() override;

 private:
  uint32_t triangle_ = 0xFFFFFFFF;
  uint32_t triangleIndex_ = 0xFFFFFFFF;
  float u_ = -1;
  float v_ = -1;
  bool frontFace_ = false;
};
