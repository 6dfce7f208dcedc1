#pragma once

#include <memory>
#include <variant>

#include "foundation/base/Array3D.h"
#include "view3d/textures/TextureObject.h"

namespace Graphics {
class CTexture3D;
}

/// A grid of voxels on the device, filled from an array that the object shares with its owner. Without one it is zeros.
class KvTexture3DObject : public KvTextureObject {
 public:
  using VoxelArray =
      std::variant<std::shared_ptr<const KvArray3D<uint8_t>>, std::shared_ptr<const KvArray3D<KvColorRGBA>>>;

  static const CbRTTI RTTI;

  KvTexture3DObject() : KvTexture3DObject(1, 1, 1) {}
  KvTexture3DObject(uint32_t width, uint32_t height, uint32_t depth,
                    Graphics::EFormat format = Graphics::EFormat::Color);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Null until Init and after Release.
  const std::shared_ptr<Graphics::CTexture3D>& Get() const { return texture_; }
  /// The same after Init, should that be pending.
  const std::shared_ptr<Graphics::CTexture3D>& GetInitialized(Graphics::CDevice& device);

  uint32_t GetWidth() const { return width_; }
  uint32_t GetHeight() const { return height_; }
  uint32_t GetDepth() const { return depth_; }
  void SetSize(uint32_t width, uint32_t height, uint32_t depth);  ///< counts from the next Init on
  /// Bytes for R8, colours for formats of four bytes. After changing its voxels call Update.
  void SetVoxelArray(VoxelArray voxels);

  /// E_FAIL when the device cannot make the texture, and when the array has another size or kind of voxel.
  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;

 private:
  uint32_t width_, height_, depth_;
  VoxelArray voxels_;
  std::shared_ptr<Graphics::CTexture3D> texture_;
};

/// A 3D texture that fills a box in the world: its bounding box under its own transformation. Until another box is set,
/// a voxel is a unit cube and the grid starts at the origin.
class KvTexture3DProjectedObject : public KvTexture3DObject {
 public:
  static const CbRTTI RTTI;

  KvTexture3DProjectedObject() : KvTexture3DProjectedObject(1, 1, 1) {}
  KvTexture3DProjectedObject(uint32_t width, uint32_t height, uint32_t depth,
                             Graphics::EFormat format = Graphics::EFormat::Color);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Kept for the effect that samples the texture.
  uint32_t GetTexGenOffset() const { return texGenOffset_; }
  void SetTexGenOffset(uint32_t offset) { texGenOffset_ = offset; }

  void SetBoundingBox(const KvBoundingBox3D& box);  ///< lasts through Update
  void ComputeBoundingBox() override;
  /// From the world to texture coordinates, which run from 0 to 1 within the box. The identity when the box is flat.
  void GetTransformation(CbMatrix4Rf& toTexture);
  using KvTexture3DObject::GetTransformation;

 private:
  KvBoundingBox3D chosenBox_;
  uint32_t texGenOffset_ = 0;
};
