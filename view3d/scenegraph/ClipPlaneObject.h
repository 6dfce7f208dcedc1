#pragma once

#include <vector>

#include "foundation/shapes/Plane.h"
#include "view3d/scenegraph/SceneObject.h"

/// A plane n·x = d that cuts objects: what lies on the side to which n points stays. It draws nothing itself.
///
/// The picture follows the objects' clip-plane attributes. Picks follow the plane's list of clipped objects, and only
/// of planes among the view items. So a cut takes three steps:
///
///     auto& plane = graph.AppendViewItem(std::make_unique<KvClipPlaneObject>(KvPlane({0, 0, 1}, 5)));
///     object.GetClipPlaneAttributes().AddClipPlane(plane);
///     plane.AddClippedObject(&object);
class KvClipPlaneObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;

  explicit KvClipPlaneObject(const KvPlane& plane = {});

  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetPlane(const KvPlane& plane) { plane_ = plane; }
  const KvPlane& GetPlane() const { return plane_; }
  /// The plane in the world or in the space of that view. Throws KvExceptionNotInvertible.
  KvPlane GetPlane(const CbMatrix4Rf& view, bool inWorldSpace) const;
  /// Otherwise the plane is given in the camera's space and moves with it.
  void SetWorldSpace(bool isWorldSpace) { isWorldSpace_ = isWorldSpace; }
  bool IsWorldSpace() const { return isWorldSpace_; }
  void SetConsiderPicking(bool consider) { isPickingConsidered_ = consider; }
  bool IsPickingConsidered() const { return isPickingConsidered_; }

  /// The objects are borrowed and forgotten when they are destroyed.
  void AddClippedObject(KvSceneObject* object);
  void RemoveClippedObject(const KvSceneObject* object);
  bool IsClippedObject(const KvSceneObject* object) const;

  /// The plane in the device's clip space: a vertex stays where its dot product with the clip position is not negative.
  /// For a plane in view space a view matrix may be given in place of the device's; the offset is not used then.
  CbVector4f GetPlaneTransform(const Graphics::CDevice& device, float offset, const CbMatrix4Rf* view = nullptr) const;
  /// Whether the hit lies on a clipped object, in the part that is cut away with that object's offset.
  bool IsClipped(const KvPickInfo& hit, const KvCamera& camera) const;

 private:
  KvPlane plane_;
  bool isPickingConsidered_ = true;
  bool isWorldSpace_ = true;
  std::vector<KvObservablePointerWeak<KvSceneObject>> clippedObjects_;
};
