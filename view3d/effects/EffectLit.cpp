#include "view3d/effects/EffectLit.h"

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/StateDescriptions.h"
#include "foundation/math/Matrix4.h"
#include "view3d/render/Blending.h"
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

namespace {

constexpr size_t c_mostLights = 8;

struct STransformations {  // block cbTransformations
  CbMatrix4Rf world, worldIT, worldView, worldViewIT, worldViewProj;
  CbVector3f viewPosition;
  float pad = 0;
};
static_assert(sizeof(STransformations) == 336);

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
  SLightDirectional lights[c_mostLights];
};
static_assert(sizeof(SLightsDirectional) == 656);

bool MayBeTransparent(const KvShaderProperty* property) {
  return property && (!property->IsOpaque() || property->UsesVertexColorAlpha());
}

/// Whether, under the device's states, a surface hides what lies behind it.
bool DoFrontFacesCover(const Graphics::CDevice& device) {
  using Graphics::EComparisonFunction;
  const Graphics::CDepthStencilStateDesc& depth = device.GetDepthStencil();
  return depth.depthEnabled && depth.depthWrite && !device.GetBlend().enabled &&
         (depth.depthFunction == EComparisonFunction::Less || depth.depthFunction == EComparisonFunction::LessEqual);
}

/// Towards the light, in the world.
CbVector3f GetDirectionToLight(const KvLight& light, const CbMatrix4Rf& view) {
  CbVector3f direction = light.GetDirection();
  if (light.IsCameraLight()) {
    // The view turns the world into the camera's space; its transpose turns back.
    direction = {Dot(view.GetRow(0), direction), Dot(view.GetRow(1), direction), Dot(view.GetRow(2), direction)};
  }
  return (-direction).GetNormalized();
}

}  // namespace

KvEffectLit::KvEffectLit(const QString& name, EEffectResource resource) : KvEffect(name), ownResource_(resource) {
  SetEffectResource(resource);
}

void KvEffectLit::DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                             KvShaderProperty* property) {
  if (!object || !prepare(device)) return;
  std::string technique = getTechniqueName(*object, property);
  if (technique.empty() || !setTransparencyConstants(device, property, technique)) return;
  hideBackFaces(device, *object, property);
  setLightSources(device, *object);
  SetTechnique(technique);
  KvEffect::DrawShader(device, object, attribute, property);
}

/// Culls the back faces of closed, opaque meshes. That saves a third of the time in a scene full of them.
void KvEffectLit::hideBackFaces(Graphics::CDevice& device, KvSceneObject& object,
                                const KvShaderProperty* property) const {
  Graphics::CRasterizerStateDesc state = device.GetRasterizer();
  if (state.cullMode != Graphics::ECullMode::None || state.fillMode == Graphics::EFillMode::Wireframe) return;
  if (MovesVertices() || ShowsBackFaces() || MayBeTransparent(property)) return;
  if (!DoFrontFacesCover(device) || !object.AreBackFacesHidden(device)) return;
  state.SetCullMode(Graphics::ECullMode::Back);
  device.SetRasterizer(state);
}

bool KvEffectLit::setTransparencyConstants(Graphics::CDevice& device, const KvShaderProperty* property,
                                           std::string& technique) {
  if (!MayBeTransparent(property)) return true;
  const std::shared_ptr<KvTransparencyManager>& manager = GetSceneGraph()->GetTransparencyManager();
  if (manager->IsBlendingDeferred()) return true;
  KvEffectTransparency* const transparency = manager->GetTransparencyEffect();
  if (!transparency || !transparency->IsDrawing()) {
    device.SetBlend(Kv3DView::GetCoveringBlend());
    return true;
  }
  if (transparency->IsPlainPass()) return false;  // it has been drawn already
  technique += transparency->GetTechniqueSuffix();
  transparency->BindTo(device, *getEffect());
  transparency->EnableRenderStates(device);
  return true;
}

std::vector<const KvLight*> KvEffectLit::findLights(const KvSceneObject& object) {
  std::vector<const KvLight*> lights;
  for (const KvGroupObject* group = object.GetFather(); group; group = group->GetFather()) {
    for (const KvSceneObject* const member : group->GetLightObjectList()) {
      const auto* const light = dynamic_cast<const KvLightObject*>(member);
      if (light && light->IsVisible() && lights.size() < c_mostLights) lights.push_back(&light->GetLight());
    }
  }
  return lights;
}

void KvEffectLit::setLightSources(Graphics::CDevice& device, KvSceneObject& object) {
  SLightsDirectional record;
  const CbMatrix4Rf view = device.GetTransform(ETransform::View);
  for (const KvLight* const light : findLights(object)) {
    record.lights[record.count++] = {.diffuse = RGBAToVector4(light->GetDiffuseColor()),
                                     .specular = RGBToVector3(light->GetSpecularColor()),
                                     .ambient = RGBToVector3(light->GetAmbientColor()),
                                     .direction = GetDirectionToLight(*light, view),
                                     .isTwoSided = light->IsTwoSidedLighting()};
  }
  setConstants(device, "cbLightsDirectional", record);
}

void KvEffectLit::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t /*attribute*/,
                                     KvShaderProperty* /*property*/) {
  STransformations transformations;
  transformations.world = device.GetTransformForShader(ETransform::World);
  transformations.worldIT = device.GetTransformForShader(ETransform::WorldInverseTranspose);
  transformations.worldView = device.GetTransformForShader(ETransform::WorldView);
  transformations.worldViewIT = device.GetTransformForShader(ETransform::WorldViewInverseTranspose);
  transformations.worldViewProj = device.GetTransformForShader(ETransform::WorldViewProjection);
  if (const KvCamera* const camera = GetSceneGraph()->GetActiveCamera()) {
    transformations.viewPosition = camera->GetEyePtFocusRegion();
  }
  setConstants(device, "cbTransformations", transformations);
  setClippingConstants(device, object);
}

void KvEffectLit::setMaterialConstants(Graphics::CDevice& device, const SMaterial& material) {
  setConstants(device, "cbMaterialPhong", material);
}

void KvEffectLit::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvEffect::Serialize(stream);
}

void KvEffectLit::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvEffect::Serialize(stream);
  SetEffectResource(ownResource_);
}
