#include "view3d/scenegraph/ClipPlaneAttributes.h"

#include <algorithm>

#include "foundation/base/StreamBinary.h"
#include "view3d/scenegraph/ClipPlaneObject.h"
#include "view3d/scenegraph/SceneGraph.h"

KvClipPlaneAttributes& KvClipPlaneAttributes::operator=(const KvClipPlaneAttributes& other) {
  for (uint32_t slot = 0; slot < c_slotCount; ++slot) planes_[slot] = other.planes_[slot].Get();
  clipOffset_ = other.clipOffset_;
  return *this;
}

bool KvClipPlaneAttributes::operator==(const KvClipPlaneAttributes& other) const {
  return planes_ == other.planes_ && clipOffset_ == other.clipOffset_;
}

void KvClipPlaneAttributes::AddClipPlane(KvClipPlaneObject& plane) {
  if (std::ranges::any_of(planes_, [&](const auto& slot) { return slot == &plane; })) return;
  const auto empty = std::ranges::find_if(planes_, [](const auto& slot) { return !slot; });
  if (empty != planes_.end()) *empty = &plane;
}

void KvClipPlaneAttributes::RemoveClipPlane(KvClipPlaneObject& plane) {
  for (auto& slot : planes_) {
    if (slot == &plane) slot = nullptr;
  }
}

void KvClipPlaneAttributes::GetClipPlane(const Graphics::CDevice& device, CbVector4f& equation, uint32_t slot) const {
  const KvSceneGraph* const graph = owner_.GetSceneGraph();
  if (graph && graph->IsClippingAllowed() && HasClipPlane(slot)) {
    equation = planes_[slot]->GetPlaneTransform(device, clipOffset_);
  }
}

void KvClipPlaneAttributes::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(clipOffset_);
}

void KvClipPlaneAttributes::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  clipOffset_ = stream.Read<float>();
  for (auto& slot : planes_) slot = nullptr;
}
