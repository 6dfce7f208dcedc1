#include "view3d/textures/Texture2DObject.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"

using namespace Graphics;

const CbRTTI KvTexture2DObject::RTTI{"KvTexture2DObject", {&KvTextureObject::RTTI}, CreateObject<KvTexture2DObject>};

namespace {

constexpr uint32_t c_longestStoredSide = 16384;  // every device can make that

}  // namespace

KvTexture2DObject::KvTexture2DObject(uint32_t width, uint32_t height, EFormat format, EUsage usage)
    : KvTextureObject(format), width_(width), height_(height), usage_(usage) {}

KvTexture2DObject::KvTexture2DObject(const QImage& picture)
    : KvTexture2DObject(uint32_t(std::max(picture.width(), 1)), uint32_t(std::max(picture.height(), 1))) {
  texels_ = picture.convertToFormat(QImage::Format_ARGB32);
  isPictureMissing_ = picture.isNull();
}

const std::shared_ptr<CTexture2D>& KvTexture2DObject::GetInitialized(CDevice& device) {
  EnsureInit(device);
  return texture_;
}

const std::shared_ptr<CRenderTarget>& KvTexture2DObject::GetRenderTarget() {
  isReadBackPending_ = renderTarget_ != nullptr;
  return renderTarget_;
}

uint32_t KvTexture2DObject::GetTexWidth() const { return texture_ ? texture_->GetWidth() : 0; }

uint32_t KvTexture2DObject::GetTexHeight() const { return texture_ ? texture_->GetHeight() : 0; }

void KvTexture2DObject::SetSize(uint32_t width, uint32_t height) {
  width_ = width;
  height_ = height;
}

void KvTexture2DObject::ResetSize(uint32_t width, uint32_t height) {
  Release();
  texels_ = {};
  isPictureMissing_ = false;
  SetSize(width, height);
}

bool KvTexture2DObject::IsMipMapsSupported() const { return width_ == height_ && std::has_single_bit(width_); }

QImage::Format KvTexture2DObject::getImageFormat() const {
  return GetTexelSize(GetFormat()) == sizeof(uint8_t) ? QImage::Format_Grayscale8 : QImage::Format_ARGB32;
}

QImage& KvTexture2DObject::updateTexels() const {
  if (!hasPlainTexels() || width_ == 0 || height_ == 0) return texels_ = {};
  if (isReadBackPending_ && texture_->GetHandle().IsDeviceAlive()) {
    const std::vector<std::byte> bytes = device_->ReadTexels(*texture_);
    texels_ = QImage(reinterpret_cast<const uchar*>(bytes.data()), int(GetTexWidth()), int(GetTexHeight()),
                     GetTexWidth() * GetTexelSize(GetFormat()), getImageFormat())
                  .copy();
    isReadBackPending_ = false;
  }
  const QRect all(0, 0, int(width_), int(height_));
  if (texels_.isNull()) {
    texels_ = QImage(all.size(), getImageFormat());
    texels_.fill(0);
  } else if (texels_.rect() != all || texels_.format() != getImageFormat()) {
    texels_ = texels_.convertToFormat(getImageFormat()).copy(all);
  }
  return texels_;
}

int32_t KvTexture2DObject::Init(CDevice& device) {
  if (isPictureMissing_) return KvTextureObject::Init(device);
  if (!IsRenderTarget() && !hasPlainTexels()) return E_FAIL;
  return initWith(device, [&] {
    device_ = &device;
    if (IsRenderTarget()) {
      renderTarget_ = device.CreateRenderTarget(width_, height_, GetFormat());
      texture_ = renderTarget_->GetTexture();
      isReadBackPending_ = true;
    } else {
      texture_ = device.CreateTexture(width_, height_, GetFormat(), createMips_ && IsMipMapsSupported());
      if (!texels_.isNull()) upload(device);
    }
  });
}

void KvTexture2DObject::upload(CDevice& device) {
  const QImage& texels = updateTexels();
  const size_t rowSize = size_t(width_) * GetTexelSize(GetFormat());
  std::vector<std::byte> rows(rowSize * height_);  // a picture pads its rows, the device wants none of that
  for (int y = 0; y < texels.height(); ++y) std::memcpy(&rows[size_t(y) * rowSize], texels.scanLine(y), rowSize);
  device.WriteTexels(*texture_, rows.data());
  device.GenerateMipmaps(*texture_);
}

int32_t KvTexture2DObject::Release() {
  device_ = nullptr;
  texture_ = nullptr;
  renderTarget_ = nullptr;
  isReadBackPending_ = false;
  return KvTextureObject::Release();
}

void KvTexture2DObject::OnBeforeResizeBuffers(CDevice&) {
  if (IsRenderTarget()) Release();
}

// The texels are stored column by column, one word each.

void KvTexture2DObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvTextureObject::Serialize(stream);
  stream.Write(GetName());
  stream.Write(width_);
  stream.Write(height_);
  stream.Write(IsRenderTarget());
  stream.Write(createMips_);
  const QImage& texels = updateTexels();
  const size_t texelSize = GetTexelSize(GetFormat());
  std::vector<uint32_t> words(size_t(width_) * height_);
  for (size_t y = 0; y < size_t(texels.height()); ++y) {
    const uchar* const row = texels.scanLine(int(y));
    for (size_t x = 0; x < width_; ++x) std::memcpy(&words[x * height_ + y], row + x * texelSize, texelSize);
  }
  stream.WriteArray(words);
}

void KvTexture2DObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvTextureObject::Serialize(stream);
  SetName(stream.Read<QString>());
  const auto [width, height] = stream.Read<std::array<uint32_t, 2>>();
  if (std::max(width, height) > c_longestStoredSide) throw CbExceptionStream("A stored texture is too large.");
  usage_ = stream.Read<bool>() ? EUsage::RenderTarget : EUsage::Plain;
  createMips_ = stream.Read<bool>();
  const std::vector<uint32_t> words = stream.ReadArray<uint32_t>(width * height);

  ResetSize(width, height);
  QImage& texels = updateTexels();
  const size_t texelSize = GetTexelSize(GetFormat());
  for (size_t y = 0; y < size_t(texels.height()); ++y) {
    uchar* const row = texels.scanLine(int(y));
    for (size_t x = 0; x < width_; ++x) std::memcpy(row + x * texelSize, &words[x * height_ + y], texelSize);
  }
}
