#include "builder/geometry/ModelFile.h"

#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <cmath>

#include "foundation/base/ApplicationSettings.h"
#include "foundation/base/Exception.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace {

constexpr float c_smallRim = 15;                 // mm; a vent's opening is a large hole already
const QByteArray c_product = "Vantrel Builder";  // begins every file that we write

constexpr float c_weldTolerance = 1e-4f;  // mm; above the rounding of any export, far below what a printer resolves
/// Across, in mm. No printer takes more, and a file in micrometres would take all memory.
constexpr float c_largestSize = 1000, c_smallestSize = 1;
constexpr double c_leastThickness = 1e-4;  // mm; the volume spread over a square of the model's size

bool HasVolume(double volume, float size) { return volume > c_leastThickness * size * size; }

/// A stray triangle is closed by its own back side. It prints nothing, but would decide how the model stands.
void DropPartsWithoutVolume(Geometry::CTriangulation& mesh) {
  const std::vector<uint32_t> components = Geometry::FindComponents(mesh);
  if (std::ranges::adjacent_find(components, std::not_equal_to()) == components.end()) return;  // the usual one part
  const std::vector<double> volumes = Geometry::ComputeSignedVolumes(mesh, components);
  const std::vector<KvBoundingBox3D> boxes = Geometry::ComputeComponentBoxes(mesh, components);
  std::vector<bool> isFlat;
  for (size_t i = 0; i < volumes.size(); ++i)
    isFlat.push_back(!HasVolume(std::abs(volumes[i]), boxes[i].GetSize().Length()));  // a void counts negative
  std::vector<bool> isDropped;
  for (uint32_t component : components) isDropped.push_back(isFlat[component]);
  mesh.RemoveTriangles(isDropped);
  mesh.RemoveUnusedVertices();
}

/// Makes a closed solid of the mesh, or throws the reason why it is none.
void Repair(Geometry::CTriangulation& mesh) {
  const float size = Geometry::ComputeBoundingBox(mesh).GetSize().Length();
  if (!(size <= c_largestSize))
    throw CbException("The model is larger than any printer. Its file may not be in millimetres.");
  if (size < c_smallestSize)
    throw CbException("The model is smaller than a millimetre. Its file may not be in millimetres.");

  if (Geometry::CountOpenEdges(mesh) > 0) {
    // Seams and flipped patches look like holes, and filling them would lay a second surface over the first.
    Geometry::WeldOpenEdges(mesh, c_weldTolerance);
    Geometry::MakeWindingConsistent(mesh);
    Geometry::FillHoles(mesh, c_smallRim);
    if (Geometry::CountOpenEdges(mesh) > 0) throw CbException("Invalid geometry found (open edges).");
  }
  DropPartsWithoutVolume(mesh);
  Geometry::TurnShellsOutwards(mesh);
  if (!HasVolume(Geometry::ComputeSignedVolume(mesh), size)) throw CbException("Invalid geometry found (no volume).");
}

}  // namespace

SModelFileResult LoadModelFile(const SLoadModelOptions& options, const QString& path,
                               Geometry::CTriangulation& target) {
  try {
    Geometry::CTriangulation mesh = ModelFiles::Read(path);
    if (mesh.IsEmpty()) return {"No geometry found.", false};
    if (options.repair) {
      Repair(mesh);
    } else if (Geometry::ComputeSignedVolume(mesh) < 0) {
      mesh.FlipTriangles();
    }
    if (options.identifyNormalSets) Geometry::IdentifyNormalSets(mesh);
    if (options.centre) Geometry::CenterTriangulation(mesh);
    target = std::move(mesh);
    return {"Successfully loaded.", true};
  } catch (const CbException& exception) {
    return {exception.what(), false};
  }
}

SModelFileResult LoadModelFileDefault(const QString& path, Geometry::CTriangulation& target) {
  return LoadModelFile({}, path, target);
}

void SaveModelFileSTL(const QString& path, const Geometry::CTriangulation& mesh) {
  const ModelFiles::SPlacedMesh whole{&mesh, {}};
  SaveModelFileSTL(path, {&whole, 1}, {});
}

void SaveModelFileSTL(const QString& path, std::span<const ModelFiles::SPlacedMesh> parts, const CbMatrix4Rf& move) {
  if (QFileInfo(path).suffix().compare("stl", Qt::CaseInsensitive) != 0)
    throw CbException("Unknown file format specified.");
  const auto settings = Settings::GetApplicationSettings();
  const QString version = settings ? settings->GetProductInformation().version.toString() : QString();
  ModelFiles::WriteStl(path, parts, move, c_product + " " + version.toLatin1());
}

bool IsOwnModelFile(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) && file.read(c_product.size()) == c_product;
}
