#include "view3d/analysis/EffectIntersectionLine.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "view3d/render/Constants.h"
#include "view3d/render/RenderStates.h"
#include "view3d/render/ShaderProperty.h"

using namespace Graphics;

const CbRTTI KvEffectIntersectionLine::RTTI{
    "KvEffectIntersectionLine", {&KvEffect::RTTI}, CreateObject<KvEffectIntersectionLine>};

namespace {

struct SIntersectionLine {  // block cbIntersectionLine
  CbVector3f color;
  float alpha = 1;
  CbVector2f texelSize;
  float pad[2] = {};
};
static_assert(sizeof(SIntersectionLine) == 32);

}  // namespace

KvEffectIntersectionLine::KvEffectIntersectionLine() : KvEffect("effect intersection line") {
  SetEffectResource(EEffectResource::IntersectionLine);
  penetration_.SetPenetrationColor(KvColorRGBA::c_BLACK);
  addOwnedPart(penetration_);
  addOwnedPart(quad_);
}

int32_t KvEffectIntersectionLine::Release() {
  inside_ = nullptr;
  depthStencil_ = nullptr;
  return KvEffect::Release();
}

void KvEffectIntersectionLine::DrawShader(CDevice& device, KvSceneObject* object, uint32_t attribute,
                                          KvShaderProperty* /*property*/) {
  if (!object || penetration_.IsPenetratingObjectListEmpty() || !isPlainDrawing() || !prepare(device)) return;
  fitTargetsToViewport(device);
  drawInsideRegion(device, *object, attribute);
  drawOutline(device);
}

void KvEffectIntersectionLine::fitTargetsToViewport(CDevice& device) {
  const uint32_t width = device.GetViewport().GetTargetWidth(), height = device.GetViewport().GetTargetHeight();
  if (inside_ && inside_->GetTexture()->GetWidth() == width && inside_->GetTexture()->GetHeight() == height) return;
  inside_ = nullptr;  // after a failure the next picture tries again
  quad_.InitFullScreen(device);
  depthStencil_ = device.CreateDepthStencil(width, height, EDepthFormat::Depth24Stencil8);
  inside_ = device.CreateRenderTarget(width, height, EFormat::Color);
}

void KvEffectIntersectionLine::drawInsideRegion(CDevice& device, KvSceneObject& object, uint32_t attribute) {
  const KvRenderStatesGuard states(device);
  const CRenderTargetsSnapshot picture(device);
  device.SetTarget(*inside_, depthStencil_.get());
  device.Clear(*depthStencil_, EClear::DepthAndStencil, 1, 0);
  device.Clear(*inside_, {1, 1, 1, 1});

  KvPropertyPhong outside, inside;
  outside.SetColorEmissive(KvColorRGBA::c_WHITE);
  outside.SetColorSpecular(KvColorRGBA::c_BLACK);
  inside.SetColorDiffuse(KvColorRGBA::c_BLACK);
  inside.SetColorSpecular(KvColorRGBA::c_BLACK);
  penetration_.DrawShader(device, &object, attribute, &outside, &inside);
}

void KvEffectIntersectionLine::drawOutline(CDevice& device) {
  const std::shared_ptr<CTexture2D>& texture = inside_->GetTexture();
  setConstants(device, "cbIntersectionLine",
               SIntersectionLine{.color = Kv3DView::RGBToVector3(color_),
                                 .texelSize = {1 / static_cast<float>(texture->GetWidth()),
                                               1 / static_cast<float>(texture->GetHeight())}});
  SetTechnique("IntersectionLine");
  getEffect()->SetTexture("texInside", texture);
  device.SetRasterizer({});
  getEffect()->Apply(0);
  quad_.DrawGeometry(device);
}
