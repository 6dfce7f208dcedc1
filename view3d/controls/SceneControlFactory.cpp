#include "view3d/controls/SceneControlFactory.h"

#include <initializer_list>
#include <utility>

#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/textures/Texture2DObject.h"

namespace KvSceneControlFactory {
namespace {

/// The pictures get the ids from 0 on.
template <class TControl>
TControl& Add(KvSceneGraph& graph, KvSceneControlGroup& group, std::initializer_list<QString> pictures,
              const SOrientation& orientation) {
  auto control = std::make_unique<TControl>();
  uint32_t id = 0;
  for (const QString& picture : pictures) control->AddTexture(id++, AddTexture(graph, picture, orientation));
  return group.AddControl(std::move(control));
}

}  // namespace

std::unique_ptr<KvTexture2DObject> CreateTextureFromBitmap(const QImage& picture, const SOrientation& orientation) {
  if (picture.isNull()) return nullptr;
  auto texture = std::make_unique<KvTexture2DObject>(picture.mirrored(orientation.mirror, orientation.upsideDown));
  texture->SetCreateMips(texture->IsMipMapsSupported());
  return texture;
}

KvTexture2DObject* AddTexture(KvSceneGraph& graph, const QString& picture, const SOrientation& orientation) {
  auto texture = CreateTextureFromBitmap(QImage(picture), orientation);
  return texture ? &graph.AppendViewItem(std::move(texture)) : nullptr;
}

KvSceneControlButton& AddButton(KvSceneGraph& graph, KvSceneControlGroup& group, const SButtonPictures& pictures,
                                const SOrientation& orientation) {
  return Add<KvSceneControlButton>(
      graph, group, {pictures.disabled, pictures.normal, pictures.mouseOver, pictures.selected}, orientation);
}

KvSceneControlButton& AddButton(KvSceneGraph& graph, const SButtonPictures& pictures, const SOrientation& orientation) {
  return AddButton(graph, graph.GetSceneControlObjects(), pictures, orientation);
}

KvSceneControlCheckBoxButton& AddCheckBoxButton(KvSceneGraph& graph, const SCheckBoxPictures& pictures,
                                                const SOrientation& orientation) {
  return Add<KvSceneControlCheckBoxButton>(
      graph, graph.GetSceneControlObjects(),
      {pictures.disabled, pictures.normal, pictures.mouseOver, pictures.mouseOver, pictures.normalChecked,
       pictures.mouseOverChecked, pictures.mouseOverChecked},
      orientation);
}

KvSceneControlMultiTextured& AddMultiTexturedCtrl(KvSceneGraph& graph, const QString& picture) {
  return Add<KvSceneControlMultiTextured>(graph, graph.GetSceneControlObjects(), {picture}, {});
}

}  // namespace KvSceneControlFactory
