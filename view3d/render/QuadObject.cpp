#include "view3d/render/QuadObject.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"

const CbRTTI KvQuadObject::RTTI{"KvQuadObject", {&KvSceneObject::RTTI}, CreateObject<KvQuadObject>};

KvQuadObject::KvQuadObject() = default;
KvQuadObject::~KvQuadObject() = default;

int32_t KvQuadObject::Init(Graphics::CDevice& device) {
  if (declaration_.GetVertexSize() == 0) return 0;
  vertices_ = device.CreateVertexBuffer(declaration_, 4);
  hasVertexData_ = false;
  return KvSceneObject::Init(device);
}

int32_t KvQuadObject::Release() {
  vertices_ = nullptr;
  hasVertexData_ = false;
  return KvSceneObject::Release();
}

void KvQuadObject::SetVertexData(Graphics::CDevice& device, const void* vertices) {
  if (GetForceInit() && Init(device) < 0) return;
  if (!vertices_) return;
  device.WriteBuffer(*vertices_, vertices, vertices_->GetSize());
  hasVertexData_ = true;
}

void KvQuadObject::InitFullScreen(Graphics::CDevice& device) {
  static constexpr float c_vertices[4][6] = {
      {-1, 1, 1, 1, 0, 0}, {1, 1, 1, 1, 1, 0}, {-1, -1, 1, 1, 0, 1}, {1, -1, 1, 1, 1, 1}};
  SetVertexDeclaration({{Graphics::VertexUsage::Position, 0, Graphics::VertexFormat::Float4},
                        {Graphics::VertexUsage::TexCoord, 0, Graphics::VertexFormat::Float2}});
  Init(device);
  SetVertexData(device, c_vertices);
}

int32_t KvQuadObject::DrawGeometry(Graphics::CDevice& device) {
  if (hasVertexData_) device.Draw(Graphics::ETopology::TriangleStrip, *vertices_, 4);
  return 0;
}

int32_t KvQuadObject::DrawGeometry(Graphics::CDevice& device, uint32_t /*attribute*/) { return DrawGeometry(device); }
