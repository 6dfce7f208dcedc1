#include "view3d/controls/SceneControlRoundedEdgeRect.h"

#include <algorithm>
#include <utility>

#include "view3d/textures/Texture2DObject.h"

const CbRTTI KvSceneControlRoundedEdgeRect::RTTI{
    "KvSceneControlRoundedEdgeRect", {&KvSceneControlStatic::RTTI}, CreateObject<KvSceneControlRoundedEdgeRect>};

KvSceneControlRoundedEdgeRect::KvSceneControlRoundedEdgeRect() {
  constexpr QPoint c_textMargin(5, 5);
  SetAutoSizeToTextSize(true);
  SetTextOffset(c_textMargin);
}

void KvSceneControlRoundedEdgeRect::onResize() {
  KvTexture2DObject* const panel = GetTextBackgroundTexture();
  if (!panel || GetSize().isEmpty()) return;
  const int width = GetSize().width(), height = GetSize().height();
  panel->ResetSize(static_cast<uint32_t>(width), static_cast<uint32_t>(height));

  constexpr QRgb c_inside = 0xFFFFFFFF, c_outside = 0x00FFFFFF;  // white both, so that filtering leaves no dark rim
  const int radius = static_cast<int>(std::min(radius_, static_cast<uint32_t>(std::min(width, height) / 2)));
  QImage& texels = panel->GetTexelArray();
  texels.fill(c_inside);
  for (int i = 0; i < radius; ++i) {
    for (int j = 0; j < radius; ++j) {
      // In each corner a column or a row, and how far that lies from the centre of the corner's circle.
      for (const auto& [x, dx] : {std::pair(j, radius - j), std::pair(width - radius + j, j)}) {
        for (const auto& [y, dy] : {std::pair(i, radius - i), std::pair(height - radius + i, i)}) {
          if (dx * dx + dy * dy > radius * radius) texels.setPixel(x, y, c_outside);
        }
      }
    }
  }
}
