#pragma once

#include "view3d/cameras/Camera.h"
#include "view3d/textures/Texture2DObject.h"

/// A texture that a camera throws onto objects like a slide. Its first row lies at the camera's bottom.
class KvTexture2DProjectedObject : public KvTexture2DObject {
 public:
  /// The side of a box from which the camera looks through it.
  enum class ESide : uint32_t { MinZ = 0, MaxZ = 1, MinY = 2, MaxY = 3, MinX = 4, MaxX = 5 };

  static const CbRTTI RTTI;

  KvTexture2DProjectedObject() : KvTexture2DProjectedObject(1, 1) {}
  KvTexture2DProjectedObject(uint32_t width, uint32_t height, Graphics::EFormat format = Graphics::EFormat::Color);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvCamera& GetCamera() { return camera_; }
  const KvCamera& GetCamera() const { return camera_; }
  /// Spreads the texture over that side of the box, with parallel rays. Up is +y along z, and +z otherwise. An unknown
  /// side changes nothing.
  void SetDimension(const KvBoundingBox3D& box, ESide side);
  /// From the world to texture coordinates, which run from 0 to 1 once divided by w; z is half the camera's depth.
  void GetTransformation(CbMatrix4Rf& toTexture) const;
  using KvTexture2DObject::GetTransformation;

 private:
  KvCamera camera_;
};
