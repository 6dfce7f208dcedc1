#pragma once

#include <QPointF>
#include <QSizeF>

class KvSceneControl;
class KvTexture2DObject;

namespace Graphics {
class CDevice;
class CSpriteBatch;
}  // namespace Graphics

/// A texture stretched over a part of a control.
struct SControlSprite {
  KvTexture2DObject& texture;
  QPointF offset;  ///< from the control's corner
  QSizeF size;
  bool turns = true;  ///< with the control, about its rotation centre moved by the offset

  /// Tinted with the control's colour and at its depth. A texture that cannot be made draws nothing.
  void Draw(Graphics::CDevice& device, Graphics::CSpriteBatch& sprites, const KvSceneControl& control) const;
};
