#include "builder/state/StateMesh.h"

#include "foundation/shapes/MeshAlgorithms.h"

float CStateMesh::ComputeVolume() const {
  const auto properties = Geometry::ComputeMassProperties(**this);
  return properties ? properties->volume : 0;
}
