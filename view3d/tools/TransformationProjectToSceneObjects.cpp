#include "view3d/tools/TransformationProjectToSceneObjects.h"

#include "foundation/shapes/Ray.h"
#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/PickInfo.h"
#include "view3d/scenegraph/SceneObject.h"

void KvFtTransformationProjectToSceneObjects::SetInput(KvD3DScene& scene, const KvSceneObjectList& objects) {
  scene_ = &scene;
  objects_ = objects;
}

void KvFtTransformationProjectToSceneObjects::compute() {
  constexpr CbVector3f c_z{0, 0, 1};
  isPlaced_ = false;
  const CbVector3f up = transformation_->GetRotation().TransformDirection(c_z);
  KvPickInfoList hits;
  if (objects_.empty() || !scene_->Pick(KvRay{transformation_->GetTranslation() + up * distance_, -up}, hits)) return;
  const KvPickInfo* const hit = KvD3DScene::GetPickInfo(hits, {.objects = &objects_});
  CbVector3f point, normal;
  if (!hit || !hit->GetSceneObject()->GetPickCoordinateAndNormal(point, normal, *hit)) return;

  const CbMatrix4Rf world = hit->GetSceneObject()->GetWorldXform();
  KvTransformation placed = *transformation_;  // its observers hear of one change
  placed.SetTranslation(world.TransformPoint(point));
  placed.SetRotation(
      CbMatrix4Rf::CreateRotationFromTo(c_z, world.GetNormalMatrix().TransformDirection(normal).GetNormalized()));
  *transformation_ = placed;
  isPlaced_ = true;
}
