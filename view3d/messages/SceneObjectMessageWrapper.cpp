#include "view3d/messages/SceneObjectMessageWrapper.h"

#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvSceneObjectMessageWrapper::RTTI{"KvSceneObjectMessageWrapper", {&KvSceneMessageWrapper::RTTI}};

namespace {

constexpr CbMatrix4Rf c_zeroMatrix{.m = {}};

}  // namespace

KvSceneObject* KvSceneObjectMessageWrapper::findObject(KvD3DScene& scene, const KvNodePtr& node) {
  return scene.GetSceneGraph().GetObject(node);
}

bool KvSceneObjectMessageWrapper::create(
    const KvNodePtr& father, const std::function<std::unique_ptr<KvSceneObject>(KvSceneGraph&)>& make) const {
  if (!node_ || !node_->GetDataManager()) return false;
  return send([&](KvD3DScene& scene) {
    KvSceneGraph& graph = scene.GetSceneGraph();
    std::unique_ptr<KvSceneObject> object = make(graph);
    object->SetName(node_->GetName());
    object->SetVisible(false);
    auto* const group = dynamic_cast<KvGroupObject*>(graph.GetObject(father));
    (group ? *group : graph.GetSceneObjects()).AppendItem(std::move(object));
  });
}

void KvSceneObjectMessageWrapper::Delete() const {
  withObject([](KvSceneObject& object) { object.GetFather()->RemoveItem(object); });
}

void KvSceneObjectMessageWrapper::Move(const KvNodePtr& group) const {
  withObject([&](KvSceneObject& object) {
    if (auto* const target = dynamic_cast<KvGroupObject*>(object.GetSceneGraph()->GetObject(group))) {
      object.MoveTo(*target);
    }
  });
}

void KvSceneObjectMessageWrapper::SetName(const QString& name) const {
  withObject([&](KvSceneObject& object) { object.SetName(name); });
}

void KvSceneObjectMessageWrapper::Update() const {
  withObject([](KvSceneObject& object) { object.Update(); });
}

void KvSceneObjectMessageWrapper::Release() const {
  withObject([](KvSceneObject& object) { object.Release(); });
}

// State

bool KvSceneObjectMessageWrapper::SetVisible(bool visible) const {
  return withObject([&](KvSceneObject& object) {
    if (object.IsVisible() != visible) object.SetVisible(visible);
  });
}

bool KvSceneObjectMessageWrapper::IsVisible() const {
  return withObject([](KvSceneObject& object) { return object.IsVisible(); });
}

void KvSceneObjectMessageWrapper::SetSelected(bool selected) const {
  withObject([&](KvSceneObject& object) {
    if (object.IsSelected() != selected) object.SetSelected(selected);
  });
}

bool KvSceneObjectMessageWrapper::IsSelected() const {
  return withObject([](KvSceneObject& object) { return object.IsSelected(); });
}

void KvSceneObjectMessageWrapper::SetCurrentState(KvSceneObject::EObjectState state) const {
  withObject([&](KvSceneObject& object) { object.SetCurrentState(state); });
}

void KvSceneObjectMessageWrapper::SetPickable(bool pickable) const {
  withObject([&](KvSceneObject& object) { object.SetPickable(pickable); });
}

// Place and bounds

void KvSceneObjectMessageWrapper::Center() const {
  withObject([](KvSceneObject& object) { object.Center(); });
}

void KvSceneObjectMessageWrapper::SetTransformation(const KvTransformation& transformation) const {
  withObject([&](KvSceneObject& object) { object.SetTransformation(transformation); });
}

bool KvSceneObjectMessageWrapper::GetTransformation(KvTransformation& transformation) const {
  KvTransformation found;  // the output's observers belong to the caller's thread
  const bool isFound = withObject([&](KvSceneObject& object) { found = object.GetTransformation(); });
  transformation = found;
  return isFound;
}

bool KvSceneObjectMessageWrapper::GetWorldXform(CbMatrix4Rf& matrix) const {
  matrix = c_zeroMatrix;
  return withObject([&](KvSceneObject& object) { matrix = object.GetWorldXform(); });
}

bool KvSceneObjectMessageWrapper::GetWorldRotation(CbMatrix4Rf& rotation) const {
  rotation = c_zeroMatrix;
  return withObject([&](KvSceneObject& object) { rotation = object.GetWorldRotation(); });
}

bool KvSceneObjectMessageWrapper::GetWorldScaling(CbVector3f& scaling) const {
  scaling = {0, 0, 0};
  return withObject([&](KvSceneObject& object) { scaling = object.GetWorldScaling(); });
}

bool KvSceneObjectMessageWrapper::GetBoundingBox(KvBoundingBox3D& box) const {
  box = {};
  return withObject([&](KvSceneObject& object) {
    object.ComputeBoundingBox();
    box = object.GetBoundingBox();
  });
}

bool KvSceneObjectMessageWrapper::GetBoundingSphere(KvBoundingSphere& sphere) const {
  sphere = {};
  return withObject([&](KvSceneObject& object) {
    object.ComputeBoundingSphere();
    sphere = object.GetBoundingSphere();
  });
}

// Under the data lock

bool KvSceneObjectMessageWrapper::RunLocking(FunctionT<KvSceneObject> function, bool wait) const {
  return node_ && node_->GetDataManager() && runLocking(std::move(function), wait);
}

namespace KvMessageSceneObjectFunctions {
namespace {

struct SSteps {
  bool box = false, sphere = false, render = false;
};

Function UpdateAndInitialize(SSteps then) {
  return [then](KvD3DScene& scene, KvSceneObject& object) {
    object.Update();
    object.Init(*scene.GetDevice());
    if (then.box) object.ComputeBoundingBox();
    if (then.sphere) object.ComputeBoundingSphere();
    if (then.render) scene.InitiateRendering();
  };
}

}  // namespace

Function GetFunctionDefaultUpdateInitialize() { return UpdateAndInitialize({}); }

Function GetFunctionDefaultUpdateInitializeRender() { return UpdateAndInitialize({.render = true}); }

Function GetFunctionDefaultUpdateInitializeComputeBoundingBox() { return UpdateAndInitialize({.box = true}); }

Function GetFunctionDefaultUpdateInitializeComputeBoundingBoxInitializeRender() {
  return UpdateAndInitialize({.box = true, .render = true});
}

Function GetFunctionDefaultUpdateInitializeComputeBoundingSphere() { return UpdateAndInitialize({.sphere = true}); }

}  // namespace KvMessageSceneObjectFunctions
