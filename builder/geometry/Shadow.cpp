#include "builder/geometry/Shadow.h"

namespace Geometry {

CShadow::CShadow(const CTriangulation& mesh, const CbMatrix4Rf& pose) {
  constexpr float c_cell = 0.1f, c_mostCells = 2000;  // mm; along one side
  if (mesh.IsEmpty()) return;
  const KvBoundingBox3D box = ComputeBoundingBox(mesh, pose);
  origin_ = {box.GetMin().x, box.GetMin().y};
  cell_ = std::max(c_cell, std::max(box.GetWidth(), box.GetHeight()) / c_mostCells);
  field_ = {int(box.GetWidth() / cell_) + 1, int(box.GetHeight() / cell_) + 1};
  std::vector<CbVector2f> points;
  points.reserve(mesh.GetVertexCount());
  for (const CbVector3f& position : mesh.GetPositions()) {
    const CbVector3f p = pose.TransformPoint(position);
    points.push_back((CbVector2f{p.x, p.y} - origin_) / cell_);
    field_.SetValue(int(points.back().x), int(points.back().y), 1);  // a sharp corner may miss every cell's middle
  }
  // The triangles that face up are enough for the shadow of a closed mesh.
  for (const auto& [a, b, c] : mesh.GetTriangles())
    if (Cross(points[b] - points[a], points[c] - points[a]) > 0)
      field_.DrawTriangle(points[a], points[b], points[c], 1);
}

float CShadow::GetGap(CbVector2f middle, float radius, float limit) const {
  const CbVector2f p = (middle - origin_) / cell_;
  const float rim = radius / cell_, reach = (radius + limit) / cell_;
  const int left = std::max(0, int(p.x - reach)), right = std::min(field_.GetWidth(), int(p.x + reach) + 1);
  const int front = std::max(0, int(p.y - reach)), back = std::min(field_.GetHeight(), int(p.y + reach) + 1);
  float nearest = reach * reach;
  for (int y = front; y < back; ++y)
    for (int x = left; x < right; ++x) {
      if (!field_.GetValue(x, y)) continue;
      nearest = std::min(nearest, (CbVector2f{float(x) + 0.5f, float(y) + 0.5f} - p).SquaredLength());
      if (nearest <= rim * rim) return 0;
    }
  return nearest < reach * reach ? std::sqrt(nearest) * cell_ - radius : limit;
}

}  // namespace Geometry
