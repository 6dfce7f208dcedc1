#include "view3d/objects/Glyph.h"

#include "foundation/base/StreamBinary.h"
#include "view3d/scenegraph/SceneObject.h"

KvGlyph::KvGlyph(const KvGlyph& other) {
  *this = other;
  selected_ = false;
}

KvGlyph& KvGlyph::operator=(const KvGlyph& other) {
  placement_ = other.placement_;
  attribute_ = other.attribute_;
  user_ = other.user_;
  visible_ = other.visible_;
  pickable_ = other.pickable_;
  selected_ = other.selected_;
  notifyMoved();
  return *this;
}

bool KvGlyph::operator==(const KvGlyph& other) const {
  return GetTransformationMatrix() == other.GetTransformationMatrix() && attribute_ == other.attribute_ &&
         user_ == other.user_;
}

void KvGlyph::SetTransformationMatrix(const CbMatrix4Rf& matrix) {
  placement_ = matrix;
  notifyMoved();
}

void KvGlyph::SetTranslation(const CbVector3f& translation) {
  placement_.SetTranslation(translation);
  notifyMoved();
}

void KvGlyph::SetScaling(float factor) {
  if (placement_.GetScaling() == CbVector3f{factor, factor, factor}) return;  // auto size sets it for every picture
  placement_.SetScaling(factor);
  notifyMoved();
}

void KvGlyph::notifyMoved() {
  if (owner_) owner_->InvalidateBounds();
}

void KvGlyph::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(1);
  stream.Write(placement_);
  stream.Write(attribute_);
  stream.Write(visible_);
  stream.Write(selected_);
}

void KvGlyph::Serialize(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(1);
  placement_ = stream.Read<KvTransformation>();
  attribute_ = stream.Read<uint32_t>();
  visible_ = stream.Read<bool>();
  if (version >= 1) selected_ = stream.Read<bool>();
}
