#include "view3d/objects/PointCloudObject.h"

#include <cstring>
#include <utility>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"
#include "foundation/shapes/ComputeBoundingSphere.h"
#include "view3d/render/Material.h"

namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;

const CbRTTI KvPointCloudObject::RTTI{
    "KvPointCloudObject", {&KvSceneObject::RTTI}, CreateObject<KvPointCloudObject>, CloneObject<KvPointCloudObject>};

KvPointCloudObject::KvPointCloudObject() : KvPointCloudObject(nullptr) {}

KvPointCloudObject::KvPointCloudObject(std::shared_ptr<const Geometry::CPointCloud> cloud) {
  SetName("point cloud object");
  addOwnedPart(effect_);
  SetPointCloud(std::move(cloud));
}

KvPointCloudObject::KvPointCloudObject(const KvPointCloudObject& other) : KvPointCloudObject() { *this = other; }

KvPointCloudObject& KvPointCloudObject::operator=(const KvPointCloudObject& other) {
  SetName(other.GetName());
  SetPointCloud(std::make_shared<Geometry::CPointCloud>(*other.cloud_));
  return *this;
}

void KvPointCloudObject::SetPointCloud(std::shared_ptr<const Geometry::CPointCloud> cloud) {
  cloud_ = cloud ? std::move(cloud) : std::make_shared<Geometry::CPointCloud>();
  Update();
}

int32_t KvPointCloudObject::Init(Graphics::CDevice& device) {
  for (uint32_t state = 0; state < c_stateCount; ++state) {
    KvMaterial& material = GetMaterial(static_cast<EObjectState>(state));
    if (!material.GetShader(0)) material.SetShader(0, &effect_);
  }
  vertices_ = nullptr;
  if (cloud_->GetPointCount() == 0) return KvSceneObject::Init(device);

  const std::vector<KvColorRGBA>* const colors = cloud_->Find(Geometry::Attributes::Color);
  using ETechnique = KvEffectSimple::ETechnique;
  effect_.SetTechnique(colors ? ETechnique::PositionColor : ETechnique::PositionMaterial);
  Graphics::CVertexDeclaration declaration{{Usage::Position, 0, Format::Float3}};
  if (colors) declaration.Append({Usage::Color, 0, Format::Color});
  vertices_ = device.CreateVertexBuffer(declaration, cloud_->GetPointCount());
  auto* out = static_cast<std::byte*>(device.Map(*vertices_, Graphics::EMap::WriteAll));
  for (uint32_t i = 0; i < cloud_->GetPointCount(); ++i, out += vertices_->GetStride()) {
    std::memcpy(out, &cloud_->GetPositions()[i], sizeof(CbVector3f));
    if (colors) std::memcpy(out + sizeof(CbVector3f), &(*colors)[i], sizeof(KvColorRGBA));
  }
  device.Unmap(*vertices_);
  return KvSceneObject::Init(device);
}

int32_t KvPointCloudObject::Release() {
  vertices_ = nullptr;
  return KvSceneObject::Release();
}

bool KvPointCloudObject::HasVertexColors() const {
  return vertices_ && vertices_->GetVertexDeclaration().FindUsage(Usage::Color);
}

int32_t KvPointCloudObject::DrawGeometry(Graphics::CDevice& device, uint32_t /*attribute*/) {
  if (vertices_) device.Draw(Graphics::ETopology::Points, *vertices_, vertices_->GetCount());
  return 0;
}

void KvPointCloudObject::ComputeBoundingSphere() {
  setBoundingSphere(Geometry::ComputeBoundingSphere(cloud_->GetPositions()));
}
