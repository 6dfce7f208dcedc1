#include "view3d/offscreen/ShadowMapManager.h"

#include <utility>

#include "view3d/cameras/CameraObject.h"
#include "view3d/markers/BillboardObject.h"
#include "view3d/offscreen/ShadowMapObject.h"
#include "view3d/offscreen/ShadowMapProperty.h"
#include "view3d/render/D3DScene.h"
#include "view3d/render/Material.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

constexpr uint32_t c_mapSize = 512;
constexpr float c_groundMargin = 100;
constexpr CbVector3f c_cameraDown{-1, 0, 0};  // as a shadow map reads the direction of a camera light

}  // namespace

KvShadowMapManager::KvShadowMapManager(KvD3DScene& scene) : scene_(&scene) { Observe(scene, EMessage::BeforeRender); }

KvShadowMapManager::~KvShadowMapManager() = default;

void KvShadowMapManager::SetEnabled(bool enabled) {
  if (std::exchange(isEnabled_, enabled) != enabled) changed(true);
}

void KvShadowMapManager::SetShadowMapMethod(EShadowMapMethod method) {
  if (std::exchange(method_, method) != method) changed(true);
}

void KvShadowMapManager::SetIntensity(float intensity) {
  intensity_ = intensity;
  changed(false);
}

void KvShadowMapManager::SetZOffset(float offset) {
  zOffset_ = offset;
  changed(false);
}

void KvShadowMapManager::changed(bool recreate) {
  if (!scene_) return;
  update(recreate);
  scene_->InitiateRendering();
}

// The scene graph and the camera send their messages in the middle of their changes, and one for each of a thousand
// new objects. So these only ask for a frame, and the work is done before it.
void KvShadowMapManager::Update(KvObservable&, EMessage message, void*) {
  if (message == EMessage::BeforeRender) {
    update(false);
  } else if (ground_) {
    scene_->InitiateRendering();
  }
}

void KvShadowMapManager::update(bool recreate) {
  const bool isWanted = isEnabled_ && method_ != EShadowMapMethod::None && method_ <= EShadowMapMethod::Variance;
  const bool isComplete = ground_ && map_ && effect_ && light_;  // the scene may have been emptied
  if (!isWanted || !isComplete || recreate) deleteItems();
  KvSceneGraph& graph = scene_->GetSceneGraph();
  if (!isWanted || !graph.GetActiveCameraObject()) return;
  if (!ground_) createItems();
  placeItems();
  Observe(graph, EMessage::Regrouped);
  Observe(*graph.GetActiveCameraObject(), EMessage::RotationPivot);
}

template <class TMap, class TEffect, class TProperty>
void KvShadowMapManager::createMethod() {
  KvSceneGraph& graph = scene_->GetSceneGraph();
  map_ = &graph.AppendViewItem(std::make_unique<TMap>(c_mapSize, c_mapSize));
  effect_ = &graph.AppendViewItem(std::make_unique<TEffect>());
  property_ = std::make_shared<TProperty>();
}

void KvShadowMapManager::createItems() {
  if (method_ == EShadowMapMethod::Classic) {
    createMethod<KvShadowMapObjectClassic, KvEffectShadowMapClassic, KvShadowMapPropertyClassic>();
  } else if (method_ == EShadowMapMethod::PCF) {
    createMethod<KvShadowMapObjectPCF, KvEffectShadowMapPCF, KvShadowMapPropertyPCF>();
  } else {
    createMethod<KvShadowMapObjectVariance, KvEffectShadowMapVariance, KvShadowMapPropertyVariance>();
  }

  KvSceneGraph& graph = scene_->GetSceneGraph();
  ground_ = &graph.AppendViewItem(std::make_unique<KvBillboardShadowObject>());
  ground_->SetName("ground triangulation");
  for (const auto state : {KvSceneObject::eOS_Normal, KvSceneObject::eOS_Selected}) {
    ground_->GetMaterial(state).SetProperty(0, property_);
    ground_->GetMaterial(state).SetShader(0, effect_.Get());
  }

  const auto light = std::make_shared<KvLight>(KvColorRGBA::c_WHITE, KvColorRGBA::c_WHITE, KvColorRGBA::c_BLACK);
  light->SetCameraLight(true);
  light->SetDirection(c_cameraDown);
  light_ = &graph.AppendItem(std::make_unique<KvLightObject>(light));
  light_->SetName("shadow map light");
  light_->SetVisible(false);  // it lights nothing
  light_->AddOccluderObject(graph.GetSceneObjects());
  light_->SetShadowMapObject(map_.Get());
  map_->SetLightObject(light_.Get());
  effect_->AddShadowLight(*light_);
}

void KvShadowMapManager::placeItems() {
  KvSceneGraph& graph = scene_->GetSceneGraph();
  KvGroupObject& objects = graph.GetSceneObjects();
  property_->SetIntensity(intensity_);
  ground_->MoveToListTail();  // it needs the camera of this frame, and writes no depth to keep a background off
  const KvBoundingSphere sphere = objects.GetWorldBoundingSphere();
  ground_->SetVisible(sphere.IsValid());
  if (!sphere.IsValid()) return;
  const float reach =
      (sphere.GetCenter() - graph.GetActiveCameraObject()->GetRotationPivot()).Length() + sphere.GetRadius();
  ground_->SetPosition({0, 0, zOffset_ - reach});
  ground_->SetScaling(2 * (reach + c_groundMargin));
  const KvBoundingBox3D& box = objects.GetBoundingBox();
  light_->GetLight().SetPosition(box.GetCenter() + CbVector3f{0, 0, box.GetDepth()});
}

void KvShadowMapManager::deleteItems() {
  for (KvSceneObject* const item :
       std::initializer_list<KvSceneObject*>{map_.Get(), effect_.Get(), light_.Get(), ground_.Get()}) {
    if (item) scene_->GetSceneGraph().RemoveItem(*item);
  }
}
