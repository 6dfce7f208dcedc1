#pragma once

#include <QUuid>
#include <map>
#include <optional>

#include "builder/framework/StateManager.h"
#include "builder/views/Platform3DObjects.h"
#include "builder/views/Platform3DOverlay.h"
#include "builder/views/Platform3DSceneQuery.h"
#include "builder/views/VMAlignModel.h"
#include "builder/views/VMAnalyzeScene.h"
#include "builder/views/VMPickModel.h"
#include "builder/views/VMSelectModels.h"
#include "builder/views/VMTransformModel.h"
#include "interaction/D3DSceneInteractive.h"
#include "interaction/EdgeSmoothing.h"
#include "view3d/tools/StandardScene.h"

class CPlatform;
class CVNBState;

/// One platform in 3D: its working layer with all that stands on it, and the models beside the platform.
///
///     CPlatform3DScene scene;
///     KvSceneWidget widget(scene, parent);   // creates the scene
///     scene.AttachPlatform(platform);        // from now on it follows the state
///     ... in idle time: scene.OnIdleRender(count);
///
/// It never changes the state itself: its view modes dispatch actions, and the scene shows the result. A change of the
/// state only touches the objects that it concerns, and nothing is drawn before the next idle time.
class CPlatform3DScene : public KvD3DSceneInteractive {
 public:
  CPlatform3DScene();
  ~CPlatform3DScene() override;

  void AttachPlatform(const QUuid& platform);
  /// Shows the whole working layer from that direction.
  void ApplyCameraPreset(ECameraPreset preset);

  void OnSize(uint32_t width, uint32_t height) override;

  // For the view modes. The selection is the one that the scene shows: actions may be waiting that change it

  const QUuid& GetPlatformId() const { return query_.platform; }
  KvSceneObject* FindObject(const QUuid& id, EObjectKind kind) const { return objects_.FindObject(id, kind); }
  std::map<QUuid, KvSceneObject*> GetModelObjects() const;
  QUuid GetSelectedModelId() const;               ///< the invalid id unless exactly one model is selected
  KvSceneObject* GetSelectedModelObject() const;  ///< null in the same way
  /// Whether the model is selected, and no other except those that are linked with it. For the invalid id: whether
  /// nothing is selected.
  bool IsOnlySelection(const QUuid& model) const;
  /// While a tool holds a model, changes of the state do not move its object. The invalid id lets it go.
  void HoldModel(const QUuid& model) { objects_.heldModel = model; }
  /// Puts the model's objects back to where the state has it.
  void PlaceModelFromState(const QUuid& model);

 protected:
  void onCreate() override;
  void onDestroy() override;
  void handleException(std::exception_ptr exception) override;

 private:
  void onStateChanged(const CVNBState&);
  void showPlatform(const CVNBState&, const CPlatform&);
  void followSettings(const CVNBState&, const CPlatform&);
  void followLayers(const CVNBState&, const CPlatform&);
  void followModels(const CVNBState&, const CPlatform&);
  void applyColors(const vns::KvPropletData& colorSettings);
  /// Runs the view modes of that tool and stops the others. In the preview no tool moves a model.
  void applyToolsMode(const QString& mode, bool isPreview = false);

  // The whole layer stays in the picture, whatever is added to it and whatever the window's size, until the operator
  // moves the camera.

  struct SView {
    CbVector3f eye, lookAt;
    float scaling;
    bool operator==(const SView&) const = default;
  };
  SView getView() const;
  void showEntirely();

  CPlatform3DSceneQuery query_;
  CPlatform3DObjects objects_{GetSceneGraph()};
  CPlatform3DOverlay overlay_{*this};
  KvEdgeSmoothing edgeSmoothing_{*this};
  std::optional<SView> entireView_;  ///< as showEntirely left the camera
  bool isOneLinkGroupSelected_ = false;

  CVMAnalyzeScene analyzeMode_{GetViewModeManager()};
  CVMSelectModels selectMode_{GetViewModeManager()};
  CVMPickModel pickMode_{GetViewModeManager()};
  CVMTransformModel transformMode_{GetViewModeManager()};
  CVMAlignModel alignMode_{GetViewModeManager()};

  ReactiveState::CSubscription subscription_;
};
