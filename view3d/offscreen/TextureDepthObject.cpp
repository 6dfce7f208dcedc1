#include "view3d/offscreen/TextureDepthObject.h"

#include <algorithm>
#include <cstring>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"
#include "view3d/offscreen/OffscreenPass.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/scenegraph/VisualTransforms.h"

using namespace Graphics;

const CbRTTI KvTextureDepthObject::RTTI{
    "KvTextureDepthObject", {&KvTextureObject::RTTI}, CreateObject<KvTextureDepthObject>};

namespace {

constexpr EMessage c_changes[] = {EMessage::Destroyed, EMessage::Changed, EMessage::Moved,
                                  EMessage::AttributeVisibility};

}  // namespace

KvTextureDepthObject::KvTextureDepthObject(uint32_t width, uint32_t height)
    : KvTextureObject(EFormat::R32F), width_(width), height_(height) {
  addOwnedPart(effect_);
}

std::shared_ptr<CTexture2D> KvTextureDepthObject::Get() const { return target_ ? target_->GetTexture() : nullptr; }

void KvTextureDepthObject::SetCullMode(ECullMode mode) {
  if (mode == effect_.GetCullMode()) return;
  effect_.SetCullMode(mode);
  SetDirty();
}

void KvTextureDepthObject::SetDirty(bool dirty) {
  isDirty_ = dirty;
  if (!dirty) drawnCamera_ = camera_;
}

// Objects

void KvTextureDepthObject::AddDepthObject(KvSceneObject& object) {
  if (!objects_.try_emplace(&object, SDepthObjectData{visualTransforms_.get(), isFull_}).second) return;
  for (const EMessage message : c_changes) Observe(object, message);
  SetDirty();
  NotifyObservers(EMessage::Changed);
}

void KvTextureDepthObject::RemoveDepthObject(const KvSceneObject& object) {
  if (const auto entry = objects_.extract(const_cast<KvSceneObject*>(&object))) Unobserve(*entry.key());
  SetDirty();
}

void KvTextureDepthObject::RemoveAllDepthObjects() {
  for (const auto& [object, placement] : objects_) Unobserve(*object);
  objects_.clear();
  SetDirty();
}

KvSceneObjectList KvTextureDepthObject::GetDepthObjects() const {
  KvSceneObjectList list;
  for (const auto& [object, placement] : objects_) list.push_back(object);
  return list;
}

void KvTextureDepthObject::Update(KvObservable& sender, EMessage message, void* data) {
  const auto entry = std::ranges::find_if(objects_, [&](const auto& other) { return other.first == &sender; });
  if (entry == objects_.end()) return KvTextureObject::Update(sender, message, data);
  if (message == EMessage::Destroyed) objects_.erase(entry);
  SetDirty();
  NotifyObservers(EMessage::Changed);
}

void KvTextureDepthObject::UpdateVisualTransforms(std::shared_ptr<const KvVisualTransforms> transforms) {
  setPlacement(std::move(transforms), false);
}

void KvTextureDepthObject::setPlacement(std::shared_ptr<const KvVisualTransforms> transforms, bool full) {
  visualTransforms_ = std::move(transforms);
  isFull_ = full;
  for (auto& [object, placement] : objects_) placement = {visualTransforms_.get(), isFull_};
  SetDirty();
}

// Device

int32_t KvTextureDepthObject::Init(CDevice& device) {
  SetDirty();
  initWith(device, [&] {
    if (!target_) target_ = device.CreateRenderTarget(width_, height_, EFormat::R32F);
  });
  return 0;  // also after a failure: the scene can be shown without the texture
}

int32_t KvTextureDepthObject::Draw(CDevice& device, bool /*transparentPass*/) {
  if (!GetSceneGraph()) return 0;
  EnsureInit(device);
  if (!IsDirty() || !target_) return 0;

  // Not kept: most of these textures are drawn once and used for a long time.
  const std::shared_ptr<CDepthStencil> depths = device.CreateDepthStencil(width_, height_, EDepthFormat::Depth32F);
  KvOffscreenPass pass(device, *GetSceneGraph(), camera_);
  pass.Begin(target_.get(), *depths, {1, 1, 1, 1});
  bool isComplete = true;
  for (const auto& [object, placement] : objects_) {
    object->EnsureInit(device);
    if (object->GetForceInit()) {
      isComplete = false;
      continue;
    }
    pass.DrawShape(
        *object,
        KvVisualTransforms::ComputeCoordTransformLocalToWorld(*object, placement.visualTransforms, placement.full),
        effect_);
  }
  SetDirty(!isComplete);
  return 0;
}

KvField2D<float> KvTextureDepthObject::ReadDepths(CDevice& device) {
  Draw(device, false);
  if (!target_) throw CbException("The depth texture could not be drawn.");
  KvField2D<float> depths(static_cast<int>(width_), static_cast<int>(height_), 1);
  std::memcpy(depths.GetValues().data(), device.ReadTexels(*Get()).data(), depths.GetValues().size() * sizeof(float));
  return depths;
}

int32_t KvTextureDepthObject::Release() {
  SetDirty();
  target_ = nullptr;
  return KvTextureObject::Release();
}
