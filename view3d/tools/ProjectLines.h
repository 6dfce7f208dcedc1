#pragma once

#include <cstdint>
#include <memory>

#include "foundation/base/Algorithm.h"

class KvCamera;
class KvHermiteSplineObject;
struct KvHermiteSplineVertex;
class KvLineObject;
class KvPolyline3D;
struct KvPolylineVertex;
class KvTriangulationObject;

// Tools that lay lines onto the surface of an object, on the scene's thread. They borrow their inputs and leave the
// Update of the line's object to the caller. A vertex stays where it is when its ray misses the surface, meets it from
// behind, or would move it further than a maximum distance above 0. A missing start or end is that of the whole line.

/// In the flags of a polyline vertex or a control vertex: a projection has moved it.
inline constexpr uint32_t c_projectedVertex = 0x4000;

/// Moves vertices to the point that the camera sees at their place in the picture, and gives them the normal there.
/// Compute throws KvExceptionNotInvertible when the world matrix of either object is singular.
class KvFtProjectPolylineToTriangulation : public KvFtAlgorithm {
 public:
  enum EFlags : uint32_t { ConsiderClipPlanes = 2 };  ///< what they cut away is passed through

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The polyline and the distance count in the coordinates of the line object.
  void SetInput(const KvLineObject& lineObject, std::shared_ptr<KvPolyline3D> polyline, KvTriangulationObject& surface,
                const KvCamera& camera, float maxDistance);
  void SetParameters(const KvPolylineVertex* start, const KvPolylineVertex* end);
  uint32_t GetFlags() const { return flags_; }
  void SetFlags(uint32_t flags) { flags_ = flags; }

  using KvFtAlgorithm::Compute;
  static bool Compute(const KvLineObject& lineObject, std::shared_ptr<KvPolyline3D> polyline,
                      KvTriangulationObject& surface, const KvCamera& camera, float maxDistance,
                      const KvPolylineVertex* start, const KvPolylineVertex* end);

 protected:
  bool checkPreConditions() const override { return polyline_ != nullptr; }
  void compute() override;

 private:
  uint32_t flags_ = 0;
  const KvLineObject* lineObject_ = nullptr;
  std::shared_ptr<KvPolyline3D> polyline_;
  KvTriangulationObject* surface_ = nullptr;
  const KvCamera* camera_ = nullptr;
  float maxDistance_ = 0;
  const KvPolylineVertex *start_ = nullptr, *end_ = nullptr;
};

/// Moves vertices along their normals, which they keep; those without a normal stay.
class KvFtProjectPolylineInNormalDir : public KvFtAlgorithm {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The polyline counts in the coordinates of the surface. Each ray starts that far out along the normal.
  void SetInput(KvPolyline3D& polyline, KvTriangulationObject& surface, float offset, float maxDistance);
  void SetParameters(const KvPolylineVertex* start, const KvPolylineVertex* end);

  using KvFtAlgorithm::Compute;
  static bool Compute(KvPolyline3D& polyline, KvTriangulationObject& surface, float offset, float maxDistance,
                      const KvPolylineVertex* start, const KvPolylineVertex* end);

 protected:
  bool checkPreConditions() const override { return polyline_ != nullptr; }
  void compute() override;

 private:
  KvPolyline3D* polyline_ = nullptr;
  KvTriangulationObject* surface_ = nullptr;
  float offset_ = 0, maxDistance_ = 0;
  const KvPolylineVertex *start_ = nullptr, *end_ = nullptr;
};

/// Projects the subdivision of a spline with one of these two, and moves the control vertices along. A segment reaches
/// from its control vertex up to, not including, the next: the last vertex of an open spline stays, unless it is named
/// as the end. Compute holds the spline's lock, and throws CbException when there is no spline.
class KvFtProjectHermiteSplineSegmentsToMesh : public KvFtAlgorithm {
 public:
  enum EFlags : uint32_t { ConsiderClipPlanes = 1 };  ///< along viewing rays
  enum class EMode : uint32_t { ViewingRays = 0, Normals = 1 };

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetInput(KvHermiteSplineObject& splineObject, KvTriangulationObject& surface, const KvCamera& camera);
  /// Start and end name the first and the last segment.
  void SetParameters(EMode mode, float maxDistance, const KvHermiteSplineVertex* start,
                     const KvHermiteSplineVertex* end);
  uint32_t GetFlags() const { return flags_; }
  void SetFlags(uint32_t flags) { flags_ = flags; }

  using KvFtAlgorithm::Compute;
  static bool Compute(KvHermiteSplineObject& splineObject, KvTriangulationObject& surface, const KvCamera& camera,
                      EMode mode, float maxDistance, const KvHermiteSplineVertex* start,
                      const KvHermiteSplineVertex* end);

 protected:
  bool checkPreConditions() const override { return splineObject_ != nullptr; }
  void compute() override;

 private:
  uint32_t flags_ = 0;
  KvHermiteSplineObject* splineObject_ = nullptr;
  KvTriangulationObject* surface_ = nullptr;
  const KvCamera* camera_ = nullptr;
  EMode mode_ = EMode::ViewingRays;
  float maxDistance_ = 0;
  const KvHermiteSplineVertex *start_ = nullptr, *end_ = nullptr;
};
