#include "builder/views/Platform3DScene.h"

#include "builder/schemas/ColorSettingsSchema.h"
#include "builder/schemas/GUISettingsSchema.h"
#include "builder/state/VNBStateManager.h"
#include "view3d/analysis/EffectPhongPenetration.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/scenegraph/LightObject.h"
#include "view3d/scenegraph/SceneControlGroup.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

namespace {

constexpr const char* c_groupNames[] = {
    "build_volumes",
    "layer_volumes",
    "baseplates",
    "labels",
    "reference_blocks",
    "column_shafts",
    "column_arches",
    "models",
    "supports",
    "auxiliary_platforms",
    "auxiliary_layer_labels",
    "auxiliary_layer_reference_blocks",
    "auxiliary_layer_column_shafts",
    "auxiliary_models",
};

void SetActive(KvViewModeManager& manager, KvViewMode& mode, bool active) {
  active ? manager.Start(mode) : manager.Stop(mode);
}

}  // namespace

// Life

CPlatform3DScene::CPlatform3DScene() : KvD3DSceneInteractive(std::make_unique<IMessageDisplayer>(), "Platform") {
  CColorSettingsSchema().WriteDefaults(colorSettings_);
  CGUISettingsSchema().WriteDefaults(viewSettings_);
}

CPlatform3DScene::~CPlatform3DScene() { Destroy(); }

void CPlatform3DScene::onCreate() {
  KvD3DSceneInteractive::onCreate();
  KvSceneGraph& graph = GetSceneGraph();
  objects_ = &graph.AppendItem(std::make_unique<KvGroupObject>());
  objects_->SetName("objects");
  for (const char* name : c_groupNames) objects_->AppendItem(std::make_unique<KvGroupObject>()).SetName(name);

  graph.AppendViewItem(std::make_unique<KvGradientObject>()).SetName("gradient");
  AddLightAndCamera(*this, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::FrontAbove);
  static_cast<KvLightObject*>(graph.GetSceneObjects().GetLightObjectList().front())
      ->GetLight()
      .SetTwoSidedLighting(true);
  ApplyViewSettings();
  ApplyMaterials();
  spaceballEnabled = true;
  CreateInfoOverlay();
  GetViewModeManager().Start(analyzeMode_);
}

void CPlatform3DScene::onDestroy() {
  subscription_.End();
  ApplyToolsMode("");
  GetViewModeManager().Stop(analyzeMode_);
  Clear();
  GetSceneGraph().Reset();
  KvD3DSceneInteractive::onDestroy();
}

void CPlatform3DScene::AttachPlatform(const QUuid& platform) {
  Clear();
  query_ = {platform, {}};
  subscription_ = State().Subscribe(
      [this](const CVNBState& state) {
        return ReactiveState::Combine(state.Registry.LocalSettings, state.Preferences.ColorSettings,
                                      query_.ComputeResultHash(state));
      },
      [this](const CVNBState& state) { OnStateChanged(state); });
}

int CPlatform3DScene::OnIdleRender(int count) {
  const int wantsMore = OnIdle(count);
  if (IsRenderingInitiated()) Render();
  return wantsMore;
}

void CPlatform3DScene::OnSize(uint32_t width, uint32_t height) {
  const bool isResized = width != GetWidth() || height != GetHeight();
  const bool showsAll = isResized && entireView_ == getView();
  KvD3DSceneInteractive::OnSize(width, height);
  placeInfoOverlay();
  if (showsAll) showEntirely();
}

CPlatform3DScene::SView CPlatform3DScene::getView() const {
  const KvCameraObject* const object = GetSceneGraph().GetActiveCameraObject();
  if (!object) return {};
  const KvCamera& camera = object->GetCamera();
  return {camera.GetEyePt(), camera.GetLookAt(), camera.GetScaling()};
}

void CPlatform3DScene::showEntirely() {
  LookAtEntirely(GetGroup(LayerVolume));
  entireView_ = getView();
}

// Following the state

void CPlatform3DScene::OnStateChanged(const CVNBState& state) {
  if (!objects_) return;  // the scene could not be created
  if (const CPlatform* platform = state.FindPlatform(query_.platform)) {
    showPlatform(state, *platform);
  } else {
    Clear();
  }
  InitiateRendering();
}

void CPlatform3DScene::showPlatform(const CVNBState& state, const CPlatform& platform) {
  const bool isInitial = State().IsInitialNotification();
  const bool visibilityChanged = followSettings(state, platform);

  const CAuxiliaryPlatformData* auxiliaryData = state.FindAuxiliaryPlatformData(platform.UUID);
  if (auxiliaryData && (isInitial || query_.HasAuxiliaryDataChanged(state))) {
    const bool wasShown = std::exchange(showsAuxiliaryObjects_, auxiliaryData->EnableCollisionInformation);
    if (wasShown || showsAuxiliaryObjects_) buildAuxiliaryObjects(platform);
  }
  const bool buildVolumeChanged = isInitial || query_.HasBuildVolumeChanged(state);
  if (buildVolumeChanged) BuildBuildVolume(platform);

  followLayers(state, platform, visibilityChanged);
  followModels(state, platform);
  if (isInitial || query_.HasInfoChanged(state)) {
    UpdateInfoOverlay(platform);
    PlaceBuildVolume(platform);
  }
  if (buildVolumeChanged) showEntirely();
}

bool CPlatform3DScene::followSettings(const CVNBState& state, const CPlatform& platform) {
  namespace View = VNB::GUISettings::View;
  namespace Tools = VNB::GUISettings::Tools;
  const bool isInitial = State().IsInitialNotification();

  const auto& localSettings = state.Registry.LocalSettings;
  constexpr auto spaceballKey = VNB::LocalSettings::InputSupport::SpaceballEnabled;
  if (isInitial || localSettings.IsChanged(spaceballKey)) spaceballEnabled = localSettings->Get(spaceballKey);

  bool projectionChanged = false, visibilityChanged = false;
  if (isInitial || query_.HasGuiSettingsChanged(state)) {
    const auto& settings = platform.GUI.Settings;
    viewSettings_ = settings;
    projectionChanged = isInitial || settings.IsChanged(View::Perspective);
    visibilityChanged = settings.IsChanged({View::Visibility::Baseplates, View::Visibility::Columns});
    if (isInitial || settings.IsChanged(Tools::Mode)) ApplyToolsMode(settings->Get(Tools::Mode));
  }
  const bool colorsChanged = isInitial || state.Preferences.ColorSettings.IsChanged();
  if (colorsChanged) colorSettings_ = state.Preferences.ColorSettings;
  if (colorsChanged || projectionChanged) ApplyViewSettings();
  if (colorsChanged || query_.HasBuildVolumeChanged(state)) {
    namespace Keys = VNB::PrinterProperties::BuildVolume;
    isBuildVolumeElliptic_ = platform.Printer.Properties->Get(Keys::Contour) == Keys::ContourOptions::Ellipse;
    ApplyMaterials();
  }
  return visibilityChanged;
}

void CPlatform3DScene::followLayers(const CVNBState& state, const CPlatform& platform, bool visibilityChanged) {
  const bool isInitial = State().IsInitialNotification();
  if (isInitial && state.Preferences.InitialView == CPreferences::EInitialView::TopOrthographic) {
    ApplyCameraPreset(ECameraPreset::Top);
  }
  const bool workingLayerChanged = isInitial || query_.HasWorkingLayerChanged(state);
  const CLayer* workingLayer = platform.GetWorkingLayer();
  if (workingLayerChanged) {
    for (const QUuid& id : std::set(shownLayers_)) {
      if (!workingLayer || id != workingLayer->UUID) RemoveLayerObjects(id);
    }
  }
  if (!workingLayer) return;
  const QUuid& id = workingLayer->UUID;
  const bool isNew = !shownLayers_.contains(id);
  const bool geometryChanged = isNew || query_.HasLayerGeometryChanged(state, id);
  if (geometryChanged) {
    BuildLayerObjects(platform, *workingLayer);
  } else if (visibilityChanged) {
    ApplyLayerVisibility(id);
  }
  if (geometryChanged || query_.HasLayerContentChanged(state, id) || query_.HasBuildVolumeChanged(state)) {
    BuildLayerVolume(platform, id);
  }
  const bool hasOtherModels = workingLayer->ModelUUIDs.IsChanged() && !GetViewModeManager().IsDragging();
  if (workingLayerChanged || (hasOtherModels && entireView_ == getView())) showEntirely();
}

void CPlatform3DScene::followModels(const CVNBState& state, const CPlatform& platform) {
  const bool isInitial = State().IsInitialNotification();
  bool highlightsChanged = false;
  if (isInitial || query_.HasSelectionChanged(state) || query_.HasShownModelsChanged(state)) {
    selectedModels_ = platform.SelectedModelUUIDs;
    modelsWithSelectedExternalId_ = platform.GetModelsWithSelectedExternalIDs();
    highlightsChanged = true;
  }
  if (isInitial || query_.HasCollisionInformationChanged(state)) {
    collidingModels_ = platform.Simulation.CollisionInformation;
    highlightsChanged = true;
  }

  std::set<QUuid> wanted = platform.TemporaryLayer.ModelUUIDs;
  if (const CLayer* layer = platform.GetWorkingLayer())
    wanted.insert(layer->ModelUUIDs->begin(), layer->ModelUUIDs->end());
  for (const QUuid& id : std::set(shownModels_)) {
    if (!wanted.contains(id)) RemoveModelObjects(id);
  }
  for (const QUuid& id : wanted) {
    const CModel* model = platform.FindModel(id);
    if (!model) continue;
    if (!shownModels_.contains(id) || query_.HasModelGeometryChanged(state, id)) {
      BuildModelObjects(*model);
    } else if (highlightsChanged || query_.HasModelTransformationChanged(state, id)) {
      UpdateModelObjects(*model);
    }
  }
}

void CPlatform3DScene::Clear() {
  for (const QUuid& id : std::set(shownModels_)) RemoveModelObjects(id);
  for (const QUuid& id : std::set(shownLayers_)) RemoveLayerObjects(id);
  for (const EObjectKind kind : {BuildVolume, AuxiliaryPlatform}) RemoveObject(query_.platform, kind);
  if (penetrationEffect_) GetSceneGraph().RemoveItem(*penetrationEffect_);
  selectedModels_.clear();
}

void CPlatform3DScene::ApplyViewSettings() {
  namespace Background = VNB::ColorSettings::Background;
  KvSceneGraph& graph = GetSceneGraph();
  if (auto* gradient = dynamic_cast<KvGradientObject*>(graph.GetObject("gradient"))) {
    gradient->SetColorTop({colorSettings_.Get(Background::Top)});
    gradient->SetColorBottom({colorSettings_.Get(Background::Bottom)});
  }
  const auto projection = viewSettings_.Get(VNB::GUISettings::View::Perspective)
                              ? KvCamera::EProjectionMode::Perspective
                              : KvCamera::EProjectionMode::Orthographic;
  const KvCameraObject* camera = graph.GetActiveCameraObject();
  if (camera && camera->GetCamera().GetProjectionMode() != projection) graph.SetCameraMode(projection);
}

void CPlatform3DScene::ApplyToolsMode(const QString& mode) {
  using namespace VNB::GUISettings::Tools::ModeOptions;
  if (!mode.isEmpty() && mode != Drag && mode != Simulate && mode != Rotate && mode != Align) return;
  SetActive(GetViewModeManager(), selectMode_, mode == Drag || mode == Simulate);
}

// For the view modes

KvGroupObject& CPlatform3DScene::GetGroup(EObjectKind kind) const {
  return static_cast<KvGroupObject&>(*objects_->GetObject(static_cast<uint32_t>(kind)));
}

std::map<QUuid, KvSceneObject*> CPlatform3DScene::GetModelObjects() const {
  std::map<QUuid, KvSceneObject*> objects;
  for (const QUuid& id : shownModels_) objects[id] = FindObject(id, Model);
  return objects;
}

QUuid CPlatform3DScene::GetSelectedModelId() const {
  return selectedModels_.size() == 1 ? *selectedModels_.begin() : QUuid();
}

KvSceneObject* CPlatform3DScene::GetSelectedModelObject() const {
  return selectedModels_.size() == 1 ? FindObject(*selectedModels_.begin(), Model) : nullptr;
}
