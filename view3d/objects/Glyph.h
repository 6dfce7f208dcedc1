#pragma once

#include <cstdint>

#include "foundation/math/Transformation.h"

class KvSceneObject;

/// One instance of a glyph object's shape.
class KvGlyph {
 public:
  KvGlyph() = default;
  KvGlyph(const CbMatrix4Rf& placement, uint32_t attribute) : placement_(placement), attribute_(attribute) {}
  KvGlyph(const KvGlyph& other);             ///< the copy is not selected
  KvGlyph& operator=(const KvGlyph& other);  ///< the owner stays
  /// The flags do not count.
  bool operator==(const KvGlyph& other) const;

  const KvTransformation& GetTransformation() const { return placement_; }
  CbMatrix4Rf GetTransformationMatrix() const { return placement_.GetMatrix(); }
  /// These make the bounds of its object stale.
  void SetTransformationMatrix(const CbMatrix4Rf& matrix);
  void SetTranslation(const CbVector3f& translation);
  void SetScaling(float factor);

  /// Which entry of the object's material draws it.
  uint32_t GetAttribute() const { return attribute_; }
  void SetAttribute(uint32_t attribute) { attribute_ = attribute; }
  /// The caller's tag; never owned.
  const void* GetUserPointer() const { return user_; }
  void SetUserPointer(const void* user) { user_ = user; }
  void ReleaseUserPointer() { user_ = nullptr; }

  bool IsVisible() const { return visible_; }
  void SetVisible(bool visible) { visible_ = visible; }
  bool IsPickable() const { return pickable_; }
  void SetPickable(bool pickable) { pickable_ = pickable; }
  /// Chooses the second set of auto sizes.
  bool IsSelected() const { return selected_; }
  void SetSelected(bool selected) { selected_ = selected; }

  /// Without the user pointer and whether it is pickable.
  void Serialize(CbStreamWriteBinary& stream) const;
  void Serialize(CbStreamReadBinary& stream);

 private:
  friend class KvGlyphObject;

  void notifyMoved();

  KvSceneObject* owner_ = nullptr;
  KvTransformation placement_;
  uint32_t attribute_ = 0;
  const void* user_ = nullptr;
  bool visible_ = true, pickable_ = true, selected_ = false;
};
