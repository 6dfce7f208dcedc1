#pragma once

#include <QString>
#include <map>
#include <string>

#include "foundation/graphics/Context.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"
#include "foundation/graphics/StateDescriptions.h"
#include "foundation/graphics/Trash.h"
#include "foundation/math/Matrix4.h"

namespace Graphics {

struct SEffectFile;

/// What CDevice and CEffect share.
struct CDevice::SImplementation {
  SImplementation();
  ~SImplementation();

  /// Every call begins with it: the context is current then. Throws what the last call did wrong.
  void Use();
  std::unique_ptr<CHandle> MakeHandle(CHandle::EKind kind, uint32_t name) const;
  std::unique_ptr<CHandle> MakeBuffer(uint64_t size);  // filled with zeros
  void CheckMemory();
  /// Without a debug context nobody would hear of it, and the texture would stay without texels.
  void CheckTextureSize(std::initializer_list<uint32_t> sides);
  /// After reading from the device: throws when what was read is worthless.
  void CheckReading();
  void ApplyWriteMask() const;
  /// For each draw call anew, so that it always suits the world transformation.
  void ApplyFrontFace() const;
  /// Linear or point filter, clamped or repeated.
  uint32_t GetSampler(const std::string& filter, const std::string& wrap);

  const uint64_t id;
  CContext context;
  std::shared_ptr<CTrash> trash = std::make_shared<CTrash>();
  std::string error;  // reported by a debug context

  std::shared_ptr<CRenderTarget> backBuffer;
  std::shared_ptr<CDepthStencil> backDepth;
  uint32_t framebuffer = 0, otherFramebuffer = 0;  // for drawing, for clearing what is not bound
  STargets targets;

  CViewport viewport;
  CbMatrix4Rf world, view, projection;
  CRasterizerStateDesc rasterizer;
  CBlendStateDesc blend;
  CDepthStencilStateDesc depthStencil;
  uint32_t stencilReference = 0;

  /// Zeros for the blocks of a program that were given no buffer. Left unbound, a driver may do anything with them.
  std::unique_ptr<CHandle> emptyBlock;
  bool canDraw = false;                                     // an effect is applied
  std::map<QString, std::shared_ptr<SEffectFile>> effects;  // of the program's resources
  std::map<std::pair<std::string, std::string>, uint32_t> samplers;
};

}  // namespace Graphics
