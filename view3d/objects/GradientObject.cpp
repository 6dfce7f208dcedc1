#include "view3d/objects/GradientObject.h"

#include <array>

#include "foundation/base/StreamBinary.h"
#include "view3d/effects/EffectSimple.h"
#include "view3d/render/QuadObject.h"
#include "view3d/render/RenderStates.h"

const CbRTTI KvGradientObject::RTTI{"KvGradientObject", {&KvSceneObject::RTTI}, CreateObject<KvGradientObject>};

KvGradientObject::KvGradientObject() {
  SetName("gradient");
  bottomLeft_ = bottomRight_ = KvColorRGBA::ConvertToUInt32(0.5f, 0.68f, 0.86f, 1);
  topLeft_ = topRight_ = KvColorRGBA::c_WHITE;
  // The quad lies at depth 1, equal to the cleared depth buffer.
  GetRenderStates().GetDepthStencilState().SetDepthFunc(Graphics::EComparisonFunction::LessEqual);
}

KvGradientObject::~KvGradientObject() = default;

void KvGradientObject::SetColorTop(KvColorRGBA color) { SetColors(bottomLeft_, bottomRight_, color, color); }

void KvGradientObject::SetColorBottom(KvColorRGBA color) { SetColors(color, color, topLeft_, topRight_); }

void KvGradientObject::SetColors(KvColorRGBA bottomLeft, KvColorRGBA bottomRight, KvColorRGBA topLeft,
                                 KvColorRGBA topRight) {
  bottomLeft_ = bottomLeft;
  bottomRight_ = bottomRight;
  topLeft_ = topLeft;
  topRight_ = topRight;
  Release();
}

void KvGradientObject::GetColors(KvColorRGBA& bottomLeft, KvColorRGBA& bottomRight, KvColorRGBA& topLeft,
                                 KvColorRGBA& topRight) const {
  bottomLeft = bottomLeft_;
  bottomRight = bottomRight_;
  topLeft = topLeft_;
  topRight = topRight_;
}

int32_t KvGradientObject::Init(Graphics::CDevice& device) {
  effect_ = std::make_unique<KvEffectSimple>(*this, KvEffectSimple::ETechnique::PositionClipColor);

  struct SVertex {
    CbVector4f position;  // in clip space, at the far plane
    KvColorRGBA color;
  };
  const std::array<SVertex, 4> vertices{{
      {{-1, 1, 1, 1}, topLeft_},
      {{1, 1, 1, 1}, topRight_},
      {{-1, -1, 1, 1}, bottomLeft_},
      {{1, -1, 1, 1}, bottomRight_},
  }};
  quad_ = std::make_unique<KvQuadObject>();
  quad_->SetVertexDeclaration({{Graphics::VertexUsage::Position, 0, Graphics::VertexFormat::Float4},
                               {Graphics::VertexUsage::Color, 0, Graphics::VertexFormat::Color}});
  quad_->Init(device);
  quad_->SetVertexData(device, vertices.data());
  return KvSceneObject::Init(device);
}

int32_t KvGradientObject::Release() {
  effect_.reset();
  quad_.reset();
  return KvSceneObject::Release();
}

int32_t KvGradientObject::DrawGeometry(Graphics::CDevice& device, uint32_t attribute) {
  return quad_->DrawGeometry(device, attribute);
}

void KvGradientObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvSceneObject::Serialize(stream);
  stream.Write(GetName());
  for (const KvColorRGBA color : {bottomLeft_, bottomRight_, topLeft_, topRight_}) stream.Write(color);
}

void KvGradientObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvSceneObject::Serialize(stream);
  SetName(stream.Read<QString>());
  for (KvColorRGBA* color : {&bottomLeft_, &bottomRight_, &topLeft_, &topRight_}) *color = stream.Read<KvColorRGBA>();
}
