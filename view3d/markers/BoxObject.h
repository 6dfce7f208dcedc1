#pragma once

#include <array>
#include <memory>
#include <set>
#include <vector>

#include "foundation/base/Color.h"
#include "view3d/markers/MarkerGroup.h"
#include "view3d/render/ShaderProperty.h"

/// A box along the axes around other objects, with a colour and a place for a marker on each side. Derived classes
/// bring the markers. Box and objects are meant to have the same father.
class KvBoxObject : public KvMarkerGroup {
 public:
  /// They face +z, -z, -x, +x, -y and +y.
  enum class ESide : uint32_t { Top, Bottom, Front, Back, Left, Right };
  enum class EBoundsMode : int32_t { VisibleObjects = 0, AllObjects = 1 };

  static constexpr std::array c_sides{ESide::Top, ESide::Bottom, ESide::Front, ESide::Back, ESide::Left, ESide::Right};
  static const CbRTTI RTTI;

  explicit KvBoxObject(EBoundsMode mode = EBoundsMode::VisibleObjects);
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The objects are borrowed; destroyed ones do not count any more. One that was added twice must be removed twice.
  /// Boxes that measure this one in turn do not count. A group that holds this box, or one of those, counts without the
  /// boxes in it.
  void AddObject(KvSceneObject& object);
  void RemoveObject(KvSceneObject& object);

  KvColorRGBA GetColor(ESide side) const { return getProperty(side)->GetColorDiffuse(); }
  void SetColor(ESide side, KvColorRGBA color) { getProperty(side)->SetColorDiffuse(color); }
  float GetInflateFactor() const { return inflateFactor_; }
  void SetInflateFactor(float factor) { inflateFactor_ = factor; }
  /// In radians, of the markers on the four upright sides.
  float GetTiltFactor() const { return tilt_; }
  void SetTiltFactor(float angle) { tilt_ = angle; }
  /// Only its size counts.
  void SetMinBoundingBox(const KvBoundingBox3D& box);
  void SetVisibleWithoutObjects(bool visible) { isVisibleWithoutObjects_ = visible; }

  /// Around the objects, and at least of the minimum size. Drawing markers leaves the inflated box.
  void ComputeBoundingBox() override;
  void ComputeBoundingSphere() override;

 protected:
  const std::shared_ptr<KvPropertyPhong>& getProperty(ESide side) const { return properties_.at(size_t(side)); }
  /// Gives a marker's attribute the colour of the side, selected or not.
  void useProperty(KvSceneObject& marker, uint32_t attribute, ESide side) const;

  /// Measures the objects anew and inflates the result. Not valid when the markers are to be hidden.
  KvBoundingBox3D measureForMarkers();
  /// From a marker in the xy plane, seen from -z with y up, to the middle of a side, seen from outside.
  CbMatrix4Rf getSideFrame(ESide side, const KvBoundingBox3D& box) const;

 private:
  /// Whether the object's size follows from that of this box. `asked` are the boxes that were looked at.
  bool determines(const KvSceneObject& object, std::set<const KvBoxObject*>& asked) const;
  /// In the space of the object's father.
  KvBoundingBox3D measure(KvSceneObject& object, bool withoutBoxes) const;

  EBoundsMode mode_;
  float inflateFactor_ = 1.1f, tilt_ = 0;
  std::vector<KvObservablePointerWeak<KvSceneObject>> measured_;
  KvBoundingBox3D minimumBox_{{0, 0, 0}, {400, 400, 200}};
  bool hasObjects_ = false, isVisibleWithoutObjects_ = true;
  std::array<std::shared_ptr<KvPropertyPhong>, c_sides.size()> properties_;
};
