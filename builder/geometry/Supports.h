#pragma once

#include <QString>
#include <vector>

#include "foundation/shapes/MeshAlgorithms.h"

namespace Geometry {

class CSpatialIndex;

enum class ESupportType { None, CrossPillar, CrossPillarWithSphere, SlopedCrossPillar };
enum class EConnectors { None, MinimumSpanningTree, DiagonalStruts, Walls };
enum class EIntersectionResolution { None, RemoveIntersectingPillars, RemoveAllPillars };

struct SSupportOptions {
  ESupportType type = ESupportType::CrossPillar;
  EConnectors connectors = EConnectors::MinimumSpanningTree;
  EIntersectionResolution intersectionResolution = EIntersectionResolution::RemoveIntersectingPillars;
  float thicknessAtModel = 0.6f;
  float thicknessAtBaseplate = 1.2f;
  float thicknessOfConnectors = 0.8f;
  float penetrationDepth = 0.2f;
  float minimumDistance = 5;
  float maximumSupportedHeight = 100;  // above the layer's ground
  bool addWithinCavity = false;
};

/// Where a pillar ends. Both vectors are in the model's own coordinates.
struct SSupportPoint {
  CbVector3f position;   // on the surface
  CbVector3f direction;  // from the surface outwards, along its normal
  bool onModel = false;  // the pillar stands on the model itself, not on the baseplate
};

/// Finds the places that would otherwise be printed into the air. `pose` stands the model on its layer, whose ground is
/// z = 0. `index` is that of the mesh, when the caller has one.
std::vector<SSupportPoint> PlaceSupports(const CTriangulation& model, const CbMatrix4Rf& pose, const SSupportOptions&,
                                         const CSpatialIndex* index = nullptr);

/// Pillars, connectors and the digits of the label, all closed solids, in the model's own coordinates: they move with
/// it. Pillars start on the layer's ground.
CTriangulation BuildSupports(const CTriangulation& model, const CbMatrix4Rf& pose, const std::vector<SSupportPoint>&,
                             const SSupportOptions&, const QString& label, const CSpatialIndex* index = nullptr);

}  // namespace Geometry
