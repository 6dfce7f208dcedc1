#pragma once

#include <QUuid>
#include <set>

#include "builder/geometry/PlatformSolids.h"
#include "builder/geometry/PrintGeometry.h"
#include "builder/geometry/Supports.h"

class CLayer;
class CModel;
class CPlatform;

/// Builds the solids that follow from a platform's state. It only reads, and knows layers and models by their id.
///
/// Every operation answers whether it succeeded; an unknown id is a failure. Solids of a layer stand on that layer's
/// ground, z = 0; columns on the ground of the layer below the one they carry.
class CPlatformTriangulator {
 public:
  explicit CPlatformTriangulator(const CPlatform& platform) : platform_(platform) {}

  bool TriangulateBuildVolume(Geometry::CTriangulation&) const;
  bool TriangulateLayerVolume(const QUuid& layer, Geometry::CTriangulation&) const;

  bool ComputeBaseplate(const QUuid& layer, Geometry::CTriangulation&) const;
  bool ComputeLabel(const QUuid& layer, Geometry::CTriangulation&) const;
  bool ComputeReferenceBlock(const QUuid& layer, Geometry::CTriangulation&) const;
  /// Empty for the base layer, which nothing carries.
  bool ComputeColumnShafts(const QUuid& layer, Geometry::CTriangulation&) const;
  bool ComputeColumnArches(const QUuid& layer, Geometry::CTriangulation&) const;
  /// Where the columns below a layer stand when the given models are out of their way.
  Geometry::SColumns PlaceColumns(const CLayer&, const std::set<QUuid>& withoutModels = {}) const;

  /// Pillars and connectors, or else the pad, and the label of a model: in its own coordinates, or where it stands on
  /// its layer.
  bool ComputeSupportGeometry(const QUuid& model, Geometry::CTriangulation&, bool placed = false) const;
  /// The same for a model that is to stand with that pose on that layer.
  Geometry::CTriangulation ComputeSupportGeometry(const CModel&, const CbMatrix4Rf& pose, const CLayer&) const;
  Geometry::SSupportOptions GetSupportOptions(const CModel&, const CLayer&) const;
  /// The last digits of the model's id, as many as its label shows.
  static QString GetLabelText(const CModel&);
  /// Whether a foot on this layer may find nothing below it: there is no solid baseplate, nor the printer's platform.
  bool HasOpenings(const CLayer&) const;

  /// The whole print job in program coordinates, layer upon layer. With a second mesh, only the models stay in the
  /// first one.
  bool ComputePrintGeometry(Geometry::CTriangulation& print, Geometry::CTriangulation* separate = nullptr) const;
  /// The same as the platform's own meshes in their places, without a copy.
  std::vector<Geometry::SPrintPart> GetPrintParts() const;

  /// From the layer's ground to the top of what stands on it.
  float GetTopOfContents(const CLayer&) const;
  /// The same with the gap and the arches of the next layer, if any: up to its ground.
  float GetLayerHeight(const CLayer&) const;
  /// Sum of the heights of the layers before this one; of all when it is unknown.
  float GetHeightBelowLayer(const QUuid& layer) const;
  float GetTotalHeight() const;

 private:
  const CPlatform& platform_;
};
