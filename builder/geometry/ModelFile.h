#pragma once

#include <QString>

#include "foundation/modelfiles/ModelFiles.h"
#include "foundation/shapes/Triangulation.h"

/// What is done to a model file's mesh once it is read. All off: the mesh as it stands in the file.
struct SLoadModelOptions {
  /// Welds seams, mends the winding, closes small holes and drops parts without volume. Refuses a mesh that is still
  /// open then, has no volume, or is so large or small that its unit cannot be the millimetre.
  bool repair = false;
  bool identifyNormalSets = false;  // surfaces that meet in an edge of more than 30 degrees shade apart
  bool centre = false;              // the middle of the box becomes the origin
};

/// The message is a text for the operator, also after success.
struct SModelFileResult {
  QString message;
  bool success = false;
};

/// Loads an asc, hps, ply or stl file. The mesh is only replaced on success. Surfaces that point inwards are turned.
/// The second form repairs nothing and moves nothing: for baseplates and reference blocks.
SModelFileResult LoadModelFile(const SLoadModelOptions&, const QString& path, Geometry::CTriangulation&);
SModelFileResult LoadModelFileDefault(const QString& path, Geometry::CTriangulation&);

/// Writes a binary STL file; other extensions than "stl" are refused. A failure throws, and an old file stays.
void SaveModelFileSTL(const QString& path, const Geometry::CTriangulation&);
/// The same for meshes that are put in their places and then moved all together.
void SaveModelFileSTL(const QString& path, std::span<const ModelFiles::SPlacedMesh>, const CbMatrix4Rf& move);
/// Whether `SaveModelFileSTL` wrote the file, in any version of the program. Designers' files say something else.
bool IsOwnModelFile(const QString& path);
