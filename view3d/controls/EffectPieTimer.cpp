#include "view3d/controls/EffectPieTimer.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/StateDescriptions.h"
#include "view3d/controls/SceneControlPieTimer.h"
#include "view3d/render/Constants.h"

const CbRTTI KvEffectPieTimer::RTTI{"KvEffectPieTimer", {&KvEffect::RTTI}, CreateObject<KvEffectPieTimer>};

namespace {

constexpr float c_disc = 0.5f, c_wholeQuad = 1;  // radii, in texture coordinates

struct SPieTimer {  // block cbPieTimer
  CbVector4f before, after;
  float angle, radius;
  int32_t useTexture;
  float pad = 0;
};
static_assert(sizeof(SPieTimer) == 48);

}  // namespace

KvEffectPieTimer::KvEffectPieTimer() : KvEffect("effect pie timer") { SetEffectResource(EEffectResource::PieTimer); }

void KvEffectPieTimer::DrawShader(Graphics::CDevice& device, KvSceneControlPieTimer& control) {
  if (!prepare(device)) return;
  const auto texture = texture_ ? texture_->GetInitialized(device) : nullptr;
  setConstants(device, "cbPieTimer",
               SPieTimer{.before = Kv3DView::RGBAToVector4(before_),
                         .after = Kv3DView::RGBAToVector4(after_),
                         .angle = angle_,
                         .radius = texture ? c_wholeQuad : c_disc,
                         .useTexture = texture != nullptr});
  getEffect()->SetTexture("tex", texture);

  device.SetRasterizer({});
  device.SetBlend(Graphics::CBlendStateDesc::CreateAlphaBlending());
  device.SetDepthStencil({.depthEnabled = false, .depthWrite = false}, 0);
  SetTechnique("PieTimer");
  getEffect()->Apply(0);
  control.DrawGeometry(device);
}
