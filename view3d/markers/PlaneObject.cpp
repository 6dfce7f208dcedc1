#include "view3d/markers/PlaneObject.h"

#include <array>
#include <optional>

#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Segment.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/objects/GlyphObject.h"

const CbRTTI KvPlaneObject::RTTI{"KvPlaneObject", {&KvGroupObject::RTTI}, CreateObject<KvPlaneObject>};

namespace {

struct SPatch {
  std::array<CbVector3f, 4> corners;  // the first bounding line joins 0 and 3, the second 1 and 2
  CbVector3f normal;
  int boundingLines;
};

std::optional<SPatch> MakePatch(const KvPlaneStrip& strip, float size) {
  const KvPlane& plane = strip.GetPlane();
  const std::optional<KvLine> first = plane.Intersect(strip.GetFirstBoundingPlane());
  const std::optional<KvLine> second = plane.Intersect(strip.GetSecondBoundingPlane());
  if (!first || !second) return {};
  const CbVector3f a = first->GetProjection(plane.ProjectOrigin()), b = second->GetProjection(plane.ProjectOrigin());
  // The lines run whichever way their planes face; the patch must neither twist nor turn over.
  CbVector3f u = first->direction.GetNormalized() * size, v = second->direction.GetNormalized() * size;
  if (Dot(u, Cross(plane.GetNormal(), b - a)) > 0) u = -u;
  if (Dot(u, v) < 0) v = -v;
  return SPatch{{a - u, b - v, b + v, a + u}, plane.GetNormal(), 2};
}

std::optional<SPatch> MakePatch(const KvPlaneHalf& half, float size) {
  const KvPlane& plane = half.GetPlane();
  const std::optional<KvLine> edge = plane.Intersect(half.GetBoundingPlane());
  if (!edge) return {};
  const CbVector3f a = edge->GetProjection(plane.ProjectOrigin());
  const CbVector3f inwards = half.GetDirection() * size, along = Cross(plane.GetNormal(), inwards);
  return SPatch{{a + along, a + along + inwards, a - along + inwards, a - along}, plane.GetNormal(), 1};
}

SPatch MakePatch(const KvPlane& plane, float size, const CbVector2f& centre) {
  const CbMatrix4Rf fromXY = plane.GetTransformationToXY().GetInverse();
  const auto at = [&](float x, float y) { return fromXY.TransformPoint({centre.x + x, centre.y + y, 0}); };
  return {{at(-size, -size), at(-size, size), at(size, size), at(size, -size)}, plane.GetNormal(), 0};
}

std::optional<SPatch> MakePatch(const KvPlanarRegion& region, float size, const CbVector2f& centre) {
  if (const auto* strip = dynamic_cast<const KvPlaneStrip*>(&region)) return MakePatch(*strip, size);
  if (const auto* half = dynamic_cast<const KvPlaneHalf*>(&region)) return MakePatch(*half, size);
  if (const auto* plane = dynamic_cast<const KvPlane*>(&region)) return MakePatch(*plane, size, centre);
  return {};
}

}  // namespace

KvPlaneObject::KvPlaneObject() { SetName("plane object"); }

KvPlaneObject::KvPlaneObject(const KvPlanarRegion& region, float size, const CbVector2f& centre, bool withArrow)
    : KvPlaneObject() {
  const std::optional<SPatch> patch = MakePatch(region, size, centre);
  if (!patch) return;
  const std::array<CbVector3f, 4>& corners = patch->corners;
  const auto mesh = std::make_shared<Geometry::CTriangulation>(
      Geometry::CTriangulation({corners.begin(), corners.end()}, {{0, 2, 1}, {0, 3, 2}}));
  Geometry::ComputeNormals(*mesh);
  patch_ = &AppendItem(std::make_unique<KvTriangulationObject>(mesh));

  if (patch->boundingLines > 0) appendLine("partition boundary", corners[0], corners[3]);
  if (patch->boundingLines > 1) appendLine("strip boundary", corners[1], corners[2]);
  if (withArrow) {
    const CbVector3f middle = Geometry::ComputeBoundingBox(*mesh).GetCenter();
    const float length = (corners[0] - middle).Length() / 10;
    AppendItem(std::make_unique<KvGlyphObject>(Geometry::EPrimitiveType::Arrow))
        .AddGlyphInstance(KvGlyphObject::CreateArrowMatrix(middle, middle + patch->normal * length, length));
  }
}

KvPlaneObject::~KvPlaneObject() = default;

void KvPlaneObject::appendLine(const QString& name, const CbVector3f& from, const CbVector3f& to) {
  const auto polyline = std::make_shared<KvPolyline3D>();
  polyline->AppendVertexTail(from);
  polyline->AppendVertexTail(to);
  KvPolylineObject& line = AppendItem(std::make_unique<KvPolylineObject>(polyline));
  line.SetLineWidth(2);
  line.SetName(name);
}

KvTriangulationObject& KvPlaneObject::GetTriangulationObject() const { return *patch_; }

void KvPlaneObject::onMembersRead() {
  patch_ = dynamic_cast<KvTriangulationObject*>(GetObjectCount() > 0 ? GetObjectList().front() : nullptr);
}
