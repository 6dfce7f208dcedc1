#pragma once

#include <QUuid>
#include <map>
#include <memory>
#include <optional>
#include <set>

#include "builder/framework/PropletData.h"
#include "builder/framework/StateManager.h"
#include "builder/views/Platform3DSceneQuery.h"
#include "builder/views/VMAnalyzeScene.h"
#include "builder/views/VMSelectModels.h"
#include "interaction/D3DSceneInteractive.h"
#include "view3d/scenegraph/SceneObject.h"
#include "view3d/tools/StandardScene.h"

class CLayer;
class CModel;
class CPlatform;
class CVNBState;
class KvEffectPhongPenetration;
class KvGroupObject;
class KvPropertyPhong;
class KvSceneControlGroup;
class KvSceneControlStatic;
class KvTransformation;

namespace Geometry {
class CTriangulation;
}

/// One platform in 3D: its working layer with all that stands on it, and the models beside the platform.
///
///     CPlatform3DScene scene;
///     KvSceneWidget widget(scene, parent);   // creates the scene
///     scene.AttachPlatform(platform);        // from now on it follows the state
///     ... in idle time: scene.OnIdleRender(count);
///
/// It never changes the state itself: its view modes send actions, and the scene shows what became of them. A change of
/// the state only touches the objects that it concerns, and nothing is drawn before the next idle time.
class CPlatform3DScene : public KvD3DSceneInteractive {
 public:
  /// What an object of the scene is. Each kind has a group of its own, and the name of an object says whose it is.
  enum EObjectKind {
    BuildVolume,
    LayerVolume,
    Baseplate,
    Label,
    ReferenceBlock,
    ColumnShafts,
    ColumnArches,
    Model,
    Supports,
    AuxiliaryPlatform,
    AuxiliaryLayerLabel,
    AuxiliaryLayerReferenceBlock,
    AuxiliaryLayerColumnShafts,
    AuxiliaryModel,
  };

  CPlatform3DScene();
  ~CPlatform3DScene() override;

  void AttachPlatform(const QUuid& platform);
  /// Draws a picture when something has changed. Non-zero: wants more idle time.
  int OnIdleRender(int count);
  /// Shows the whole working layer from that direction.
  void ApplyCameraPreset(ECameraPreset preset);

  void OnSize(uint32_t width, uint32_t height) override;

  // For the view modes

  const QUuid& GetPlatformId() const { return query_.platform; }
  std::map<QUuid, KvSceneObject*> GetModelObjects() const;
  QUuid GetSelectedModelId() const;               ///< the invalid id unless exactly one model is selected
  KvSceneObject* GetSelectedModelObject() const;  ///< null in the same way
  KvSceneObject* FindObject(const QUuid& id, EObjectKind kind) const;
  KvGroupObject& GetGroup(EObjectKind kind) const;  ///< CbException when the scene does not exist

 protected:
  void onCreate() override;
  void onDestroy() override;

 private:
  enum EModelHighlight { Normal, Selected, SameExternalId, Colliding };

  // Following the state

  void OnStateChanged(const CVNBState&);
  void showPlatform(const CVNBState&, const CPlatform&);
  bool followSettings(const CVNBState&, const CPlatform&);  ///< whether another part of the layers is visible
  void followLayers(const CVNBState&, const CPlatform&, bool visibilityChanged);
  void followModels(const CVNBState&, const CPlatform&);
  void Clear();
  void ApplyViewSettings();

  // The whole platform stays in the picture, whatever comes onto it and whatever the size, until the operator moves the
  // camera.

  struct SView {
    CbVector3f eye, lookAt;
    float scaling;
    bool operator==(const SView&) const = default;
  };
  SView getView() const;
  void showEntirely();
  void ApplyToolsMode(const QString& mode);

  // Objects

  /// Shows a copy of the mesh. An object that shows this very mesh already is left alone.
  void SetTriangulationObject(const QUuid& id, EObjectKind, const Geometry::CTriangulation&);
  void RemoveObject(const QUuid& id, EObjectKind);
  void bindMaterials(KvSceneObject&, EObjectKind);
  static KvSceneObject::EObjectState getObjectState(EModelHighlight);
  void SetObjectPlacement(const QUuid& id, EObjectKind, const KvTransformation&, EModelHighlight, bool visible);
  void BuildLayerObjects(const CPlatform&, const CLayer&);
  void RemoveLayerObjects(const QUuid& layer);
  void ApplyLayerVisibility(const QUuid& layer);
  void BuildLayerVolume(const CPlatform&, const QUuid& layer);
  void setBoxEdges(const QUuid& id, EObjectKind, const KvBoundingBox3D&);
  void BuildBuildVolume(const CPlatform&);
  void PlaceBuildVolume(const CPlatform&);
  void BuildModelObjects(const CModel&);
  void UpdateModelObjects(const CModel&);
  void RemoveModelObjects(const QUuid& model);
  /// Collision geometry, as far as it is switched on.
  void setAuxiliaryObject(const QUuid& id, EObjectKind, const std::shared_ptr<const Geometry::CTriangulation>&);
  void buildAuxiliaryLayerObjects(const CLayer&);
  void buildAuxiliaryObjects(const CPlatform&);
  void SetMaterialColor(EObjectKind, EModelHighlight, KvColorRGBA, float opacity = 1);
  void ApplyMaterials();

  // Overlay

  void CreateInfoOverlay();
  void placeInfoOverlay();
  KvSceneControlStatic* findInfoText(const QString& name) const;
  void UpdateInfoOverlay(const CPlatform&);

  CPlatform3DSceneQuery query_;
  KvObservablePointerWeak<KvGroupObject> objects_;  ///< holds the groups, in the order of their kinds
  KvObservablePointerWeak<KvSceneControlGroup> controls_;
  KvObservablePointerWeak<KvEffectPhongPenetration> penetrationEffect_;  ///< marks what lies outside the build volume
  std::map<std::pair<EObjectKind, EModelHighlight>, std::shared_ptr<KvPropertyPhong>> materials_;
  std::map<std::pair<EObjectKind, QUuid>, uint64_t> shownRevisions_;  ///< of the meshes that the objects show copies of
  vns::KvPropletData colorSettings_, viewSettings_;
  std::optional<SView> entireView_;
  bool isBuildVolumeElliptic_ = false;
  bool showsAuxiliaryObjects_ = false;
  std::set<QUuid> shownLayers_, shownModels_;
  std::set<QUuid> selectedModels_, modelsWithSelectedExternalId_, collidingModels_;

  CVMAnalyzeScene analyzeMode_{GetViewModeManager()};
  CVMSelectModels selectMode_{GetViewModeManager()};

  CSubscription subscription_;
};
