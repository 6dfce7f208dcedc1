#include "view3d/textures/TextureObject.h"

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Exception.h"

using namespace Graphics;

const CbRTTI KvTextureObject::RTTI{"KvTextureObject", {&KvSceneObject::RTTI}};

KvTextureObject::KvTextureObject(EFormat format) : format_(format) {
  Unobserve(GetTransformation(), EMessage::Changed);  // moving a texture changes no bounds
}

void KvTextureObject::SetBorderColor(KvColorRGBA color, bool hasBorderColor) {
  borderColor_ = color;
  hasBorderColor_ = hasBorderColor;
}

bool KvTextureObject::hasPlainTexels() const {
  return GetTexelSize(format_) == sizeof(uint8_t) || GetTexelSize(format_) == sizeof(uint32_t);
}

int32_t KvTextureObject::initWith(CDevice& device, const std::function<void()>& create) {
  try {
    create();
  } catch (const CException& failure) {
    Release();
    if (failure.kind == CException::DeviceLost) throw;
    return E_FAIL;
  }
  return KvSceneObject::Init(device);
}

void KvTextureObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvSceneObject::Serialize(stream);
  stream.Write(static_cast<uint32_t>(format_));
  stream.Write(static_cast<uint32_t>(filter_));
  stream.Write(static_cast<uint32_t>(wrapMode_));
  stream.Write(borderColor_);
  stream.Write(hasBorderColor_);
}

void KvTextureObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvSceneObject::Serialize(stream);
  const auto format = static_cast<EFormat>(stream.Read<uint32_t>());
  const auto filter = static_cast<ETextureFilter>(stream.Read<uint32_t>());
  const auto wrapMode = static_cast<ETextureWrapMode>(stream.Read<uint32_t>());
  const bool isFilterKnown = filter == ETextureFilter::Point || filter == ETextureFilter::Linear;
  if (GetTexelSize(format) == 0 || !isFilterKnown || wrapMode > ETextureWrapMode::BorderMirrored) {
    throw CbExceptionStream("A texture has an unknown format or way of sampling.");
  }
  format_ = format;
  filter_ = filter;
  wrapMode_ = wrapMode;
  borderColor_ = stream.Read<KvColorRGBA>();
  hasBorderColor_ = stream.Read<bool>();
}
