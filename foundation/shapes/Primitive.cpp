#include "foundation/shapes/Primitive.h"

#include <algorithm>
#include <cmath>
#include "foundation/math/Pi.h"

namespace Geometry {
namespace {

/// A point of an outline: its distance from the z axis and its height.
struct SOutlinePoint {
  float radius, z;
};

/// Turns an outline about the z axis. It runs from the axis up to the axis again, the inside to its left.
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

}  // namespace

CTriangulation MakePrimitive(EPrimitiveType type, const KvPrimitiveConfiguration& configuration) {
  const uint32_t segments = 8u << std::clamp(configuration.tessellation, 0, 8);
  switch (type) {
    case EPrimitiveType::Arrow: {
      const float neck = configuration.shaftLength, tip = neck + configuration.headLength;
      const float shaft = configuration.shaftRadius, head = configuration.headRadius;
      return Revolve({{0, 0}, {shaft, 0}, {shaft, neck}, {head, neck}, {0, tip}}, segments);
    }
    case EPrimitiveType::Cube:
      return MakeCube();
    case EPrimitiveType::Cylinder:
      return Revolve({{0, 0}, {0.5f, 0}, {0.5f, 1}, {0, 1}}, segments);
    case EPrimitiveType::Sphere:
      return Revolve(MakeHalfCircle(0.5f, segments / 2), segments);
  }
  return {};
}

}  // namespace Geometry
