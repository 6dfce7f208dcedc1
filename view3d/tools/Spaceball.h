#pragma once

#include "foundation/math/Vector.h"

class KvD3DScene;
class KvSceneObject;

/// Turns the reports of a 3D mouse into moves of a scene's active camera or of one of its objects.
///
/// Reports are in the axes of the screen: x to the right, y up, z away from the operator. When the camera is moved,
/// what is seen follows the device. Both motions throw CbException when the scene has no active camera.
class KvSpaceball {
 public:
  /// The scene must outlive it.
  explicit KvSpaceball(KvD3DScene& scene) : scene_(&scene) {}

  void SetEnabledRotation(bool enabled) { rotation_ = enabled; }
  bool IsEnabledRotation() const { return rotation_; }
  void SetEnabledScaling(bool enabled) { scaling_ = enabled; }
  bool IsEnabledScaling() const { return scaling_; }
  void SetEnabledTranslation(bool enabled) { translation_ = enabled; }
  bool IsEnabledTranslation() const { return translation_; }

  /// How fast all 3D mice of the process move cameras. Only values above 0 are taken; 1 at first.
  static void SetUserScalingFactor(float factor);
  static float GetUserScalingFactor();

  /// Pans with x and y, zooms with z, and turns the camera about its rotation pivot. The first rotation constraint and
  /// the scaling constraint of the scene graph's trackball apply.
  void OnSpaceballMotion(const CbVector3f& translation, const CbVector3f& rotation);
  /// The same for an object: z scales it, and it turns about the centre of its bounding sphere. Its groups are taken
  /// to be neither turned nor scaled: under one that is turned round, a push to the right moves the object left. While
  /// scaling is enabled, each report gives all three axes the scaling of y.
  void OnSpaceballMotion(KvSceneObject& object, const CbVector3f& translation, const CbVector3f& rotation);

 private:
  KvD3DScene* scene_;
  bool rotation_ = true;
  bool scaling_ = true;
  bool translation_ = true;
};
