#include "view3d/analysis/EffectPhongPenetration.h"

#include <QScopeGuard>
#include <algorithm>
#include <array>
#include <iterator>
#include <optional>
#include <span>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/math/Matrix4.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/EffectTransparency.h"
#include "view3d/render/Material.h"
#include "view3d/render/RenderStates.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/SceneGraph.h"

using Graphics::EComparisonFunction;
using Graphics::EStencilOperation;
using Graphics::ETransform;

const CbRTTI KvEffectPhongPenetration::RTTI{
    "KvEffectPhongPenetration", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongPenetration>};

namespace {

// Limits of the planes tested against an object's box and against its vertices. Beyond them the stencil is faster.
constexpr size_t c_mostPlanes = 2000, c_mostNearPlanes = 100;
constexpr float c_touching = 1e-3f;  // tolerance, so that an object resting on a face counts as inside

bool AreBehind(std::span<const CbVector3f> points, const CbMatrix4Rf& toPlane, const KvPlane& plane) {
  // The distance from the plane, as a function of the points as they are.
  const CbVector3f& normal = plane.GetNormal();
  const CbVector3f slope{Dot(toPlane.GetRow(0), normal), Dot(toPlane.GetRow(1), normal),
                         Dot(toPlane.GetRow(2), normal)};
  const float limit = c_touching - plane.GetDistance(toPlane.GetRow(3));
  return std::ranges::all_of(points, [&](const CbVector3f& point) { return Dot(slope, point) < limit; });
}

/// Tests the bounding box first. The box of a rotated model may cross planes that the model does not; for those the
/// vertices are tested. Also false when there are too many such planes.
bool IsBehindAll(KvSceneObject& object, const CbMatrix4Rf& toPlanes, std::span<const KvPlane> planes) {
  std::array<CbVector3f, 8> corners;
  for (uint32_t i = 0; i < corners.size(); ++i) corners[i] = object.GetBoundingBox().GetCorner(int(i));
  std::vector<KvPlane> near;
  std::ranges::copy_if(planes, std::back_inserter(near),
                       [&](const KvPlane& plane) { return !AreBehind(corners, toPlanes, plane); });
  if (near.empty()) return true;

  const auto* const model = dynamic_cast<const KvTriangulationObject*>(&object);
  const auto mesh = model && model->IsTriangulationDrawnInPlace() ? model->GetScopedAccessRead() : nullptr;
  return mesh && near.size() <= c_mostNearPlanes && std::ranges::all_of(near, [&](const KvPlane& plane) {
           return AreBehind(mesh->GetPositions(), toPlanes, plane);
         });
}

/// The property of marks. They have one colour, but are as translucent as the vertex colours that they replace.
class CMarkProperty : public KvPropertyPhong {
 public:
  CMarkProperty(const KvPropertyPhong& own, bool hasVertexAlpha)
      : KvPropertyPhong(own), hasVertexAlpha_(hasVertexAlpha) {
    SetDiffuseMaterialSource(eDMS_Material);
    SetEmissiveMaterialSource(eEMS_Material);
  }

  bool UsesVertexColorAlpha() const override { return hasVertexAlpha_; }

 private:
  bool hasVertexAlpha_;
};

}  // namespace

KvEffectPhongPenetration::KvEffectPhongPenetration() : KvEffectPhong("effect phong penetration") {}

KvEffectPhongPenetration::~KvEffectPhongPenetration() = default;

void KvEffectPhongPenetration::AddPenetratingObject(KvTriangulationObject& object,
                                                    const std::vector<uint32_t>* attributes) {
  if (ExistsPenetratingObject(object)) return;
  SVolume& volume = penetrating_.emplace_back();
  volume.object = &object;
  if (attributes) volume.attributes = *attributes;
  Observe(object, EMessage::Destroyed);
}

void KvEffectPhongPenetration::AddPenetratingObjectList(const std::vector<KvTriangulationObject*>& objects) {
  for (KvTriangulationObject* const object : objects) AddPenetratingObject(*object);
}

void KvEffectPhongPenetration::RemovePenetratingObject(KvTriangulationObject& object) {
  if (std::erase_if(penetrating_, [&](const SVolume& volume) { return volume.object == &object; })) {
    Unobserve(object, EMessage::Destroyed);
  }
}

void KvEffectPhongPenetration::RemoveAllPenetratingObjects() {
  while (!penetrating_.empty()) RemovePenetratingObject(*penetrating_.back().object);
}

bool KvEffectPhongPenetration::ExistsPenetratingObject(const KvTriangulationObject& object) const {
  return std::ranges::find(penetrating_, &object, &SVolume::object) != penetrating_.end();
}

void KvEffectPhongPenetration::SetAdditionalEffect(KvEffectPhong* effect) {
  if (additionalEffect_) Unobserve(*additionalEffect_, EMessage::Destroyed);
  additionalEffect_ = effect;
  if (effect) Observe(*effect, EMessage::Destroyed);
}

void KvEffectPhongPenetration::Update(KvObservable& observable, EMessage message, void* data) {
  if (message == EMessage::Destroyed) {
    std::erase_if(penetrating_,
                  [&](const SVolume& volume) { return static_cast<KvObservable*>(volume.object) == &observable; });
    if (static_cast<KvObservable*>(additionalEffect_) == &observable) additionalEffect_ = nullptr;
  }
  KvEffectPhong::Update(observable, message, data);
}

void KvEffectPhongPenetration::enableRenderStates(Graphics::CDevice& device, KvRenderStates& states,
                                                  uint32_t stencilReference, EStep /*step*/) {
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
  const bool isOpaque = phong && KvMaterial::IsDrawnOpaque(*phong, *object);
  if (penetrating_.empty() || !phong || (ignoreTransparent_ && !isOpaque)) {
    drawNormal(device, object, attribute, property);
    return;
  }
  for (const SVolume& volume : penetrating_) volume.object->EnsureInit(device);

  const auto draw = [&](bool marked) {
    if (marked) {
      drawMarked(device, object, attribute, *phong);
    } else {
      drawNormal(device, object, attribute, property);
    }
  };
  // Most objects lie either within or beside all volumes: these are drawn once, without the stencil.
  if (const std::optional<bool> isInside = findPlace(*object)) {
    return draw(*isInside == (mode_ == EPenetrationMode::Inside));
  }
  // The steps below need a stencil and the object's depths. Of a renderer's passes only those of a single layer have
  // both, and the plain pass for what is drawn opaque.
  if (KvEffectTransparency* const renderer = GetSceneGraph()->GetTransparencyManager()->GetTransparencyEffect();
      renderer && renderer->IsDrawing() && !(renderer->IsPlainPass() && isOpaque) && !renderer->RequestLayerStencil()) {
    return draw(false);
  }

  KvRenderStatesGuard captured(device);
  KvRenderStates states = captured.GetStates();
  Graphics::CDepthStencilStateDesc& depthStencil = states.GetDepthStencilState();

  // Draw the object and zero the stencil where it is visible.
  depthStencil.SetStencilEnable(true);
  depthStencil.SetStencilReadMask(255);
  depthStencil.SetStencilWriteMask(255);
  const Graphics::SStencilFace empty{.pass = EStencilOperation::Zero};
  depthStencil.SetFrontFace(empty);
  depthStencil.SetBackFace(empty);
  enableRenderStates(device, states, 0, EStep::DrawObject);
  draw(mode_ == EPenetrationMode::Outside);

  // Count the volumes' faces. A point inside has one front face more than back faces before it, and one back face more
  // than front faces behind it.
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
    if (stencilMode_ == EStencilMode::DepthPass) {
      count.SetFrontFace({.pass = EStencilOperation::Increment});
      count.SetBackFace({.pass = EStencilOperation::Decrement});
    } else {
      count.SetFrontFace({.depthFail = EStencilOperation::Decrement});
      count.SetBackFace({.depthFail = EStencilOperation::Increment});
    }
    enableRenderStates(device, counting, 0, EStep::CountVolumes);
    drawPenetratingObjects(device);
  }

  // Draw the inner parts again, at the same depth. A CSG product asks for equal depths, to show only its own surface.
  depthStencil.SetStencilWriteMask(0);
  if (depthStencil.depthFunction != EComparisonFunction::Equal) {
    depthStencil.SetDepthFunc(EComparisonFunction::LessEqual);
  }
  const Graphics::SStencilFace equal{.function = EComparisonFunction::Equal};
  depthStencil.SetFrontFace(equal);
  depthStencil.SetBackFace(equal);
  enableRenderStates(device, states, 1, EStep::DrawInside);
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
  CMarkProperty marked(property, property.UsesVertexColorAlpha() && object->HasVertexColors());
  marked.SetColorDiffuse(color_);
  marked.SetColorEmissive(emissive_);
  KvEffectPhong::DrawShader(device, object, attribute, &marked);
}

std::string KvEffectPhongPenetration::getTechniqueName(const KvSceneObject& object,
                                                       const KvShaderProperty* property) const {
  const auto* const mark = dynamic_cast<const CMarkProperty*>(property);
  return mark && mark->UsesVertexColorAlpha() ? "PhongVertexAlpha" : KvEffectPhong::getTechniqueName(object, property);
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
    setLightSources(device, *volume.object);  // no colour is written, but the program reads the block
    SetTechnique("Phong");
    if (volume.attributes.empty()) KvEffect::DrawShader(device, volume.object, &property);
    for (const uint32_t id : volume.attributes) KvEffect::DrawShader(device, volume.object, id, &property);
  }
}

void KvEffectPhongPenetration::SVolume::UpdatePlanes() {
  const std::shared_ptr<const Geometry::CTriangulation> mesh = object->GetScopedAccessRead();
  const uint64_t current = mesh ? mesh->GetRevision() : 0;
  if (revision == current) return;
  revision = current;
  planes.clear();
  if (!object->IsTriangulationDrawnInPlace()) return;
  if (!mesh || mesh->GetTriangleCount() > c_mostPlanes || Geometry::CountOpenEdges(*mesh) != 0) return;
  const std::span<const CbVector3f> positions = mesh->GetPositions();
  for (const std::array<uint32_t, 3>& t : mesh->GetTriangles()) {
    const KvPlane plane(positions[t[0]], positions[t[1]], positions[t[2]]);
    if (plane.GetNormal() != CbVector3f()) planes.push_back(plane);
  }
}

std::optional<bool> KvEffectPhongPenetration::findPlace(KvSceneObject& object) {
  const KvBoundingBox3D& box = object.GetBoundingBox();
  if (!box.IsValid() || (additionalEffect_ && additionalEffect_->MovesVertices())) return {};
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
    // A point behind the planes of all triangles of a closed surface is inside it, even if it is not convex.
    if (IsBehindAll(object, toVolume, volume.planes)) {
      ++around;
    } else if (box.Transform(toVolume).Intersects(volume.object->GetBoundingBox())) {
      return {};
    }
  }
  return around == 1;
}
