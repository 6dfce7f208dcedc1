#include "view3d/textures/Texture3DObject.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Exception.h"
#include "view3d/scenegraph/InverseOrIdentity.h"

using namespace Graphics;

const CbRTTI KvTexture3DObject::RTTI{"KvTexture3DObject", {&KvTextureObject::RTTI}, CreateObject<KvTexture3DObject>};
const CbRTTI KvTexture3DProjectedObject::RTTI{
    "KvTexture3DProjectedObject", {&KvTexture3DObject::RTTI}, CreateObject<KvTexture3DProjectedObject>};

KvTexture3DObject::KvTexture3DObject(uint32_t width, uint32_t height, uint32_t depth, EFormat format)
    : KvTextureObject(format), width_(width), height_(height), depth_(depth) {}

const std::shared_ptr<CTexture3D>& KvTexture3DObject::GetInitialized(CDevice& device) {
  EnsureInit(device);
  return texture_;
}

void KvTexture3DObject::SetSize(uint32_t width, uint32_t height, uint32_t depth) {
  width_ = width;
  height_ = height;
  depth_ = depth;
  InvalidateBounds();
}

void KvTexture3DObject::SetVoxelArray(VoxelArray voxels) {
  voxels_ = std::move(voxels);
  SetForceInit(true);
}

int32_t KvTexture3DObject::Init(CDevice& device) {
  if (!hasPlainTexels()) return E_FAIL;
  const auto upload = [&]<class T>(const std::shared_ptr<const KvArray3D<T>>& voxels) {
    if (!voxels) return;
    if (voxels->GetWidth() != width_ || voxels->GetHeight() != height_ || voxels->GetDepth() != depth_ ||
        sizeof(T) != GetTexelSize(GetFormat())) {
      throw CException(CException::Other, "The voxels do not fit their texture.");
    }
    device.WriteTexels(*texture_, voxels->GetElements().data());
  };
  return initWith(device, [&] {
    texture_ = device.CreateTexture3D(width_, height_, depth_, GetFormat());
    std::visit(upload, voxels_);
  });
}

int32_t KvTexture3DObject::Release() {
  texture_ = nullptr;
  return KvTextureObject::Release();
}

KvTexture3DProjectedObject::KvTexture3DProjectedObject(uint32_t width, uint32_t height, uint32_t depth, EFormat format)
    : KvTexture3DObject(width, height, depth, format) {
  SetName("texture 3D projected object");
}

void KvTexture3DProjectedObject::SetBoundingBox(const KvBoundingBox3D& box) {
  chosenBox_ = box;
  InvalidateBounds();
}

void KvTexture3DProjectedObject::ComputeBoundingBox() {
  KvBoundingBox3D grid;
  grid.Extend(CbVector3f{0, 0, 0});
  grid.Extend(CbVector3f{float(GetWidth()), float(GetHeight()), float(GetDepth())});
  setBoundingBox(chosenBox_.IsValid() ? chosenBox_ : grid);
}

void KvTexture3DProjectedObject::GetTransformation(CbMatrix4Rf& toTexture) {
  toTexture = GetInverseOrIdentity(GetBoundingBox().GetGlyphTransformation() * GetLocalXform());
}
