#include "view3d/offscreen/TriangulationToAmbientOcclusionValues.h"

#include <tbb/parallel_for.h>

#include <QScopeGuard>
#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>
#include <set>
#include <utility>

#include "foundation/math/RandomNumberGenerator.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/offscreen/TextureDepthObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

constexpr uint32_t c_requestedDirections = 128;
constexpr uint32_t c_textureSize = 512;
constexpr float c_depthBias = 0.003f;  // of the range from 0 to 1: a surface must not shadow itself

std::mutex sceneMutex;  // runs on several threads make and destroy their scenes one after the other

/// The octahedron, cut open at its lower tip and laid out as a square, with each level twice as fine.
KvField2D<CbVector3f> MakeDirectionGrid(int level) {
  if (level == 0) {
    constexpr CbVector3f c_down{0, 0, -1};
    KvField2D<CbVector3f> grid(3, 3);
    grid.GetValues() = {c_down, {-1, 0, 0}, c_down, {0, 1, 0}, {0, 0, 1}, {0, -1, 0}, c_down, {1, 0, 0}, c_down};
    return grid;
  }
  const KvField2D<CbVector3f> coarse = MakeDirectionGrid(level - 1);
  const int side = 2 * coarse.GetWidth() - 1;
  KvField2D<CbVector3f> grid(side, side);
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) {
      const auto at = [&](int right, int down) { return coarse.GetValue(x / 2 + right, y / 2 + down); };
      CbVector3f mean = at(0, 0);
      if (x % 2 && y % 2) {
        mean = (at(0, 1) + at(0, 0) + at(1, 0) + at(1, 1)) / 4;
      } else if (x % 2 || y % 2) {
        mean = (at(0, 0) + at(x % 2, y % 2)) / 2;
      }
      grid.SetValue(x, y, mean.GetNormalized());
    }
  }
  return grid;
}

/// Adds the direction's cosine for each vertex that lies behind what the picture shows.
void Accumulate(const KvField2D<float>& depths, const KvCamera& camera, const CbVector3f& direction,
                std::span<const CbVector3f> positions, std::span<const CbVector3f> normals, std::span<float> values) {
  const CbMatrix4Rf toClip = camera.GetViewMatrix() * camera.GetProjMatrix();
  tbb::parallel_for(size_t{0}, positions.size(), [&](size_t vertex) {
    const float cosine = Dot(normals[vertex], direction);
    if (!(cosine > 0)) return;
    const CbVector3f p = toClip.TransformPoint(positions[vertex]);
    if (!(std::abs(p.x) < 1 && std::abs(p.y) < 1)) return;
    const float depth = depths.GetValue(int((p.x + 1) * c_textureSize / 2), int((1 - p.y) * c_textureSize / 2));
    if (depth < 1 && p.z > depth + c_depthBias) values[vertex] += cosine;
  });
}

}  // namespace

void KvMpTriangulationToAmbientOcclusionValues::SetInput(const Geometry::CTriangulation& triangulation,
                                                         std::vector<float>& values) {
  SetInput(nullptr, values);
  borrowed_ = &triangulation;
}

void KvMpTriangulationToAmbientOcclusionValues::SetInput(TriangulationPtr triangulation, std::vector<float>& values) {
  borrowed_ = nullptr;
  shared_ = std::move(triangulation);
  values_ = &values;
}

void KvMpTriangulationToAmbientOcclusionValues::SetInput(TriangulationPtr triangulation, std::vector<float>& values,
                                                         const std::vector<TriangulationPtr>* occluders) {
  SetInput(std::move(triangulation), values);
  occluders_ = occluders;
}

void KvMpTriangulationToAmbientOcclusionValues::generateUniforViewDirections(uint32_t requested,
                                                                             std::vector<CbVector3f>& directions) {
  constexpr int c_finestLevel = 10;
  int level = c_finestLevel;
  while (level > 0 && requested < (1u << 2 * level) + 2) --level;
  const size_t first = directions.size();
  const KvField2D<CbVector3f> grid = MakeDirectionGrid(level);
  std::set<std::array<float, 3>> seen;  // the border of the grid holds each direction twice
  for (const CbVector3f& direction : grid.GetValues()) {
    if (seen.insert({direction.x, direction.y, direction.z}).second) directions.push_back(direction);
  }

  // A little jitter keeps the directions off the axes, along which flat faces would be seen edge-on.
  constexpr uint32_t c_seed = 12345678, c_steps = 32767;
  const float jitter = 0.2f / std::sqrt(static_cast<float>(seen.size()));
  KvRandomNumberGenerator random(c_seed);
  for (CbVector3f& direction : std::span(directions).subspan(first)) {
    for (const int axis : {2, 1, 0})
      direction[axis] += (static_cast<float>(random.RandInt(c_steps)) / c_steps * 2 - 1) * jitter;
    direction = direction.GetNormalized();
  }
}

void KvMpTriangulationToAmbientOcclusionValues::setCamera(const CbVector3f& direction, const KvBoundingBox3D& box,
                                                          KvCamera& camera) {
  constexpr float c_nearPlane = 0.1f, c_margin = 1.1f;
  const float radius = c_margin * box.GetRadius();
  camera.SetMode(KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::Keep);
  camera.SetViewParams(box.GetCenter() + direction * (radius + c_nearPlane), box.GetCenter(), {0, 0, 1});
  camera.SetNearPlane(c_nearPlane);
  camera.SetFarPlane(2 * radius + c_nearPlane);
  camera.SetWidth(2 * radius);
  camera.SetHeight(2 * radius);
  camera.SetScaling(1);
}

KvMpTriangulationToAmbientOcclusionValues::TriangulationPtr
KvMpTriangulationToAmbientOcclusionValues::getWorkingTriangulation() const {
  if (flags_ & DirectInput) {
    if (!shared_) throw CbException("Direct input needs a shared triangulation.");
    return shared_;
  }
  const auto copy = std::make_shared<Geometry::CTriangulation>(borrowed_ ? *borrowed_ : *shared_);
  copy->Remove(Geometry::EDomain::Triangle, Geometry::Attributes::TriangleType.name);
  Geometry::ComputeNormals(*copy);
  return copy;
}

void KvMpTriangulationToAmbientOcclusionValues::compute() {
  const TriangulationPtr mesh = getWorkingTriangulation();
  const std::vector<CbVector3f>* const given = mesh->Find(Geometry::Attributes::Normal);
  const std::vector<CbVector3f> normals = given ? *given : Geometry::ComputeNormals(*mesh, mesh->GetPositions());
  values_->assign(mesh->GetVertexCount(), 0);

  std::vector<TriangulationPtr> drawn = occluders_ ? *occluders_ : std::vector<TriangulationPtr>();
  std::erase(drawn, nullptr);
  drawn.push_back(mesh);
  KvBoundingBox3D box;
  for (const TriangulationPtr& each : drawn) box.Extend(Geometry::ComputeBoundingBox(*each));
  if (values_->empty() || !(box.GetRadius() > 0)) return;

  std::unique_ptr<KvD3DScene> scene;
  const auto destroy = qScopeGuard([&] {
    const std::scoped_lock lock(sceneMutex);
    scene = nullptr;
  });
  {
    const std::scoped_lock lock(sceneMutex);
    scene = std::make_unique<KvD3DScene>(std::make_unique<IMessageDisplayer>(),
                                         "KvMpTriangulationToAmbientOcclusionValues");
    if (!scene->Create(1, 1)) throw CbException("The graphics device could not be started.");
  }
  KvSceneGraph& graph = scene->GetSceneGraph();
  auto& texture = graph.AppendViewItem(std::make_unique<KvTextureDepthObject>(c_textureSize, c_textureSize));
  for (const TriangulationPtr& each : drawn) {
    auto& object = graph.AppendItem(std::make_unique<KvTriangulationObject>(each));
    object.GetMeshOperatorList().resize(1);  // depths need the positions only
    texture.AddDepthObject(object);
  }

  std::vector<CbVector3f> directions;
  generateUniforViewDirections(c_requestedDirections, directions);
  for (const CbVector3f& direction : directions) {
    setCamera(direction, box, texture.GetCamera());
    Accumulate(texture.ReadDepths(*scene->GetDevice()), texture.GetCamera(), direction, mesh->GetPositions(), normals,
               *values_);
  }
  for (float& value : *values_) value /= static_cast<float>(directions.size());
}
