#include "view3d/lines/LineObject.h"

#include <QScopeGuard>
#include <algorithm>
#include <cfloat>
#include <optional>
#include <utility>

#include "foundation/base/StreamBinary.h"
#include "foundation/shapes/Ray.h"
#include "foundation/shapes/Segment.h"
#include "view3d/cameras/Camera.h"
#include "view3d/lines/LineObjectTubeRenderer.h"
#include "view3d/lines/LineObjectWideLineRenderer.h"
#include "view3d/lines/PickInfoPolyline.h"
#include "view3d/render/Material.h"
#include "view3d/render/RenderStates.h"
#include "view3d/render/ShaderProperty.h"

const CbRTTI KvLineObject::RTTI{"KvLineObject", {&KvSceneObject::RTTI}};

namespace {

/// How far from the ray a point appears on the screen, in pixels; FLT_MAX behind the ray's origin. All in the world.
float GetPixelDistance(const KvRay& ray, const CbVector3f& point, const KvCamera& camera) {
  const CbVector3f way = point - ray.origin;
  if (Dot(way, ray.direction) <= 0) return FLT_MAX;
  return Cross(ray.direction, way).Length() / camera.GetPixelSize(point);
}

/// The place on a segment where the ray passes it. Distances are what GetPixelDistance says.
struct SPassing {
  float toStart, toEnd;
  float parameter = 0;
  float pixelDistance = FLT_MAX;
};

/// In the world, because objects that are scaled unevenly have other nearest places in their own space.
SPassing FindPassing(const KvRay& ray, const KvSegment& segment, const KvCamera& camera) {
  const auto measure = [&](float parameter) {
    return GetPixelDistance(ray, segment.GetCoordinates(parameter), camera);
  };
  const float nearest = std::clamp(segment.SqrDistance({ray.origin, ray.direction}).parameter, 0.0f, 1.0f);
  SPassing passing{.toStart = measure(0), .toEnd = measure(1)};
  // In perspective an end may appear nearer to the ray than the place that is nearest in space.
  for (const auto& [parameter, pixelDistance] :
       {std::pair{nearest, measure(nearest)}, {0.0f, passing.toStart}, {1.0f, passing.toEnd}}) {
    if (pixelDistance < passing.pixelDistance) {
      passing.parameter = parameter;
      passing.pixelDistance = pixelDistance;
    }
  }
  return passing;
}

KvSegment Transform(const KvSegment& segment, const CbMatrix4Rf& matrix) {
  return {matrix.TransformPoint(segment.origin), matrix.TransformDirection(segment.vector)};
}

struct SEntry {
  CbVector3f point;
  float distance = FLT_MAX;  // from the ray's origin, in the world; FLT_MAX: there is none
};

/// The first of the points on the ray's line that lies in front of its origin.
SEntry FindEntry(const KvLineHits& hits, const KvRay& ray, const CbMatrix4Rf& world) {
  for (int i = 0; i < hits.count; ++i) {
    const CbVector3f& point = hits.points[size_t(i)];
    if (Dot(point - ray.origin, ray.direction) < 0) continue;
    return {point, (world.TransformPoint(point) - world.TransformPoint(ray.origin)).Length()};
  }
  return {};
}

/// Calls the function with each segment's index, its first vertex and its last.
template <class TFunction>
void ForEachSegment(const KvPolyline3D& polyline, const TFunction& function) {
  const std::list<KvPolylineVertex>& vertices = polyline.GetVertices();
  auto vertex = vertices.begin();
  for (uint32_t i = 0; i < polyline.GetSegmentCount(); ++i) {
    const KvPolylineVertex& from = *vertex;
    if (++vertex == vertices.end()) vertex = vertices.begin();
    function(i, from, *vertex);
  }
}

}  // namespace

KvLineObject::KvLineObject() {
  initMaterial();
  GetAttributes().GetAttributeList() = {0, c_highlightedAttribute};
  GetRenderStates().GetRasterizerState().SetCullMode(Graphics::ECullMode::Back);
}

KvLineObject::~KvLineObject() = default;

void KvLineObject::initMaterial() {
  const struct {
    EObjectState state;
    uint32_t attribute;
    KvColorRGBA color;
  } colors[] = {{eOS_Normal, 0, KvColorRGBA::ConvertToUInt32(1, 0.5f, 0, 1)},
                {eOS_Selected, 0, KvColorRGBA::ConvertToUInt32(1, 1, 0.1f, 1)},
                {eOS_Normal, c_highlightedAttribute, KvColorRGBA::ConvertToUInt32(1, 1, 0.1f, 1)},
                {eOS_Selected, c_highlightedAttribute, KvColorRGBA::ConvertToUInt32(0.2f, 0.2f, 1, 1)}};
  for (const auto& [state, attribute, color] : colors) {
    const auto property = std::make_shared<KvPropertyPhong>();
    property->SetColorDiffuse(color);
    GetMaterial(state).SetProperty(attribute, property);
  }
}

void KvLineObject::SetRenderer(ERenderer kind) {
  if (renderer_ && kind == rendererKind_) return;
  rendererKind_ = kind;
  makeRenderer();
  SetForceInit(true);
}

void KvLineObject::makeRenderer() {
  renderer_ = nullptr;
  if (rendererKind_ == eR_WideLine) renderer_ = std::make_unique<KvLineObjectWideLineRenderer>(*this);
  if (rendererKind_ == eR_Tube) renderer_ = std::make_unique<KvLineObjectTubeRenderer>(*this);
}

void KvLineObject::AddHighlighted(float from, float to, uint32_t attribute) {
  regions_.push_back({from, to, attribute});
  SetForceInit(true);
}

void KvLineObject::SetHighlighted(float from, float to, uint32_t attribute) {
  if (!regions_.empty()) regions_.pop_back();
  AddHighlighted(from, to, attribute);
}

void KvLineObject::GetHighlighted(float& from, float& to) const {
  from = regions_.empty() ? 0 : regions_.back().from;
  to = regions_.empty() ? 0 : regions_.back().to;
}

bool KvLineObject::IsHighlighted(float parameter) const {
  return std::ranges::any_of(
      regions_, [&](const SHighlightRegion& region) { return region.from <= parameter && parameter <= region.to; });
}

void KvLineObject::RemoveHighlighted() {
  regions_.clear();
  SetForceInit(true);
}

void KvLineObject::AddHighlightedDot(float parameter, const CbVector3f& position, float size, KvColorRGBA color) {
  dots_.push_back({parameter, position, size, color});
  SetForceInit(true);
}

void KvLineObject::RemoveAllHighlightedDots() {
  dots_.clear();
  SetForceInit(true);
}

void KvLineObject::copyPolyline(const KvPolyline3D& source, KvPolyline3D& polyline,
                                std::vector<KvPolylineVertex*>& sourceVertices) {
  polyline = source;
  sourceVertices.clear();
  // Only handed on in pick results, to the polyline's owner.
  for (const KvPolylineVertex& vertex : source.GetVertices())
    sourceVertices.push_back(const_cast<KvPolylineVertex*>(&vertex));
}

int32_t KvLineObject::Init(Graphics::CDevice& device) {
  polyline_.Reset();
  displayVertices_.clear();
  if (!initPolylineData(polyline_, sourceVertices_)) return 0;
  // The groups above may have computed their bounds without this object while its data was locked.
  if (GetDataNode()) InvalidateBounds();
  for (const KvPolylineVertex& vertex : polyline_.GetVertices()) displayVertices_.push_back(&vertex);
  if (polyline_.GetVertexCount() > 1) {
    if (!renderer_) makeRenderer();
    if (renderer_) renderer_->Init(device, polyline_, regions_, dots_);
  } else {
    renderer_ = nullptr;  // a point shows nothing, nor what was there before
  }
  return KvSceneObject::Init(device);
}

int32_t KvLineObject::Release() {
  renderer_ = nullptr;
  return KvSceneObject::Release();
}

int32_t KvLineObject::Draw(Graphics::CDevice& device, bool transparentPass) {
  if (!renderer_) return 0;
  renderer_->OnBeforeDraw();
  const auto after = qScopeGuard([&] { renderer_->OnAfterDraw(); });
  const int32_t status = KvSceneObject::Draw(device, transparentPass);
  renderer_->DrawDots(device, transparentPass);
  return status;
}

int32_t KvLineObject::DrawGeometry(Graphics::CDevice& device, uint32_t attribute) {
  if (renderer_) renderer_->DrawGeometry(device, attribute);
  return 0;
}

bool KvLineObject::IsEmpty() const { return !GetForceInit() && polyline_.GetVertexCount() == 0; }

bool KvLineObject::HasVertexColors() const { return renderer_ && renderer_->HasVertexColors(); }

bool KvLineObject::pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options) {
  if (options.restriction && options.restriction != this) return false;
  const KvRay objectRay = BeginPick(ray);
  EndPick();
  const CbMatrix4Rf world = GetWorldXform();
  if (world.IsFlat()) return false;  // there is no ray in its own space
  return pickLine(objectRay, camera, world, hits);
}

bool KvLineObject::pickLine(const KvRay& objectRay, const KvCamera& camera, const CbMatrix4Rf& world,
                            KvPickInfoList& hits) {
  const KvRay worldRay = objectRay.Transform(world).GetNormalized();
  if (!isNear(worldRay, camera, world)) return false;

  std::optional<SHit> best;
  ForEachSegment(polyline_, [&](uint32_t index, const KvPolylineVertex& from, const KvPolylineVertex& to) {
    const KvSegment segment{from.position, to.position - from.position};
    SHit hit{index, 0, 0, -1};
    if (segment.GetLength() == 0 || !pickTestSegment(objectRay, worldRay, segment, camera, world, hit)) return;
    // Of two hits at about the same depth the one that is nearer on the screen counts, and of equals the one in front.
    if (!best || best->distance - pickDeltaZ_ > hit.distance ||
        (best->distance > hit.distance - pickDeltaZ_ &&
         std::pair(best->pixelDistance, best->distance) > std::pair(hit.pixelDistance, hit.distance))) {
      best = hit;
    }
  });
  SHit end;
  if (pickTestEnd(objectRay, worldRay, camera, world, end)) {
    const bool isKnown = best && best->segment == end.segment && best->parameter == end.parameter;
    if (!best || isKnown || end.distance < best->distance) best = end;  // a known one was only hit within the tolerance
  }
  if (!best) return false;

  KvPickInfoPolyline& info = hits.Append(std::make_unique<KvPickInfoPolyline>());
  info.SetHit(true);
  info.SetSceneObject(this);
  info.SetDistance(best->distance - pickDeltaZLine_);
  info.SetSegment(sourceVertices_[best->segment]);
  info.SetSegmentIndex(best->segment);
  info.SetSegmentFTime(best->parameter);
  info.SetPixelDistance(best->pixelDistance);
  return true;
}

bool KvLineObject::isNear(const KvRay& worldRay, const KvCamera& camera, const CbMatrix4Rf& world) {
  const KvBoundingSphere& own = GetBoundingSphere();
  if (!own.IsValid()) return true;
  const KvBoundingSphere sphere = own.Transform(world);
  // Pixels are largest at the far side.
  const CbVector3f farSide = sphere.GetCenter() + worldRay.direction * sphere.GetRadius();
  const float pixelSize = camera.GetPixelSize(farSide);
  const float radius = rendererKind_ == eR_Tube ? KvBoundingSphere({}, getRadius()).Transform(world).GetRadius()
                                                : getRadius() * pixelSize;
  const float tolerance = std::max(static_cast<float>(pickDeltaLine_) * pixelSize, radius);
  const KvLine line{worldRay.origin, worldRay.direction};
  return (line.GetProjection(sphere.GetCenter()) - sphere.GetCenter()).Length() <= sphere.GetRadius() + tolerance;
}

/// Ray and segment count in the world.
bool KvLineObject::pickTestLine(const KvRay& worldRay, const KvSegment& worldSegment, const KvCamera& camera,
                                SHit& hit) const {
  const SPassing passing = FindPassing(worldRay, worldSegment, camera);
  if (!(passing.pixelDistance < static_cast<float>(pickDeltaLine_))) return false;
  hit.parameter = passing.parameter;
  hit.pixelDistance = passing.pixelDistance;

  // Near an end, as seen on the screen, it is that end.
  const float endPixels = std::min(passing.toStart, passing.toEnd);
  if (static_cast<float>(pickDeltaVertex_) > endPixels) {
    hit.parameter = passing.toEnd < passing.toStart ? 1.0f : 0.0f;
    hit.pixelDistance = endPixels;
  }
  hit.distance = (worldSegment.GetCoordinates(hit.parameter) - worldRay.origin).Length();
  return true;
}

/// A tube is a cylinder around each segment and a ball at its start.
bool KvLineObject::pickTestTube(const KvRay& ray, const KvSegment& segment, const CbMatrix4Rf& world, SHit& hit) const {
  const KvLine line{ray.origin, ray.direction};
  const SEntry side = FindEntry(Intersect(segment, getRadius(), line), ray, world);
  const SEntry joint = FindEntry(Intersect(KvSphere(segment.origin, getRadius()), line), ray, world);
  const float along = Dot(side.point - segment.origin, segment.vector) / segment.vector.SquaredLength();
  hit.parameter = joint.distance < side.distance ? 0 : std::clamp(along, 0.0f, 1.0f);
  hit.distance = std::min(side.distance, joint.distance);
  hit.pixelDistance = -1;
  return hit.distance < FLT_MAX;
}

/// A tube that is thinner on the screen than the tolerance is hit like a wide line, at the depth of its surface.
bool KvLineObject::pickTestSegment(const KvRay& ray, const KvRay& worldRay, const KvSegment& segment,
                                   const KvCamera& camera, const CbMatrix4Rf& world, SHit& hit) const {
  const bool isTube = rendererKind_ == eR_Tube;
  if (isTube && pickTestTube(ray, segment, world, hit)) return true;
  if (!pickTestLine(worldRay, Transform(segment, world), camera, hit)) return false;
  if (isTube) hit.distance = std::max(hit.distance - getRadius(), 0.0f);
  return true;
}

/// An open tube ends in a ball, an open wide line in a disc whose radius counts in pixels.
bool KvLineObject::pickTestEnd(const KvRay& ray, const KvRay& worldRay, const KvCamera& camera,
                               const CbMatrix4Rf& world, SHit& hit) const {
  if (polyline_.IsClosed() || polyline_.GetVertexCount() < 2) return false;
  const CbVector3f& end = polyline_.GetVertices().back().position;
  SEntry entry;
  if (rendererKind_ == eR_Tube) {
    entry = FindEntry(Intersect(KvSphere(end, getRadius()), KvLine{ray.origin, ray.direction}), ray, world);
  } else {
    const CbVector3f worldEnd = world.TransformPoint(end);
    if (GetPixelDistance(worldRay, worldEnd, camera) <= getRadius())
      entry = {end, (worldEnd - worldRay.origin).Length()};
  }
  hit = {.segment = polyline_.GetVertexCount() - 2, .parameter = 1, .distance = entry.distance, .pixelDistance = -1};
  return entry.distance < FLT_MAX;
}

const KvPickInfoPolyline* KvLineObject::checkPickInfo(const KvPickInfo& info, const KvPolylineVertex*& from,
                                                      const KvPolylineVertex*& to) const {
  const auto* const hit = dynamic_cast<const KvPickInfoPolyline*>(&info);
  if (!hit || hit->GetSceneObject() != this || !hit->GetHit()) return nullptr;
  if (hit->GetSegmentIndex() >= displayVertices_.size()) throw CbException("The line has changed since it was picked.");
  from = displayVertices_[hit->GetSegmentIndex()];
  to = displayVertices_[(hit->GetSegmentIndex() + 1) % displayVertices_.size()];
  return hit;
}

bool KvLineObject::GetPickCoordinate(CbVector3f& point, const KvPickInfo& info) const {
  CbVector3f normal;
  return GetPickCoordinateAndNormal(point, normal, info);
}

bool KvLineObject::GetPickCoordinateAndNormal(CbVector3f& point, CbVector3f& normal, const KvPickInfo& info) const {
  const KvPolylineVertex *from = nullptr, *to = nullptr;
  const KvPickInfoPolyline* const hit = checkPickInfo(info, from, to);
  if (!hit) return false;
  const float t = hit->GetSegmentFTime();
  point = from->position + (to->position - from->position) * t;
  normal = (from->normal + (to->normal - from->normal) * t).GetNormalized();
  return true;
}

bool KvLineObject::PickNearestLinePosition(const KvPolyline3D& polyline, const KvRay& ray, const KvCamera& camera,
                                           CbVector3f& point, float& parameter) const {
  const CbMatrix4Rf world = GetWorldXform();
  if (world.IsFlat()) return false;
  const KvRay unitRay = ray.GetNormalized();
  float nearest = FLT_MAX;
  double start = 0;
  ForEachSegment(polyline, [&](uint32_t, const KvPolylineVertex& from, const KvPolylineVertex& to) {
    const KvSegment segment{from.position, to.position - from.position};
    const float length = segment.GetLength();
    if (length == 0) return;
    const SPassing passing = FindPassing(unitRay, Transform(segment, world), camera);
    if (passing.pixelDistance < nearest) {
      nearest = passing.pixelDistance;
      point = segment.GetCoordinates(passing.parameter);
      parameter = static_cast<float>(start + double(passing.parameter) * length);
    }
    start += length;
  });
  return nearest < FLT_MAX;
}

void KvLineObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(1);
  KvSceneObject::Serialize(stream);
  stream.Write(GetName());
  stream.Write(static_cast<uint32_t>(rendererKind_));
  stream.Write(static_cast<int32_t>(highlighting_));
  stream.Write(static_cast<uint32_t>(regions_.size()));
  for (const SHighlightRegion& region : regions_) {
    stream.Write(region.from);
    stream.Write(region.to);
    stream.Write(region.attribute);
  }
  stream.Write(static_cast<uint32_t>(dots_.size()));
  for (const SHighlightDot& dot : dots_) {
    stream.Write(dot.parameter);
    stream.Write(dot.position);
    stream.Write(dot.size);
    stream.Write(dot.color);
  }
  stream.Write(reservedFactor_);
  stream.Write(depthShiftNormal_);
  stream.Write(depthShiftHighlighted_);
  stream.Write(pickDeltaVertex_);
  stream.Write(pickDeltaLine_);
  stream.Write(pickDeltaZ_);
  stream.Write(pickDeltaZLine_);
  stream.Write(tubeSegments_);
  stream.Write(lineWidth_);
}

void KvLineObject::Serialize(CbStreamReadBinary& stream) {
  Release();
  InvalidateBounds();
  polyline_.Reset();
  sourceVertices_.clear();
  displayVertices_.clear();
  regions_.clear();
  dots_.clear();

  stream.ReadAndCompareVersion(1);
  KvSceneObject::Serialize(stream);
  SetName(stream.Read<QString>());
  rendererKind_ = static_cast<ERenderer>(stream.Read<uint32_t>());
  highlighting_ = stream.Read<int32_t>() != 0;
  for (uint32_t count = stream.Read<uint32_t>(); count > 0; --count) {
    const float from = stream.Read<float>(), to = stream.Read<float>();
    regions_.push_back({from, to, stream.Read<uint32_t>()});
  }
  for (uint32_t count = stream.Read<uint32_t>(); count > 0; --count) {
    SHighlightDot& dot = dots_.emplace_back();
    dot.parameter = stream.Read<float>();
    dot.position = stream.Read<CbVector3f>();
    dot.size = stream.Read<float>();
    dot.color = stream.Read<KvColorRGBA>();
  }
  reservedFactor_ = stream.Read<float>();
  depthShiftNormal_ = stream.Read<float>();
  depthShiftHighlighted_ = stream.Read<float>();
  pickDeltaVertex_ = stream.Read<uint32_t>();
  pickDeltaLine_ = stream.Read<uint32_t>();
  pickDeltaZ_ = stream.Read<float>();
  pickDeltaZLine_ = stream.Read<float>();
  tubeSegments_ = stream.Read<uint16_t>();
  lineWidth_ = stream.Read<float>();
  SetForceInit(true);
}
