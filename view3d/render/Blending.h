#pragma once

#include "foundation/graphics/StateDescriptions.h"

namespace Kv3DView {

/// Lays a colour with plain alpha over the target, whose alpha then says how much of it is covered. So an opaque target
/// stays opaque, and one that was transparent black holds premultiplied colours.
inline Graphics::CBlendStateDesc GetCoveringBlend() {
  using enum Graphics::EBlend;
  return Graphics::CBlendStateDesc::CreateBlending(SourceAlpha, InverseSourceAlpha, One, InverseSourceAlpha);
}

}  // namespace Kv3DView
