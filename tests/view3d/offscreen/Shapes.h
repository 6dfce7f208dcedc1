#pragma once

#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/support/Meshes.h"

/// Shows every mirroring and turn. Its upper arm stands out far above the rest; it fits a sphere of about radius 50.
inline Geometry::CTriangulation MakeLetterF() {
  Geometry::CTriangulation letter = TestMeshes::MakeBox({-25, -35, -22}, {-8, 35, -12});
  Geometry::Append(letter, TestMeshes::MakeBox({-20, 18, 12}, {25, 35, 22}));
  Geometry::Append(letter, TestMeshes::MakeBox({-8, -8, -22}, {12, 6, -12}));
  return letter;
}
