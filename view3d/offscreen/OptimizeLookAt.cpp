#include "view3d/offscreen/OptimizeLookAt.h"

#include <QDir>
#include <QScopeGuard>
#include <algorithm>
#include <cfloat>
#include <climits>
#include <cmath>
#include <numbers>

#include "foundation/base/FileSystem.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/FieldDistance.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/offscreen/DebugSaveRenderBuffer.h"
#include "view3d/offscreen/TextureDepthObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

constexpr int c_size = 500, c_middle = c_size / 2;  // of the depth picture
constexpr float c_wideAngle = 0.9f * c_pi;
constexpr float c_nearPlane = 0.1f;
constexpr float c_depthReserve = 1.1f;
constexpr float c_farPlaneInRadii = 200;  // of the scene
constexpr float c_filled = 0.9f;          // the part of the picture that the targets take
constexpr float c_leastUpAngle = 0.005f;

struct STargetSummary {
  CbVector3f mean, nearest, direction;
  float radius;
};

STargetSummary Summarize(const KvMpOptimizeLookAt::Targets& targets, const KvCamera& camera) {
  CbVector3f mean, direction;
  KvBoundingSphere sphere;
  for (const auto& [point, itsDirection] : targets) {
    mean += point;
    direction += itsDirection;
    sphere.Extend(point);
  }
  mean /= static_cast<float>(targets.size());
  if (direction == CbVector3f{}) direction = targets.front().second;
  if (direction == CbVector3f{}) direction = -camera.GetViewDir();
  const auto nearest =
      std::ranges::min_element(targets, {}, [&](const auto& target) { return (target.first - mean).SquaredLength(); });
  return {mean, nearest->first, direction.GetNormalized(), std::max(sphere.GetRadius(), 1.0f)};
}

struct SBestTexel {
  QPoint place;
  float score = 0;  // 0: no way out was found
};

/// A texel scores by its distance from the obstacles or from the border, whichever is less after weighting. It wins
/// only when it is both as good as the best so far and nearer to the middle.
SBestTexel FindBestTexel(const KvField2D<bool>& obstacles, float weighting) {
  constexpr float c_leastFactor = 1 / (c_size * std::numbers::sqrt2_v<float>);
  const float factor = std::lerp(1.0f, c_leastFactor, std::abs(2 * weighting - 1));
  const float ofClearance = weighting < 0.5f ? factor : 1, ofBorder = weighting < 0.5f ? 1 : factor;
  const KvField2D<float> clearance = Geometry::ComputeFieldDistance(obstacles);

  SBestTexel best;
  int bestOffset = INT_MAX;
  for (int y = 0; y < c_size; ++y) {
    for (int x = 0; x < c_size; ++x) {
      const auto border = static_cast<float>(std::min({x, y, c_size - 1 - x, c_size - 1 - y}));
      const float score = std::min(clearance.GetValue(x, y) * ofClearance, border * ofBorder);
      const int offset = std::abs(c_middle - x) + std::abs(c_middle - y);
      if (score < best.score || offset >= bestOffset) continue;
      best = {{x, y}, score};
      bestOffset = offset;
    }
  }
  return best;
}

/// FLT_MAX when the ray meets no triangulation object.
float PickDistance(KvSceneGraph& graph, const KvCamera& camera, const QPoint& texel) {
  KvPickInfoList hits;
  graph.PickSceneObject(texel, camera, hits, {.ignorePickability = true});
  float nearest = FLT_MAX;
  for (const auto& hit : hits) {
    if (hit->GetHit() && hit->GetSceneObject()->IsKindOf(KvTriangulationObject::RTTI)) {
      nearest = std::min(nearest, hit->GetDistance());
    }
  }
  return nearest;
}

}  // namespace

void KvMpOptimizeLookAt::SetInput(KvD3DScene& scene, const Targets& targets, KvCamera& camera, CbVector3f& lookAt) {
  scene_ = &scene;
  targets_ = &targets;
  camera_ = &camera;
  lookAt_ = &lookAt;
  hasOutput_ = false;
}

bool KvMpOptimizeLookAt::checkPreConditions() const {
  const SParameters& p = parameters_;
  return targets_ && !targets_->empty() && 0 <= p.minDistance && p.minDistance <= p.maxDistance && 0 < p.maxDistance &&
         0 <= p.weighting && p.weighting <= 1 && 0 <= p.minScaling && p.minScaling <= p.maxScaling;
}

void KvMpOptimizeLookAt::aim(KvCamera& camera, const CbVector3f& eye, const CbVector3f& lookAt) const {
  const CbVector3f direction = (lookAt - eye).GetNormalized();
  CbVector3f up = parameters_.up;
  if (Cross(up.GetNormalized(), direction).Length() < std::sin(c_leastUpAngle)) {
    up = CbMatrix4Rf::CreateRotationFromTo(camera.GetViewDir(), direction).TransformDirection(camera.GetUpVec());
  }
  camera.InvalidateFocusRegion();
  camera.SetNearPlane(c_nearPlane);
  camera.SetViewParams(eye, lookAt, up);
}

KvField2D<bool> KvMpOptimizeLookAt::findObstacles(const KvCamera& camera) const {
  Graphics::CDevice* const device = scene_->GetDevice().get();
  if (!device) throw CbException("The scene has no graphics device.");
  KvSceneGraph& graph = scene_->GetSceneGraph();
  auto& texture = graph.AppendViewItem(std::make_unique<KvTextureDepthObject>(c_size, c_size));
  const auto remove = qScopeGuard([&] { graph.RemoveViewItem(texture); });
  texture.SetName("depth_dist_texture");
  texture.SetCullMode(Graphics::ECullMode::None);
  texture.GetCamera() = camera;
  KvSceneObjectList objects;
  graph.GetSceneObjects(objects);
  for (KvSceneObject* const object : objects) {
    if (object->IsKindOf(KvTriangulationObject::RTTI) && object->IsVisibleGlobally()) texture.AddDepthObject(*object);
  }

  KvField2D<bool> obstacles(c_size, c_size);
  const KvField2D<float> depths = texture.ReadDepths(*device);
  std::transform(depths.GetValues().begin(), depths.GetValues().end(), obstacles.GetValues().begin(),
                 [](float depth) { return depth != 1; });
  if (isDebugging_) {
    const QDir folder(KvFileSystem::GetSpecialFolder(KvFileSystem::ESpecialFolder::DebugPictures));
    KvDebugSaveRenderBuffer::ExtendedSaveDepthTexture(*device, folder.filePath("DepthTexture"), *texture.Get());
  }
  return obstacles;
}

void KvMpOptimizeLookAt::compute() {
  hasOutput_ = false;
  const STargetSummary targets = Summarize(*targets_, *camera_);
  const float extent = targets.radius / c_filled;
  float distance =
      std::clamp(extent / std::tan(camera_->GetFOV() / 2), parameters_.minDistance, parameters_.maxDistance);
  float reach = std::sqrt(std::max(distance * distance - (targets.nearest - targets.mean).SquaredLength(), 0.0f));
  if (reach < c_nearPlane) reach = distance;

  KvCamera wide = *camera_;
  wide.SetMode(KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::Keep);
  wide.SetWidth(c_size);
  wide.SetHeight(c_size);
  wide.SetFOV(c_wideAngle);
  wide.SetFarPlane(c_depthReserve * reach);
  aim(wide, targets.nearest, targets.nearest + targets.direction * reach);

  KvSceneGraph& graph = scene_->GetSceneGraph();
  SBestTexel best = FindBestTexel(findObstacles(wide), parameters_.weighting);
  areTargetsVisible_ = true;
  if (best.score == 0) {  // then as far as the way straight ahead is free
    best.place = {c_middle - 1, c_middle - 1};
    distance = PickDistance(graph, wide, best.place);
    areTargetsVisible_ = distance >= parameters_.minDistance && distance != FLT_MAX;
  }
  hasOutput_ = true;
  if (!areTargetsVisible_) return;

  KvRay ray;
  wide.GetPickRayWorldSpace(ray, best.place);
  camera_->SetScaling(std::clamp(2 * extent / std::min(camera_->GetWidth(), camera_->GetHeight()),
                                 parameters_.minScaling, parameters_.maxScaling));
  aim(*camera_, ray.GetCoordinates(distance), targets.nearest);
  KvSceneObjectList objects;
  graph.GetSceneObjects(objects);
  camera_->SetFarPlane(c_farPlaneInRadii * std::max(objects.GetBoundingSphere().GetRadius(), targets.radius));
  camera_->NotifyObservers(EMessage::Moved);
  *lookAt_ = targets.nearest;
}

void KvMpOptimizeLookAt::checkOutput() const {
  if (!hasOutput_) throw CbExceptionPreconditionViolation("No view has been computed.");
}

void KvMpOptimizeLookAt::GetOutput(KvCamera& camera, CbVector3f& lookAt) const {
  checkOutput();
  camera = *camera_;
  lookAt = *lookAt_;
}

bool KvMpOptimizeLookAt::GetOutputLookAtPositionsVisible() const {
  checkOutput();
  return areTargetsVisible_;
}
