#pragma once

#include "foundation/shapes/Plane.h"
#include "view3d/scenegraph/GroupObject.h"

class KvTriangulationObject;

/// Shows a plane, a half plane or a strip as a patch with its bounding lines and, if wanted, an arrow along its normal.
///
/// The members are made once and do not follow the region. Any other region, and one whose bounding plane does not cut
/// its plane, gives an empty group.
class KvPlaneObject : public KvGroupObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvPlaneObject();  ///< empty, to be read
  /// The patch reaches `size` far from the point nearest to the origin, in each direction that has no bound. That of a
  /// whole plane is moved by `centre`, in the coordinates of KvPlane::GetTransformationToXY.
  KvPlaneObject(const KvPlanarRegion& region, float size, const CbVector2f& centre, bool withArrow);
  KvPlaneObject(const KvPlanarRegion& region, float size, bool withArrow)
      : KvPlaneObject(region, size, {}, withArrow) {}
  ~KvPlaneObject() override;

  /// The patch. Throws CbException when there is none, or it has been destroyed.
  KvTriangulationObject& GetTriangulationObject() const;

 protected:
  void onMembersRead() override;

 private:
  void appendLine(const QString& name, const CbVector3f& from, const CbVector3f& to);

  KvObservablePointerWeak<KvTriangulationObject> patch_;
};
