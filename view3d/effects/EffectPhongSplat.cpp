#include "view3d/effects/EffectPhongSplat.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "view3d/render/RenderStates.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"

using Graphics::CBlendStateDesc;
using Graphics::EBlend;

const CbRTTI KvEffectPhongSplat::RTTI{
    "KvEffectPhongSplat", {&KvEffectPhongSurfel::RTTI}, CreateObject<KvEffectPhongSplat>};

namespace {

constexpr uint32_t c_depthPass = 0, c_colorPass = 1;

}  // namespace

KvEffectPhongSplat::KvEffectPhongSplat()
    : KvEffectPhongSurfel("effect phong splat", {.resource = EEffectResource::Splat, .technique = "Splatting"}) {
  addOwnedPart(quad_);
}

int32_t KvEffectPhongSplat::Release() {
  accumulation_ = nullptr;
  return KvEffectPhongSurfel::Release();
}

bool KvEffectPhongSplat::requiresVertexColoring(const KvShaderProperty*, const KvSceneObject& object) const {
  return object.HasVertexColors();
}

KvColorRGBA KvEffectPhongSplat::getBackColor(const KvShaderProperty* property) const {
  const auto* const phong = dynamic_cast<const KvPropertyPhong*>(property);
  return phong ? phong->GetColorDiffuseBackFace() : KvColorRGBA::c_BLACK;
}

void KvEffectPhongSplat::DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                                    KvShaderProperty* property) {
  if (!object || !property || !isPlainDrawing() || !prepare(device)) return;
  const KvCamera* const camera = GetSceneGraph()->GetActiveCamera();
  const std::string technique = getTechniqueName(*object, property);
  if (!camera || !camera->IsPerspective() || technique.empty() || !device.GetTargets().depthStencil) return;

  const KvRenderStatesGuard states(device);
  setLightSources(device, *object);
  setEffectConstants(device, *object, attribute, property);
  SetTechnique(technique);
  accumulate(device, *object, attribute);
  normalize(device);
}

void KvEffectPhongSplat::accumulate(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute) {
  // The picture's own depth buffer lets other objects hide the splats, and the splats those that are drawn later.
  const std::shared_ptr<Graphics::CDepthStencil> depth = device.GetTargets().depthStencil;
  const uint32_t width = depth->GetTexture()->GetWidth(), height = depth->GetTexture()->GetHeight();
  if (!accumulation_ || accumulation_->GetTexture()->GetWidth() != width ||
      accumulation_->GetTexture()->GetHeight() != height) {
    accumulation_ = device.CreateRenderTarget(width, height, Graphics::EFormat::RGBA16F);
  }
  const Graphics::CRenderTargetsSnapshot targets(device);
  device.SetTarget(*accumulation_, depth.get());
  device.Clear(*accumulation_, {});

  device.SetBlend({.writeMask = 0});
  device.SetDepthStencil({}, 0);
  getEffect()->Apply(c_depthPass);
  object.DrawGeometry(device, attribute);

  device.SetBlend(CBlendStateDesc::CreateBlending(EBlend::SourceAlpha, EBlend::One, EBlend::One, EBlend::One));
  device.SetDepthStencil({.depthWrite = false, .front = {}, .back = {}}, 0);
  getEffect()->Apply(c_colorPass);
  object.DrawGeometry(device, attribute);
}

void KvEffectPhongSplat::normalize(Graphics::CDevice& device) {
  if (quad_.GetForceInit()) quad_.InitFullScreen(device);
  device.SetRasterizer({});
  device.SetBlend(CBlendStateDesc::CreateBlending(EBlend::SourceAlpha, EBlend::InverseSourceAlpha, EBlend::One,
                                                  EBlend::InverseSourceAlpha));
  device.SetDepthStencil({.depthEnabled = false, .depthWrite = false, .front = {}, .back = {}}, 0);
  SetTechnique("Normalize");
  getEffect()->SetTexture("texAccumulation", accumulation_->GetTexture());
  getEffect()->Apply(0);
  quad_.DrawGeometry(device);
  getEffect()->SetTexture("texAccumulation", nullptr);
}
