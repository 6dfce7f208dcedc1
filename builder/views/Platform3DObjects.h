#pragma once

#include <QUuid>
#include <map>
#include <memory>
#include <set>

#include "foundation/base/Color.h"
#include "foundation/base/Observable.h"
#include "view3d/scenegraph/SceneObject.h"

class CLayer;
class CModel;
class CPlatform;
class KvEffectPhongPenetration;
class KvPropertyPhong;
class KvSceneGraph;

namespace Geometry {
class CTriangulation;
}
namespace vns {
class KvPropletData;
}

/// What an object of a platform's scene is. Each kind has a group of its own.
enum class EObjectKind {
  BuildVolume,
  LayerVolume,
  Baseplate,
  Label,
  ReferenceBlock,
  ColumnShafts,
  ColumnArches,
  Model,
  Supports,
  // The collision geometry of the simulation.
  AuxiliaryPlatform,
  AuxiliaryLayerLabel,
  AuxiliaryLayerReferenceBlock,
  AuxiliaryLayerColumnShafts,
  AuxiliaryModel,
};

/// The scene objects that show a platform, with their colours. They belong to the scene graph and are found by their
/// kind and the id of the platform, layer or model that they show. The scene decides when they are built and updated.
class CPlatform3DObjects {
 public:
  /// Models that get another colour. A model in several sets takes that of the first.
  struct SHighlights {
    std::set<QUuid> selected, sameExternalId, colliding;
  };
  struct SLayerVisibility {
    bool baseplates = true;  ///< with label and reference block
    bool columns = true;
  };

  explicit CPlatform3DObjects(KvSceneGraph& graph) : graph_(graph) {}

  /// Adds the empty groups to the scene graph.
  void Create();
  bool IsCreated() const { return static_cast<bool>(root_); }
  void Clear();  ///< the groups stay

  KvSceneObject* FindObject(const QUuid& id, EObjectKind kind) const;
  KvGroupObject& GetGroup(EObjectKind kind) const;  ///< throws CbException unless it is created

  /// Also for the objects that exist already.
  void ApplyMaterials(const vns::KvPropletData& colorSettings);

  void BuildBuildVolume(const CPlatform& platform);
  /// The working layer is shown on the ground, so the build volume sinks by the height of the layers below.
  void PlaceBuildVolume(const CPlatform& platform);

  /// With the columns that carry the next layer, if there is one.
  void BuildLayerObjects(const CLayer& layer, const CLayer* next);
  void BuildLayerVolume(const CPlatform& platform, const QUuid& layer);
  void RemoveLayerObjects();
  void ApplyLayerVisibility(const SLayerVisibility& visibility);
  const QUuid& GetShownLayer() const { return shownLayer_; }  ///< the invalid id for none

  void BuildModelObjects(const CModel& model);
  void UpdateModelObjects(const CModel& model);  ///< place and highlight
  void RemoveModelObjects(const QUuid& model);
  const std::set<QUuid>& GetShownModels() const { return shownModels_; }
  SHighlights highlights;  ///< a model shows them from its next update on
  QUuid heldModel;         ///< a tool moves its object: updates leave that where it is

  /// Shows or removes the collision geometry.
  void BuildAuxiliaryObjects(const CPlatform& platform, bool show);

 private:
  /// Shares the mesh; null removes the object. An object that already shows this revision of it is left alone.
  void setTriangulationObject(const QUuid& id, EObjectKind kind,
                              const std::shared_ptr<const Geometry::CTriangulation>& mesh);
  void setAuxiliaryObject(const QUuid& id, EObjectKind kind,
                          const std::shared_ptr<const Geometry::CTriangulation>& mesh);
  void setBoxEdges(const QUuid& id, EObjectKind kind, const KvBoundingBox3D& box);
  void setObjectPlacement(const QUuid& id, EObjectKind kind, const KvTransformation& transformation);
  void removeObject(const QUuid& id, EObjectKind kind);
  void buildAuxiliaryLayerObjects(const CLayer& layer);
  void bindMaterials(KvSceneObject& object, EObjectKind kind);
  KvPropertyPhong& setMaterialColor(EObjectKind kind, KvColorRGBA color,
                                    KvSceneObject::EObjectState state = KvSceneObject::eOS_Normal);

  KvSceneGraph& graph_;
  KvObservablePointerWeak<KvGroupObject> root_;  ///< holds the groups, in the order of their kinds
  KvObservablePointerWeak<KvEffectPhongPenetration> penetrationEffect_;  ///< marks what lies outside the build volume
  std::map<std::pair<EObjectKind, KvSceneObject::EObjectState>, std::shared_ptr<KvPropertyPhong>> materials_;
  std::map<std::pair<EObjectKind, QUuid>, uint64_t> shownRevisions_;  ///< of the meshes that the objects show copies of
  bool showsAuxiliaryObjects_ = false;
  QUuid shownLayer_;
  std::set<QUuid> shownModels_;
};
