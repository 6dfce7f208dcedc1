#pragma once

#include "foundation/shapes/Triangulation.h"

namespace Geometry {

/// The codes are stored in scenes.
enum class EPrimitiveType : uint32_t { Arrow = 0, Cube = 2, Cylinder = 3, Sphere = 9 };

struct KvPrimitiveConfiguration {
  int tessellation = 2;  // t gives 8·2ᵗ segments around
  // The arrow alone:
  float headLength = 0.3f, headRadius = 0.1f, shaftLength = 0.7f, shaftRadius = 0.04f;
};

/// A closed shape that stands about +z: the arrow from the origin, shaft first; the cube [-0.5, 0.5]³; the cylinder
/// with diameter 1 and z from 0 to 1; the sphere with radius 0.5. Other codes give an empty mesh.
CTriangulation MakePrimitive(EPrimitiveType type, const KvPrimitiveConfiguration& configuration = {});

}  // namespace Geometry
