#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/base/Algorithm.h"
#include "foundation/shapes/BoundingBox3D.h"
#include "foundation/shapes/Triangulation.h"

class KvCamera;

/// Computes for each vertex how much of the sky is hidden from it: over 258 directions, the mean of the cosine with its
/// normal where something is in the way. A free vertex gets 0 and an enclosed one about 0.25.
///
/// It draws depth pictures with a device of its own, on any thread. Compute throws CbException when it gets none.
class KvMpTriangulationToAmbientOcclusionValues : public KvMpAlgorithm {
 public:
  using TriangulationPtr = std::shared_ptr<Geometry::CTriangulation>;

  enum EFlags : uint32_t {
    DirectInput = 1,  ///< works on the shared triangulation itself, with the normals that it has, and not on a copy
  };

  /// What is given by reference or plain pointer is borrowed until Compute. The first two keep the occluders.
  void SetInput(const Geometry::CTriangulation& triangulation, std::vector<float>& values);
  void SetInput(TriangulationPtr triangulation, std::vector<float>& values);
  /// Occluders hide, but get no values. May be null.
  void SetInput(TriangulationPtr triangulation, std::vector<float>& values,
                const std::vector<TriangulationPtr>* occluders);
  uint32_t GetFlags() const { return flags_; }
  void SetFlags(uint32_t flags) { flags_ = flags; }

 protected:
  bool checkPreConditions() const override { return (borrowed_ || shared_) && values_; }
  void compute() override;

  /// Appends the next count above the requested one of 6, 18, 66, 258, ... unit vectors, the same each time.
  static void generateUniforViewDirections(uint32_t requested, std::vector<CbVector3f>& directions);
  /// To see all of the box from that direction, in an orthographic view.
  static void setCamera(const CbVector3f& direction, const KvBoundingBox3D& box, KvCamera& camera);

 private:
  TriangulationPtr getWorkingTriangulation() const;

  uint32_t flags_ = 0;
  const Geometry::CTriangulation* borrowed_ = nullptr;
  TriangulationPtr shared_;
  std::vector<float>* values_ = nullptr;
  const std::vector<TriangulationPtr>* occluders_ = nullptr;
};
