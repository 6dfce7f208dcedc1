#include "view3d/textures/Texture2DProjectedObject.h"

#include <array>
#include <cmath>

const CbRTTI KvTexture2DProjectedObject::RTTI{
    "KvTexture2DProjectedObject", {&KvTexture2DObject::RTTI}, CreateObject<KvTexture2DProjectedObject>};

KvTexture2DProjectedObject::KvTexture2DProjectedObject(uint32_t width, uint32_t height, Graphics::EFormat format)
    : KvTexture2DObject(width, height, format) {
  SetName("projected texture object");
}

void KvTexture2DProjectedObject::SetDimension(const KvBoundingBox3D& box, ESide side) {
  static constexpr std::array<CbVector3f, 6> c_directions{
      {{0, 0, 1}, {0, 0, -1}, {0, 1, 0}, {0, -1, 0}, {1, 0, 0}, {-1, 0, 0}}};
  if (side > ESide::MaxX) return;
  const CbVector3f direction = c_directions[static_cast<size_t>(side)];
  const CbVector3f up = direction.z != 0 ? CbVector3f{0, 1, 0} : CbVector3f{0, 0, 1};
  const auto getExtent = [&](const CbVector3f& axis) {
    return std::abs(Dot({box.GetWidth(), box.GetHeight(), box.GetDepth()}, axis));
  };
  const float depth = getExtent(direction);
  const CbVector3f eye = box.GetCenter() - direction * (depth / 2);

  camera_.SetMode(KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::Keep);
  camera_.SetViewParams(eye, eye + direction, up);
  camera_.SetWidth(getExtent(Cross(up, direction)));
  camera_.SetHeight(getExtent(up));
  camera_.SetNearPlane(0);
  camera_.SetFarPlane(depth > 0 ? depth : 1);
  camera_.SetScaling(1);
}

void KvTexture2DProjectedObject::GetTransformation(CbMatrix4Rf& toTexture) const {
  // After SetSize the device's texture may be larger or smaller than what is meant to be shown.
  const auto getShare = [](uint32_t side, uint32_t onDevice) { return onDevice ? float(side) / float(onDevice) : 1; };
  const CbVector3f share{getShare(GetWidth(), GetTexWidth()), getShare(GetHeight(), GetTexHeight()), 1};
  toTexture = camera_.GetViewMatrix() * camera_.GetProjMatrix() * CbMatrix4Rf::CreateTranslation({1, 1, 0}) *
              CbMatrix4Rf::CreateScaling(share / 2);
}
