#pragma once

#include "view3d/scenegraph/PickInfo.h"

class KvHermiteSplineObject;
class KvPolylineObject;
struct KvPolylineVertex;

/// A segment of a line that was hit.
class KvPickInfoPolyline : public KvPickInfo {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The vertex that starts the segment; it belongs to the polyline.
  KvPolylineVertex* GetSegment() const { return segment_; }
  void SetSegment(KvPolylineVertex* segment) { segment_ = segment; }
  uint32_t GetSegmentIndex() const { return segmentIndex_; }
  void SetSegmentIndex(uint32_t index) { segmentIndex_ = index; }
  /// Between ray and line, on the screen.
  float GetPixelDistance() const { return pixelDistance_; }
  void SetPixelDistance(float pixels) { pixelDistance_ = pixels; }
  /// Place along the segment, from 0 to 1.
  float GetSegmentFTime() const { return fTime_; }
  void SetSegmentFTime(float time) { fTime_ = time; }
  KvPolylineObject* GetPolylineObject() const;            ///< null when something else was hit
  KvHermiteSplineObject* GetHermiteSplineObject() const;  ///< likewise

  void Reset() override;

 private:
  KvPolylineVertex* segment_ = nullptr;
  uint32_t segmentIndex_ = 0xFFFFFFFF;
  float pixelDistance_ = 0;
  float fTime_ = 0;
};
