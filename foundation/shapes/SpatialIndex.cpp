#include "foundation/shapes/SpatialIndex.h"

#if __has_include(<embree4/rtcore.h>)
#include <embree4/rtcore.h>
#else
#include <embree3/rtcore.h>
#endif

#include <algorithm>

#include "foundation/base/Exception.h"
#include "foundation/shapes/Triangulation.h"

namespace Geometry {
namespace {

// Embree 4 takes a filter with the arguments of the call, Embree 3 with the context of the ray.
#if RTC_VERSION_MAJOR >= 4
using RayContext = RTCRayQueryContext;
constexpr RTCSceneFlags c_callsHaveFilters = RTC_SCENE_FLAG_FILTER_FUNCTION_IN_ARGUMENTS;

void Intersect(RTCScene scene, RTCRayHit& query, RayContext& context, RTCFilterFunctionN filter = nullptr) {
  rtcInitRayQueryContext(&context);
  RTCIntersectArguments arguments;
  rtcInitIntersectArguments(&arguments);
  arguments.context = &context;
  arguments.filter = filter;
  if (filter) arguments.flags = RTC_RAY_QUERY_FLAG_INVOKE_ARGUMENT_FILTER;
  rtcIntersect1(scene, &query, &arguments);
}
#else
using RayContext = RTCIntersectContext;
constexpr RTCSceneFlags c_callsHaveFilters = RTC_SCENE_FLAG_CONTEXT_FILTER_FUNCTION;

void Intersect(RTCScene scene, RTCRayHit& query, RayContext& context, RTCFilterFunctionN filter = nullptr) {
  rtcInitIntersectContext(&context);
  context.filter = filter;
  rtcIntersect1(scene, &context, &query);
}
#endif

RTCDevice GetDevice() {
  static const RTCDevice device = [] {
    const RTCDevice created = rtcNewDevice(nullptr);
    if (!created) throw CbException("The ray tracer cannot be started.");
    return created;
  }();  // lives as long as the process, since static indices may
  return device;
}

}  // namespace

struct CSpatialIndex::SImplementation {
  RTCScene scene = rtcNewScene(GetDevice());
  std::vector<CbVector3f> positions;
  std::vector<CTriangulation::Triangle> triangles;

  explicit SImplementation(const CTriangulation& mesh)
      : positions(mesh.GetPositions().begin(), mesh.GetPositions().end()),
        triangles(mesh.GetTriangles().begin(), mesh.GetTriangles().end()) {
    positions.emplace_back();  // the last vertex is read with 16 bytes
    rtcSetSceneFlags(scene, RTCSceneFlags(RTC_SCENE_FLAG_ROBUST | RTC_SCENE_FLAG_COMPACT | c_callsHaveFilters));
    const RTCGeometry geometry = rtcNewGeometry(GetDevice(), RTC_GEOMETRY_TYPE_TRIANGLE);
    rtcSetSharedGeometryBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, positions.data(), 0,
                               sizeof(CbVector3f), positions.size() - 1);
    rtcSetSharedGeometryBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, triangles.data(), 0,
                               sizeof(CTriangulation::Triangle), triangles.size());
    rtcCommitGeometry(geometry);
    rtcAttachGeometry(scene, geometry);
    rtcReleaseGeometry(geometry);
    rtcCommitScene(scene);
  }
  ~SImplementation() { rtcReleaseScene(scene); }
};

namespace {

RTCRayHit MakeRay(const KvRay& ray, float maxT) {
  RTCRayHit query{};
  query.ray = {ray.origin.x,
               ray.origin.y,
               ray.origin.z,
               0,
               ray.direction.x,
               ray.direction.y,
               ray.direction.z,
               0,
               maxT,
               ~0u,
               0,
               0};
  query.hit.geomID = RTC_INVALID_GEOMETRY_ID;
  return query;
}

CSpatialIndex::SHit MakeHit(const RTCRay& ray, const RTCHit& hit) { return {{ray.tfar, {hit.u, hit.v}}, hit.primID}; }

struct SCollector : RayContext {
  std::vector<CSpatialIndex::SHit> hits;
};

/// Notes the hit and lets the ray go on.
void Collect(const RTCFilterFunctionNArguments* arguments) {
  static_cast<SCollector*>(arguments->context)
      ->hits.push_back(
          MakeHit(*reinterpret_cast<const RTCRay*>(arguments->ray), *reinterpret_cast<const RTCHit*>(arguments->hit)));
  arguments->valid[0] = 0;
}

}  // namespace

CSpatialIndex::CSpatialIndex(const CTriangulation& mesh)
    : implementation_(mesh.IsEmpty() ? nullptr : std::make_unique<const SImplementation>(mesh)) {}
CSpatialIndex::CSpatialIndex(CSpatialIndex&&) noexcept = default;
CSpatialIndex& CSpatialIndex::operator=(CSpatialIndex&&) noexcept = default;
CSpatialIndex::~CSpatialIndex() = default;

std::optional<CSpatialIndex::SNearest> CSpatialIndex::FindNearest(CbVector3f point, float maxDistance) const {
  if (!implementation_) return {};
  struct SSearch {
    const SImplementation& index;
    CbVector3f point;
    SNearest best{c_none, {}, {}, c_unlimited};
  } search{*implementation_, point};

  RTCPointQuery query{point.x, point.y, point.z, 0, maxDistance};
  RTCPointQueryContext context;
  rtcInitPointQueryContext(&context);
  rtcPointQuery(
      implementation_->scene, &query, &context,
      [](RTCPointQueryFunctionArguments* arguments) {
        auto& [index, point, best] = *static_cast<SSearch*>(arguments->userPtr);
        const auto& [a, b, c] = index.triangles[arguments->primID];
        const CbVector3f &p0 = index.positions[a], &p1 = index.positions[b], &p2 = index.positions[c];
        const KvBarycentricCoordinates place = FindNearestOnTriangle(point, p0, p1, p2);
        const CbVector3f position = place.ToCartesian(p0, p1, p2);
        const float distance = (position - point).Length();
        if (distance > arguments->query->radius || distance >= best.distance) return false;
        best = {arguments->primID, place, position, distance};
        arguments->query->radius = distance;
        return true;
      },
      &search);
  if (search.best.triangle == c_none) return {};
  return search.best;
}

std::optional<CSpatialIndex::SHit> CSpatialIndex::FindFirstHit(const KvRay& ray, float maxT) const {
  if (!implementation_) return {};
  RTCRayHit query = MakeRay(ray, maxT);
  RayContext context;
  Intersect(implementation_->scene, query, context);
  if (query.hit.geomID == RTC_INVALID_GEOMETRY_ID) return {};
  return MakeHit(query.ray, query.hit);
}

std::vector<CSpatialIndex::SHit> CSpatialIndex::FindAllHits(const KvRay& ray, float maxT) const {
  if (!implementation_) return {};
  RTCRayHit query = MakeRay(ray, maxT);
  SCollector collector;
  Intersect(implementation_->scene, query, collector, Collect);
  std::sort(collector.hits.begin(), collector.hits.end(),
            [](const SHit& a, const SHit& b) { return a.t != b.t ? a.t < b.t : a.triangle < b.triangle; });
  return std::move(collector.hits);
}

}  // namespace Geometry
