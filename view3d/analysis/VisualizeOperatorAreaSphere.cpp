#include "view3d/analysis/VisualizeOperatorAreaSphere.h"

#include <algorithm>
#include <utility>

#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/analysis/EffectPhongPenetration.h"
#include "view3d/objects/PrimitiveObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvVisualizeOperatorAreaSphere::RTTI{"KvVisualizeOperatorAreaSphere", {&KvVisualizeOperatorArea::RTTI}};

namespace {

constexpr KvSceneObject::EObjectState c_states[] = {KvSceneObject::eOS_Normal, KvSceneObject::eOS_Selected};
constexpr int c_tessellation = 3;

bool IsDrawnWithPenetration(const KvMaterial& material) {
  const KvShader* const shader = material.GetShader(material.GetDefaultAttribute());
  return shader && shader->Is(KvEffectPhongPenetration::RTTI);
}

/// Of diameter 1, around a void of that diameter.
Geometry::CTriangulation MakeHollowSphere(float hollow) {
  Geometry::CTriangulation sphere =
      Geometry::MakePrimitive(Geometry::EPrimitiveType::Sphere, {.tessellation = c_tessellation});
  if (hollow > 0) {
    Geometry::CTriangulation inner = sphere;
    Geometry::Transform(inner, CbMatrix4Rf::CreateScaling({hollow, hollow, hollow}));
    inner.FlipTriangles();
    Geometry::Append(sphere, inner);
  }
  return sphere;
}

}  // namespace

KvVisualizeOperatorAreaSphere::KvVisualizeOperatorAreaSphere() = default;

KvVisualizeOperatorAreaSphere::~KvVisualizeOperatorAreaSphere() { delete sphereObject_.Get(); }

bool KvVisualizeOperatorAreaSphere::Initialize(KvTriangulationObject& object, KvD3DScene& scene) {
  if (isEnabled_) DisableVisualization();
  removeFromScene();
  setTriangulationObject(&object);
  scene_ = &scene;
  return createPenetrationSphere();
}

void KvVisualizeOperatorAreaSphere::setTriangulationObject(KvTriangulationObject* object) {
  object_ = object;
  if (!object) return;
  for (const auto state : c_states) prepared_[state] = saved_[state] = object->GetMaterial(state);
}

void KvVisualizeOperatorAreaSphere::Reset() {
  if (isEnabled_) DisableVisualization();
  if (object_ && scene_) {
    for (const auto state : c_states) object_->GetMaterial(state) = saved_[state];
  }
  removeFromScene();
  unaffectedProperty_ = nullptr;
  scene_ = nullptr;
}

// What is deleted leaves its group.
void KvVisualizeOperatorAreaSphere::removeFromScene() {
  delete sphereObject_.Get();
  for (const auto& effect : effects_) delete effect.Get();
  effects_.clear();
  areShadersBuilt_ = false;
}

bool KvVisualizeOperatorAreaSphere::createPenetrationSphere() {
  if (!scene_) return false;
  if (!sphereObject_) {
    sphereObject_ =
        &scene_->GetSceneGraph().AppendItem(std::make_unique<KvPrimitiveObject>(Geometry::EPrimitiveType::Sphere));
    sphereObject_->SetName("PenetrationSphere");
    sphereObject_->SetVisible(false);
    sphereObject_->SetPickable(false);
    builtHollow_.reset();
    for (const auto& effect : effects_) {
      if (effect) effect->AddPenetratingObject(*sphereObject_);
    }
  }
  if (!std::exchange(areShadersBuilt_, true)) createPenetrationShader();
  if (shape_ != EAreaShape::Solid && shape_ != EAreaShape::Shell) return false;

  const float radius = sphere_.GetRadius();
  const float hollow = shape_ == EAreaShape::Shell && radius > 0 ? std::clamp(1 - thickness_ / radius, 0.0f, 1.0f) : 0;
  if (std::exchange(builtHollow_, hollow) != hollow) {
    *RequireAccess(sphereObject_->GetScopedAccessWrite()) = MakeHollowSphere(hollow);
    sphereObject_->Update();
  }
  return true;
}

void KvVisualizeOperatorAreaSphere::createPenetrationShader() {
  if (!unaffectedProperty_) {
    if (const auto property = createUnaffectedProperty(); property && property->GetRTTI().clone) {
      unaffectedProperty_ =
          std::dynamic_pointer_cast<KvShaderProperty>(std::shared_ptr<IObject>(property->GetRTTI().clone(*property)));
    }
  }
  KvSceneGraph& graph = scene_->GetSceneGraph();
  for (KvMaterial& material : prepared_) {
    KvMaterial::ShaderMap shaders = material.GetShaderMap();
    shaders.try_emplace(material.GetDefaultAttribute(), graph.GetDefaultShader());
    for (const auto& [attribute, shader] : shaders) {
      auto& effect = graph.AppendViewItem(std::make_unique<KvEffectPhongPenetration>());
      effects_.emplace_back(&effect);
      effect.SetName("effect penetration");
      effect.SetAdditionalEffect(dynamic_cast<KvEffectPhong*>(shader));
      effect.AddPenetratingObject(*sphereObject_);
      effect.SetPenetrationColor(getAffectedColor());
      effect.SetPenetrationMode(KvEffectPhongPenetration::EPenetrationMode::Inside);
      material.SetShader(attribute, &effect);
      if (unaffectedProperty_) material.SetProperty(attribute, unaffectedProperty_);
    }
  }
}

bool KvVisualizeOperatorAreaSphere::EnableVisualization() {
  if (isEnabled_) return true;
  if (!object_ || !scene_) return false;
  for (const auto state : c_states) {
    if (!IsDrawnWithPenetration(object_->GetMaterial(state))) object_->GetMaterial(state) = prepared_[state];
  }
  updateVisualization();
  isEnabled_ = true;
  return true;
}

bool KvVisualizeOperatorAreaSphere::DisableVisualization() {
  isEnabled_ = false;
  if (!object_) return false;
  for (const auto state : c_states) {
    if (IsDrawnWithPenetration(object_->GetMaterial(state))) object_->GetMaterial(state) = saved_[state];
  }
  return true;
}

void KvVisualizeOperatorAreaSphere::SetAreaShape(EAreaShape shape) {
  shape_ = shape;
  UpdateVisualization();
}

void KvVisualizeOperatorAreaSphere::SetThickness(float thickness) {
  thickness_ = thickness;
  if (shape_ == EAreaShape::Shell) UpdateVisualization();
}

bool KvVisualizeOperatorAreaSphere::updateVisualization() {
  createPenetrationSphere();
  if (sphereObject_) {
    // Without a radius it shrinks to a point at the origin, where it does not spoil the bounds of the scene.
    sphereObject_->SetScaling(sphere_.IsValid() ? 2 * sphere_.GetRadius() : 0);
    sphereObject_->SetTranslation(sphere_.IsValid() ? sphere_.GetCenter() : CbVector3f{});
  }
  return KvVisualizeOperatorArea::updateVisualization();
}
