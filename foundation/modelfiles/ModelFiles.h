#pragma once

#include <QByteArray>
#include <QString>
#include <span>

#include "foundation/math/Matrix4.h"

namespace Geometry {
class CTriangulation;
}

/// Models on disk: right-handed in the file, left-handed in the program.
namespace ModelFiles {

/// Reads stl, ply, asc or hps, told apart by extension in any case. Equal points are one vertex; a point cloud becomes
/// a closed surface. Throws CbException with a text for the operator: "File not found.", "Unknown file format
/// specified.", "The file is truncated." or "No geometry found.".
Geometry::CTriangulation Read(const QString& path);

/// Writes binary STL; an existing file is replaced only by a complete one. Throws CbException when that fails.
/// `header` begins the file, at most 80 bytes of it: product name, blank, version.
void WriteStl(const QString& path, const Geometry::CTriangulation&, const QByteArray& header);

struct SPlacedMesh {
  const Geometry::CTriangulation* mesh;
  CbMatrix4Rf placement;  ///< must not mirror
};
/// The same for meshes that are put in their places and then moved all together. No joined copy of them is made.
void WriteStl(const QString& path, std::span<const SPlacedMesh>, const CbMatrix4Rf& move, const QByteArray& header);

}  // namespace ModelFiles
