#pragma once

#include "foundation/shapes/Plane.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/objects/GlyphObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/scenegraph/GroupObject.h"

/// A thin ring, if wanted with a disc in it and three arrows along its normal. The group's origin is the rotation
/// centre, so that a trackball turns the ring about that point. It is stored as a plain group.
///
/// Operations that need a member throw CbException when that has been destroyed.
class KvRingObject : public KvGroupObject {
 public:
  KvRingObject();

  /// In the father's coordinates. A radius that is not positive hides the ring.
  void SetRingObject(const CbVector3f& centre, const CbVector3f& rotationCentre, const CbVector3f& normal,
                     float radius);
  float GetRadius() const { return radius_; }
  void SetRingRadius(float radius);
  void SetRingThickness(float tubeRadius);
  void EnableArrow(bool enable);

  /// These two count from the next of the three setters above on.
  void SetRotationCenter(const CbVector3f& point) { rotationCentre_ = point; }
  void EnableDisc(bool enable) { isDiscEnabled_ = enable; }
  CbVector3f GetRotationCenter() const { return rotationCentre_; }

  /// Where the ring is now, in the world.
  CbVector3f GetCenter() const { return disc_->GetWorldXform().GetTranslation(); }
  CbVector3f GetNormal() const { return disc_->GetWorldRotation().GetRow(2); }
  KvPlane GetPlane() const { return {GetNormal(), GetCenter()}; }

  KvObservablePointerWeak<KvTriangulationObject> GetRingObject() const { return ring_; }
  KvObservablePointerWeak<KvTriangulationObject> GetDiscObject() const { return disc_; }
  KvObservablePointerWeak<KvGlyphObject> GetArrowObject() const { return arrows_; }

 protected:
  /// Moves the members within the group.
  virtual void setTranslation(const CbVector3f& translation);
  virtual void updateRingObject(bool rebuild);
  virtual void updateArrowGlyph();
  void onMembersRead() override { setUpMembers(); }
  float getThickness() const { return thickness_; }

 private:
  void setUpMembers();

  CbVector3f centre_, normal_{0, 0, 1}, rotationCentre_;
  float thickness_ = 0.01f, radius_ = 1;
  bool isDiscEnabled_ = true;
  KvObservablePointerWeak<KvTriangulationObject> disc_, ring_;
  KvObservablePointerWeak<KvPolylineObject> pickRing_;
  KvObservablePointerWeak<KvGlyphObject> arrows_;
};
