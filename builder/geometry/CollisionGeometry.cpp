#include "builder/geometry/CollisionGeometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "builder/geometry/PlatformSolids.h"

namespace Geometry {
namespace {

constexpr uint32_t c_Triangles = 1800;
constexpr float c_Slack = 0.12f;       // mm; coarse meshes touch before the real ones do
constexpr float c_WallThickness = 20;  // mm; nothing tunnels through in one step

}  // namespace

CTriangulation MakeCollisionGeometry(const CTriangulation& model, const CTriangulation& supports,
                                     const CbMatrix4Rf& pose, float minimumDistance) {
  CTriangulation body(std::vector(model.GetPositions().begin(), model.GetPositions().end()),
                      std::vector(model.GetTriangles().begin(), model.GetTriangles().end()));
  Transform(body, pose);
  if (body.GetTriangleCount() > c_Triangles) Simplify(body, c_Triangles);
  const float swelling = std::max(0.0f, minimumDistance / 2 - c_Slack);
  ComputeNormals(body);
  const std::vector<CbVector3f> normals = *body.Find(Attributes::Normal);
  body.Remove(EDomain::Vertex, Attributes::Normal.name);
  const std::span<CbVector3f> positions = body.ModifyPositions();
  for (size_t i = 0; i < positions.size(); ++i) positions[i] += normals[i] * swelling;

  // The pillars as one block, as high as the model's lowest point.
  if (supports.IsEmpty()) return body;
  const Polygon outline = ComputeOutline(supports.GetPositions(), pose);
  const float height = ComputeBoundingBox(body).GetMin().z - 0.1f;
  if (outline.size() > 2 && height > 0) Append(body, Extrude(std::span(&outline, 1), 0, height));
  return body;
}

CTriangulation MakeWalls(const SBuildVolume& volume) {
  const CbVector3f centre = volume.GetCentre();
  Polygon inside, outside;
  const int count = volume.contour == EContour::Ellipse ? 64 : 4;
  for (int i = 0; i < count; ++i) {
    const float angle = 2 * std::numbers::pi_v<float> * (float(i) + 0.5f) / float(count);
    CbVector2f direction{std::cos(angle), std::sin(angle)};
    if (count == 4) direction = direction * std::numbers::sqrt2_v<float>;
    inside.push_back({centre.x + direction.x * centre.x, centre.y + direction.y * centre.y});
    outside.push_back(
        {centre.x + direction.x * (centre.x + c_WallThickness), centre.y + direction.y * (centre.y + c_WallThickness)});
  }
  return Extrude(std::vector<Polygon>{outside, inside}, 0, volume.height);
}

}  // namespace Geometry
