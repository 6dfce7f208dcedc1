#include "builder/state/ModelShape.h"

#include <cmath>

#include "foundation/shapes/MeshAlgorithms.h"

SModelShape SModelShape::Measure(const Geometry::CTriangulation& mesh) {
  const KvBoundingBox3D box = Geometry::ComputeBoundingBox(mesh);
  const auto positions = mesh.GetPositions();
  double surface = 0, moments[3] = {};
  for (const auto& [a, b, c] : mesh.GetTriangles()) {
    const double area = Cross(positions[b] - positions[a], positions[c] - positions[a]).Length() / 2;
    const CbVector3f middle = (positions[a] + positions[b] + positions[c]) / 3 - box.GetCenter();
    surface += area;
    for (int i = 0; i < 3; ++i) moments[i] += area * middle[i];
  }
  SModelShape shape{.size = box.GetSize(), .squareSide = static_cast<float>(std::sqrt(surface))};
  if (surface > 0) {
    for (int i = 0; i < 3; ++i) shape.centroid[i] = static_cast<float>(moments[i] / surface);
  }
  return shape;
}

bool SModelShape::IsSameAs(const SModelShape& other) const {
  // In mm. Files round by less, and a vent that is 0.1 mm wider changes the surface by seven times as much.
  constexpr float c_tolerance = 0.01f;
  // Rounding evens out here, and two digits of an engraved number that change places move it by only 0.002 mm.
  constexpr float c_centroidTolerance = 0.0005f;
  return (size - other.size).Length() <= c_tolerance && std::abs(squareSide - other.squareSide) <= c_tolerance &&
         (centroid - other.centroid).Length() <= c_centroidTolerance;
}
