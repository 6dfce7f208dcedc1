#pragma once

#include <memory>
#include <span>
#include <vector>

#include "foundation/base/Color.h"
#include "view3d/scenegraph/GroupObject.h"

class KvPolyline3D;
class KvPolylineObject;
class KvPropertyPhong;

/// The contour of a cut through an object, as lines that cannot be picked; its owner computes them.
///
/// It takes the transformation of the clipped object's group, so it stands beside that group. It is drawn only while
/// the clipped object is visible and has a group.
class KvClipLinesObject : public KvGroupObject {
 public:
  static const CbRTTI RTTI;

  KvClipLinesObject();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Borrowed, and forgotten when it is destroyed.
  void setClippedObject(KvSceneObject* object) { clippedObject_ = object; }
  /// Shows copies of the polylines that have gone through the matrix and then moved by z-shift x direction.
  void AssertPolylines(std::span<const KvPolyline3D> polylines, const CbMatrix4Rf& matrix, const CbVector3f& direction);
  /// Keeps only the first contour object, emptied.
  void ResetPolylines();

  void SetColor(KvColorRGBA color);
  void SetWidth(float width);
  /// Lifts the lines off the cut, from the next AssertPolylines on.
  void SetZShift(float shift) { zShift_ = shift; }
  float GetZShift() const { return zShift_; }

  int32_t BeginDraw(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;

 protected:
  void onMembersRead() override;

 private:
  std::vector<KvPolylineObject*> getContours() const;
  void addContour(size_t index);

  std::shared_ptr<KvPropertyPhong> property_;  // of all contours
  float zShift_ = -0.8f;
  float width_ = 2;
  KvObservablePointerWeak<KvSceneObject> clippedObject_;
};
