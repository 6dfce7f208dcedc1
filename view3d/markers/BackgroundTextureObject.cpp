#include "view3d/markers/BackgroundTextureObject.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/graphics/Device.h"
#include "view3d/effects/EffectSimple.h"
#include "view3d/render/RenderStates.h"

using namespace Graphics;

const CbRTTI KvBackgroundTextureObject::RTTI{
    "KvBackgroundTextureObject", {&KvSceneObject::RTTI}, CreateObject<KvBackgroundTextureObject>};

namespace {

struct SVertex {
  CbVector4f position;  // in clip space
  KvColorRGBA color;
  CbVector2f texCoord;
};

}  // namespace

KvBackgroundTextureObject::KvBackgroundTextureObject()
    : KvBackgroundTextureObject(std::make_unique<KvTexture2DObject>(QImage())) {}

KvBackgroundTextureObject::KvBackgroundTextureObject(KvTexture2DObject& texture) : texture_(&texture) {
  SetName("BackgroundTexture");
  GetRenderStates().GetDepthStencilState().SetDepthFunc(EComparisonFunction::LessEqual);  // 1 is the cleared depth
  quad_.SetVertexDeclaration({{VertexUsage::Position, 0, VertexFormat::Float4},
                              {VertexUsage::Color, 0, VertexFormat::Color},
                              {VertexUsage::TexCoord, 0, VertexFormat::Float2}});
  addOwnedPart(quad_);
}

KvBackgroundTextureObject::KvBackgroundTextureObject(std::unique_ptr<KvTexture2DObject> texture)
    : KvBackgroundTextureObject(*texture) {
  ownTexture_ = std::move(texture);
  addOwnedPart(*ownTexture_);
}

KvBackgroundTextureObject::~KvBackgroundTextureObject() = default;

void KvBackgroundTextureObject::SetPosition(const QPoint& topLeft, const QPoint& bottomRight) {
  rectangle_ = {.left = topLeft.x(), .right = bottomRight.x(), .top = topLeft.y(), .bottom = bottomRight.y()};
  isPositionSet_ = true;
}

void KvBackgroundTextureObject::GetPosition(QPoint& topLeft, QPoint& bottomRight) const {
  topLeft = {rectangle_.left, rectangle_.top};
  bottomRight = {rectangle_.right, rectangle_.bottom};
}

int32_t KvBackgroundTextureObject::Init(CDevice& device) {
  texture_->GetInitialized(device);
  effect_ = std::make_unique<KvEffectSimple>(*this, KvEffectSimple::ETechnique::PositionClipColorTexture);
  effect_->SetTextureObject(texture_.Get());
  return KvSceneObject::Init(device);
}

int32_t KvBackgroundTextureObject::Release() {
  effect_ = nullptr;
  return KvSceneObject::Release();
}

/// Of the texture's width and height.
CbVector2f KvBackgroundTextureObject::getShownShare() const {
  if (!preserveAspectRatio_) return {1, 1};
  const float stretch =
      std::abs(float(GetWidth()) * float(texture_->GetHeight()) / (float(GetHeight()) * float(texture_->GetWidth())));
  return {std::min(stretch, 1.0f), std::min(1 / stretch, 1.0f)};
}

int32_t KvBackgroundTextureObject::DrawGeometry(CDevice& device, uint32_t /*attribute*/) {
  const CViewport viewport = device.GetViewport();
  if (!isPositionSet_) rectangle_ = {.right = int(viewport.width), .bottom = int(viewport.height)};
  if (!texture_ || !texture_->Get() || GetWidth() == 0 || GetHeight() == 0) return 0;

  const CbMatrix4Rf transformation = useTransformation_ ? GetLocalXform() : CbMatrix4Rf{};
  const CbVector2f share = getShownShare();
  const auto makeCorner = [&](int x, int y, float sideX, float sideY) {
    const CbVector3f pixel = transformation.TransformPoint({float(x), float(y), 0});
    return SVertex{viewport.PixelToClip({pixel.x, pixel.y}, depth_),
                   color_,
                   {(1 + sideX * share.x) / 2, (1 + sideY * share.y) / 2}};
  };
  const auto [left, right, top, bottom] = rectangle_;
  const std::array corners{makeCorner(left, top, -1, -1), makeCorner(right, top, 1, -1),
                           makeCorner(left, bottom, -1, 1), makeCorner(right, bottom, 1, 1)};
  quad_.SetVertexData(device, corners.data());
  return quad_.DrawGeometry(device);
}
