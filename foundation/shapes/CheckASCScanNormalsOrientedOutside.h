#pragma once

#include <vector>

#include "foundation/base/Algorithm.h"
#include "foundation/math/Vector.h"

/// Whether the normals of a scan point out of the body that its points enclose. Throws as Geometry::MakeDiscs does.
class KvMpCheckASCScanNormalsOrientedOutside : public KvMpAlgorithm {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  std::vector<CbVector3f> points, normals;  ///< one normal for each point
  bool result = false;

 protected:
  bool checkPreConditions() const override { return !points.empty() && normals.size() == points.size(); }
  void compute() override;
};
