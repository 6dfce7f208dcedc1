#include "view3d/effects/EffectWideLine.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/StateDescriptions.h"
#include "foundation/math/Matrix4.h"
#include "view3d/render/Blending.h"
#include "view3d/render/Constants.h"
#include "view3d/render/ShaderProperty.h"

const CbRTTI KvEffectWideLine::RTTI{"KvEffectWideLine", {&KvEffect::RTTI}, CreateObject<KvEffectWideLine>};

namespace {

struct SWideLine {  // block cbWideLine
  CbMatrix4Rf worldViewProj;
  CbVector4f diffuse;
  CbVector2f screenOffset, screenScale;
  float halfWidth;
  float depthMultiplier;
  float pad[2] = {};
};
static_assert(sizeof(SWideLine) == 112);

}  // namespace

KvEffectWideLine::KvEffectWideLine(const QString& name) : KvEffect(name) {
  SetEffectResource(EEffectResource::WideLine);
}

void KvEffectWideLine::DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                                  KvShaderProperty* property) {
  if (!object || !isPlainDrawing() || !prepare(device)) return;
  device.SetBlend(Kv3DView::GetCoveringBlend());
  // The corners are laid out on the screen, where the front faces of a mirrored object run the other way round.
  Graphics::CRasterizerStateDesc rasterizer = device.GetRasterizer();
  rasterizer.SetCullMode(Graphics::ECullMode::None);
  device.SetRasterizer(rasterizer);
  SetTechnique(requiresVertexColoring(property, *object) ? "WideLineVC" : "WideLine");
  KvEffect::DrawShader(device, object, attribute, property);
}

void KvEffectWideLine::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                          KvShaderProperty* property) {
  const Graphics::CViewport viewport = device.GetViewport();
  const auto* const phong = dynamic_cast<const KvPropertyPhong*>(property);
  SWideLine record;
  record.worldViewProj = device.GetTransformForShader(Graphics::ETransform::WorldViewProjection);
  record.diffuse = Kv3DView::RGBAToVector4(phong ? phong->GetColorDiffuse() : KvColorRGBA::c_WHITE);
  record.screenOffset = {viewport.x + viewport.width * 0.5f + 0.5f, viewport.y + viewport.height * 0.5f + 0.5f};
  record.screenScale = {viewport.width * 0.5f, -viewport.height * 0.5f};
  record.halfWidth = radius_;
  record.depthMultiplier = getDepthMultiplier(attribute);
  setConstants(device, "cbWideLine", record);
  setClippingConstants(device, object);
}
