#include "view3d/tools/ProjectLines.h"

#include <algorithm>
#include <iterator>
#include <list>
#include <optional>
#include <ranges>
#include <utility>

#include "view3d/lines/HermiteSplineObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvFtProjectPolylineToTriangulation::RTTI{"KvFtProjectPolylineToTriangulation", {&KvFtAlgorithm::RTTI}};
const CbRTTI KvFtProjectPolylineInNormalDir::RTTI{"KvFtProjectPolylineInNormalDir", {&KvFtAlgorithm::RTTI}};
const CbRTTI KvFtProjectHermiteSplineSegmentsToMesh::RTTI{"KvFtProjectHermiteSplineSegmentsToMesh",
                                                          {&KvFtAlgorithm::RTTI}};

namespace {

constexpr float c_splineRayOffset = 20;

template <class TList>
auto FindVertex(TList& vertices, const typename TList::value_type* vertex) {
  const auto found = std::ranges::find_if(vertices, [&](const auto& each) { return &each == vertex; });
  if (found == vertices.end()) throw CbExceptionPreconditionViolation("The vertex is no part of the line.");
  return found;
}

/// From the start up to and including the end, or to the end of the line when that comes first.
auto GetRange(KvPolyline3D& polyline, const KvPolylineVertex* start, const KvPolylineVertex* end) {
  std::list<KvPolylineVertex>& vertices = polyline.GetVertices();
  const auto first = start ? FindVertex(vertices, start) : vertices.begin();
  const auto last = std::find_if(first, vertices.end(), [&](const auto& each) { return &each == end; });
  return std::ranges::subrange(first, last == vertices.end() ? last : std::next(last));
}

/// Rays meet the drawn mesh, which a changed object gets only with its next picture.
void PrepareForPicking(KvTriangulationObject& surface) {
  if (!surface.GetForceInit()) return;
  const auto lock = surface.GetScopedAccessRead();
  surface.PrepareInit();
}

struct SSurfacePoint {
  CbVector3f position, normal;
};

/// The first hit, if it is seen from the front, all in the surface's coordinates. With a camera, hits that are clipped
/// off in its picture do not count.
std::optional<SSurfacePoint> FindFrontHit(KvTriangulationObject& surface, const KvRay& ray,
                                          const KvCamera* clippedFor = nullptr) {
  if (ray.direction == CbVector3f{}) return {};
  KvPickInfoList hits;
  surface.PickIntoList(ray, hits);
  if (clippedFor && surface.GetSceneGraph()) surface.GetSceneGraph()->ConsiderClippingPlanes(*clippedFor, hits);
  const auto nearest = std::ranges::find_if(hits.Sort(), [](const auto& hit) { return hit->GetHit(); });
  SSurfacePoint point;
  if (nearest == hits.end() || !surface.GetPickCoordinateAndNormal(point.position, point.normal, **nearest)) return {};
  return Dot(ray.origin - point.position, point.normal) > 0 ? std::optional(point) : std::nullopt;
}

/// False when that is too far.
bool MoveVertex(KvPolylineVertex& vertex, const CbVector3f& target, float maxDistance) {
  if (maxDistance > 0 && (target - vertex.position).Length() > maxDistance) return false;
  vertex.position = target;
  vertex.flags |= c_projectedVertex;
  return true;
}

KvRay GetViewingRay(const KvCamera& camera, const CbVector3f& point) {
  const CbVector3f &eye = camera.GetEyePt(), direction = camera.GetViewDir().GetNormalized();
  if (camera.IsPerspective()) return {eye, point - eye};
  return {point - direction * Dot(point - eye, direction), direction};
}

}  // namespace

// Along viewing rays

void KvFtProjectPolylineToTriangulation::SetInput(const KvLineObject& lineObject,
                                                  std::shared_ptr<KvPolyline3D> polyline,
                                                  KvTriangulationObject& surface, const KvCamera& camera,
                                                  float maxDistance) {
  lineObject_ = &lineObject;
  polyline_ = std::move(polyline);
  surface_ = &surface;
  camera_ = &camera;
  maxDistance_ = std::abs(maxDistance);
}

void KvFtProjectPolylineToTriangulation::SetParameters(const KvPolylineVertex* start, const KvPolylineVertex* end) {
  start_ = start;
  end_ = end;
}

bool KvFtProjectPolylineToTriangulation::Compute(const KvLineObject& lineObject, std::shared_ptr<KvPolyline3D> polyline,
                                                 KvTriangulationObject& surface, const KvCamera& camera,
                                                 float maxDistance, const KvPolylineVertex* start,
                                                 const KvPolylineVertex* end) {
  KvFtProjectPolylineToTriangulation tool;
  tool.SetInput(lineObject, std::move(polyline), surface, camera, maxDistance);
  tool.SetParameters(start, end);
  return tool.Compute();
}

void KvFtProjectPolylineToTriangulation::compute() {
  if (polyline_->GetVertices().empty()) return;
  const CbMatrix4Rf lineToWorld = lineObject_->GetWorldXform(), worldToSurface = surface_->GetWorldXform().GetInverse();
  const CbMatrix4Rf surfaceToLine = (lineToWorld * worldToSurface).GetInverse();
  const CbMatrix4Rf normalToLine = surfaceToLine.GetNormalMatrix();
  PrepareForPicking(*surface_);
  for (KvPolylineVertex& vertex : GetRange(*polyline_, start_, end_)) {
    const KvRay ray = GetViewingRay(*camera_, lineToWorld.TransformPoint(vertex.position)).Transform(worldToSurface);
    const auto hit = FindFrontHit(*surface_, ray.GetNormalized(), flags_ & ConsiderClipPlanes ? camera_ : nullptr);
    if (hit && MoveVertex(vertex, surfaceToLine.TransformPoint(hit->position), maxDistance_)) {
      vertex.normal = normalToLine.TransformDirection(hit->normal).GetNormalized();
    }
  }
}

// Along normals

void KvFtProjectPolylineInNormalDir::SetInput(KvPolyline3D& polyline, KvTriangulationObject& surface, float offset,
                                              float maxDistance) {
  polyline_ = &polyline;
  surface_ = &surface;
  offset_ = offset;
  maxDistance_ = maxDistance;
}

void KvFtProjectPolylineInNormalDir::SetParameters(const KvPolylineVertex* start, const KvPolylineVertex* end) {
  start_ = start;
  end_ = end;
}

bool KvFtProjectPolylineInNormalDir::Compute(KvPolyline3D& polyline, KvTriangulationObject& surface, float offset,
                                             float maxDistance, const KvPolylineVertex* start,
                                             const KvPolylineVertex* end) {
  KvFtProjectPolylineInNormalDir tool;
  tool.SetInput(polyline, surface, offset, maxDistance);
  tool.SetParameters(start, end);
  return tool.Compute();
}

void KvFtProjectPolylineInNormalDir::compute() {
  PrepareForPicking(*surface_);
  for (KvPolylineVertex& vertex : GetRange(*polyline_, start_, end_)) {
    const CbVector3f out = vertex.normal * offset_;
    if (const auto hit = FindFrontHit(*surface_, {vertex.position + out, -out.GetNormalized()})) {
      MoveVertex(vertex, hit->position, maxDistance_);
    }
  }
}

// Splines

void KvFtProjectHermiteSplineSegmentsToMesh::SetInput(KvHermiteSplineObject& splineObject,
                                                      KvTriangulationObject& surface, const KvCamera& camera) {
  splineObject_ = &splineObject;
  surface_ = &surface;
  camera_ = &camera;
}

void KvFtProjectHermiteSplineSegmentsToMesh::SetParameters(EMode mode, float maxDistance,
                                                           const KvHermiteSplineVertex* start,
                                                           const KvHermiteSplineVertex* end) {
  mode_ = mode;
  maxDistance_ = maxDistance;
  start_ = start;
  end_ = end;
}

bool KvFtProjectHermiteSplineSegmentsToMesh::Compute(KvHermiteSplineObject& splineObject,
                                                     KvTriangulationObject& surface, const KvCamera& camera, EMode mode,
                                                     float maxDistance, const KvHermiteSplineVertex* start,
                                                     const KvHermiteSplineVertex* end) {
  KvFtProjectHermiteSplineSegmentsToMesh tool;
  tool.SetInput(splineObject, surface, camera);
  tool.SetParameters(mode, maxDistance, start, end);
  return tool.Compute();
}

void KvFtProjectHermiteSplineSegmentsToMesh::compute() {
  const std::shared_ptr<KvHermiteSpline> spline = RequireAccess(splineObject_->GetScopedAccessWrite());
  if (spline->GetControlVertexCount() < 2) return;
  KvPolyline3D& line = spline->GetSubdivision();
  const KvHermiteSpline::VertexList& controls = spline->GetControlVertices();
  const auto behind =
      end_ ? std::next(FindVertex(controls, end_)) : std::prev(controls.end(), spline->IsClosed() ? 0 : 1);
  const KvPolylineVertex* const first = (start_ ? FindVertex(controls, start_) : controls.begin())->subdivisionVertex;
  const KvPolylineVertex* const last =
      behind == controls.end() ? nullptr : &*std::prev(FindVertex(line.GetVertices(), behind->subdivisionVertex));

  if (mode_ == EMode::ViewingRays) {
    KvFtProjectPolylineToTriangulation tool;
    tool.SetInput(*splineObject_, {spline, &line}, *surface_, *camera_, maxDistance_);
    tool.SetParameters(first, last);
    if (flags_ & ConsiderClipPlanes) tool.SetFlags(KvFtProjectPolylineToTriangulation::ConsiderClipPlanes);
    tool.Compute();
  } else if (mode_ == EMode::Normals) {
    KvFtProjectPolylineInNormalDir::Compute(line, *surface_, c_splineRayOffset, maxDistance_, first, last);
  }

  for (const KvPolylineVertex& vertex : GetRange(line, first, last)) {
    if (auto* const control = static_cast<KvHermiteSplineVertex*>(vertex.user)) {
      control->position = vertex.position;
      control->flags |= vertex.flags & c_projectedVertex;
    }
  }
}
