#pragma once

#include "foundation/math/Pi.h"
#include "foundation/shapes/BoundingBox3D.h"
#include "foundation/shapes/Triangulation.h"

namespace Geometry {

/// The codes are stored in scenes. Shapes are closed solids unless they are said to be flat; flat ones lie in z = 0 and
/// face +z.
enum class EPrimitiveType : uint32_t {
  Arrow = 0,             ///< from the origin along +z: the shaft, then the head
  Cone = 1,              ///< diameter 1, z from 0 to 1
  Cube = 2,              ///< [-0.5, 0.5]³
  Cylinder = 3,          ///< diameter 1, z from 0 to 1
  Disc = 4,              ///< flat, radius 0.5, made of concentric rings so that vertex colours can fade outwards
  Dodecahedron = 5,      ///< corners at 0.5 from the origin
  Icosahedron = 6,       ///< the same
  Octahedron = 7,        ///< the same
  Sphere = 9,            ///< radius 0.5
  Square = 10,           ///< flat, corners on the axes at √2
  WireBox = 14,          ///< [0, 1]³: 8 vertices in the order of KvBoundingBox3D::GetCorner
  FlatArrow = 15,        ///< flat, from the origin along +x, length 1
  SphereSegment = 18,    ///< the half of the sphere with z ≥ 0
  DashedLine = 20,       ///< 10 thin strokes from the origin along +x, length 1
  Box = 22,              ///< between given corners
  TorusElliptical = 23,  ///< a tube along an arc about z
  CylinderSegment = 24,  ///< the sector of the cylinder from minus an angle to 0
};

struct KvArrowConfiguration {
  float headLength = 0.3f, headRadius = 0.1f, shaftLength = 0.7f, shaftRadius = 0.04f;

  float GetLength() const { return shaftLength + headLength; }
  void Serialize(CbStreamWriteBinary& stream) const;
  void Serialize(CbStreamReadBinary& stream);  ///< refuses sizes that are negative or not finite
  bool operator==(const KvArrowConfiguration&) const = default;
};

struct KvFlatArrowConfiguration {
  float headLength = 0.4f, halfHeadWidth = 0.2f, halfShaftWidth = 0.1f;
};

/// The centre line is (radiusX cos a, radiusY sin a, 0). The end angle may lie before the start; a full turn is a ring.
struct KvTorusEllipticalConfiguration {
  float radiusX = 0.5f, radiusY = 0.5f, tubeRadius = 0.05f;
  uint32_t segments = 64;  ///< along the arc
  float startAngle = 0, endAngle = 2 * c_pi;
};

/// Each shape reads the tessellation and the member that is named after it.
struct KvPrimitiveConfiguration {
  static constexpr CbVector3f c_origin{0, 0, 0}, c_unitCorner{1, 1, 1};

  int tessellation = 2;  ///< t gives 8·2ᵗ segments around
  KvArrowConfiguration arrow = {};
  bool isConeTipAtOrigin = true;  ///< else the tip is at z = 1
  KvFlatArrowConfiguration flatArrow = {};
  KvBoundingBox3D box = {c_origin, c_unitCorner};
  KvTorusEllipticalConfiguration torus = {};
  float cylinderSegmentAngle = c_pi / 2;
};

/// Empty for an unknown code, and for a configuration that leaves nothing of the shape.
CTriangulation MakePrimitive(EPrimitiveType type, const KvPrimitiveConfiguration& configuration = {});

}  // namespace Geometry
