#pragma once

#include "builder/state/StateMesh.h"
#include "foundation/base/StreamBinary.h"
#include "foundation/math/Transformation.h"

// Reads the geometry of a document. Finite numbers are not enough: the algorithms size their grids by the coordinates,
// and ray casting asserts on huge ones. So what no platform can hold throws `CbExceptionStream`.

/// Whether no coordinate is beyond 5 metres, five times the largest printer.
bool IsWithinReach(const Geometry::CTriangulation&);

CbVector3f ReadVector(CbStreamReadBinary&);
Geometry::CTriangulation ReadMesh(CbStreamReadBinary&);
/// For meshes that extreme settings can make huge. Such a one is no damage: it is dropped, and computed anew.
void ReadOrDropMesh(CbStreamReadBinary&, CDerivedMesh&);

/// Only rigid ones: a scaled model would not fit the ear, and a mirrored one would be for the other ear.
KvTransformation ReadPose(CbStreamReadBinary&);
/// A model that was dragged or arranged out of reach is stored at the border, so that the document can be read again.
void WritePose(CbStreamWriteBinary&, const KvTransformation&);
