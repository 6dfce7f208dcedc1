#pragma once

#include <utility>
#include <vector>

#include "foundation/base/Algorithm.h"
#include "foundation/math/Vector.h"
#include "foundation/shapes/Field2D.h"

class KvCamera;
class KvD3DScene;

/// Moves a camera to where it sees some points of a scene without obstruction. From the point nearest to their middle
/// it takes a wide-angle depth picture along their mean direction, and looks in it for a way out that is clear of the
/// visible triangulation objects and near the middle of the picture. That is a good way, not always the best.
///
/// Runs on the scene's thread. Compute throws CbException when the scene has no device.
class KvMpOptimizeLookAt : public KvMpAlgorithm {
 public:
  /// Points, each with the direction from which it is best seen.
  using Targets = std::vector<std::pair<CbVector3f, CbVector3f>>;

  struct SParameters {
    float minDistance = 10, maxDistance = 20;
    float minScaling = 0.01f, maxScaling = 10;
    float weighting = 0.8f;  ///< towards 0 the clearance decides, towards 1 the nearness to the middle
    CbVector3f up = {};      ///< zero: the camera's own turns along with it
  };

  /// All are borrowed. Compute changes the camera and the look-at point, unless it finds no free line of sight.
  void SetInput(KvD3DScene& scene, const Targets& targets, KvCamera& camera, CbVector3f& lookAt);
  void SetParameters(const SParameters& parameters) { parameters_ = parameters; }
  /// Has Compute save its depth picture as "DepthTexture" in the folder for debug pictures.
  void SetDebugging(bool isDebugging) { isDebugging_ = isDebugging; }

  /// These throw CbExceptionPreconditionViolation before Compute has succeeded.
  void GetOutput(KvCamera& camera, CbVector3f& lookAt) const;
  bool GetOutputLookAtPositionsVisible() const;

 protected:
  bool checkPreConditions() const override;
  void compute() override;

 private:
  void checkOutput() const;
  void aim(KvCamera& camera, const CbVector3f& eye, const CbVector3f& lookAt) const;
  KvField2D<bool> findObstacles(const KvCamera& camera) const;

  KvD3DScene* scene_ = nullptr;
  const Targets* targets_ = nullptr;
  KvCamera* camera_ = nullptr;
  CbVector3f* lookAt_ = nullptr;
  SParameters parameters_;
  bool isDebugging_ = false;
  bool hasOutput_ = false, areTargetsVisible_ = false;
};
