#include "view3d/controls/ControlSprite.h"

#include "foundation/graphics/Resources.h"
#include "foundation/graphics/SpriteBatch.h"
#include "view3d/scenegraph/SceneControl.h"
#include "view3d/textures/Texture2DObject.h"

void SControlSprite::Draw(Graphics::CDevice& device, Graphics::CSpriteBatch& sprites,
                          const KvSceneControl& control) const {
  const auto& texels = texture.GetInitialized(device);
  if (!texels) return;
  const CbVector2f scale{static_cast<float>(size.width() / texels->GetWidth()),
                         static_cast<float>(size.height() / texels->GetHeight())};
  auto transformation = Graphics::CSpriteTransformation::CreateScalingRotation(
      control.GetRotationCenterInPixels(), scale, turns ? control.GetRotation() : 0);
  const QPointF corner = control.GetAbsolutePosition() + offset;
  transformation.Translate({static_cast<float>(corner.x()), static_cast<float>(corner.y())});
  sprites.DrawTexture(*texels, transformation, control.WithParentOpacity(control.GetColor()), control.GetDepth());
}
