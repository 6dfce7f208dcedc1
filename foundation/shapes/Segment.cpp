#include "foundation/shapes/Segment.h"

#include <cmath>

#include "foundation/math/Vector3d.h"

CbVector3f KvLine::GetProjection(const CbVector3f& p) const {
  const float square = direction.SquaredLength();
  return square > 0 ? point + direction * (Dot(p - point, direction) / square) : point;
}

KvLineHits Intersect(const KvSphere& sphere, const KvLine& line) {
  KvLineHits hits;
  const CbVector3f direction = line.direction.GetNormalized();
  if (!sphere.IsValid() || direction == CbVector3f{}) return hits;

  const CbVector3f nearest = KvLine{line.point, direction}.GetProjection(sphere.GetCenter());
  const float square = sphere.GetRadius() * sphere.GetRadius() - (nearest - sphere.GetCenter()).SquaredLength();
  if (!(square >= 0)) return hits;
  const CbVector3f half = direction * std::sqrt(square);
  hits.count = square > 0 ? 2 : 1;
  hits.points = {nearest - half, nearest + half};
  return hits;
}

KvSegment::SNearest KvSegment::SqrDistance(const KvSegment& other) const {
  // In double: nearly parallel lines would lose all digits of the determinant.
  const CbVector3d u(vector), v(other.vector), between = CbVector3d(origin) - CbVector3d(other.origin);
  const double aa = Dot(u, u), ab = Dot(u, v), bb = Dot(v, v), a = Dot(u, between), b = Dot(v, between);
  const double determinant = Dot(Cross(u, v), Cross(u, v));

  SNearest result;
  if (determinant > FLT_MIN) {
    result.parameter = float((ab * b - bb * a) / determinant);
    result.otherParameter = float((aa * b - ab * a) / determinant);
  } else if (bb > 0) {
    result.otherParameter = float(b / bb);
  } else if (aa > 0) {
    result.parameter = float(-a / aa);
  }
  result.squaredDistance =
      (GetCoordinates(result.parameter) - other.GetCoordinates(result.otherParameter)).SquaredLength();
  return result;
}

KvLineHits Intersect(const KvSegment& axis, float radius, const KvLine& line) {
  // Seen along the axis the cylinder is a circle.
  const CbVector3f along = axis.vector.GetNormalized();
  const auto flatten = [&](const CbVector3f& v) { return v - along * Dot(v, along); };
  const KvLine flat{flatten(line.point - axis.origin), flatten(line.direction)};
  const KvLineHits onCircle = Intersect(KvSphere({}, radius), flat);

  KvLineHits hits;
  for (int i = 0; i < onCircle.count && along != CbVector3f{}; ++i) {
    const float t = Dot(onCircle.points[size_t(i)] - flat.point, flat.direction) / flat.direction.SquaredLength();
    const CbVector3f point = line.point + line.direction * t;
    const float height = Dot(point - axis.origin, along);
    if (height >= 0 && height <= axis.GetLength()) hits.points[size_t(hits.count++)] = point;
  }
  return hits;
}
