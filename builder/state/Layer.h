#pragma once

#include <QUuid>
#include <array>
#include <set>

#include "builder/framework/StateProplets.h"
#include "builder/schemas/LayerPropertiesSchema.h"
#include "builder/state/Cached.h"
#include "builder/state/StateMesh.h"
#include "foundation/shapes/BoundingBox3D.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;

/// One level of a platform and the models that stand on it. The platform computes the meshes; they stand where they are
/// printed when the layer is the lowest one.
class CLayer : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QUuid> UUID{this, QUuid::createUuid()};
  CStateAtom<QString> Name{this, "Untitled"};
  CStateProplets<CLayerPropertiesSchema> Properties{this};
  CStateMesh InitialBaseplateTriangulation{this};  ///< as loaded from the baseplate file
  CDerivedMesh BaseplateTriangulation{this};
  /// The baseplate cut down around the models; empty when it is not. To be set with `Adopt`.
  CDerivedMesh CroppedBaseplateTriangulation{this};
  CDerivedMesh LabelTriangulation{this};
  CDerivedMesh ReferenceBlockTriangulation{this};
  CDerivedMesh ColumnShaftsTriangulation{this};  ///< of the columns between this layer and the one below
  CDerivedMesh ColumnArchesTriangulation{this};
  CStateAtom<std::set<QUuid>> ModelUUIDs{this};

  void AddModelUUID(const QUuid&);
  void RemoveModelUUID(const QUuid&);
  bool IsBaseplateCropped() const { return !CroppedBaseplateTriangulation->IsEmpty(); }
  /// The properties name a file that could not be loaded.
  bool IsBaseplateFileMissing() const;
  /// The height of the baseplate's top: 0 when the layer has none.
  float GetBaseplateThickness() const;
  /// A baseplate from a file is taken to have openings.
  bool IsBaseplatePerforated() const { return !InitialBaseplateTriangulation->IsEmpty(); }

  /// Merges the given values into the properties and loads the baseplate file anew when they concern it.
  /// @return false when the file cannot be loaded; the layer then has no baseplate
  bool SetProperties(const vns::KvPropletData&);
  bool ReloadBaseplate();

  KvBoundingBox3D GetReferenceBlockBoundingBox() const;
  /// Cubic millimetres of all that is printed of the layer itself.
  float GetVolume() const;

  /// Simplified label, reference block and column shafts, kept for the collision simulation and the views.
  using CCollisionGeometry = std::array<std::shared_ptr<const Geometry::CTriangulation>, 3>;
  CCollisionGeometry& GetCollisionGeometryCache() const { return collisionGeometry_; }

  void Write(CbStreamWriteBinary&) const;
  void Read(CbStreamReadBinary&);

 private:
  mutable CCollisionGeometry collisionGeometry_;
  CCached<CStateHash, KvBoundingBox3D> referenceBlockBox_;
  CCached<CStateHash, float> volume_;
};
