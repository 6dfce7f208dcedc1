#include "view3d/offscreen/EffectShadowMap.h"

#include <QScopedValueRollback>
#include <algorithm>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/StateDescriptions.h"
#include "view3d/offscreen/ShadowMapObject.h"
#include "view3d/offscreen/ShadowMapProperty.h"
#include "view3d/scenegraph/SceneGraph.h"

using namespace Graphics;

const CbRTTI KvEffectShadowMapBase::RTTI{"KvEffectShadowMapBase", {&KvEffect::RTTI}};
const CbRTTI KvEffectShadowMapClassic::RTTI{
    "KvEffectShadowMapClassic", {&KvEffectShadowMapBase::RTTI}, CreateObject<KvEffectShadowMapClassic>};
const CbRTTI KvEffectShadowMapPCF::RTTI{
    "KvEffectShadowMapPCF", {&KvEffectShadowMapBase::RTTI}, CreateObject<KvEffectShadowMapPCF>};
const CbRTTI KvEffectShadowMapVariance::RTTI{
    "KvEffectShadowMapVariance", {&KvEffectShadowMapBase::RTTI}, CreateObject<KvEffectShadowMapVariance>};

namespace {

constexpr float c_filterTexels = 10;  // the radius of the jittered samples, the width of the blur
constexpr float c_depthFactor = 4;    // by which the depths of a variance map are divided

// The records of the blocks whose names begin with cbShadowMap.

struct SClassicGenerate {
  CbMatrix4Rf worldViewProj;
};

struct SClassicDraw {
  CbMatrix4Rf worldIT, worldView, texTransform;
  CbVector3f light;
  float alpha;
  float pad[4] = {};
};
static_assert(sizeof(SClassicDraw) == 224);

struct SPCF {
  CbMatrix4Rf world, worldViewProj, worldIT, texTransform;
  CbVector3f light;
  float alpha;
  CbVector4f jitterScale, resolution;
  float filterSize;
  float shade = 0;
  float pad[2] = {};
};
static_assert(sizeof(SPCF) == 320);

struct SVarianceGenerate {
  CbMatrix4Rf world, shadowView, shadowProj;
  CbVector3f lightPosition;
  float factor = c_depthFactor;
};
static_assert(sizeof(SVarianceGenerate) == 208);

struct SVarianceFilter {
  float filterWidth = c_filterTexels, stepSize = 1, textureWidth;
  int32_t isVertical;
  float pad[4] = {};
};
static_assert(sizeof(SVarianceFilter) == 32);

struct SVarianceDraw {
  CbMatrix4Rf view, proj, worldIT;
  CbVector3f eye;
  float alpha;
};
static_assert(sizeof(SVarianceDraw) == 208);

/// From the object that is being drawn to the map's texture coordinates and depths, as constant blocks take it.
CbMatrix4Rf GetTextureTransform(const CDevice& device, const KvShadowMapObjectBase& map) {
  const CbVector3f middle{0.5f + 0.5f / float(map.GetWidth()), 0.5f + 0.5f / float(map.GetHeight()), 0};
  return (device.GetTransform(ETransform::World) * map.GetLightViewProjectionMatrix() *
          CbMatrix4Rf::CreateScaling({0.5f, -0.5f, 1}) * CbMatrix4Rf::CreateTranslation(middle))
      .GetTransposed();
}

}  // namespace

void KvEffectShadowMapBase::AddShadowLight(KvLightObject& light) {
  if (std::find(lights_.begin(), lights_.end(), &light) == lights_.end()) lights_.emplace_back(&light);
}

void KvEffectShadowMapBase::RemoveShadowLight(KvLightObject& light) {
  std::erase_if(lights_, [&](const auto& other) { return !other || other == &light; });
}

std::vector<KvShadowMapObjectBase*> KvEffectShadowMapBase::getShadowMaps() const {
  std::vector<KvShadowMapObjectBase*> maps;
  for (const auto& light : lights_) {
    KvShadowMapObjectBase* const map = light ? light->GetShadowMapObject() : nullptr;
    if (map && map->GetShadowMapTexture()) maps.push_back(map);
  }
  return maps;
}

void KvEffectShadowMapBase::DrawShader(CDevice& device, KvSceneObject* object, uint32_t attribute,
                                       KvShaderProperty* property) {
  if (!object || !isPlainDrawing() || !prepare(device)) return;
  for (KvShadowMapObjectBase* const map : getShadowMaps()) {
    const QScopedValueRollback<const KvShadowMapObjectBase*> current(currentMap_, map);
    if (beginLight(device, *map)) KvEffect::DrawShader(device, object, attribute, property);
  }
}

void KvEffectShadowMapBase::setEffectConstants(CDevice& device, KvSceneObject& object, uint32_t /*attribute*/,
                                               KvShaderProperty* property) {
  if (!currentMap_) return;
  const auto* const shadow = dynamic_cast<const KvShadowMapPropertyBase*>(property);
  setShadowConstants(device, *currentMap_, shadow ? shadow->GetIntensity() : 1);
  setClippingConstants(device, object);
}

bool KvEffectShadowMapBase::beginShadows(CDevice& device, const KvShadowMapObjectBase& map,
                                         std::string_view technique) {
  device.SetRasterizer({.cullMode = ECullMode::Back});
  device.SetBlend(CBlendStateDesc::CreateAlphaBlending());
  // The next light draws at the same depths, and the surface may have been drawn in colours before.
  device.SetDepthStencil(
      {.depthWrite = false, .depthFunction = EComparisonFunction::LessEqual, .front = {}, .back = {}}, 0);
  getEffect()->SetTexture("texShadowMap", map.GetShadowMapTexture());
  return getEffect()->SetTechnique(technique);
}

CbVector3f KvEffectShadowMapBase::getEye() const {
  const KvCamera* const camera = GetSceneGraph()->GetActiveCamera();
  return camera ? camera->GetEyePtFocusRegion() : CbVector3f{};
}

// Classic

KvEffectShadowMapClassic::KvEffectShadowMapClassic() : KvEffectShadowMapBase("effect shadow map classic") {
  SetEffectResource(EEffectResource::ShadowMapClassic);
}

bool KvEffectShadowMapClassic::beginLight(CDevice& device, KvShadowMapObjectBase& map) {
  if (technique_ == ETechnique::Draw) return beginShadows(device, map, "DrawSM");
  if (technique_ != ETechnique::Generate) return false;
  device.SetBlend({.writeMask = 0});
  return getEffect()->SetTechnique("GenerateSM");
}

void KvEffectShadowMapClassic::setShadowConstants(CDevice& device, const KvShadowMapObjectBase& map, float intensity) {
  const bool isDrawing = technique_ == ETechnique::Draw;
  const CbMatrix4Rf toClip = isDrawing ? device.GetTransform(ETransform::WorldViewProjection)
                                       : device.GetTransform(ETransform::World) * map.GetLightViewProjectionMatrix();
  setConstants(device, "cbShadowMapClassicGenerate", SClassicGenerate{toClip.GetTransposed()});
  if (!isDrawing) return;
  setConstants(device, "cbShadowMapClassicDraw",
               SClassicDraw{.worldIT = device.GetTransformForShader(ETransform::WorldInverseTranspose),
                            .worldView = device.GetTransformForShader(ETransform::WorldView),
                            .texTransform = GetTextureTransform(device, map),
                            .light = -device.GetTransformForShader(ETransform::View).GetRow(2),
                            .alpha = intensity});
}

// Percentage-closer filtering

KvEffectShadowMapPCF::KvEffectShadowMapPCF() : KvEffectShadowMapBase("effect shadow map pcf") {
  SetEffectResource(EEffectResource::ShadowMapPCF);
}

bool KvEffectShadowMapPCF::beginLight(CDevice& device, KvShadowMapObjectBase& map) {
  auto* const jittered = dynamic_cast<KvShadowMapObjectPCF*>(&map);
  if (!jittered) return false;
  getEffect()->SetTexture("texJitter", jittered->GetJitterTextureObject().GetInitialized(device));
  return beginShadows(device, map, "SoftShadows");
}

void KvEffectShadowMapPCF::setShadowConstants(CDevice& device, const KvShadowMapObjectBase& map, float intensity) {
  const float jitterScale = 1.0f / float(KvShadowMapObjectPCF::GetJitterSize());
  setConstants(device, "cbShadowMapPCF",
               SPCF{.world = device.GetTransformForShader(ETransform::World),
                    .worldViewProj = device.GetTransformForShader(ETransform::WorldViewProjection),
                    .worldIT = device.GetTransformForShader(ETransform::WorldInverseTranspose),
                    .texTransform = GetTextureTransform(device, map),
                    .light = getEye(),
                    .alpha = intensity,
                    .jitterScale = {jitterScale, jitterScale, 0, 0},
                    .resolution = {float(map.GetWidth()), float(map.GetHeight()), 1, 1},
                    .filterSize = c_filterTexels / float(map.GetWidth())});
}

// Variance

KvEffectShadowMapVariance::KvEffectShadowMapVariance() : KvEffectShadowMapBase("effect shadow map variance") {
  SetEffectResource(EEffectResource::ShadowMapVariance);
  addOwnedPart(quad_);
}

void KvEffectShadowMapVariance::DrawShader(CDevice& device, KvSceneObject* object, uint32_t attribute,
                                           KvShaderProperty* property) {
  if (technique_ != ETechnique::Filter) return KvEffectShadowMapBase::DrawShader(device, object, attribute, property);
  if (!prepare(device)) return;
  for (const KvShadowMapObjectBase* const map : getShadowMaps()) filter(device, *map, attribute == 1);
}

void KvEffectShadowMapVariance::filter(CDevice& device, const KvShadowMapObjectBase& map, bool isVertical) {
  if (quad_.GetForceInit()) quad_.InitFullScreen(device);
  device.SetRasterizer({});
  device.SetBlend({});
  device.SetDepthStencil(CDepthStencilStateDesc::CreateWithoutDepth(), 0);
  setConstants(device, "cbShadowMapVarianceFilter",
               SVarianceFilter{.textureWidth = float(map.GetWidth()), .isVertical = isVertical});
  getEffect()->SetTexture("texBlur", map.GetShadowMapTexture());
  SetTechnique("FilterVSM");
  getEffect()->Apply(0);
  quad_.DrawGeometry(device);
}

bool KvEffectShadowMapVariance::beginLight(CDevice& device, KvShadowMapObjectBase& map) {
  if (technique_ == ETechnique::Draw) return beginShadows(device, map, "DrawVSM");
  if (technique_ != ETechnique::Generate) return false;
  device.SetRasterizer({});
  device.SetBlend({});
  return getEffect()->SetTechnique("GenerateVSM");
}

void KvEffectShadowMapVariance::setShadowConstants(CDevice& device, const KvShadowMapObjectBase& map, float intensity) {
  setConstants(device, "cbShadowMapVarianceGenerate",
               SVarianceGenerate{.world = device.GetTransformForShader(ETransform::World),
                                 .shadowView = map.GetLightViewMatrix().GetTransposed(),
                                 .shadowProj = map.GetLightProjectionMatrix().GetTransposed(),
                                 .lightPosition = map.GetLight() ? map.GetLight()->GetPosition() : CbVector3f{}});
  if (technique_ != ETechnique::Draw) return;
  setConstants(device, "cbShadowMapVarianceDraw",
               SVarianceDraw{.view = device.GetTransformForShader(ETransform::View),
                             .proj = device.GetTransformForShader(ETransform::Projection),
                             .worldIT = device.GetTransformForShader(ETransform::WorldInverseTranspose),
                             .eye = getEye(),
                             .alpha = intensity});
}
