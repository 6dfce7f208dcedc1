#pragma once

#include <gtest/gtest.h>

#include <QPoint>
#include <memory>
#include <utility>

#include "tests/support/RayCheck.h"
#include "tests/view3d/Scenes.h"

inline constexpr KvCamera::EProjectionMode c_projections[] = {KvCamera::EProjectionMode::Perspective,
                                                              KvCamera::EProjectionMode::Orthographic};

/// Turns and moves an object, and gives the matrix that this should amount to.
inline CbMatrix4Rf Place(KvSceneObject& object, const CbVector3f& axis, float angle, const CbVector3f& shift) {
  const CbMatrix4Rf turn = CbMatrix4Rf::CreateRotation(axis, angle);
  object.SetRotation(turn);
  object.SetTranslation(shift);
  return turn * CbMatrix4Rf::CreateTranslation(shift);
}

/// A scene with one object in a group, both turned and moved, and the ray check's view of it.
class CPlacedScene : public CTestScene {
 public:
  CPlacedScene(KvCamera::EProjectionMode projection, const Geometry::CTriangulation& mesh, QSize size = {96, 80})
      : CTestScene(size),
        father(GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>())),
        object(AddUnlit(mesh, KvColorRGBA::c_RED)) {
    object.MoveTo(father);
    const CbMatrix4Rf own = Place(object, {1, 0.5f, 2}, 0.7f, {3, -2, 1});
    world = own * Place(father, {0, 1, 1}, -0.4f, {-1, 4, 6});
    camera->GetCamera().SetMode(projection, KvCamera::EViewMode::Keep);
    LookFrom({0.3f, 0.8f, 2});
  }

  template <class TEffect>
  TEffect& Use() {
    TEffect& effect = AddToView<TEffect>();
    object.GetMaterial(KvSceneObject::eOS_Normal).SetShader(0, &effect);
    return effect;
  }
  template <class T, class... Arguments>
  T& AddToView(Arguments&&... arguments) {
    return GetSceneGraph().AppendViewItem(std::make_unique<T>(std::forward<Arguments>(arguments)...));
  }

  RayCheck::SView GetView() const { return RayCheck::ViewOf(camera->GetCamera()); }
  /// The ray check of the object alone.
  QImage Paint(const RayCheck::Shading& shading) const {
    RayCheck::CWorld rays;
    rays.Add(*object.GetScopedAccessRead(), world, KvColorRGBA::c_RED);
    return rays.Paint(GetView(), shading);
  }

  KvGroupObject& father;
  KvTriangulationObject& object;
  CbMatrix4Rf world;
};

/// The same as a fixture for objects of any kind: in either projection, moved and turned, in a group that is moved and
/// turned too.
class CPlacedObjectsTest : public testing::TestWithParam<KvCamera::EProjectionMode> {
 protected:
  CPlacedObjectsTest() {
    GetCamera().SetMode(GetParam(), KvCamera::EViewMode::Keep);
    father_.SetTransformation(KvTransformation(ofFather_));
  }

  template <class T, class... Arguments>
  T& Add(Arguments&&... arguments) {
    T& object = father_.AppendItem(std::make_unique<T>(std::forward<Arguments>(arguments)...));
    object.SetTransformation(KvTransformation(ofObject_));
    return object;
  }
  static void SetColor(KvSceneObject& object, uint32_t attribute, KvColorRGBA color) {
    object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(attribute, MakeUnlitProperty(color));
  }
  /// Shows a sphere around the origin of the objects, from a direction in their space.
  void Frame(float radius, const CbVector3f& direction = {1, 3, 2}) {
    const CbVector3f from = world_.TransformDirection(direction).GetNormalized();
    GetCamera().SetViewParams(world_.GetTranslation() + from, world_.GetTranslation(), from.GetPerpendicular());
    GetCamera().LookAt(KvBoundingSphere(world_.GetTranslation(), radius), 0);
  }

  KvCamera& GetCamera() { return scene_.camera->GetCamera(); }
  RayCheck::SView GetView() { return RayCheck::ViewOf(GetCamera()); }
  /// The pixel that shows a point of the objects' space.
  QPoint GetPixel(const CbVector3f& point) {
    const QPointF place = GetView().Project(world_.TransformPoint(point));
    return {static_cast<int>(place.x()), static_cast<int>(place.y())};
  }
  /// Nearest first.
  KvPickInfoList Pick(const RayCheck::SRay& ray, const SPickOptions& options = {}) {
    KvPickInfoList hits;
    scene_.GetSceneGraph().PickSceneObject(KvRay{ray.origin, ray.direction}, GetCamera(), hits, options);
    return std::move(hits.Sort());
  }

  const CbMatrix4Rf ofObject_ = CbMatrix4Rf::CreateRotation({1, 2, 0}, 1) * CbMatrix4Rf::CreateTranslation({3, 1, -2});
  const CbMatrix4Rf ofFather_ = CbMatrix4Rf::CreateRotation({0, 1, 3}, 2) * CbMatrix4Rf::CreateTranslation({-5, 4, 6});
  const CbMatrix4Rf world_ = ofObject_ * ofFather_;
  CTestScene scene_{{160, 120}};
  KvGroupObject& father_ = scene_.GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
};

#define IN_BOTH_PROJECTIONS(suite)                                    \
  INSTANTIATE_TEST_SUITE_P(, suite, testing::ValuesIn(c_projections), \
                           [](const auto& each) { return each.index == 0 ? "Perspective" : "Orthographic"; })

/// How many pixels have that colour, within rounding.
inline int CountPixels(const QImage& picture, KvColorRGBA color) {
  int count = 0;
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) {
      const KvColorRGBA pixel{picture.pixel(x, y)};
      count += std::abs(pixel.GetRed() - color.GetRed()) <= 2 && std::abs(pixel.GetGreen() - color.GetGreen()) <= 2 &&
               std::abs(pixel.GetBlue() - color.GetBlue()) <= 2;
    }
  }
  return count;
}
