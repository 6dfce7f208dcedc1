#pragma once

#include "foundation/graphics/Codes.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;

namespace Graphics {

/// How triangles become pixels. Nothing is culled by default: back faces have their own colour.
struct CRasterizerStateDesc {
  EFillMode fillMode = EFillMode::Solid;
  ECullMode cullMode = ECullMode::None;
  bool depthClamp = false;  // geometry before the near and behind the far plane is drawn at that depth, not cut off

  void SetFillMode(EFillMode mode) { fillMode = mode; }
  void SetCullMode(ECullMode mode) { cullMode = mode; }
  void SetDepthClamp(bool clamp) { depthClamp = clamp; }

  void Serialize(CbStreamWriteBinary&) const;
  void Serialize(CbStreamReadBinary&);
  bool operator==(const CRasterizerStateDesc&) const = default;
};

/// How a colour joins what the targets hold; the same for all targets.
struct CBlendStateDesc {
  bool enabled = false;
  EBlend source = EBlend::One;
  EBlend destination = EBlend::Zero;
  EBlendOp operation = EBlendOp::Add;
  EBlend sourceAlpha = EBlend::One;
  EBlend destinationAlpha = EBlend::Zero;
  EBlendOp operationAlpha = EBlendOp::Add;
  uint8_t writeMask = 15;  // bits: 1 red, 2 green, 4 blue, 8 alpha

  void SetBlendEnable(bool enable) { enabled = enable; }
  void SetSrcBlend(EBlend factor) { source = factor; }
  void SetDestBlend(EBlend factor) { destination = factor; }
  void SetBlendOp(EBlendOp op) { operation = op; }
  void SetSrcBlendAlpha(EBlend factor) { sourceAlpha = factor; }
  void SetDestBlendAlpha(EBlend factor) { destinationAlpha = factor; }
  void SetBlendOpAlpha(EBlendOp op) { operationAlpha = op; }
  void SetWriteMask(uint8_t mask) { writeMask = mask; }

  /// Blending on, with these factors for the colour and for alpha.
  static CBlendStateDesc CreateBlending(EBlend source, EBlend destination, EBlend sourceAlpha, EBlend destinationAlpha);
  /// The usual transparency: source alpha over its inverse.
  static CBlendStateDesc CreateAlphaBlending() {
    return CreateBlending(EBlend::SourceAlpha, EBlend::InverseSourceAlpha, EBlend::SourceAlpha,
                          EBlend::InverseSourceAlpha);
  }

  void Serialize(CbStreamWriteBinary&) const;
  void Serialize(CbStreamReadBinary&);
  bool operator==(const CBlendStateDesc&) const = default;
};

/// What the stencil test does for the front or the back faces.
struct SStencilFace {
  EStencilOperation fail = EStencilOperation::Keep;
  EStencilOperation depthFail = EStencilOperation::Keep;
  EStencilOperation pass = EStencilOperation::Keep;
  EComparisonFunction function = EComparisonFunction::Always;

  bool operator==(const SStencilFace&) const = default;
};

/// Which pixels are drawn, by their depth and by the stencil.
struct CDepthStencilStateDesc {
  bool depthEnabled = true;
  bool depthWrite = true;
  EComparisonFunction depthFunction = EComparisonFunction::Less;
  bool stencilEnabled = false;
  uint8_t stencilReadMask = 255;
  uint8_t stencilWriteMask = 255;
  SStencilFace front, back;

  void SetDepthEnable(bool enable) { depthEnabled = enable; }
  void SetDepthWrite(bool write) { depthWrite = write; }
  void SetDepthFunc(EComparisonFunction function) { depthFunction = function; }
  void SetStencilEnable(bool enable) { stencilEnabled = enable; }
  void SetStencilReadMask(uint8_t mask) { stencilReadMask = mask; }
  void SetStencilWriteMask(uint8_t mask) { stencilWriteMask = mask; }
  void SetFrontFace(const SStencilFace& face) { front = face; }
  void SetBackFace(const SStencilFace& face) { back = face; }

  /// Neither tests nor writes depths: for quads over the whole picture.
  static CDepthStencilStateDesc CreateWithoutDepth() {
    CDepthStencilStateDesc state;
    state.depthEnabled = state.depthWrite = false;
    return state;
  }
  /// Tests depths, but leaves them as they are.
  static CDepthStencilStateDesc CreateWithoutDepthWrites() {
    CDepthStencilStateDesc state;
    state.depthWrite = false;
    return state;
  }
  /// The same with the stencil test on, alike for front and back faces.
  [[nodiscard]] CDepthStencilStateDesc WithStencil(const SStencilFace& face) const {
    CDepthStencilStateDesc state = *this;
    state.stencilEnabled = true;
    state.front = state.back = face;
    return state;
  }

  void Serialize(CbStreamWriteBinary&) const;
  void Serialize(CbStreamReadBinary&);
  bool operator==(const CDepthStencilStateDesc&) const = default;
};

}  // namespace Graphics
