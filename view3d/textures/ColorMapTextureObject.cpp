#include "view3d/textures/ColorMapTextureObject.h"

#include <cmath>

#include "foundation/base/ColorMap.h"

const CbRTTI KvColorMapTextureObject::RTTI{
    "KvColorMapTextureObject", {&KvTexture2DObject::RTTI}, CreateObject<KvColorMapTextureObject>};

KvColorMapTextureObject::KvColorMapTextureObject(uint32_t width, bool borderTexels)
    : KvColorMapTextureObject(std::make_shared<KvColorTable>(width), width, borderTexels) {}

KvColorMapTextureObject::KvColorMapTextureObject(std::shared_ptr<KvColorTable> table, uint32_t width, bool borderTexels)
    : KvTexture2DObject(width, 1), table_(std::move(table)), hasBorderTexels_(borderTexels) {
  if (!table_) throw CbExceptionPreconditionViolation("A colour map needs a table.");
}

int32_t KvColorMapTextureObject::Init(Graphics::CDevice& device) {
  QImage& texels = GetTexelArray();
  const int border = hasBorderTexels_ ? 1 : 0, count = texels.width() - 2 * border;
  for (int i = 0; i < count; ++i) {
    const float value = std::lerp(table_->GetMin(), table_->GetMax(), float(i) / float(count));
    texels.setPixel(border + i, 0, table_->GetColorValue(value).value);
  }
  if (hasBorderTexels_ && !texels.isNull()) {
    texels.setPixel(0, 0, table_->GetUnderflowColor().value);
    texels.setPixel(texels.width() - 1, 0, table_->GetOverflowColor().value);
  }
  return KvTexture2DObject::Init(device);
}
