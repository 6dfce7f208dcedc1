#include "view3d/offscreen/RenderSceneObjectToTexture.h"

#include <QScopeGuard>
#include <QScopedValueRollback>
#include <functional>

#include "foundation/graphics/Exception.h"
#include "foundation/graphics/ImageFile.h"
#include "foundation/graphics/Resources.h"
#include "view3d/csg/CSGProduct.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/offscreen/OffscreenPass.h"
#include "view3d/render/Constants.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/SceneGraph.h"

using namespace Graphics;

const CbRTTI KvRenderSceneObjectToTexture::RTTI{"KvRenderSceneObjectToTexture", {&KvSceneObject::RTTI}};

namespace {

/// The object's current material with copies of the properties: other objects share them.
KvMaterial MakeOpaque(const KvSceneObject& object) {
  KvMaterial material = object.GetCurrentMaterial();
  if (!material.GetProperty(material.GetDefaultAttribute()) && object.GetSceneGraph()) {
    material.SetProperty(material.GetDefaultAttribute(),
                         object.GetSceneGraph()->GetDefaultProperty(object.GetCurrentState()));
  }
  for (const auto& [attribute, shared] : KvMaterial::PropertyMap(material.GetPropertyMap())) {
    if (!shared->GetRTTI().clone) continue;
    const auto property =
        std::dynamic_pointer_cast<KvShaderProperty>(std::shared_ptr(shared->GetRTTI().clone(*shared)));
    property->SetOpacity(1);
    if (auto* const phong = dynamic_cast<KvPropertyPhong*>(property.get()); phong && phong->UsesVertexColorAlpha()) {
      const bool isFirst = phong->GetDiffuseMaterialSource() == KvPropertyPhong::eDMS_VertexColorAlpha;
      phong->SetDiffuseMaterialSource(isFirst ? KvPropertyPhong::eDMS_VertexColor : KvPropertyPhong::eDMS_VertexColor2);
    }
    material.SetProperty(attribute, property);
  }
  return material;
}

}  // namespace

/// Changes that last for one picture: they are undone when this goes, the last one first.
class KvRenderSceneObjectToTexture::CChanges {
 public:
  ~CChanges() {
    for (; !undo_.empty(); undo_.pop_back()) undo_.back()();
  }

  /// For materials and transformations, which the object hands out by reference.
  template <class T>
  void Assign(T& target, const T& value) {
    undo_.push_back([&target, before = target] { target = before; });
    target = value;
  }
  void SetVisible(KvSceneObjectBase& object, bool visible) {
    if (object.IsVisible() == visible) return;
    undo_.push_back([&object, visible] { object.SetVisible(!visible); });
    object.SetVisible(visible);
  }
  void ShowAttributes(KvSceneObject& object) {
    for (const uint32_t attribute : std::set(object.GetInvisibleAttributes())) {
      undo_.push_back([&object, attribute] { object.SetVisible(attribute, false); });
      object.SetVisible(attribute, true);
    }
  }
  void UsePlainBlending(KvSceneGraph& graph) {
    undo_.push_back([&graph, before = graph.GetTransparencyManager()] { graph.SetTransparencyManager(before); });
    graph.SetTransparencyManager(
        std::make_shared<KvTransparencyManager>(graph, KvTransparencyManager::ETransparencyRenderer::None));
  }

 private:
  std::vector<std::function<void()>> undo_;
};

KvRenderSceneObjectToTexture::KvRenderSceneObjectToTexture(KvTexture2DObject& texture)
    : objects_(ownObjects_), texture_(&texture) {}

KvRenderSceneObjectToTexture::KvRenderSceneObjectToTexture(KvSceneObject& object, KvTexture2DObject& texture)
    : KvRenderSceneObjectToTexture(texture) {
  SetSceneObject(&object);
}

KvRenderSceneObjectToTexture::KvRenderSceneObjectToTexture(KvSceneObjectList& objects, KvTexture2DObject& texture)
    : objects_(objects), texture_(&texture) {}

KvRenderSceneObjectToTexture::KvRenderSceneObjectToTexture(KvSceneObjectList& objects, KvTexture2DObject& texture,
                                                           const SOverrides& overrides)
    : objects_(objects), overrides_(overrides), texture_(&texture) {}

KvRenderSceneObjectToTexture::KvRenderSceneObjectToTexture(KvSceneObjectList& objects,
                                                           const std::vector<KvSceneControl*>& controls,
                                                           KvTexture2DObject& texture)
    : objects_(objects), controls_(&controls), texture_(&texture) {}

void KvRenderSceneObjectToTexture::SetSceneObject(KvSceneObject* object) {
  objects_.clear();
  if (!object) return;
  objects_.push_back(object);
  Observe(*object, EMessage::Destroyed);
  isDrawn_ = false;
}

void KvRenderSceneObjectToTexture::Update(KvObservable& sender, EMessage message, void* data) {
  if (message == EMessage::Destroyed) objects_.remove_if([&](const KvObservable* object) { return object == &sender; });
  KvSceneObject::Update(sender, message, data);
}

// Camera

void KvRenderSceneObjectToTexture::setCameraParameters(KvCamera& camera) {
  camera.SetMode(KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::Top);
  camera.Reset();
  camera.SetEyePt(eye_);
  camera.SetUpVec(up_);
  camera.SetWidth(float(texture_->GetWidth()));
  camera.SetHeight(float(texture_->GetHeight()));
  KvBoundingSphere all;
  for (KvSceneObject* const object : objects_) all.Extend(object->GetWorldBoundingSphere());
  camera.LookAt(all, border_);
}

CbVector3f KvRenderSceneObjectToTexture::GetDeviceCoordinates(const CbVector3f& point) {
  KvCamera camera;
  setCameraParameters(camera);
  CbVector3f device;
  camera.GetDeviceCoordinates(point, device);
  return {device.x / camera.GetWidth(), device.y / camera.GetHeight(), device.z};
}

// Device

int32_t KvRenderSceneObjectToTexture::Init(CDevice& device) {
  return prepareTargets(device) ? KvSceneObject::Init(device) : 1;
}

bool KvRenderSceneObjectToTexture::prepareTargets(CDevice& device) {
  if (!texture_ || !texture_->IsRenderTarget() || !texture_->GetInitialized(device)) return false;
  const uint32_t width = texture_->GetTexWidth(), height = texture_->GetTexHeight();
  const CTexture2D* const depths = depthStencil_ ? depthStencil_->GetTexture().get() : nullptr;
  if (depths && depths->GetWidth() == width && depths->GetHeight() == height) return true;
  try {
    depthStencil_ = device.CreateDepthStencil(width, height, EDepthFormat::Depth24Stencil8);
    return true;
  } catch (const CException&) {
    Release();
    return false;
  }
}

int32_t KvRenderSceneObjectToTexture::Release() {
  depthStencil_ = nullptr;
  isDrawn_ = false;
  return KvSceneObject::Release();
}

int32_t KvRenderSceneObjectToTexture::Draw(CDevice& device, bool transparentPass) {
  if (transparentPass || isRendering_ || !GetSceneGraph() || !prepareTargets(device)) return 0;
  if (drawOnce_ && isDrawn_ && drawnTexture_.lock() == texture_->Get()) return 0;

  const QScopedValueRollback rendering(isRendering_, true);
  CChanges changes;
  preProcess(changes);
  onPrepare(device);
  const bool isComplete = render(device, changes);
  onFinalize(device);
  isDrawn_ = isComplete;
  drawnTexture_ = texture_->Get();
  return 0;
}

void KvRenderSceneObjectToTexture::preProcess(CChanges& changes) {
  const auto [transformations, materials, visibilities] = overrides_;
  const bool hasMaterials = useMaterials_ && materials && materials->size() == objects_.size();
  const bool hasVisibilities = visibilities && visibilities->size() == objects_.size();
  if (hasVisibilities) ignoreVisibility_ = false;
  size_t i = 0;
  for (KvSceneObject* const object : objects_) {
    if (transformations && i < transformations->size()) {
      changes.Assign(object->GetTransformation(), KvTransformation(object->GetLocalXform() * (*transformations)[i]));
    } else if (ignoreTransformation_) {
      changes.Assign(object->GetTransformation(), KvTransformation());
    }
    if (hasMaterials && (*materials)[i]) changes.Assign(object->GetCurrentMaterial(), *(*materials)[i]);
    if (hasVisibilities) changes.SetVisible(*object, (*visibilities)[i]);
    if (ignoreAttributeVisibility_) changes.ShowAttributes(*object);
    if (isSceneObjectEnabled(*object)) prepareObject(*object, changes, ignoreVisibility_);
    ++i;
  }
}

/// A group still draws its members itself: many do more than that.
void KvRenderSceneObjectToTexture::prepareObject(KvSceneObject& object, CChanges& changes, bool makeVisible) const {
  if (makeVisible) changes.SetVisible(object, true);
  if (ignoreTransparency_) changes.Assign(object.GetCurrentMaterial(), MakeOpaque(object));
  if (const auto* const group = dynamic_cast<const KvGroupObject*>(&object)) {
    const bool showsMembers = makeVisible || group->IsKindOf(KvCSGProduct::RTTI);
    for (KvSceneObject* const member : group->GetObjectList()) prepareObject(*member, changes, showsMembers);
  }
}

bool KvRenderSceneObjectToTexture::render(CDevice& device, CChanges& changes) {
  KvSceneGraph& graph = *GetSceneGraph();
  KvCamera camera;
  setCameraParameters(camera);
  KvOffscreenPass pass(device, graph, camera);
  pass.Begin(texture_->GetRenderTarget().get(), *depthStencil_, Kv3DView::RGBAToVector4(backgroundColor_));
  pass.ActivateCamera();
  graph.SetClippingAllowed(false);
  changes.UsePlainBlending(graph);

  drawGradient(device);
  const bool isComplete = drawObjects(device, false);
  if (!ignoreTransparency_) drawObjects(device, true);
  drawControls(device, changes);
  return isComplete;
}

void KvRenderSceneObjectToTexture::drawGradient(CDevice& device) {
  if (!gradient_ || objects_.empty()) return;
  KvGradientObject gradient;
  gradient.SetColorTop(gradient_->top);
  gradient.SetColorBottom(gradient_->bottom);
  gradient.SetSceneGraph(GetSceneGraph());
  gradient.Init(device);
  gradient.DrawAll(device, false);
}

bool KvRenderSceneObjectToTexture::drawObjects(CDevice& device, bool transparentPass) {
  bool isComplete = true;
  for (KvSceneObject* const object : objects_) {
    KvSceneGraph* const graph = object->GetSceneGraph();
    if (!graph || !object->IsVisible() || !isSceneObjectEnabled(*object)) continue;
    if (!transparentPass) object->EnsureInit(device);
    if (object->GetForceInit()) isComplete = false;

    graph->PushWorldMatrix(object->GetFather() ? object->GetFather()->GetWorldXform() : CbMatrix4Rf{});
    const auto pop = qScopeGuard([graph] { graph->PopMatrix(); });
    drawSceneObject(device, *object, transparentPass);
  }
  onRender(device, transparentPass);
  return isComplete;
}

void KvRenderSceneObjectToTexture::drawSceneObject(CDevice& device, KvSceneObject& object, bool transparentPass) {
  object.DrawAll(device, transparentPass);
}

void KvRenderSceneObjectToTexture::drawControls(CDevice& device, CChanges& changes) {
  if (!controls_) return;
  for (KvSceneControl* const control : *controls_) {
    if (ignoreVisibility_) changes.SetVisible(*control, true);
    control->EnsureInit(device);
    if (control->IsVisible()) control->DrawAll(device, false);
  }
}

QImage KvRenderSceneObjectToTexture::copyTextureToBitmap(const QString& fileName, EImageFileFormat format) const {
  const QImage picture = texture_->GetTexels();
  if (!fileName.isEmpty()) SaveImage(picture, fileName, format);
  return picture;
}
