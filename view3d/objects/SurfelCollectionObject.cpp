#include "view3d/objects/SurfelCollectionObject.h"

#include <cstring>
#include <optional>
#include <utility>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Exception.h"
#include "foundation/graphics/Resources.h"
#include "foundation/shapes/ComputeBoundingSphere.h"
#include "foundation/shapes/Ray.h"
#include "view3d/cameras/Camera.h"
#include "view3d/scenegraph/PickInfo.h"

namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;
using EAttribute = KvSurfelCollectionBase::ESurfelAttribute;

const CbRTTI KvSurfelCollectionObject::RTTI{
    "KvSurfelCollectionObject", {&KvSceneObject::RTTI}, CreateObject<KvSurfelCollectionObject>};

namespace {

constexpr const char* c_name = "Surfel collection object";
constexpr float c_pickPixels = 1.5f;

Graphics::CVertexDeclaration MakeDeclaration(const KvSurfelCollectionBase& collection) {
  constexpr std::pair<EAttribute, Graphics::CVertexElement> c_elements[] = {
      {EAttribute::Position, {Usage::Position, 0, Format::Float3}},
      {EAttribute::Normal, {Usage::Normal, 0, Format::Float3}},
      {EAttribute::Color, {Usage::Color, 0, Format::Color}},
      {EAttribute::TangentAxes, {Usage::Tangent, 0, Format::Float3}},
      {EAttribute::TangentAxes, {Usage::Binormal, 0, Format::Float3}},
      {EAttribute::Radius, {Usage::PointSize, 0, Format::Float1}},
      {EAttribute::Vector, {Usage::TexCoord, 5, Format::Float3}},
  };
  Graphics::CVertexDeclaration declaration;
  for (const auto& [attribute, element] : c_elements) {
    if (collection.Has(attribute)) declaration.Append(element);
  }
  return declaration;
}

}  // namespace

KvSurfelCollectionObject::KvSurfelCollectionObject()
    : KvSurfelCollectionObject(std::make_shared<KvSurfelCollectionBase>()) {}

KvSurfelCollectionObject::KvSurfelCollectionObject(std::shared_ptr<KvSurfelCollectionBase> collection)
    : KvDataInterface(std::move(collection)) {
  SetName(c_name);
}

KvSurfelCollectionObject::KvSurfelCollectionObject(KvNodePtr node) : KvDataInterface(std::move(node)) {
  SetName(c_name);
}

void KvSurfelCollectionObject::setDisplayScale(float scale) {
  displayScale_ = scale;
  SetForceInit(true);
}

// Drawing

int32_t KvSurfelCollectionObject::Init(Graphics::CDevice& device) {
  const auto collection = GetScopedAccessRead(ELockingMethod::TryOnce);
  if (!collection) return 0;  // stays marked, so it is tried again for the next picture
  vertices_ = nullptr;
  defaultRadius_ = collection->GetDefaultRadius();
  if (collection->IsEmpty()) return KvSceneObject::Init(device);
  try {
    const auto count = static_cast<uint32_t>(collection->GetSurfels().size());
    vertices_ = device.CreateVertexBuffer(MakeDeclaration(*collection), count);
  } catch (const Graphics::CException&) {
    return 0;  // the picture goes on without a collection that does not fit the device
  }
  sendSurfels(device, *collection);
  return KvSceneObject::Init(device);
}

void KvSurfelCollectionObject::sendSurfels(Graphics::CDevice& device, const KvSurfelCollectionBase& collection) {
  auto* out = static_cast<std::byte*>(device.Map(*vertices_, Graphics::EMap::WriteAll));
  const auto write = [&](EAttribute attribute, const auto& value) {
    if (!collection.Has(attribute)) return;
    std::memcpy(out, &value, sizeof value);
    out += sizeof value;
  };
  for (const KvSurfel& surfel : collection.GetSurfels()) {
    write(EAttribute::Position, surfel.position);
    write(EAttribute::Normal, surfel.normal);
    write(EAttribute::Color, surfel.color);
    write(EAttribute::TangentAxes, surfel.tangentAxes);
    write(EAttribute::Radius, displayScale_ * 2 * surfel.radius);
    write(EAttribute::Vector, surfel.vector);
  }
  device.Unmap(*vertices_);
}

int32_t KvSurfelCollectionObject::Release() {
  vertices_ = nullptr;
  return KvSceneObject::Release();
}

const Graphics::CVertexDeclaration* KvSurfelCollectionObject::GetVertexDeclaration() const {
  return vertices_ ? &vertices_->GetVertexDeclaration() : nullptr;
}

bool KvSurfelCollectionObject::HasVertexColors() const {
  return vertices_ && vertices_->GetVertexDeclaration().FindUsage(Usage::Color);
}

int32_t KvSurfelCollectionObject::DrawGeometry(Graphics::CDevice& device, uint32_t /*attribute*/) {
  if (vertices_) device.Draw(Graphics::ETopology::Points, *vertices_, vertices_->GetCount());
  return 0;
}

// Picking and bounds

bool KvSurfelCollectionObject::pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits,
                                    const SPickOptions& options) {
  if (options.restriction && options.restriction != this) return false;
  const CbMatrix4Rf world = GetWorldXform();
  const KvRay worldRay = BeginPick(ray).Transform(world).GetNormalized();
  EndPick();
  const auto collection = GetScopedAccessRead();
  if (!collection) return false;

  std::optional<float> nearest;
  for (const CbVector3f& position : collection->GetPositions()) {
    const CbVector3f point = world.TransformPoint(position), way = point - worldRay.origin;
    if (!(Dot(way, worldRay.direction) > 0)) continue;  // behind the viewer
    if (!(Cross(worldRay.direction, way).Length() < c_pickPixels * camera.GetPixelSize(point))) continue;
    if (!nearest || way.Length() < *nearest) nearest = way.Length();
  }
  if (!nearest) return false;
  KvPickInfo& info = hits.Append(std::make_unique<KvPickInfo>());
  info.SetHit(true);
  info.SetSceneObject(this);
  info.SetDistance(*nearest);
  return true;
}

void KvSurfelCollectionObject::ComputeBoundingBox() {
  invalidateBoundingBox();
  const auto collection = GetScopedAccessRead();
  if (!collection) return;
  KvBoundingBox3D box;
  for (const CbVector3f& position : collection->GetPositions()) box.Extend(position);
  setBoundingBox(box);
}

void KvSurfelCollectionObject::ComputeBoundingSphere() {
  invalidateBoundingSphere();
  const auto collection = GetScopedAccessRead();
  if (collection && !collection->IsEmpty())
    setBoundingSphere(Geometry::ComputeBoundingSphere(collection->GetPositions()));
}
