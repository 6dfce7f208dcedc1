#pragma once

#include <QUuid>
#include <memory>
#include <set>
#include <vector>

#include "builder/framework/StateProplets.h"
#include "builder/geometry/Supports.h"
#include "builder/schemas/ModelPropertiesSchema.h"
#include "builder/state/Cached.h"
#include "builder/state/ModelShape.h"
#include "builder/state/ModelSide.h"
#include "builder/state/StateMesh.h"
#include "foundation/math/Transformation.h"
#include "foundation/shapes/BoundingBox3D.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;
namespace Geometry {
class CSpatialIndex;
ReactiveState::CStateHash HashValue(const SSupportPoint&);
}  // namespace Geometry

/// One ear piece on a platform: its mesh, where it stands, how it is oriented, supported and labelled.
class CModel : public CStateClass {
 public:
  using CStateClass::CStateClass;

  using SSupport = Geometry::SSupportPoint;

  CStateAtom<QUuid> UUID{this, QUuid::createUuid()};
  CStateAtom<QString> ExternalID{this};  ///< the piece's id, from the file title
  CStateAtom<EModelSide> Side{this, EModelSide::Unknown};
  CStateAtom<QString> Name{this};
  CStateAtom<QString> FilePath{this};  ///< only clones share one
  CStateAtom<QString> Preset{this};    ///< name of the preset that the properties come from, or "<Custom>"
  CStateAtom<QUuid> LayerUUID{this};   ///< a layer of the platform or its temporary layer
  CStateAtom<std::set<QUuid>> LinkedModelUUIDs{this};
  CStateProplets<CModelPropertiesSchema> Properties{this};
  CStateMesh Triangulation{this};  ///< centred at the origin
  CStateAtom<KvTransformation> Transformation{this};
  CStateAtom<KvTransformation> InitialTransformation{this};  ///< as oriented, before it was placed
  CStateAtom<std::vector<SSupport>> Supports{this};
  CDerivedMesh SupportsTriangulation{this};  ///< pillars, connectors and label, computed by the platform

  /// These are kept until the mesh or the transformation changes; any thread may ask.
  KvBoundingBox3D GetBoundingBox() const;
  KvBoundingBox3D GetInitialBoundingBox() const;
  std::shared_ptr<const Geometry::CSpatialIndex> GetSpatialIndex() const;
  /// The index takes three times the memory of the mesh, and is needed only while supports are made.
  void ForgetSpatialIndex() const { spatialIndex_.Forget(); }
  /// Cubic millimetres of the model with its supports.
  float GetVolume() const;
  SModelShape GetShape() const;

  /// Simplified mesh, kept for the collision simulation and the views.
  std::shared_ptr<const Geometry::CTriangulation>& GetCollisionGeometryCache() const { return collisionGeometry_; }

  /// It has its supports, or needs none.
  bool IsFinished() const;
  /// What the list of models says about it; `unlayered` for a model beside the platform.
  QString GetStatusText(bool unlayered) const;
  /// The same id for all models that are linked with each other.
  QUuid GetLinkGroupUUID() const;

  /// Loads the file into the mesh. Holes are closed, open meshes refused.
  /// @return false with the reason in `message`
  bool LoadTriangulation(QString& message);

  void Write(CbStreamWriteBinary&) const;
  void Read(CbStreamReadBinary&);

 private:
  using CMeshPose = std::pair<CStateHash, CStateHash>;
  mutable std::shared_ptr<const Geometry::CTriangulation> collisionGeometry_;
  CCached<CMeshPose, KvBoundingBox3D> box_, initialBox_;
  CCached<CStateHash, std::shared_ptr<const Geometry::CSpatialIndex>> spatialIndex_;
  CCached<CMeshPose, float> volume_;
  CCached<CStateHash, SModelShape> shape_;
};
