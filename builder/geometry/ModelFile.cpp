#include "builder/geometry/ModelFile.h"

#include <QFile>
#include <QFileInfo>

#include "foundation/base/ApplicationSettings.h"
#include "foundation/base/Exception.h"
#include "foundation/modelfiles/ModelFiles.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace {

constexpr float c_smallRim = 15;                 // mm; a vent's opening is a large hole already
const QByteArray c_product = "Vantrel Builder";  // begins every file that we write

double ComputeSignedVolume(const Geometry::CTriangulation& mesh) {
  const auto positions = mesh.GetPositions();
  double volume = 0;
  for (const auto& [a, b, c] : mesh.GetTriangles())
    volume += double(Dot(positions[a] - positions[0], Cross(positions[b] - positions[0], positions[c] - positions[0])));
  return volume;
}

}  // namespace

SModelFileResult LoadModelFile(const SLoadModelOptions& options, const QString& path,
                               Geometry::CTriangulation& target) {
  try {
    Geometry::CTriangulation mesh = ModelFiles::Read(path);
    if (mesh.IsEmpty()) return {"No geometry found.", false};
    if (options.repair) {
      Geometry::FillHoles(mesh, c_smallRim);
      if (Geometry::CountOpenEdges(mesh) > 0) return {"Invalid geometry found (open edges).", false};
    }
    if (ComputeSignedVolume(mesh) < 0) mesh.FlipTriangles();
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

SModelFileResult SaveModelFileSTL(const QString& path, const Geometry::CTriangulation& mesh) {
  if (QFileInfo(path).suffix().compare("stl", Qt::CaseInsensitive) != 0)
    return {"Unknown file format specified.", false};
  try {
    const auto settings = Settings::GetApplicationSettings();
    const QString version = settings ? settings->GetProductInformation().version.toString() : QString();
    ModelFiles::WriteStl(path, mesh, c_product + " " + version.toLatin1());
    return {"Successfully saved.", true};
  } catch (const CbException&) {
    return {"Serialization failed.", false};
  }
}

bool IsOwnModelFile(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) && file.read(c_product.size()) == c_product;
}
