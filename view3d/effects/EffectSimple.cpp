#include "view3d/effects/EffectSimple.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/StateDescriptions.h"
#include "foundation/math/Matrix4.h"
#include "view3d/render/Blending.h"
#include "view3d/render/Constants.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/textures/Texture2DObject.h"

const CbRTTI KvEffectSimple::RTTI{"KvEffectSimple", {&KvEffect::RTTI}, CreateObject<KvEffectSimple>};

namespace {

constexpr const char* c_techniques[] = {"",
                                        "PositionColor",
                                        "PositionClipColor",
                                        "PositionClipColorTexture",
                                        "PositionClipDepthTexture",
                                        "PositionMaterial"};

struct SSimple {  // block cbEffectSimple
  CbMatrix4Rf worldViewProj;
  CbVector4f diffuse;
};
static_assert(sizeof(SSimple) == 80);

}  // namespace

KvEffectSimple::KvEffectSimple() : KvEffect("effect simple") { SetEffectResource(EEffectResource::Simple); }

KvEffectSimple::KvEffectSimple(KvSceneObject& owner, ETechnique technique) : KvEffectSimple() {
  SetSceneGraph(owner.GetSceneGraph());
  SetTechnique(technique);
  for (uint32_t state = 0; state < c_stateCount; ++state) {
    owner.GetMaterial(static_cast<EObjectState>(state)).SetShader(0, this);
  }
}

void KvEffectSimple::SetTextureObject(KvTexture2DObject* texture) { textureObject_ = texture; }

void KvEffectSimple::DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                                KvShaderProperty* property) {
  if (technique_ == ETechnique::None || !object || !isPlainDrawing() || !prepare(device)) return;
  if (technique_ != ETechnique::PositionClipDepthTexture) {
    device.SetBlend(Kv3DView::GetCoveringBlend());
  }
  if (technique_ == ETechnique::PositionColor || technique_ == ETechnique::PositionMaterial) {
    const auto* const phong = dynamic_cast<const KvPropertyPhong*>(property);
    setConstants(device, "cbEffectSimple",
                 SSimple{.worldViewProj = device.GetTransformForShader(Graphics::ETransform::WorldViewProjection),
                         .diffuse = Kv3DView::RGBAToVector4(phong ? phong->GetColorDiffuse() : KvColorRGBA::c_WHITE)});
  }
  getEffect()->SetTexture("tex", !texture_ && textureObject_ ? textureObject_->GetInitialized(device) : texture_);
  KvEffect::SetTechnique(c_techniques[static_cast<uint32_t>(technique_)]);
  KvEffect::DrawShader(device, object, attribute, property);
}

void KvEffectSimple::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvEffect::Serialize(stream);
}

void KvEffectSimple::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvEffect::Serialize(stream);
  SetForceInit(true);
}
