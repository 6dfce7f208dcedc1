#include "view3d/effects/EffectPhong.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/StateDescriptions.h"
#include "foundation/math/Matrix4.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/render/Constants.h"
#include "view3d/render/EffectTransparency.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/LightObject.h"
#include "view3d/scenegraph/SceneGraph.h"

using Graphics::ETransform;
using Kv3DView::RGBAToVector4;
using Kv3DView::RGBToVector3;

const CbRTTI KvEffectPhong::RTTI{"KvEffectPhong", {&KvEffect::RTTI}, CreateObject<KvEffectPhong>};

namespace {

constexpr EEffectResource c_resource = EEffectResource::Phong;

struct STransformations {  // block cbTransformations
  CbMatrix4Rf world, worldIT, worldView, worldViewIT, worldViewProj;
  CbVector3f viewPosition;
  float pad = 0;
};
static_assert(sizeof(STransformations) == 336);

struct SMaterialPhong {  // block cbMaterialPhong
  CbVector4f diffuse;
  CbVector3f diffuseBackFace;
  int32_t hasSpecular;
  CbVector3f specular;
  float power;
  CbVector3f ambient;
  float pad0 = 0;
  CbVector3f emissive;
  float pad1 = 0;
};
static_assert(sizeof(SMaterialPhong) == 80);

struct SLightDirectional {
  CbVector4f diffuse;
  CbVector3f specular;
  float pad0 = 0;
  CbVector3f ambient;
  float pad1 = 0;
  CbVector3f direction;
  float pad2 = 0;
  int32_t isTwoSided = 0;
  int32_t pad3[3] = {};
};
struct SLightsDirectional {  // block cbLightsDirectional
  uint32_t count = 0;
  uint32_t pad[3] = {};
  SLightDirectional lights[8];
};
static_assert(sizeof(SLightsDirectional) == 656);

bool MayBeTransparent(const KvShaderProperty* property) {
  return property && (!property->IsOpaque() || property->UsesVertexColorAlpha());
}

/// Towards the light, in the world.
CbVector3f GetDirectionToLight(const KvLight& light, const CbMatrix4Rf& view) {
  CbVector3f direction = light.GetDirection();
  if (light.IsCameraLight()) {
    // The view turns the world into the camera's space; its transposed turns back.
    direction = {Dot(view.GetRow(0), direction), Dot(view.GetRow(1), direction), Dot(view.GetRow(2), direction)};
  }
  return (-direction).GetNormalized();
}

}  // namespace

KvEffectPhong::KvEffectPhong(const QString& name) : KvEffect(name) { SetEffectResource(c_resource); }

void KvEffectPhong::DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                               KvShaderProperty* property) {
  if (!object || !prepare(device)) return;
  std::string technique = "Phong";
  if (requiresVertexColoring(property, *object)) {
    technique += property->UsesVertexColorAlpha() ? "VCMultAlpha" : "VC";
  }
  if (!setTransparencyConstants(device, property, technique)) return;
  hideBackFaces(device, *object, property);
  setLightSources(device, *object);
  SetTechnique(technique);
  KvEffect::DrawShader(device, object, attribute, property);
}

/// What nobody can see need not be drawn: a third of the time for a scene full of closed models.
void KvEffectPhong::hideBackFaces(Graphics::CDevice& device, KvSceneObject& object, const KvShaderProperty* property) {
  Graphics::CRasterizerStateDesc state = device.GetRasterizer();
  if (state.cullMode != Graphics::ECullMode::None || state.fillMode == Graphics::EFillMode::Wireframe) return;
  if (MayBeTransparent(property) || !object.AreBackFacesHidden(device)) return;
  state.SetCullMode(Graphics::ECullMode::Back);
  device.SetRasterizer(state);
}

bool KvEffectPhong::setTransparencyConstants(Graphics::CDevice& device, const KvShaderProperty* property,
                                             std::string& technique) {
  if (!MayBeTransparent(property)) return true;
  const std::shared_ptr<KvTransparencyManager>& manager = GetSceneGraph()->GetTransparencyManager();
  KvEffectTransparency* const transparency = manager ? manager->GetTransparencyEffect() : nullptr;
  if (!transparency || !transparency->IsDrawing()) {
    device.SetBlend(Graphics::CBlendStateDesc::CreateAlphaBlending());
    return true;
  }
  if (transparency->IsPlainPass()) return false;  // it has been drawn already
  technique += transparency->GetTechniqueSuffix();
  transparency->BindTo(device, *getEffect());
  transparency->EnableRenderStates(device);
  return true;
}

void KvEffectPhong::setLightSources(Graphics::CDevice& device, KvSceneObject& object) {
  SLightsDirectional record;
  const CbMatrix4Rf view = device.GetTransform(ETransform::View);
  for (const KvGroupObject* group = object.GetFather(); group; group = group->GetFather()) {
    for (KvSceneObject* const member : group->GetLightObjectList()) {
      const auto* const lightObject = dynamic_cast<const KvLightObject*>(member);
      if (!lightObject || !lightObject->IsVisible() || record.count == std::size(record.lights)) continue;
      const KvLight& light = lightObject->GetLight();
      SLightDirectional& entry = record.lights[record.count++];
      entry.diffuse = RGBAToVector4(light.GetDiffuseColor());
      entry.specular = RGBToVector3(light.GetSpecularColor());
      entry.ambient = RGBToVector3(light.GetAmbientColor());
      entry.direction = GetDirectionToLight(light, view);
      entry.isTwoSided = light.IsTwoSidedLighting();
    }
  }
  setConstants(device, "cbLightsDirectional", record);
}

void KvEffectPhong::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t /*attribute*/,
                                       KvShaderProperty* property) {
  STransformations transformations;
  transformations.world = device.GetTransformForShader(ETransform::World);
  transformations.worldIT = device.GetTransformForShader(ETransform::WorldInverseTranspose);
  transformations.worldView = device.GetTransformForShader(ETransform::WorldView);
  transformations.worldViewIT = device.GetTransformForShader(ETransform::WorldViewInverseTranspose);
  transformations.worldViewProj = device.GetTransformForShader(ETransform::WorldViewProjection);
  if (const KvCameraObject* const camera = GetSceneGraph()->GetActiveCameraObject()) {
    transformations.viewPosition = camera->GetCamera().GetEyePtFocusRegion();
  }
  setConstants(device, "cbTransformations", transformations);

  static const KvPropertyPhong c_default;
  const auto* const own = dynamic_cast<const KvPropertyPhong*>(property);
  const KvPropertyPhong& phong = own ? *own : c_default;
  SMaterialPhong material;
  material.diffuse = RGBAToVector4(phong.GetColorDiffuse());
  material.diffuseBackFace = RGBToVector3(phong.GetColorDiffuseBackFace());
  material.hasSpecular = phong.GetColorSpecular() != KvColorRGBA::c_BLACK;
  material.specular = RGBToVector3(phong.GetColorSpecular());
  material.power = phong.GetPower();
  material.ambient = RGBToVector3(phong.GetColorAmbient());
  material.emissive = RGBToVector3(phong.GetColorEmissive());
  setConstants(device, "cbMaterialPhong", material);

  setClippingConstants(device, object);
}

void KvEffectPhong::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvEffect::Serialize(stream);
}

void KvEffectPhong::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvEffect::Serialize(stream);
  SetEffectResource(c_resource);
}
