#pragma once

#include <cstdint>
#include <vector>

#include "foundation/shapes/RegionTriangulation.h"

/// Names the triangles that IsTriangleInside accepts, by rising index; this class names all. Call SetTriangulation,
/// StartTriangleIteration, GetNextTriangle until it answers false, and StopTriangleIteration.
class KvTriObjRegionOpBase {
 public:
  virtual ~KvTriObjRegionOpBase() = default;

  /// Borrowed; it must not change during an iteration.
  void SetTriangulation(const Geometry::CTriangulation& triangulation) { triangulation_ = &triangulation; }

  virtual bool IsTriangleInside(uint32_t /*triangle*/) const { return true; }
  /// Throws CbExceptionPreconditionViolation without a triangulation.
  virtual void StartTriangleIteration();
  /// False at the end and outside an iteration; then the argument stays.
  virtual bool GetNextTriangle(uint32_t& triangle);
  virtual void StopTriangleIteration() { next_ = end_ = 0; }

 protected:
  const Geometry::CTriangulation& getTriangulation() const { return *triangulation_; }

 private:
  const Geometry::CTriangulation* triangulation_ = nullptr;
  uint32_t next_ = 0, end_ = 0;
};

/// The triangles of a region; none without one.
class KvTriObjRegionOpRegion : public KvTriObjRegionOpBase {
 public:
  void SetRegion(const Geometry::CTriangleRegion& region) { region_ = &region; }  ///< borrowed

  bool IsTriangleInside(uint32_t triangle) const override { return region_ && region_->IsInside(triangle); }

 private:
  const Geometry::CTriangleRegion* region_ = nullptr;
};

/// The triangles with a corner whose attribute "color" is not the reference colour; all without that attribute.
class KvTriObjRegionOpVertexColor : public KvTriObjRegionOpBase {
 public:
  KvColorRGBA m_referenceColor = KvColorRGBA::c_WHITE;

  bool IsTriangleInside(uint32_t triangle) const override;
  void StartTriangleIteration() override;

 protected:
  bool isVertexInside(uint32_t vertex) const { return !colors_ || (*colors_)[vertex] != m_referenceColor; }

 private:
  const std::vector<KvColorRGBA>* colors_ = nullptr;
};
