#pragma once

#include <map>

#include "foundation/base/Color.h"
#include "view3d/markers/RingObject.h"
#include "view3d/objects/GlyphObject.h"

/// A ring with balls on it that can be picked and turned. Angles are radians from 0 to 2π, counter-clockwise about the
/// normal. Until the direction of angle 0 is set, all handles sit in the centre.
class KvRingObjectWithHandles : public KvRingObject {
 public:
  KvRingObjectWithHandles() { setUpGlyphs(); }

  /// Returns its id; none is given twice.
  uint32_t AddHandle(float angle, KvColorRGBA color, KvColorRGBA selectedColor);
  void RemoveHandle(uint32_t id);

  /// It has one glyph for each handle.
  KvGlyphObject& GetHandleGlyphObject() const { return *glyphs_; }
  /// For the user pointer of one of those glyphs.
  static float GetHandleAngleFromGlyphUserPointer(const void* pointer) {
    return static_cast<const SHandle*>(pointer)->angle;
  }

  /// Both directions are those of the world. The one that is set is projected into the plane of the ring.
  void SetZeroAngleDirectionForHandles(const CbVector3f& direction);
  CbVector3f GetDirectionFromAngle(float angle) const;

  /// One step of a drag. The direction, in the ring's own axes, leads to the mouse. `angle` is that of the step before
  /// and becomes that of the direction; all handles turn by the difference.
  void RotateHandleUser(const CbVector3f& direction, float& angle);

 protected:
  void setTranslation(const CbVector3f& translation) override;
  void updateRingObject(bool rebuild) override;
  void onMembersRead() override;

 private:
  struct SHandle {
    float angle;
    uint32_t attribute;  // shared by all with the same colours
    KvColorRGBA color, selectedColor;
  };

  void setUpGlyphs();
  void addGlyph(const SHandle& handle);
  void updateHandles();

  KvObservablePointerWeak<KvGlyphObject> glyphs_;
  std::map<uint32_t, SHandle> handles_;  // the glyphs point at them
  uint32_t nextId_ = 0;
  CbVector3f zeroDirection_;
};
