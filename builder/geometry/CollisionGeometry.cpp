#include "builder/geometry/CollisionGeometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "builder/geometry/PlatformSolids.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/SpatialIndex.h"

namespace Geometry {
namespace {

constexpr uint32_t c_triangles = 1800;
constexpr float c_slack = 0.12f;            // mm; coarse meshes touch before the real ones do
constexpr float c_contactDistance = 0.08f;  // mm; just under the distance at which bodies push, so none rests outside
constexpr float c_widestPillar = 3;         // mm
constexpr float c_wallThickness = 20;       // mm; nothing tunnels through in one step

float GetOffset(float minimumDistance) { return std::max(0.0f, minimumDistance / 2 - c_slack); }

/// Each pillar as a box. Connectors are left out, since they lie between the pillars.
void AppendPillars(CTriangulation& body, const CTriangulation& supports, const CbMatrix4Rf& pose) {
  for (const KvBoundingBox3D& box : ComputeComponentBoxes(supports, FindComponents(supports), pose)) {
    if (box.GetWidth() > c_widestPillar || box.GetHeight() > c_widestPillar || box.GetMin().z > 0.1f) continue;
    CTriangulation pillar = MakeVolume({.width = box.GetWidth(), .depth = box.GetHeight(), .height = box.GetDepth()});
    Transform(pillar, CbMatrix4Rf::CreateTranslation(box.GetMin()));
    Append(body, pillar);
  }
}

/// A point of the build area close to one outside it, a little within the edge so that rounding does not undo it.
CbVector3f MoveOntoArea(const SBuildVolume& volume, const CbVector3f& p) {
  constexpr float c_inset = 0.005f;  // mm
  const CbVector3f centre = volume.GetCentre();
  const float x = p.x - centre.x, y = p.y - centre.y, reachX = centre.x - c_inset, reachY = centre.y - c_inset;
  if (volume.contour == EContour::Rectangle)
    return {centre.x + std::min(std::max(x, -reachX), reachX), centre.y + std::min(std::max(y, -reachY), reachY), p.z};
  const float radius = std::hypot(x / reachX, y / reachY);
  return {centre.x + x / radius, centre.y + y / radius, p.z};
}

}  // namespace

CTriangulation MakeCollisionGeometry(const CTriangulation& model, const CTriangulation& supports,
                                     const CbMatrix4Rf& pose, float minimumDistance) {
  CTriangulation body(std::vector(model.GetPositions().begin(), model.GetPositions().end()),
                      std::vector(model.GetTriangles().begin(), model.GetTriangles().end()));
  Transform(body, pose);
  if (body.GetTriangleCount() > c_triangles) Simplify(body, c_triangles);
  const float offset = GetOffset(minimumDistance);
  ComputeNormals(body);
  const std::vector<CbVector3f> normals = *body.Find(Attributes::Normal);
  body.Remove(EDomain::Vertex, Attributes::Normal.name);
  const std::span<CbVector3f> positions = body.ModifyPositions();
  for (size_t i = 0; i < positions.size(); ++i) positions[i] += normals[i] * offset;

  AppendPillars(body, supports, pose);
  return body;
}

std::vector<uint32_t> FindOuterTriangles(const CTriangulation& mesh) {
  const CSpatialIndex index(mesh);
  const auto positions = mesh.GetPositions();
  std::vector<uint32_t> outer;
  for (uint32_t i = 0; i < mesh.GetTriangleCount(); ++i) {
    const auto& [a, b, c] = mesh.GetTriangles()[i];
    const CbVector3f normal = Cross(positions[b] - positions[a], positions[c] - positions[a]).GetNormalized();
    const CbVector3f from = (positions[a] + positions[b] + positions[c]) / 3 + normal * 0.01f;
    const bool isUpright = std::abs(normal.z) < 0.99f;
    if (!index.FindFirstHit({from, isUpright ? CbVector3f{normal.x, normal.y, 0} : normal})) outer.push_back(i);
  }
  return outer;
}

CTriangulation MakeWalls(const SBuildVolume& volume, float minimumDistance) {
  const CbVector3f centre = volume.GetCentre();
  const float gap = GetOffset(minimumDistance) + c_contactDistance;
  Polygon inside, outside;
  const int count = volume.contour == EContour::Ellipse ? 64 : 4;
  for (int i = 0; i < count; ++i) {
    const float angle = 2 * c_pi * (float(i) + 0.5f) / float(count);
    CbVector2f direction{std::cos(angle), std::sin(angle)};
    if (count == 4) direction = direction * std::numbers::sqrt2_v<float>;
    inside.push_back({centre.x + direction.x * (centre.x + gap), centre.y + direction.y * (centre.y + gap)});
    outside.push_back(
        {centre.x + direction.x * (centre.x + c_wallThickness), centre.y + direction.y * (centre.y + c_wallThickness)});
  }
  return Extrude(std::vector<Polygon>{outside, inside}, 0, volume.height);
}

CbVector3f FindWayOntoArea(const SBuildVolume& volume, std::span<const CbVector2f> outline, const CbMatrix4Rf& motion) {
  constexpr int c_mostPasses = 20;  // in an ellipse the shift for one corner may take another one out
  CbVector3f way;
  for (int pass = 0; pass < c_mostPasses; ++pass) {
    const CbVector3f before = way;
    for (const CbVector2f& corner : outline) {
      const CbVector3f p = motion.TransformPoint({corner.x, corner.y, 0}) + way;
      if (!volume.IsAboveArea(p.x, p.y, 0)) way += MoveOntoArea(volume, p) - p;
    }
    if (way == before) break;
  }
  return way;
}

}  // namespace Geometry
