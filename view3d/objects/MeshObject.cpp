#include "view3d/objects/MeshObject.h"

#include <cstring>

#include "foundation/graphics/Device.h"
#include "foundation/shapes/Segment.h"
#include "view3d/cameras/Camera.h"

const CbRTTI KvMeshObject::RTTI{"KvMeshObject", {&KvSceneObject::RTTI}, CreateObject<KvMeshObject>};

KvMeshObject::~KvMeshObject() = default;

// --- Device ---

int32_t KvMeshObject::Init(Graphics::CDevice& device) {
  KvSceneObject::Init(device);
  if (updatePending_ && buffers_.HasUpdateCache()) {
    buffers_.CachedUpdate(device, mesh_);
  } else if (updatePending_ || !mesh_.GetVertexBuffer().GetVertexCount() == 0) {
    buffers_.Update(device, mesh_, updatePending_);
  }
  updatePending_ = false;
  return 0;
}

int32_t KvMeshObject::Release() {
  KvSceneObject::Release();
  if (updatePending_) return 0;
  buffers_.ReleaseAll();
  mesh_.RemoveAll();
  return 0;
}

bool KvMeshObject::IsEmpty() const { return !GetForceInit() && mesh_.GetVertexCount() == 0; }

int32_t KvMeshObject::DrawGeometry(Graphics::CDevice& device) {
  buffers_.DrawTriangleLists(device);
  return 0;
}

int32_t KvMeshObject::DrawGeometry(Graphics::CDevice& device, uint32_t attribute) {
  buffers_.DrawTriangleLists(device, attribute);
  return 0;
}
