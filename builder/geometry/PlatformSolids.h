#pragma once

#include <QString>
#include <vector>

#include "builder/geometry/BuildVolume.h"

/// The parts of a platform that are no models. All are closed and lie inside the build area; z = 0 is the ground of
/// their layer.
namespace Geometry {

/// A box or an elliptic cylinder.
CTriangulation MakeVolume(const SBuildVolume&);

/// A plate over the whole build area.
CTriangulation MakeBaseplate(const SBuildVolume&, float thickness);
/// A plate from a file, stretched to the build area and the thickness.
CTriangulation FitBaseplate(const CTriangulation& file, const SBuildVolume&, float thickness);
/// The part of a baseplate around the models' boxes; empty when nothing is left.
CTriangulation CropBaseplate(const CTriangulation& baseplate, const KvBoundingBox3D& models, float margin);

/// Letters on the baseplate, along the edge next to the operator.
CTriangulation MakeLabel(const QString& text, float fontSize, const SBuildVolume&, float baseplateThickness);

/// A block from a file, scaled and moved from the middle of the build area.
CTriangulation PlaceReferenceBlock(const CTriangulation& file, const SBuildVolume&, CbVector3f offset,
                                   CbVector3f scale);

struct SColumnOptions {
  int countAlongWidth = 3, countAlongDepth = 3;
  bool addColumnsInBetween = false;
  float thickness = 4, cornerThickness = 4;
  float archHeight = 6;
};
struct SColumn {
  float x, y, thickness;
};

/// Where the columns stand: evenly, with their outer sides on the edge of the build area.
/// A column that would touch one of the models below moves to the nearest free place, or is left out.
std::vector<SColumn> PlaceColumns(const SColumnOptions&, const SBuildVolume&,
                                  const std::vector<std::vector<CbVector2f>>& modelOutlines);
/// Columns from the ground to `top`, where the next layer begins.
CTriangulation MakeColumnShafts(const std::vector<SColumn>&, float top);
/// What widens the columns below `top`, so that the next layer's baseplate hangs nowhere freely.
CTriangulation MakeColumnArches(const std::vector<SColumn>&, const SColumnOptions&, const SBuildVolume&, float top);

}  // namespace Geometry
