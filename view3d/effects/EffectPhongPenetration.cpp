#include "view3d/effects/EffectPhongPenetration.h"

#include <QScopeGuard>
#include <algorithm>
#include <array>
#include <optional>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/math/Matrix4.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/effects/ShaderProperty.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/RenderStates.h"
#include "view3d/scenegraph/SceneGraph.h"

using Graphics::EComparisonFunction;
using Graphics::EStencilOperation;
using Graphics::ETransform;

const CbRTTI KvEffectPhongPenetration::RTTI{
    "KvEffectPhongPenetration", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongPenetration>};

namespace {

constexpr uint32_t c_mostPlanes = 200;  // looking at more costs more than it saves
constexpr size_t c_mostLooks = 4096;
constexpr float c_touching = 1e-3f;  // what stands on the floor of a volume is inside

}  // namespace

KvEffectPhongPenetration::KvEffectPhongPenetration() : KvEffectPhong("effect phong penetration") {}

KvEffectPhongPenetration::~KvEffectPhongPenetration() = default;

void KvEffectPhongPenetration::AddPenetratingObject(KvTriangulationObject& object,
                                                    const std::vector<uint32_t>* attributes) {
  if (ExistsPenetratingObject(object)) return;
  SVolume& volume = penetrating_.emplace_back();
  volume.object = &object;
  if (attributes) volume.attributes = *attributes;
  Observe(object, 0);
}

void KvEffectPhongPenetration::AddPenetratingObjectList(const std::vector<KvTriangulationObject*>& objects) {
  for (KvTriangulationObject* const object : objects) AddPenetratingObject(*object);
}

void KvEffectPhongPenetration::RemovePenetratingObject(KvTriangulationObject& object) {
  if (std::erase_if(penetrating_, [&](const SVolume& volume) { return volume.object == &object; })) {
    Unobserve(object, 0);
  }
}

void KvEffectPhongPenetration::RemoveAllPenetratingObjects() {
  while (!penetrating_.empty()) RemovePenetratingObject(*penetrating_.back().object);
}

bool KvEffectPhongPenetration::ExistsPenetratingObject(const KvTriangulationObject& object) const {
  return std::ranges::find(penetrating_, &object, &SVolume::object) != penetrating_.end();
}

void KvEffectPhongPenetration::SetAdditionalEffect(KvEffectPhong* effect) {
  if (additionalEffect_) Unobserve(*additionalEffect_, 0);
  additionalEffect_ = effect;
  if (effect) Observe(*effect, 0);
}

void KvEffectPhongPenetration::Update(KvObservable& observable, int message, void* data) {
  if (message == 0) {
    std::erase_if(penetrating_,
                  [&](const SVolume& volume) { return static_cast<KvObservable*>(volume.object) == &observable; });
    if (static_cast<KvObservable*>(additionalEffect_) == &observable) additionalEffect_ = nullptr;
  }
  KvEffectPhong::Update(observable, message, data);
}

void KvEffectPhongPenetration::enableRenderStates(Graphics::CDevice& device, KvRenderStates& states,
                                                  uint32_t stencilReference, uint32_t /*step*/) {
  states.Enable(device, stencilReference);
}

void KvEffectPhongPenetration::DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                                          KvShaderProperty* property) {
  DrawShader(device, object, attribute, property, property);
}

void KvEffectPhongPenetration::DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                                          KvShaderProperty* property, KvShaderProperty* ownProperty) {
  if (!object || !prepare(device)) return;
  auto* const phong = dynamic_cast<KvPropertyPhong*>(ownProperty);
  if (penetrating_.empty() || !phong || (ignoreTransparent_ && !phong->IsOpaque())) {
    drawNormal(device, object, attribute, property);
    return;
  }
  for (const SVolume& volume : penetrating_) {
    if (volume.object->GetForceInit()) volume.object->Init(device);
  }

  // Most objects lie either within or beside all volumes: these need a single look.
  std::optional<bool> isInside = findPlace(*object);
  if (!isInside && !isPlainDrawing()) isInside = mode_ == EPenetrationMode::Outside;  // the stencil is in use
  if (isInside) {
    if (*isInside == (mode_ == EPenetrationMode::Inside)) {
      drawMarked(device, object, attribute, *phong);
    } else {
      drawNormal(device, object, attribute, property);
    }
    return;
  }

  const auto draw = [&](bool marked) {
    if (marked) {
      drawMarked(device, object, attribute, *phong);
    } else {
      drawNormal(device, object, attribute, property);
    }
  };
  KvRenderStatesGuard captured(device);
  KvRenderStates states = captured.GetStates();
  Graphics::CDepthStencilStateDesc& depthStencil = states.GetDepthStencilState();

  // Draw the object and empty the stencil where it is seen.
  depthStencil.SetStencilEnable(true);
  depthStencil.SetStencilReadMask(255);
  depthStencil.SetStencilWriteMask(255);
  const Graphics::SStencilFace empty{.pass = EStencilOperation::Zero};
  depthStencil.SetFrontFace(empty);
  depthStencil.SetBackFace(empty);
  enableRenderStates(device, states, 0, 0);
  draw(mode_ == EPenetrationMode::Outside);

  // Count the volumes' faces behind it: inside, one more of them looks away than looks here. Unlike the faces before
  // it, these are all drawn when the eye itself is inside.
  object->EndDraw(device);
  {
    const auto begin = qScopeGuard([&] { object->BeginDraw(device); });
    KvRenderStates counting = states;
    counting.GetRasterizerState().SetCullMode(Graphics::ECullMode::None);
    counting.GetRasterizerState().SetDepthClamp(true);
    counting.GetBlendState().SetWriteMask(0);
    Graphics::CDepthStencilStateDesc& count = counting.GetDepthStencilState();
    count.SetDepthWrite(false);
    count.SetDepthFunc(EComparisonFunction::LessEqual);
    count.SetFrontFace({.depthFail = EStencilOperation::Decrement});
    count.SetBackFace({.depthFail = EStencilOperation::Increment});
    enableRenderStates(device, counting, 0, 1);
    drawPenetratingObjects(device);
  }

  // Draw the inner parts again, at the same depth.
  depthStencil.SetStencilWriteMask(0);
  depthStencil.SetDepthFunc(EComparisonFunction::LessEqual);
  const Graphics::SStencilFace equal{.function = EComparisonFunction::Equal};
  depthStencil.SetFrontFace(equal);
  depthStencil.SetBackFace(equal);
  enableRenderStates(device, states, 1, 2);
  draw(mode_ == EPenetrationMode::Inside);
}

void KvEffectPhongPenetration::drawNormal(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                                          KvShaderProperty* property) {
  if (additionalEffect_) {
    additionalEffect_->DrawShader(device, object, attribute, property);
  } else {
    KvEffectPhong::DrawShader(device, object, attribute, property);
  }
}

void KvEffectPhongPenetration::drawMarked(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                                          const KvPropertyPhong& property) {
  KvPropertyPhong marked = property;  // a copy: other objects share the property
  marked.SetColorDiffuse(color_);
  marked.SetColorEmissive(emissive_);
  marked.SetDiffuseMaterialSource(0);
  marked.SetEmissiveMaterialSource(0);
  KvEffectPhong::DrawShader(device, object, attribute, &marked);
}

void KvEffectPhongPenetration::drawPenetratingObjects(Graphics::CDevice& device) {
  KvSceneGraph& graph = *GetSceneGraph();
  const bool wasClippingAllowed = graph.IsClippingAllowed();
  const CbMatrix4Rf world = device.GetTransform(ETransform::World);
  const auto restore = qScopeGuard([&] {
    graph.SetClippingAllowed(wasClippingAllowed);
    device.SetTransform(ETransform::World, world);
  });
  graph.SetClippingAllowed(false);
  KvPropertyPhong property;
  for (const SVolume& volume : penetrating_) {
    device.SetTransform(ETransform::World, volume.object->GetWorldXform());
    setEffectConstants(device, *volume.object, 0, &property);
    SetTechnique("Phong");
    getEffect()->Apply(0);
    if (volume.attributes.empty()) {
      volume.object->DrawGeometry(device);
    } else {
      for (const uint32_t id : volume.attributes) volume.object->DrawGeometry(device, id);
    }
  }
}

void KvEffectPhongPenetration::SVolume::UpdatePlanes() {
  const std::shared_ptr<const Geometry::CTriangulation> mesh = object->GetScopedAccessRead();
  const uint64_t current = mesh ? mesh->GetRevision() : 0;
  if (revision == current) return;
  revision = current;
  planes.clear();
  looks.clear();
  if (!mesh || mesh->GetTriangleCount() > c_mostPlanes || Geometry::CountOpenEdges(*mesh) != 0) return;
  const std::span<const CbVector3f> positions = mesh->GetPositions();
  for (const std::array<uint32_t, 3>& t : mesh->GetTriangles()) {
    const KvPlane plane(positions[t[0]], positions[t[1]], positions[t[2]]);
    if (plane.GetNormal() != CbVector3f()) planes.push_back(plane);
  }
}

// Behind the planes of all triangles of a closed surface is inside, whatever its shape.
bool KvEffectPhongPenetration::SVolume::Contains(const CbVector3f& point) const {
  return std::ranges::all_of(planes, [&](const KvPlane& plane) { return plane.GetDistance(point) < c_touching; });
}

// The box of a tilted mesh reaches through floor and walls where the mesh itself does not.
bool KvEffectPhongPenetration::SVolume::ContainsMesh(KvSceneObject& other, const CbMatrix4Rf& toVolume) {
  auto* const meshObject = dynamic_cast<KvTriangulationObject*>(&other);
  if (!meshObject) return false;
  const std::shared_ptr<const Geometry::CTriangulation> mesh = meshObject->GetScopedAccessRead();
  if (!mesh) return false;
  if (looks.size() > c_mostLooks) looks.clear();
  SLook& look = looks[&other];
  if (look.revision != mesh->GetRevision() || look.toVolume != toVolume) {
    const auto isInside = [&](const CbVector3f& point) { return Contains(toVolume.TransformPoint(point)); };
    look = {mesh->GetRevision(), toVolume, std::ranges::all_of(mesh->GetPositions(), isInside)};
  }
  return look.isInside;
}

std::optional<bool> KvEffectPhongPenetration::findPlace(KvSceneObject& object) {
  const KvBoundingBox3D& box = object.GetBoundingBox();
  if (!box.IsValid()) return {};
  const CbMatrix4Rf world = object.GetWorldXform();
  uint32_t around = 0;
  for (SVolume& volume : penetrating_) {
    volume.UpdatePlanes();
    if (!volume.attributes.empty() || volume.planes.empty()) return {};
    CbMatrix4Rf toVolume;
    try {
      toVolume = world * volume.object->GetWorldXform().GetInverse();
    } catch (const KvExceptionNotInvertible&) {
      return {};
    }
    std::array<CbVector3f, 8> corners;
    for (uint32_t i = 0; i < 8; ++i) corners[i] = toVolume.TransformPoint(box.GetCorner(int(i)));

    if (!box.Transform(toVolume).Intersects(volume.object->GetBoundingBox())) continue;
    const auto isInside = [&](const CbVector3f& corner) { return volume.Contains(corner); };
    if (!std::ranges::all_of(corners, isInside) && !volume.ContainsMesh(object, toVolume)) return {};
    ++around;
  }
  return around == 1;
}
