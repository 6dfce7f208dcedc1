#include "view3d/offscreen/ShadowMapObject.h"

#include <QScopeGuard>
#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>

#include "foundation/graphics/Exception.h"
#include "foundation/graphics/Resources.h"
#include "foundation/math/Pi.h"
#include "foundation/math/RandomNumberGenerator.h"
#include "view3d/lines/LineObject.h"
#include "view3d/offscreen/OffscreenPass.h"
#include "view3d/scenegraph/InverseOrIdentity.h"
#include "view3d/scenegraph/SceneGraph.h"

using namespace Graphics;

const CbRTTI KvShadowMapObjectBase::RTTI{
    "KvShadowMapObjectBase", {&KvSceneObject::RTTI}, CreateObject<KvShadowMapObjectBase>};
const CbRTTI KvShadowMapObjectClassic::RTTI{
    "KvShadowMapObjectClassic", {&KvShadowMapObjectBase::RTTI}, CreateObject<KvShadowMapObjectClassic>};
const CbRTTI KvShadowMapObjectPCF::RTTI{
    "KvShadowMapObjectPCF", {&KvShadowMapObjectClassic::RTTI}, CreateObject<KvShadowMapObjectPCF>};
const CbRTTI KvShadowMapObjectVariance::RTTI{
    "KvShadowMapObjectVariance", {&KvShadowMapObjectBase::RTTI}, CreateObject<KvShadowMapObjectVariance>};

// The light object stands in the core, which knows the map only by its name.
void KvLightObject::SetShadowMapObject(KvShadowMapObjectBase* map) { shadowMap_ = map; }

namespace {

constexpr float c_nearPlane = 1, c_farPlane = 10000;  // glsl/shadow_variance.glsl knows the far one too

bool CastsShadow(KvSceneObject& object) {
  const auto* const line = dynamic_cast<const KvLineObject*>(&object);
  return object.GetBoundingSphere().IsValid() && !(line && line->GetRenderer() == KvLineObject::eR_WideLine);
}

/// One sample in each cell of a disc that is cut into rings of equal area and into sectors, moved at random by up to a
/// cell. Each pixel has its disc turned by an angle of its own.
std::shared_ptr<const KvArray3D<KvColorRGBA>> MakeJitterArray() {
  constexpr uint32_t c_size = KvShadowMapObjectPCF::GetJitterSize(),
                     c_samples = KvShadowMapObjectPCF::GetJitterSamples();
  constexpr uint32_t c_pairsPerRing = c_samples / 2, c_seed = 12345678;
  KvRandomNumberGenerator random(c_seed);
  const auto jitter = [&](uint32_t cell) { return (float(cell) + 0.5f + 2 * float(random.Rand()) - 1) / c_samples; };
  const auto makeSample = [&](uint32_t ring, uint32_t sector, float turn) {
    const float angle = 2 * c_pi * jitter(sector) + turn;
    const float radius = std::sqrt(std::clamp(jitter(ring), 0.0f, 1.0f));
    const auto toByte = [](float value) { return uint32_t((value + 1) / 2 * 255); };
    return std::pair(toByte(std::cos(angle) * radius), toByte(std::sin(angle) * radius));
  };

  const auto array = std::make_shared<KvArray3D<KvColorRGBA>>(c_size, c_size, c_samples * c_pairsPerRing);
  for (uint32_t x = 0; x < c_size; ++x) {
    for (uint32_t y = 0; y < c_size; ++y) {
      const float turn = 2 * c_pi * float(random.Rand());
      for (uint32_t pair = 0; pair < array->GetDepth(); ++pair) {
        const uint32_t ring = c_samples - 1 - pair / c_pairsPerRing, sector = pair % c_pairsPerRing * 2;
        const auto [red, green] = makeSample(ring, sector, turn);
        const auto [blue, alpha] = makeSample(ring, sector + 1, turn);
        (*array)(x, y, pair) = {alpha << 24 | red << 16 | green << 8 | blue};
      }
    }
  }
  return array;
}

}  // namespace

KvShadowMapObjectBase::KvShadowMapObjectBase(uint32_t width, uint32_t height) : width_(width), height_(height) {
  effect_.SetTechniqueToUse(KvEffectShadowMapClassic::ETechnique::Generate);
  addOwnedPart(effect_);
}

std::shared_ptr<CTexture2D> KvShadowMapObjectBase::GetShadowMapTexture() const {
  return depths_ ? depths_->GetTexture() : nullptr;
}

int32_t KvShadowMapObjectBase::Init(CDevice& device) {
  try {
    depths_ = device.CreateDepthStencil(width_, height_, EDepthFormat::Depth32F);
    createTargets(device);
  } catch (const CException&) {
    Release();
    return 1;
  }
  return KvSceneObject::Init(device);
}

int32_t KvShadowMapObjectBase::Release() {
  depths_ = nullptr;
  return KvSceneObject::Release();
}

// The light's camera

/// The device may not have been given the camera of this frame yet.
CbMatrix4Rf KvShadowMapObjectBase::getSceneView(const CDevice& device) const {
  const KvCamera* const camera = GetSceneGraph()->GetActiveCamera();
  return camera ? camera->GetViewMatrix() : device.GetTransform(ETransform::View);
}

CbVector3f KvShadowMapObjectBase::getLightDirection(const CDevice& device) const {
  const KvLight& light = light_->GetLight();
  const CbVector3f& direction = light.GetDirection();
  const CbMatrix4Rf toWorld = light_->GetWorldXform().GetInverse().GetTransposed();
  if (!light.IsCameraLight() || light.GetType() != KvLight::ELightType::Directional) {
    return toWorld.TransformDirection(direction).GetNormalized();
  }
  // Here x and y have changed places: (-1, 0, 0) is the camera's down.
  return getSceneView(device)
      .GetTransposed()
      .TransformDirection({direction.y, direction.x, direction.z})
      .GetNormalized();
}

KvCamera KvShadowMapObjectBase::computeCamera(const CDevice& device) const {
  const CbVector3f direction = getLightDirection(device);
  KvCamera camera;
  CbVector3f eye;
  if (light_->GetLight().GetType() == KvLight::ELightType::Directional) {
    KvBoundingSphere sphere;
    for (KvSceneObject* const occluder : light_->GetOccluders()) sphere.Extend(occluder->GetWorldBoundingSphere());
    const float radius = sphere.GetRadius() > 0 ? sphere.GetRadius() : 1;
    eye = sphere.GetCenter() - direction * (radius + 2 * c_nearPlane);  // all of it lies behind the near plane
    camera.SetMode(KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::Keep);
    camera.SetWidth(2 * radius);
    camera.SetHeight(2 * radius);
    camera.SetScaling(1);
  } else {
    eye = light_->GetWorldXform().TransformPoint(light_->GetLight().GetPosition());
    camera.SetWidth(float(width_));
    camera.SetHeight(float(height_));
  }
  camera.SetViewParams(eye, eye + direction, direction.GetPerpendicular());
  camera.SetProjParams(c_pi / 2, c_nearPlane, c_farPlane);
  return camera;
}

// Drawing

int32_t KvShadowMapObjectBase::Draw(CDevice& device, bool transparentPass) {
  if (transparentPass || !depths_ || !light_ || !GetSceneGraph()) return 0;
  const KvCamera camera = computeCamera(device);
  const CbMatrix4Rf sceneView = getSceneView(device);
  lightView_ = camera.GetViewMatrix();
  lightProjection_ = camera.GetProjMatrix();

  KvEffectShadowMapBase& effect = getGenerationEffect();
  effect.AddShadowLight(*light_);
  const auto remove = qScopeGuard([&] { effect.RemoveShadowLight(*light_); });
  KvOffscreenPass pass(device, *GetSceneGraph(), camera);
  pass.Begin(getColorTarget(), *depths_, {1, 1, 1, 1});
  pass.ActivateCamera();
  // Clip planes in view space mean the scene's view. So that stays, and the projection leads from it to the light's.
  device.SetTransform(ETransform::View, sceneView);
  device.SetTransform(ETransform::Projection, GetInverseOrIdentity(sceneView) * GetLightViewProjectionMatrix());
  renderShadowMap(device, pass);
  return 0;
}

void KvShadowMapObjectBase::renderShadowMap(CDevice& device, KvOffscreenPass& pass) {
  renderAll(device, pass, light_->GetOccluders());
}

void KvShadowMapObjectBase::renderAll(CDevice& device, KvOffscreenPass& pass, const KvSceneObjectList& objects) {
  for (KvSceneObject* const object : objects) {
    if (!object->IsVisible()) continue;
    if (auto* const group = dynamic_cast<KvGroupObject*>(object)) {
      renderGroupObject(device, pass, *group);
    } else {
      renderSceneObject(device, pass, *object);
    }
  }
}

void KvShadowMapObjectBase::renderGroupObject(CDevice& device, KvOffscreenPass& pass, KvGroupObject& group) {
  renderAll(device, pass, group.GetObjectList());
}

void KvShadowMapObjectBase::renderSceneObject(CDevice& device, KvOffscreenPass& pass, KvSceneObject& object) {
  if (!object.GetSceneGraph()) return;
  object.EnsureInit(device);
  if (object.GetForceInit() || !CastsShadow(object)) return;
  object.GetRenderStates().Enable(device);
  pass.DrawShape(object, object.GetWorldXform(), getGenerationEffect());
}

// Percentage-closer filtering

KvShadowMapObjectPCF::KvShadowMapObjectPCF(uint32_t width, uint32_t height)
    : KvShadowMapObjectClassic(width, height),
      jitter_(GetJitterSize(), GetJitterSize(), GetJitterSamples() * GetJitterSamples() / 2) {
  static const std::shared_ptr<const KvArray3D<KvColorRGBA>> c_array = MakeJitterArray();
  jitter_.SetVoxelArray(c_array);
  addOwnedPart(jitter_);
}

// Variance

KvShadowMapObjectVariance::KvShadowMapObjectVariance(uint32_t width, uint32_t height)
    : KvShadowMapObjectBase(width, height) {
  addOwnedPart(varianceEffect_);
}

std::shared_ptr<CTexture2D> KvShadowMapObjectVariance::GetShadowMapTexture() const {
  return moments_ ? (isBlurring_ ? halfBlurred_ : moments_)->GetTexture() : nullptr;
}

void KvShadowMapObjectVariance::createTargets(CDevice& device) {
  moments_ = device.CreateRenderTarget(GetWidth(), GetHeight(), EFormat::RG32F);
  halfBlurred_ = device.CreateRenderTarget(GetWidth(), GetHeight(), EFormat::RG32F);
}

int32_t KvShadowMapObjectVariance::Release() {
  moments_ = halfBlurred_ = nullptr;
  return KvShadowMapObjectBase::Release();
}

KvEffectShadowMapBase& KvShadowMapObjectVariance::getGenerationEffect() {
  varianceEffect_.SetTechniqueToUse(KvEffectShadowMapVariance::ETechnique::Generate);
  return varianceEffect_;
}

void KvShadowMapObjectVariance::renderShadowMap(CDevice& device, KvOffscreenPass& pass) {
  KvShadowMapObjectBase::renderShadowMap(device, pass);
  blurBuffer(device);
}

void KvShadowMapObjectVariance::blurBuffer(CDevice& device) {
  varianceEffect_.SetTechniqueToUse(KvEffectShadowMapVariance::ETechnique::Filter);
  device.SetTarget(*halfBlurred_, nullptr);
  varianceEffect_.DrawShader(device, nullptr, 0, nullptr);
  device.SetTarget(*moments_, nullptr);
  const QScopedValueRollback blurring(isBlurring_, true);
  varianceEffect_.DrawShader(device, nullptr, 1, nullptr);
}
