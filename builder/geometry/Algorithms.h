#pragma once

// The computations of this folder as objects, for callers that know them by name only. Their records stand beside the
// functions that do the work, so that every program which links those has them.

#include <memory>

#include "builder/geometry/Orientation.h"
#include "builder/geometry/Supports.h"
#include "foundation/base/Algorithm.h"
#include "foundation/math/Pi.h"

/// Geometry::MakeDirections over the whole sphere.
class KvMpUniformPointsOnSphere : public KvMpAlgorithm {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  int count = 0;
  std::vector<CbVector3f> result;

 protected:
  bool checkPreConditions() const override { return count > 0; }
  void compute() override { result = Geometry::MakeDirections(count, c_pi); }
};

/// Geometry::ComputeOrientation.
class KvMpTriangulationToMillingOrientation : public KvMpAlgorithm {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  std::shared_ptr<const Geometry::CTriangulation> model;
  Geometry::SOrientationOptions options;
  CbMatrix4Rf result;

 protected:
  bool checkPreConditions() const override { return model != nullptr; }
  void compute() override { result = Geometry::ComputeOrientation(*model, options); }
};

/// Geometry::PlaceSupports.
class KvMpTriangulationToPrintSupportPlacement : public KvMpAlgorithm {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  std::shared_ptr<const Geometry::CTriangulation> model;
  CbMatrix4Rf pose;
  Geometry::SSupportOptions options;
  std::vector<Geometry::SSupportPoint> result;

 protected:
  bool checkPreConditions() const override { return model != nullptr; }
  void compute() override;
};
