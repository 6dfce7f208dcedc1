#pragma once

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
