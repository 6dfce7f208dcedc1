#include "view3d/markers/RingObjectWithHandles.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/math/Pi.h"
#include "view3d/markers/MarkerProperties.h"
#include "view3d/render/Material.h"

namespace {

constexpr float c_sizePerThickness = 8;

float Wrap(float angle) { return angle - 2 * c_pi * std::floor(angle / (2 * c_pi)); }

CbMatrix4Rf TurnAboutNormal(float angle) { return CbMatrix4Rf::CreateRotation({0, 0, 1}, angle); }

}  // namespace

void KvRingObjectWithHandles::setUpGlyphs() {
  findOrMakeMember(glyphs_, "handles", [] {
    return std::make_unique<KvGlyphObject>(Geometry::EPrimitiveType::Sphere);
  }).RemoveAllGlyphInstances();
  for (const auto& [id, handle] : handles_) addGlyph(handle);
  updateHandles();
}

void KvRingObjectWithHandles::onMembersRead() {
  KvRingObject::onMembersRead();
  setUpGlyphs();
}

void KvRingObjectWithHandles::addGlyph(const SHandle& handle) {
  if (!glyphs_->GetMaterial(eOS_Normal).GetProperty(handle.attribute)) {
    glyphs_->GetMaterial(eOS_Normal).SetProperty(handle.attribute, MakeDiffuseProperty(handle.color));
    glyphs_->GetMaterial(eOS_Selected).SetProperty(handle.attribute, MakeDiffuseProperty(handle.selectedColor));
  }
  std::vector<uint32_t>& attributes = glyphs_->GetAttributes().GetAttributeList();
  if (std::ranges::count(attributes, handle.attribute) == 0) attributes.insert(attributes.begin(), handle.attribute);
  glyphs_->AddGlyphInstance({CbMatrix4Rf(), handle.attribute}).SetUserPointer(&handle);
}

uint32_t KvRingObjectWithHandles::AddHandle(float angle, KvColorRGBA color, KvColorRGBA selectedColor) {
  const auto alike = std::ranges::find_if(handles_, [&](const auto& entry) {
    return entry.second.color == color && entry.second.selectedColor == selectedColor;
  });
  const uint32_t id = nextId_++, attribute = alike == handles_.end() ? id : alike->second.attribute;
  addGlyph(handles_[id] = {Wrap(angle), attribute, color, selectedColor});
  updateHandles();
  return id;
}

void KvRingObjectWithHandles::RemoveHandle(uint32_t id) {
  const auto found = handles_.find(id);
  if (found == handles_.end()) return;
  const uint32_t attribute = found->second.attribute;
  glyphs_->GetGlyphList().remove_if([&](const KvGlyph& glyph) { return glyph.GetUserPointer() == &found->second; });
  handles_.erase(found);

  if (std::ranges::any_of(handles_, [&](const auto& entry) { return entry.second.attribute == attribute; })) return;
  for (const EObjectState state : {eOS_Normal, eOS_Selected})
    glyphs_->GetMaterial(state).SetProperty(attribute, nullptr);
  std::erase(glyphs_->GetAttributes().GetAttributeList(), attribute);
}

void KvRingObjectWithHandles::SetZeroAngleDirectionForHandles(const CbVector3f& direction) {
  zeroDirection_ =
      GetWorldRotation().GetInverse().TransformDirection(GetPlane().ProjectDirection(direction).GetNormalized());
  updateHandles();
}

CbVector3f KvRingObjectWithHandles::GetDirectionFromAngle(float angle) const {
  return (TurnAboutNormal(angle) * GetWorldRotation()).TransformDirection(zeroDirection_).GetNormalized();
}

void KvRingObjectWithHandles::RotateHandleUser(const CbVector3f& direction, float& angle) {
  const float reached = Wrap(std::atan2(Cross(zeroDirection_, direction).z, Dot(zeroDirection_, direction)));
  const float turn = reached - std::exchange(angle, reached);
  for (auto& [id, handle] : handles_) handle.angle = Wrap(handle.angle + turn);
  updateHandles();
}

void KvRingObjectWithHandles::updateHandles() {
  const CbMatrix4Rf atZero = CbMatrix4Rf::CreateScaling(CbVector3f{1, 1, 1} * (c_sizePerThickness * getThickness())) *
                             CbMatrix4Rf::CreateTranslation(zeroDirection_ * GetRadius());
  for (KvGlyph& glyph : glyphs_->GetGlyphList()) {
    if (const void* const handle = glyph.GetUserPointer()) {
      glyph.SetTransformationMatrix(atZero * TurnAboutNormal(GetHandleAngleFromGlyphUserPointer(handle)));
    }
  }
}

void KvRingObjectWithHandles::setTranslation(const CbVector3f& translation) {
  KvRingObject::setTranslation(translation);
  glyphs_->SetTranslation(translation);
}

void KvRingObjectWithHandles::updateRingObject(bool rebuild) {
  KvRingObject::updateRingObject(rebuild);
  if (rebuild) updateHandles();
}
