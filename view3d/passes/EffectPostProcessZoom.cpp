#include "view3d/passes/EffectPostProcessZoom.h"

#include <array>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/StateDescriptions.h"

using namespace Graphics;

const CbRTTI KvEffectPostProcessZoom::RTTI{
    "KvEffectPostProcessZoom", {&KvEffectPostProcess::RTTI}, CreateObject<KvEffectPostProcessZoom>};

KvEffectPostProcessZoom::KvEffectPostProcessZoom() : KvEffectPostProcess("KvEffectPostProcessZoom") {
  SetEffectResource(EEffectResource::Zoom);
}

int32_t KvEffectPostProcessZoom::PostProcess(CDevice& device, CRenderTarget& /*target*/) {
  struct SVertex {
    CbVector4f position;
    CbVector2f texCoord;
  };
  const CViewport viewport = device.GetViewport();
  const auto makeCorner = [&](int KvRect::* x, int KvRect::* y) {
    return SVertex{
        viewport.PixelToClip({float(target_.*x), float(target_.*y)}, 0),
        {(viewport.x + float(source_.*x)) / float(getWidth()), (viewport.y + float(source_.*y)) / float(getHeight())}};
  };
  const std::array corners{makeCorner(&KvRect::left, &KvRect::top), makeCorner(&KvRect::right, &KvRect::top),
                           makeCorner(&KvRect::left, &KvRect::bottom), makeCorner(&KvRect::right, &KvRect::bottom)};
  getQuadObject().SetVertexData(device, corners.data());

  if (alphaBlend_) device.SetBlend(CBlendStateDesc::CreateAlphaBlending());
  getEffect()->SetTexture("tex_2D", getTexture());
  SetTechnique(alphaBlend_ ? "ZoomAlphaBlend" : "Zoom");
  drawQuad(device);
  return 0;
}
