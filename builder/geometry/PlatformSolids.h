#pragma once

#include <QString>
#include <span>
#include <vector>

#include "builder/geometry/BuildVolume.h"
#include "builder/geometry/Shadow.h"

/// The parts of a platform other than the models. All are closed and lie inside the build area; z = 0 is the ground of
/// their layer.
namespace Geometry {

constexpr float c_joint = 0.05f;  // mm that solids reach into each other when they are to print as one

/// A box, or an elliptic cylinder.
CTriangulation MakeVolume(const SBuildVolume&);

/// A plate over the whole build area.
CTriangulation MakeBaseplate(const SBuildVolume&, float thickness);
/// A plate from a file: centred, given the thickness, and cut where it is larger than the build area.
CTriangulation FitBaseplate(const CTriangulation& file, const SBuildVolume&, float thickness);
/// The part of a baseplate around the models' box, with room for the label in front of them or else to their right.
/// Empty when nothing is left. `label` is the box of the uncropped plate's label; it may be empty.
CTriangulation CropBaseplate(const CTriangulation& baseplate, const KvBoundingBox3D& models, float margin,
                             const KvBoundingBox3D& label, const SBuildVolume&);

constexpr float c_labelHeight = 0.8f;  // of the letters above the baseplate

constexpr int32_t c_plateOfLabel = 1;  // triangle type: shown like the baseplate, so that the letters stand out

/// Letters above the baseplate, to be read by the operator in front of the printer, on a plate of their own that also
/// holds them where the baseplate has openings or is missing. A long text has smaller letters, and loses its beginning
/// when they would be too small to print.
CTriangulation MakeLabel(const QString& text, float fontSize, const SBuildVolume&, float baseplateThickness);

/// Moves such a label to the front right corner of a cropped baseplate.
void MoveLabelOntoPlate(CTriangulation& label, const KvBoundingBox3D& plate, const SBuildVolume&);

/// A block from a file, scaled, and moved from the middle of the build area as far as it stays inside. What is larger
/// than the area or sunk below the ground is cut off. The offset counts as the print file does: y away from the
/// operator.
CTriangulation PlaceReferenceBlock(const CTriangulation& file, const SBuildVolume&, CbVector3f offset,
                                   CbVector3f scale);

struct SColumnOptions {
  int countAlongWidth = 3, countAlongDepth = 3;
  bool addColumnsInBetween = false;
  float thickness = 4, cornerThickness = 4;
};
struct SColumns {
  struct SColumn {
    CbVector2f middle;
    float thickness;
    bool isBlocked = false;  // something stands in its way, and there is no room near by
  };
  std::vector<SColumn> columns;
  std::vector<std::pair<size_t, size_t>> arches;  // between two columns
};

/// Spreads columns evenly over the build area, the outer ones flush with its edge. One that would touch a model steps
/// aside when there is room near by; else it stays, since the next layer needs it, and the model has to give way.
SColumns PlaceColumns(const SColumnOptions&, const SBuildVolume&, std::span<const CShadow> standing);
/// From the ground to `top`, where the next layer begins.
CTriangulation MakeColumnShafts(const SColumns&, float top);
/// Bars within the baseplate from column to column. They hold the columns that stand over its openings.
/// Without a baseplate, at a thickness of 0, models stand on the ground: the bars then lie right below it, among the
/// arches of that height which carry the layer.
CTriangulation MakeColumnTies(const SColumns&, float baseplateThickness, float archHeight);
/// From column to column right below `top`, so that the next baseplate prints onto something.
CTriangulation MakeColumnArches(const SColumns&, float archHeight, float top);

/// The convex hull of a mesh seen from above, turning from +x towards +y.
std::vector<CbVector2f> ComputeOutline(std::span<const CbVector3f> positions, const CbMatrix4Rf& pose = {});

}  // namespace Geometry
