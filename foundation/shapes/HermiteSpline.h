#pragma once

#include <list>

#include "foundation/shapes/BoundingBox3D.h"
#include "foundation/shapes/BoundingSphere.h"
#include "foundation/shapes/Polyline3D.h"

struct KvHermiteSplineVertex {
  enum class EContinuity : uint32_t { Corner = 0, Smooth = 1 };
  /// Flags that have the vertex shown as a dot.
  static constexpr uint32_t c_largeDot = 0x800, c_mediumDot = 0x1000, c_smallDot = 0x2000;

  CbVector3f position;
  CbVector3f normal;  ///< of the surface that the spline lies on, if any; the subdivision interpolates it
  EContinuity continuity = EContinuity::Smooth;
  uint32_t flags = 0;
  void* user = nullptr;                           ///< not stored
  KvPolylineVertex* subdivisionVertex = nullptr;  ///< set by the spline; valid while its subdivision is not dirty
};

/// A curve through control vertices, open or closed, and its subdivision: the polyline that stands for it.
///
/// Tangents follow Catmull-Rom, weighted by the lengths of the chords so that uneven spacing makes no loops. At corners
/// and at open ends they are the chords. The addresses of control vertices last as long as they are part of the spline.
class KvHermiteSpline : public IObject {
 public:
  using VertexList = std::list<KvHermiteSplineVertex>;

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvHermiteSpline() = default;
  KvHermiteSpline(const KvHermiteSpline& other) { *this = other; }
  KvHermiteSpline& operator=(const KvHermiteSpline& other);

  const VertexList& GetControlVertices() const { return vertices_; }
  uint32_t GetControlVertexCount() const { return uint32_t(vertices_.size()); }
  /// Both make the subdivision dirty. Whoever keeps the reference and writes to it later calls SetSubdivisionDirty.
  VertexList& ModifyControlVertices();
  KvHermiteSplineVertex& AppendControlVertex(
      const CbVector3f& position,
      KvHermiteSplineVertex::EContinuity continuity = KvHermiteSplineVertex::EContinuity::Smooth);

  bool IsClosed() const { return isClosed_; }
  void SetClosed(bool isClosed = true);
  /// No segment of the subdivision is longer, unless that takes more than 1,000 between two control vertices. Lengths
  /// that are not positive are ignored.
  float GetMaxSubdivisionLength() const { return maxSubdivisionLength_; }
  void SetMaxSubdivisionLength(float length);

  /// Computed anew when it is dirty. A vertex that stands for a control vertex points to it with `user`. It may be
  /// changed, to lay it onto a surface for example, as long as those vertices stay; changes last until it is dirty.
  KvPolyline3D& GetSubdivision();
  /// For readers, who must write nothing: a copy of the same, computed for them alone when it is dirty.
  KvPolyline3D CopySubdivision() const;
  bool IsSubdivisionDirty() const { return isDirty_; }
  /// False keeps the subdivision although control vertices were moved. Vertices must not have come or gone.
  void SetSubdivisionDirty(bool isDirty) { isDirty_ = isDirty; }
  /// Computes the subdivision now, dirty or not.
  void ReParametrizeControlPolygon();

  /// Around the subdivision.
  KvBoundingBox3D ComputeBoundingBox() const;
  KvBoundingSphere ComputeBoundingSphere() const;

  /// With the subdivision, unless that is dirty. Reading refuses numbers that are not finite.
  virtual void Serialize(CbStreamWriteBinary& stream) const;
  virtual void Serialize(CbStreamReadBinary& stream);

 private:
  KvPolyline3D subdivide() const;
  /// For each control vertex the index of its vertex in the subdivision.
  std::vector<uint32_t> getSubdivisionIndices() const;
  /// Lets both kinds of vertices point to each other. False unless the indices rise and lie in the subdivision.
  bool link(const std::vector<uint32_t>& indices);

  VertexList vertices_;
  bool isClosed_ = false;
  float maxSubdivisionLength_ = 0.5f;
  KvPolyline3D subdivision_;
  bool isDirty_ = false;
};
