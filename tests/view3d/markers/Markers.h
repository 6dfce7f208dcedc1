#pragma once

#include <QRect>

#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/view3d/Placed.h"

/// A white picture that shows about 20 units around the origin, and a group that is turned and moved.
class CMarkerScene : public CTestScene {
 public:
  explicit CMarkerScene(KvCamera::EProjectionMode projection = KvCamera::EProjectionMode::Orthographic)
      : CTestScene({300, 200}), father(GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>())) {
    EnsureGuiApplication();
    fatherWorld = Place(father, {0, 1, 1}, -0.4f, {-1, 2, 1});
    AddUnlit(TestMeshes::MakeBox({-10, -10, -10}, {10, 10, 10}), KvColorRGBA::c_WHITE).SetVisible(false);
    GetCamera().SetMode(projection, KvCamera::EViewMode::Keep);
    LookFrom({1, 2.5f, 1.5f});
  }

  template <class T, class... Arguments>
  T& AddMarker(Arguments&&... arguments) {
    return father.AppendItem(std::make_unique<T>(std::forward<Arguments>(arguments)...));
  }

  KvCamera& GetCamera() { return camera->GetCamera(); }
  QPointF Project(const CbVector3f& point) { return RayCheck::ViewOf(GetCamera()).Project(point); }
  /// At the look-at point.
  double GetPixelsPerUnit() { return (Project(GetCamera().GetBillboardMatrix().GetRow(0)) - Project({})).x(); }

  KvGroupObject& father;
  CbMatrix4Rf fatherWorld;
};

/// Around all pixels of the area that are not white.
inline QRect FindInk(const QImage& picture, const QRect& area = {0, 0, 1000, 1000}) {
  QRect ink;
  const QRect searched = area & picture.rect();
  for (int y = searched.top(); y <= searched.bottom(); ++y) {
    for (int x = searched.left(); x <= searched.right(); ++x) {
      if (picture.pixel(x, y) != KvColorRGBA::c_WHITE.value) ink |= QRect(x, y, 1, 1);
    }
  }
  return ink;
}

/// Whether the centre of a pixel within 1.5 of the point, both ways, has that colour.
inline bool HasColorNear(const QImage& picture, QPointF point, KvColorRGBA color) {
  for (int i = 0; i < 9; ++i) {
    const QPoint pixel(int(point.x()) + i % 3 - 1, int(point.y()) + i / 3 - 1);
    if (picture.valid(pixel) && picture.pixel(pixel) == color.value) return true;
  }
  return false;
}

#define EXPECT_SAME_POINT(a, b) EXPECT_LT(((a) - (b)).Length(), 1e-3f)
