#include "builder/geometry/PrintGeometry.h"

#include <tbb/parallel_for.h>

namespace Geometry {
namespace {

CTriangulation Combine(std::span<const SPrintPart> parts, bool separate, bool takeAll) {
  struct SPlace {
    const SPrintPart* part;
    size_t vertex, triangle;
  };
  std::vector<SPlace> places;
  size_t vertices = 0, triangles = 0;
  for (const SPrintPart& part : parts) {
    if (!takeAll && part.separate != separate) continue;
    places.push_back({&part, vertices, triangles});
    vertices += part.mesh->GetVertexCount();
    triangles += part.mesh->GetTriangleCount();
  }
  std::vector<CbVector3f> positions(vertices);
  std::vector<CTriangulation::Triangle> corners(triangles);
  tbb::parallel_for(size_t(0), places.size(), [&](size_t i) {
    const auto& [part, vertex, triangle] = places[i];
    CbVector3f* position = &positions[vertex];
    for (const CbVector3f& p : part->mesh->GetPositions()) *position++ = part->placement.TransformPoint(p);
    CTriangulation::Triangle* corner = &corners[triangle];
    const uint32_t first = uint32_t(vertex);
    for (const auto& [a, b, c] : part->mesh->GetTriangles()) *corner++ = {a + first, b + first, c + first};
  });
  return {std::move(positions), std::move(corners)};
}

}  // namespace

void CombinePrintGeometry(std::span<const SPrintPart> parts, CTriangulation& print, CTriangulation* separate) {
  print = Combine(parts, false, !separate);
  if (separate) *separate = Combine(parts, true, false);
}

CbMatrix4Rf GetShiftToPrinterCoordinates(const SBuildVolume& volume, EOriginPosition origin) {
  const CbVector3f corner{0, volume.depth, 0};
  return CbMatrix4Rf::CreateTranslation(-(origin == EOriginPosition::Corner ? corner : volume.GetCentre()));
}

}  // namespace Geometry
