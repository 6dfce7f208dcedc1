#include "view3d/offscreen/DebugSaveRenderBuffer.h"

#include <QImage>
#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>

#include "foundation/base/ColorMap.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/ImageFile.h"
#include "foundation/graphics/Resources.h"

using namespace Graphics;

namespace {

constexpr int c_depthSteps = 10000;

void Save(const QImage& picture, const QString& name) { SaveImage(picture, name + ".png", EImageFileFormat::Png); }

void TrySave(const QString& name, const std::function<QImage()>& makePicture) {
  try {
    Save(makePicture(), name);
  } catch (const std::exception&) {
    // An aid for debugging must not disturb the frame that it looks at.
  }
}

QImage CutToViewport(const CDevice& device, const QImage& picture) {
  const CViewport viewport = device.GetViewport();
  return picture.copy(int(viewport.x), int(viewport.y), int(viewport.width), int(viewport.height));
}

const CDepthStencil& GetBoundDepthStencil(const CDevice& device) {
  const CDepthStencil* const bound = device.GetTargets().depthStencil.get();
  if (!bound) throw CbException("No depth buffer is bound.");
  return *bound;
}

std::vector<float> ReadFloats(CDevice& device, const CTexture2D& texture) {
  if (texture.GetFormat() != EFormat::R32F) throw CbException("The texture holds no depths.");
  const std::vector<std::byte> bytes = device.ReadTexels(texture);
  std::vector<float> values(bytes.size() / sizeof(float));
  std::memcpy(values.data(), bytes.data(), bytes.size());
  return values;
}

template <class T, class TColoring>
QImage Paint(const CTexture2D& texture, const std::vector<T>& values, TColoring getColor) {
  QImage picture(int(texture.GetWidth()), int(texture.GetHeight()), QImage::Format_ARGB32);
  std::ranges::transform(values, reinterpret_cast<QRgb*>(picture.bits()),
                         [&](T value) { return getColor(value).value; });
  return picture;
}

int RoundUpToStep(float depth) { return std::max(int(std::ceil(depth * c_depthSteps)), 1); }

KvColorRGBA GetDepthGrey(float depth) {
  constexpr float c_knee = 0.97f, c_greyAtKnee = 0.05f, c_lightestGrey = 0.6f;
  const int step = RoundUpToStep(depth);
  if (step >= c_depthSteps) return KvColorRGBA::c_WHITE;
  const float z = float(step) / c_depthSteps;
  const float grey =
      z <= c_knee ? c_greyAtKnee * z / c_knee : std::lerp(c_greyAtKnee, c_lightestGrey, (z - c_knee) / (1 - c_knee));
  const auto level = int(grey * 255);
  return {qRgb(level, level, level)};
}

KvColorRGBA GetDepthBandColor(float depth) {
  constexpr int c_stepsPerBand = 500;
  return KvColorMap(0, c_stepsPerBand).GetColorValue(float((RoundUpToStep(depth) - 1) % c_stepsPerBand + 1));
}

KvColorRGBA GetStencilColor(uint8_t value, uint8_t mask) {
  using C = KvColorRGBA;
  constexpr C c_olive = C::ConvertToUInt32(0.5f, 0.5f, 0, 1);
  static constexpr std::pair<uint8_t, C> c_colors[] = {
      {0, C::c_BLACK},    {1, C::c_BLUE},   {2, C::c_CYAN},  {3, C::c_LIME},   {4, C::c_DARKGREEN},
      {5, C::c_YELLOW},   {6, C::c_ORANGE}, {123, c_olive},  {124, C::c_PLUM}, {125, C::c_MEDIUMORCHID},
      {126, C::c_INDIGO}, {60, C::c_GRAY},  {61, C::c_GRAY}, {62, C::c_GRAY},  {63, C::c_RED}};
  C color = (value & mask) == mask ? C::c_WHITE : C::c_DARKGOLDENROD;
  for (const auto& [reference, own] : c_colors) {  // under a mask several may match: the last one counts
    if ((reference & mask) == (value & mask)) color = own;
  }
  return color;
}

}  // namespace

void KvDebugSaveRenderBuffer::ExtendedSaveCurrentRenderTarget(CDevice& device, const QString& name) {
  const STargets targets = device.GetTargets();
  if (targets.colors.empty() || !targets.colors.front()) return;
  TrySave(name, [&] { return CutToViewport(device, device.ReadImage(*targets.colors.front()->GetTexture())); });
}

void KvDebugSaveRenderBuffer::SaveTexture(CDevice& device, const QString& name, const CTexture2D& texture) {
  TrySave(name, [&] { return device.ReadImage(texture); });
}

void KvDebugSaveRenderBuffer::ExtendedSaveDepthTexture(CDevice& device, const QString& name,
                                                       const CTexture2D& texture) {
  const std::vector<float> depths = ReadFloats(device, texture);
  const auto [smallest, largest] = std::ranges::minmax(depths);
  const KvColorMap colors(smallest, largest);
  Save(Paint(texture, depths, [&](float depth) { return colors.GetColorValue(depth); }), name);
}

void KvDebugSaveRenderBuffer::ExtendedSaveZBuffer(CDevice& device, const QString& name, bool whiteBackground) {
  TrySave(name, [&] {
    const CTexture2D& texture = *GetBoundDepthStencil(device).GetTexture();
    return CutToViewport(
        device, Paint(texture, ReadFloats(device, texture), whiteBackground ? GetDepthGrey : GetDepthBandColor));
  });
}

void KvDebugSaveRenderBuffer::ExtendedSaveStencilBuffer(CDevice& device, const QString& name, uint8_t readMask) {
  TrySave(name, [&] {
    const CDepthStencil& bound = GetBoundDepthStencil(device);
    const auto getColor = [&](uint8_t value) { return GetStencilColor(value, readMask); };
    return CutToViewport(device, Paint(*bound.GetTexture(), device.ReadStencil(bound), getColor));
  });
}
