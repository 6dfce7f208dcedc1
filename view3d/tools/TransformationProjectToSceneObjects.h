#pragma once

#include "foundation/base/Algorithm.h"
#include "view3d/scenegraph/SceneObjectList.h"

class KvD3DScene;
class KvTransformation;

/// Drops a transformation, given in world coordinates, down its own z axis onto the first of some objects, and replaces
/// its rotation by the shortest turn from z to the normal there. Runs on the scene's thread, and needs its camera.
class KvFtTransformationProjectToSceneObjects : public KvFtAlgorithm {
 public:
  /// Scene, objects and transformation are borrowed.
  void SetInput(KvD3DScene& scene, const KvSceneObjectList& objects);
  void SetInput(KvTransformation& transformation) { transformation_ = &transformation; }
  /// How far above the transformation the ray starts.
  void SetParameters(float distance) { distance_ = distance; }
  /// False when the last Compute met none of the objects; the transformation is unchanged then.
  bool GetResult() const { return isPlaced_; }

 protected:
  bool checkPreConditions() const override { return scene_ && transformation_; }
  void compute() override;

 private:
  KvD3DScene* scene_ = nullptr;
  KvSceneObjectList objects_;
  KvTransformation* transformation_ = nullptr;
  float distance_ = 1000;
  bool isPlaced_ = false;
};
