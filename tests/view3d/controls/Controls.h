#pragma once

#include <QImage>
#include <memory>

#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/textures/Texture2DObject.h"

/// A texture in one colour, as a view item.
inline KvTexture2DObject* AddPlainTexture(KvSceneGraph& graph, KvColorRGBA color) {
  QImage picture(4, 4, QImage::Format_ARGB32);
  picture.fill(color.value);
  return &graph.AppendViewItem(std::make_unique<KvTexture2DObject>(picture));
}

/// The rectangle around all pixels of that colour.
inline QRect FindColor(const QImage& picture, KvColorRGBA color) {
  QRect found;
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) {
      if (picture.pixel(x, y) == color.value) found |= QRect(x, y, 1, 1);
    }
  }
  return found;
}
