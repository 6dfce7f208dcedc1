#pragma once

#include <QImage>
#include <QString>
#include <memory>

#include "view3d/controls/SceneControlButton.h"

class KvSceneControlGroup;

/// Makes controls from pictures in one call. A picture is a file or a resource of the program (":/...").
///
/// The textures become view items of the graph. A picture that cannot be loaded gives no texture, and its control
/// cannot be drawn in that state.
namespace KvSceneControlFactory {

struct SOrientation {
  bool mirror = false;      ///< left and right change places
  bool upsideDown = false;  ///< the bottom row comes first, as bitmap files store it
};

struct SButtonPictures {
  QString disabled, normal, mouseOver, selected;
};
/// While it is pressed a check box looks as under the mouse.
struct SCheckBoxPictures {
  QString disabled, normal, mouseOver, normalChecked, mouseOverChecked;
};

/// In no graph yet; null for a null picture. It has mipmaps when it is a square whose side is a power of two.
std::unique_ptr<KvTexture2DObject> CreateTextureFromBitmap(const QImage& picture, const SOrientation& orientation = {});
KvTexture2DObject* AddTexture(KvSceneGraph& graph, const QString& picture, const SOrientation& orientation = {});

KvSceneControlButton& AddButton(KvSceneGraph& graph, KvSceneControlGroup& group, const SButtonPictures& pictures,
                                const SOrientation& orientation = {});
/// These go into the graph's own group of controls.
KvSceneControlButton& AddButton(KvSceneGraph& graph, const SButtonPictures& pictures,
                                const SOrientation& orientation = {});
KvSceneControlCheckBoxButton& AddCheckBoxButton(KvSceneGraph& graph, const SCheckBoxPictures& pictures,
                                                const SOrientation& orientation = {});
KvSceneControlMultiTextured& AddMultiTexturedCtrl(KvSceneGraph& graph, const QString& picture);

}  // namespace KvSceneControlFactory
