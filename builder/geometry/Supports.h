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
  float minimumDistance = 5;           // between pillars; also the farthest that a surface hangs freely
  float maximumSupportedHeight = 100;  // above the model's lowest point
  bool addWithinCavity = false;
  float baseplateThickness = 0.6f;  // pillars go down through the baseplate
  bool hasOpenings = false;         // a foot may find nothing below it: feet are tied together even without connectors
};

/// Where a pillar ends. Both vectors are in the model's own coordinates.
struct SSupportPoint {
  CbVector3f position;   // on the surface
  CbVector3f direction;  // away from the model, along the surface's normal
  bool onModel = false;  // the pillar stands on the model itself, not on the baseplate
};

/// Finds the places that would otherwise be printed into the air. `pose` stands the model on its layer, whose ground is
/// z = 0. `index` is that of the mesh.
std::vector<SSupportPoint> PlaceSupports(const CTriangulation& model, const CSpatialIndex& index,
                                         const CbMatrix4Rf& pose, const SSupportOptions&);

/// Pillars and connectors, all closed solids, in the model's own coordinates: they move with it.
CTriangulation BuildSupports(const CSpatialIndex& index, const CbMatrix4Rf& pose, const std::vector<SSupportPoint>&,
                             const SSupportOptions&);

/// A piece of solid plate under a model that lies on the baseplate without pillars, and could otherwise land in one of
/// its openings. Empty when the model does not touch the baseplate. In the model's own coordinates.
CTriangulation MakePad(const CTriangulation& model, const CbMatrix4Rf& pose, float baseplateThickness);

/// Raised letters on the flattest part of the model's sides or top, away from its supports; empty when there is no such
/// part. Readable from outside, upright in the pose. In the model's own coordinates.
CTriangulation MakeModelLabel(const CTriangulation& model, const CSpatialIndex& index, const CbMatrix4Rf& pose,
                              const std::vector<SSupportPoint>&, const QString& text);

}  // namespace Geometry
