#include "view3d/effects/EffectPhongReflectionLines.h"

#include <QImage>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"

const CbRTTI KvEffectPhongReflectionLines::RTTI{
    "KvEffectPhongReflectionLines", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongReflectionLines>};

namespace {

QImage MakeGrid() {
  constexpr int c_size = 256, c_spacing = 40, c_lineWidth = 4;
  const auto isLine = [](int texel) { return (texel + c_lineWidth / 2) % c_spacing < c_lineWidth; };
  QImage grid(c_size, c_size, QImage::Format_ARGB32);
  for (int y = 0; y < c_size; ++y) {
    for (int x = 0; x < c_size; ++x) grid.setPixel(x, y, isLine(x) || isLine(y) ? qRgb(0, 0, 0) : qRgb(255, 255, 255));
  }
  return grid;
}

}  // namespace

KvEffectPhongReflectionLines::KvEffectPhongReflectionLines()
    : KvEffectPhong("effect phong reflection lines",
                    {.resource = EEffectResource::ReflectionLines, .technique = "PhongReflectionLines"}) {}

int32_t KvEffectPhongReflectionLines::Init(Graphics::CDevice& device) {
  const std::shared_ptr<Graphics::CTexture2D> grid = device.CreateTexture(MakeGrid());
  const int32_t status = KvEffectPhong::Init(device);
  if (status == 0) getEffect()->SetTexture("tex", grid);  // the programs keep it until Release
  return status;
}
