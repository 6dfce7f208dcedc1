#include "view3d/controls/SceneControlMultiTextured.h"

#include <algorithm>
#include <cmath>

#include "view3d/controls/ControlSprite.h"

const CbRTTI KvSceneControlMultiTextured::RTTI{
    "KvSceneControlMultiTextured", {&KvSceneControlStatic::RTTI}, CreateObject<KvSceneControlMultiTextured>};

void KvSceneControlMultiTextured::AddTexture(uint32_t id, KvTexture2DObject* texture) {
  if (textures_.empty() && current_ == c_noTexture) current_ = id;
  textures_[id] = texture;
}

KvTexture2DObject* KvSceneControlMultiTextured::GetTexture(uint32_t id) const {
  const auto entry = textures_.find(id);
  return entry == textures_.end() ? nullptr : entry->second.Get();
}

void KvSceneControlMultiTextured::SetTextureScaling(const CbVector2f& scaling) {
  scaling_ = {std::clamp(scaling.x, 0.0f, 1.0f), std::clamp(scaling.y, 0.0f, 1.0f)};
}

int32_t KvSceneControlMultiTextured::Draw(Graphics::CDevice& device, bool transparentPass) {
  sizeToTextIfPending();
  if (KvTexture2DObject* const texture = GetTexture(current_)) {
    const auto scaled = [](int pixels, float part) {
      return std::max(std::round(static_cast<float>(pixels) * part), 1.0f);
    };
    const QSizeF size(scaled(GetSize().width(), scaling_.x), scaled(GetSize().height(), scaling_.y));
    SControlSprite{.texture = *texture, .offset = offset_, .size = size}.Draw(device, getSprites(), *this);
  }
  return KvSceneControlStatic::Draw(device, transparentPass);
}

bool KvSceneControlMultiTextured::isPixelTransparent(float u, float v) const {
  const KvTexture2DObject* const texture = GetTexture(current_);
  if (!texture) return true;
  if (texture->IsRenderTarget()) return false;

  const CbVector2f place{(u - static_cast<float>(offset_.x()) / static_cast<float>(GetSize().width())) / scaling_.x,
                         (v - static_cast<float>(offset_.y()) / static_cast<float>(GetSize().height())) / scaling_.y};
  const bool isInside = place.x >= 0 && place.x <= 1 && place.y >= 0 && place.y <= 1;
  if (!isInside) return !isHitOutsideTexture_;

  const QImage texels = texture->GetTexels();
  if (texels.isNull()) return true;
  const auto index = [](int count, float part) {
    return std::min(static_cast<int>(static_cast<float>(count) * part), count - 1);
  };
  return qAlpha(texels.pixel(index(texels.width(), place.x), index(texels.height(), place.y))) == 0;
}
