#include "foundation/shapes/Primitive.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Polyline3D.h"
#include "foundation/shapes/Tube.h"

namespace Geometry {
namespace {

/// A point of an outline: its distance from the z axis and its height.
struct SOutlinePoint {
  float radius, z;
};

/// Turns an outline about the z axis. The inside is to its left; a solid's outline runs from the axis up to the axis.
CTriangulation Revolve(const std::vector<SOutlinePoint>& outline, uint32_t segments) {
  std::vector<CbVector3f> positions;
  std::vector<CTriangulation::Triangle> triangles;
  uint32_t previous = 0;  // first vertex of the ring below
  for (size_t i = 0; i < outline.size(); ++i) {
    const bool isTip = outline[i].radius == 0, isAboveTip = i > 0 && outline[i - 1].radius == 0;
    const uint32_t ring = uint32_t(positions.size());
    for (uint32_t k = 0; k < (isTip ? 1 : segments); ++k) {
      const float angle = 2 * c_pi * float(k) / float(segments);
      positions.push_back({outline[i].radius * std::cos(angle), outline[i].radius * std::sin(angle), outline[i].z});
    }
    for (uint32_t k = 0; i > 0 && k < segments; ++k) {
      const uint32_t next = (k + 1) % segments;
      const uint32_t a = previous + (isAboveTip ? 0 : k), b = previous + (isAboveTip ? 0 : next);
      const uint32_t c = ring + (isTip ? 0 : k), d = ring + (isTip ? 0 : next);
      if (!isAboveTip) triangles.push_back({a, b, d});
      if (!isTip) triangles.push_back({a, d, c});
    }
    previous = ring;
  }
  return {std::move(positions), std::move(triangles)};
}

std::vector<SOutlinePoint> MakeHalfCircle(float radius, uint32_t segments) {
  std::vector<SOutlinePoint> outline{{0, -radius}};
  for (uint32_t i = 1; i < segments; ++i) {
    const float angle = c_pi * float(i) / float(segments);
    outline.push_back({radius * std::sin(angle), -radius * std::cos(angle)});
  }
  outline.push_back({0, radius});
  return outline;
}

CTriangulation MakeCube() {
  std::vector<CbVector3f> positions;  // bit 0 of the index is x, bit 1 y, bit 2 z
  for (int i = 0; i < 8; ++i) positions.push_back({i & 1 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f, i & 4 ? 0.5f : -0.5f});
  return {std::move(positions),
          {{0, 2, 3},
           {0, 3, 1},
           {4, 5, 7},
           {4, 7, 6},
           {0, 1, 5},
           {0, 5, 4},
           {2, 6, 7},
           {2, 7, 3},
           {0, 4, 6},
           {0, 6, 2},
           {1, 3, 7},
           {1, 7, 5}}};
}

CTriangulation MakeArrow(const KvArrowConfiguration& arrow, uint32_t segments) {
  const float neck = arrow.shaftLength, shaft = arrow.shaftRadius;
  if (!(shaft > 0 && arrow.headRadius > 0 && arrow.GetLength() > 0)) return {};
  return Revolve({{0, 0}, {shaft, 0}, {shaft, neck}, {arrow.headRadius, neck}, {0, arrow.GetLength()}}, segments);
}

/// The side has several rings: the tip has one normal for all directions, which would shade a single ring in stripes.
CTriangulation MakeCone(bool isTipAtOrigin, uint32_t segments) {
  CTriangulation cone = Revolve({{0, 0}, {0.5f, 0}, {0.1f, 0.8f}, {0.01f, 0.98f}, {0, 1}}, segments);
  if (isTipAtOrigin) Transform(cone, CbMatrix4Rf::CreateFromRows({1, 0, 0}, {0, -1, 0}, {0, 0, -1}, {0, 0, 1}));
  return cone;
}

CTriangulation MakeCylinder(uint32_t segments) { return Revolve({{0, 0}, {0.5f, 0}, {0.5f, 1}, {0, 1}}, segments); }

CTriangulation MakeDisc(uint32_t segments) {
  const uint32_t rings = segments / 4;
  std::vector<SOutlinePoint> outline;
  for (uint32_t i = 0; i <= rings; ++i) outline.push_back({0.5f * float(rings - i) / float(rings), 0});
  return Revolve(outline, segments);
}

CTriangulation MakeHalfSphere(uint32_t segments) {
  std::vector<SOutlinePoint> outline = MakeHalfCircle(0.5f, segments / 2);
  outline.erase(outline.begin() + 1, outline.begin() + segments / 4);  // between the lower pole and the equator
  outline[0].z = outline[1].z = 0;
  return Revolve(outline, segments);
}

/// The point with all signs and all cyclic exchanges of its coordinates, each once.
std::vector<CbVector3f> GetSymmetricPoints(CbVector3f point) {
  std::vector<CbVector3f> points;
  for (int turn = 0; turn < 3; ++turn, point = {point.z, point.x, point.y}) {
    for (int signs = 0; signs < 8; ++signs) {
      const CbVector3f p{signs & 1 ? -point.x : point.x, signs & 2 ? -point.y : point.y,
                         signs & 4 ? -point.z : point.z};
      if (std::ranges::find(points, p) == points.end()) points.push_back(p);
    }
  }
  return points;
}

std::vector<CbVector3f> GetIcosahedronCorners() { return GetSymmetricPoints({0, 1, std::numbers::phi_v<float>}); }

/// They point at the faces of the icosahedron, and the other way round.
std::vector<CbVector3f> GetDodecahedronCorners() {
  std::vector<CbVector3f> corners = GetSymmetricPoints({0, std::numbers::phi_v<float>, 1 / std::numbers::phi_v<float>});
  std::ranges::copy(GetSymmetricPoints({1, 1, 1}), std::back_inserter(corners));
  return corners;
}

/// A regular solid of radius 0.5. A face consists of the corners that reach farthest along its normal.
CTriangulation MakePolyhedron(std::vector<CbVector3f> corners, const std::vector<CbVector3f>& normals,
                              size_t cornersOfFace) {
  for (CbVector3f& corner : corners) corner = corner.GetNormalized() / 2;
  std::vector<CTriangulation::Triangle> triangles;
  for (const CbVector3f& normal : normals) {
    std::vector<uint32_t> face(corners.size());
    std::iota(face.begin(), face.end(), 0u);
    std::ranges::sort(face, std::greater(), [&](uint32_t i) { return Dot(corners[i], normal); });
    face.resize(cornersOfFace);
    const CbVector3f x = normal.GetPerpendicular(), y = Cross(normal, x);
    std::ranges::sort(face, {}, [&](uint32_t i) { return std::atan2(Dot(corners[i], y), Dot(corners[i], x)); });
    for (size_t i = 2; i < face.size(); ++i) triangles.push_back({face[0], face[i - 1], face[i]});
  }
  return {std::move(corners), std::move(triangles)};
}

CTriangulation MakeSquare() {
  constexpr float c_reach = std::numbers::sqrt2_v<float>;
  return {{{c_reach, 0, 0}, {0, c_reach, 0}, {-c_reach, 0, 0}, {0, -c_reach, 0}}, {{0, 1, 2}, {0, 2, 3}}};
}

CTriangulation MakeBox(const KvBoundingBox3D& box) {
  if (!box.IsValid()) return {};
  std::vector<CbVector3f> corners;
  for (int i = 0; i < 8; ++i) corners.push_back(box.GetCorner(i));
  std::vector<CTriangulation::Triangle> triangles{{0, 2, 1}, {0, 3, 2}, {4, 5, 6}, {4, 6, 7}};
  for (uint32_t i = 0; i < 4; ++i) {
    const uint32_t next = (i + 1) % 4;
    triangles.push_back({i, next, next + 4});
    triangles.push_back({i, next + 4, i + 4});
  }
  return {std::move(corners), std::move(triangles)};
}

CTriangulation MakeFlatArrow(const KvFlatArrowConfiguration& arrow) {
  const float neck = 1 - arrow.headLength, shaft = arrow.halfShaftWidth, head = arrow.halfHeadWidth;
  return {{{0, -shaft, 0},
           {neck, -shaft, 0},
           {neck, -head, 0},
           {1, 0, 0},
           {neck, head, 0},
           {neck, shaft, 0},
           {0, shaft, 0}},
          {{0, 1, 5}, {0, 5, 6}, {1, 2, 3}, {1, 3, 5}, {5, 3, 4}}};
}

CTriangulation MakeDashedLine(uint32_t segments) {
  constexpr int c_strokes = 10;
  constexpr float c_length = 1.0f / (2 * c_strokes - 1), c_thickness = 0.02f;  // gaps are as long as strokes
  CTriangulation line;
  for (int i = 0; i < c_strokes; ++i) {
    CTriangulation stroke = MakeCylinder(segments);
    Transform(stroke, CbMatrix4Rf::CreateFromRows({0, c_thickness, 0}, {0, 0, c_thickness}, {c_length, 0, 0},
                                                  {2 * c_length * float(i), 0, 0}));
    Append(line, stroke);
  }
  return line;
}

bool IsFullTurn(float angle) { return std::abs(angle) > 2 * c_pi - 1e-5f; }

CTriangulation MakeTorus(const KvTorusEllipticalConfiguration& torus, uint32_t segments) {
  const float sweep = std::clamp(torus.endAngle - torus.startAngle, -2 * c_pi, 2 * c_pi);
  if (!(std::abs(sweep) > 0 && torus.radiusX > 0 && torus.radiusY > 0) || torus.segments == 0) return {};
  KvPolyline3D line;
  line.SetClosed(IsFullTurn(sweep));
  for (uint32_t i = 0; i < torus.segments + line.IsOpen(); ++i) {
    const float angle = torus.startAngle + sweep * float(i) / float(torus.segments);
    line.AppendVertexTail({torus.radiusX * std::cos(angle), torus.radiusY * std::sin(angle), 0});
  }
  return MakeTube(line, torus.tubeRadius, segments);
}

CTriangulation MakeCylinderSegment(float angle, uint32_t segments) {
  if (!(angle > 0)) return {};
  if (IsFullTurn(angle)) return MakeCylinder(segments);
  const auto steps = uint32_t(std::ceil(float(segments) * angle / (2 * c_pi)));
  Polygon sector{{0, 0}};
  for (uint32_t i = 0; i <= steps; ++i) {
    const float a = -angle * float(i) / float(steps);
    sector.push_back({0.5f * std::cos(a), 0.5f * std::sin(a)});
  }
  return Extrude({&sector, 1}, 0, 1);
}

}  // namespace

void KvArrowConfiguration::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  for (const float size : {headLength, headRadius, shaftLength, shaftRadius}) stream.Write(size);
}

void KvArrowConfiguration::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  for (float* const size : {&headLength, &headRadius, &shaftLength, &shaftRadius}) {
    const auto value = stream.Read<float>();
    if (!IsFinite(value) || value < 0) throw CbExceptionStream("The data is damaged: an arrow has no valid size.");
    *size = value;
  }
}

CTriangulation MakePrimitive(EPrimitiveType type, const KvPrimitiveConfiguration& configuration) {
  const uint32_t segments = 8u << std::clamp(configuration.tessellation, 0, 8);
  switch (type) {
    case EPrimitiveType::Arrow:
      return MakeArrow(configuration.arrow, segments);
    case EPrimitiveType::Cone:
      return MakeCone(configuration.isConeTipAtOrigin, segments);
    case EPrimitiveType::Cube:
      return MakeCube();
    case EPrimitiveType::Cylinder:
      return MakeCylinder(segments);
    case EPrimitiveType::Disc:
      return MakeDisc(segments);
    case EPrimitiveType::Dodecahedron:
      return MakePolyhedron(GetDodecahedronCorners(), GetIcosahedronCorners(), 5);
    case EPrimitiveType::Icosahedron:
      return MakePolyhedron(GetIcosahedronCorners(), GetDodecahedronCorners(), 3);
    case EPrimitiveType::Octahedron:
      return MakePolyhedron(GetSymmetricPoints({1, 0, 0}), GetSymmetricPoints({1, 1, 1}), 3);
    case EPrimitiveType::Sphere:
      return Revolve(MakeHalfCircle(0.5f, segments / 2), segments);
    case EPrimitiveType::Square:
      return MakeSquare();
    case EPrimitiveType::WireBox:
      return MakeBox({{0, 0, 0}, {1, 1, 1}});
    case EPrimitiveType::FlatArrow:
      return MakeFlatArrow(configuration.flatArrow);
    case EPrimitiveType::SphereSegment:
      return MakeHalfSphere(segments);
    case EPrimitiveType::DashedLine:
      return MakeDashedLine(segments);
    case EPrimitiveType::Box:
      return MakeBox(configuration.box);
    case EPrimitiveType::TorusElliptical:
      return MakeTorus(configuration.torus, segments);
    case EPrimitiveType::CylinderSegment:
      return MakeCylinderSegment(configuration.cylinderSegmentAngle, segments);
  }
  return {};
}

}  // namespace Geometry
