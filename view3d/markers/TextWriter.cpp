#include "view3d/markers/TextWriter.h"

#include <QScopeGuard>

#include "foundation/base/Rect.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/StateDescriptions.h"
#include "view3d/render/Blending.h"

namespace {

constexpr float c_farOutside = 1e5f;  // pixels; points beside the eye are projected beyond the range of an int

/// With the smallest alpha there is, a sprite keeps only the pixels that are at least half covered.
constexpr KvColorRGBA c_letterCores{0x01000000};

}  // namespace

void CTextWriter::Write(Graphics::CDevice& device, const std::vector<SText>& texts) {
  if (texts.empty()) return;
  sprites_.Begin(device);
  const auto end = qScopeGuard([&] { sprites_.End(); });  // restores the states
  device.SetBlend(Kv3DView::GetCoveringBlend());
  for (const SText& text : texts) draw(text, text.color);

  // Objects behind a text may be drawn after it, so the letters need a depth. Their soft edges get none: they would
  // stay as a halo in the colour of what was there before.
  Graphics::CDepthStencilStateDesc depth = device.GetDepthStencil();
  depth.SetDepthWrite(true);
  device.SetDepthStencil(depth, 0);
  Graphics::CBlendStateDesc noColor;
  noColor.SetWriteMask(0);
  device.SetBlend(noColor);
  for (const SText& text : texts) {
    if (text.color.GetAlpha() > 0) draw(text, c_letterCores);
  }
}

void CTextWriter::draw(const SText& text, KvColorRGBA color) {
  if (!(text.corner.Length() < c_farOutside)) return;
  const int x = qRound(text.corner.x), y = qRound(text.corner.y);
  sprites_.DrawText(text.text, KvRect{.left = x, .right = x, .top = y, .bottom = y}, Graphics::ETextAlignment::TopLeft,
                    color, text.depth, format_);
}
