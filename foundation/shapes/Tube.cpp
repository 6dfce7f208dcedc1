#include "foundation/shapes/Tube.h"

#include <algorithm>
#include <cmath>

#include "foundation/math/Pi.h"
#include "foundation/shapes/Polyline3D.h"

namespace Geometry {
namespace {

/// The direction of each segment. One without a length takes that of the segment before it, or of the first with one.
std::vector<CbVector3f> GetDirections(const std::vector<CbVector3f>& points, uint32_t segmentCount) {
  std::vector<CbVector3f> directions;
  for (size_t i = 0; i < segmentCount; ++i) {
    directions.push_back((points[(i + 1) % points.size()] - points[i]).GetNormalized());
  }
  const auto first = std::ranges::find_if(directions, [](const CbVector3f& d) { return d != CbVector3f{}; });
  if (first == directions.end()) return std::vector<CbVector3f>(points.size(), {1, 0, 0});
  CbVector3f previous = *first;
  for (CbVector3f& direction : directions) {
    if (direction == CbVector3f{}) direction = previous;
    previous = direction;
  }
  return directions;
}

/// Halfway between the segments that meet at each vertex.
std::vector<CbVector3f> GetTangents(const std::vector<CbVector3f>& points, const KvPolyline3D& line) {
  constexpr float c_turningBack = 1e-6f;  // squared length of the sum of both directions
  const std::vector<CbVector3f> directions = GetDirections(points, line.GetSegmentCount());
  std::vector<CbVector3f> tangents;
  for (size_t i = 0; i < points.size(); ++i) {
    const CbVector3f& out = directions[std::min(i, directions.size() - 1)];
    const CbVector3f& in = i > 0 ? directions[i - 1] : line.IsClosed() ? directions.back() : out;
    tangents.push_back((in + out).SquaredLength() > c_turningBack ? (in + out).GetNormalized() : in.GetPerpendicular());
  }
  return tangents;
}

/// Takes a vector across one tangent along to the next, without turning it about the line.
CbVector3f Transport(const CbVector3f& across, const CbVector3f& from, const CbVector3f& to) {
  // The shortest turn is a reflection at the plane across the mean tangent, for all vectors across `from`.
  const CbVector3f mean = (from + to).GetNormalized();
  const CbVector3f turned = across - mean * (2 * Dot(across, mean));
  return (turned - to * Dot(turned, to)).GetNormalized();  // rounding must not add up
}

}  // namespace

std::vector<CbMatrix4Rf> ComputeTubeFrames(const KvPolyline3D& line) {
  std::vector<CbVector3f> points;
  for (const KvPolylineVertex& vertex : line.GetVertices()) points.push_back(vertex.position);
  if (points.empty()) return {};
  const std::vector<CbVector3f> tangents = GetTangents(points, line);
  std::vector<CbVector3f> across{tangents[0].GetPerpendicular()};
  for (size_t i = 1; i < points.size(); ++i) across.push_back(Transport(across.back(), tangents[i - 1], tangents[i]));

  float twistPerLength = 0;
  if (const float length = line.IsClosed() ? line.GetParametrizationMax() : 0; length > 0) {
    const CbVector3f arrived = Transport(across.back(), tangents.back(), tangents[0]);
    twistPerLength = std::atan2(Dot(Cross(arrived, across[0]), tangents[0]), Dot(arrived, across[0])) / length;
  }
  std::vector<CbMatrix4Rf> frames;
  frames.reserve(points.size());
  double length = 0;
  for (size_t i = 0; i < points.size(); ++i) {
    if (i > 0) length += (points[i] - points[i - 1]).Length();
    const float twist = twistPerLength * float(length);
    const CbVector3f first = across[i] * std::cos(twist) + Cross(tangents[i], across[i]) * std::sin(twist);
    frames.push_back(CbMatrix4Rf::CreateFromRows(tangents[i], first, Cross(tangents[i], first), points[i]));
  }
  return frames;
}

std::vector<CbVector2f> MakeUnitCircle(uint32_t segments) {
  std::vector<CbVector2f> circle;
  for (uint32_t k = 0; k < segments; ++k) {
    const float angle = float(k) * 2 * c_pi / float(segments);
    circle.push_back({std::cos(angle), std::sin(angle)});
  }
  return circle;
}

CTriangulation MakeTube(const KvPolyline3D& line, float radius, uint32_t segments) {
  if (line.GetVertexCount() < 2 || segments < 3 || !(radius > 0)) return {};
  const std::vector<CbVector2f> circle = MakeUnitCircle(segments);
  std::vector<CbVector3f> positions;
  for (const CbMatrix4Rf& frame : ComputeTubeFrames(line)) {
    for (const CbVector2f& p : circle) positions.push_back(frame.TransformPoint({0, radius * p.x, radius * p.y}));
  }
  std::vector<CTriangulation::Triangle> triangles;
  for (uint32_t i = 0; i < line.GetSegmentCount(); ++i) {
    const uint32_t a = i * segments, b = (i + 1) % line.GetVertexCount() * segments;
    for (uint32_t k = 0; k < segments; ++k) {
      const uint32_t next = (k + 1) % segments;
      triangles.push_back({a + k, a + next, b + k});
      triangles.push_back({b + k, a + next, b + next});
    }
  }
  if (line.IsClosed()) return {std::move(positions), std::move(triangles)};

  const auto wallCount = std::ptrdiff_t(triangles.size());
  const uint32_t last = uint32_t(positions.size()) - segments;
  for (uint32_t k = 2; k < segments; ++k) {
    triangles.push_back({0, k, k - 1});
    triangles.push_back({last, last + k - 1, last + k});
  }
  CTriangulation tube(std::move(positions), std::move(triangles));
  std::vector<int32_t>& sets = tube.GetOrCreate(Attributes::NormalSet);
  std::fill(sets.begin() + wallCount, sets.end(), 1);
  return tube;
}

}  // namespace Geometry
