#include "builder/views/Platform3DScene.h"

#include <set>

#include "builder/schemas/ColorSettingsSchema.h"
#include "builder/schemas/GUISettingsSchema.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/DrawingFailure.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/scenegraph/LightObject.h"
#include "view3d/scenegraph/SceneGraph.h"

// Life

CPlatform3DScene::CPlatform3DScene() : KvD3DSceneInteractive(std::make_unique<IMessageDisplayer>(), "Platform") {}

CPlatform3DScene::~CPlatform3DScene() { Destroy(); }

void CPlatform3DScene::onCreate() {
  KvD3DSceneInteractive::onCreate();
  KvSceneGraph& graph = GetSceneGraph();
  objects_.Create();
  graph.AppendViewItem(std::make_unique<KvGradientObject>()).SetName("gradient");
  AddLightAndCamera(*this, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::FrontAbove);
  static_cast<KvLightObject*>(graph.GetSceneObjects().GetLightObjectList().front())
      ->GetLight()
      .SetTwoSidedLighting(true);
  vns::KvPropletData defaultColors;
  CColorSettingsSchema().WriteDefaults(defaultColors);
  applyColors(defaultColors);
  spaceballEnabled = true;
  overlay_.CreateInfoOverlay();
  edgeSmoothing_.Create();
  GetViewModeManager().Start(analyzeMode_);
  // A device that comes only with a retry has missed the first notification, which builds everything.
  if (!query_.platform.isNull()) AttachPlatform(QUuid(query_.platform));
}

void CPlatform3DScene::onDestroy() {
  subscription_.End();
  applyToolsMode("");
  GetViewModeManager().Stop(analyzeMode_);
  objects_.Clear();
  GetSceneGraph().Reset();
  KvD3DSceneInteractive::onDestroy();
}

void CPlatform3DScene::handleException(std::exception_ptr exception) { ReportDrawingFailure(exception); }

void CPlatform3DScene::AttachPlatform(const QUuid& platform) {
  objects_.Clear();
  query_ = {platform, {}};
  subscription_ = State().Subscribe(
      [this](const CVNBState& state) {
        return ReactiveState::Combine(state.Registry.LocalSettings, state.Preferences.ColorSettings,
                                      query_.ComputeResultHash(state));
      },
      [this](const CVNBState& state) { onStateChanged(state); });
}

void CPlatform3DScene::OnSize(uint32_t width, uint32_t height) {
  const bool isResized = width != GetWidth() || height != GetHeight();
  const bool showsAll = isResized && entireView_ == getView();
  KvD3DSceneInteractive::OnSize(width, height);
  overlay_.PlaceInfoOverlay();
  if (showsAll) showEntirely();
}

CPlatform3DScene::SView CPlatform3DScene::getView() const {
  const KvCamera* const camera = GetSceneGraph().GetActiveCamera();
  if (!camera) return {};
  return {camera->GetEyePt(), camera->GetLookAt(), camera->GetScaling()};
}

void CPlatform3DScene::showEntirely() {
  LookAtEntirely(objects_.GetGroup(EObjectKind::LayerVolume));
  entireView_ = getView();
}

void CPlatform3DScene::ApplyCameraPreset(ECameraPreset preset) {
  KvCamera* const camera = GetSceneGraph().GetActiveCamera();
  if (!camera) return;
  SetCameraPreset(*camera, preset);
  showEntirely();
  InitiateRendering();
}

// Following the state

void CPlatform3DScene::onStateChanged(const CVNBState& state) {
  if (!objects_.IsCreated()) return;  // the graphics device could not be started
  if (const CPlatform* platform = state.FindPlatform(query_.platform)) {
    showPlatform(state, *platform);
  } else {
    objects_.Clear();
  }
  InitiateRendering();
}

void CPlatform3DScene::showPlatform(const CVNBState& state, const CPlatform& platform) {
  const bool isInitial = State().IsInitialNotification();
  followSettings(state, platform);

  const CAuxiliaryPlatformData* auxiliaryData = state.FindAuxiliaryPlatformData(platform.UUID);
  if (auxiliaryData && (isInitial || query_.HasAuxiliaryDataChanged(state))) {
    objects_.BuildAuxiliaryObjects(platform, auxiliaryData->EnableCollisionInformation);
  }
  const bool buildVolumeChanged = isInitial || query_.HasBuildVolumeChanged(state);
  if (buildVolumeChanged) objects_.BuildBuildVolume(platform);

  followLayers(state, platform);
  followModels(state, platform);
  if (isInitial || query_.HasInfoChanged(state)) {
    overlay_.UpdateInfoOverlay(platform);
    objects_.PlaceBuildVolume(platform);
  }
  if (buildVolumeChanged) showEntirely();
}

void CPlatform3DScene::followSettings(const CVNBState& state, const CPlatform& platform) {
  namespace View = VNB::GUISettings::View;
  const bool isInitial = State().IsInitialNotification();

  spaceballEnabled = state.Registry.LocalSettings->Get(VNB::LocalSettings::InputSupport::SpaceballEnabled);
  if (isInitial || state.Preferences.ColorSettings.IsChanged()) applyColors(state.Preferences.ColorSettings);
  if (!isInitial && !query_.HasGuiSettingsChanged(state)) return;

  const vns::KvPropletData& settings = platform.GUI.Settings;
  applyToolsMode(settings.Get(VNB::GUISettings::Tools::Mode), settings.Get(View::Preview));
  const auto projection = settings.Get(View::Perspective) ? KvCamera::EProjectionMode::Perspective
                                                          : KvCamera::EProjectionMode::Orthographic;
  const KvCamera* const camera = GetSceneGraph().GetActiveCamera();
  if (camera && camera->GetProjectionMode() != projection) GetSceneGraph().SetCameraMode(projection);
}

void CPlatform3DScene::followLayers(const CVNBState& state, const CPlatform& platform) {
  namespace Visibility = VNB::GUISettings::View::Visibility;
  if (State().IsInitialNotification() && state.Preferences.InitialView == CPreferences::EInitialView::TopOrthographic) {
    ApplyCameraPreset(ECameraPreset::Top);
  }
  const CLayer* layer = platform.GetWorkingLayer();
  if (!layer) return objects_.RemoveLayerObjects();

  const QUuid& id = layer->UUID;
  const bool isOtherLayer = id != objects_.GetShownLayer();
  const bool geometryChanged = isOtherLayer || query_.HasLayerGeometryChanged(state, id);
  if (geometryChanged) {
    const CLayer* next = platform.GetNextLayer(*layer);
    query_.nextLayer = next ? next->UUID : QUuid();
    objects_.BuildLayerObjects(*layer, next);
  }
  if (geometryChanged || query_.HasGuiSettingsChanged(state)) {
    const vns::KvPropletData& settings = platform.GUI.Settings;
    objects_.ApplyLayerVisibility(
        {.baseplates = settings.Get(Visibility::Baseplates), .columns = settings.Get(Visibility::Columns)});
  }
  if (geometryChanged || query_.HasLayerContentChanged(state, id) || query_.HasBuildVolumeChanged(state)) {
    objects_.BuildLayerVolume(platform, id);
  }
  const bool hasOtherModels = layer->ModelUUIDs.IsChanged() && !GetViewModeManager().IsDragging();
  if (isOtherLayer || (hasOtherModels && entireView_ == getView())) showEntirely();
}

void CPlatform3DScene::followModels(const CVNBState& state, const CPlatform& platform) {
  const bool highlightsChanged = State().IsInitialNotification() || query_.HasSelectionChanged(state) ||
                                 query_.HasShownModelsChanged(state) || query_.HasCollisionInformationChanged(state);
  if (highlightsChanged) {
    objects_.highlights = {.selected = platform.SelectedModelUUIDs,
                           .sameExternalId = platform.GetModelsWithSelectedExternalIDs(),
                           .colliding = platform.Simulation.CollisionInformation};
  }
  std::set<QUuid> linkGroups;
  for (const QUuid& id : platform.SelectedModelUUIDs.Get()) {
    if (const CModel* model = platform.FindModel(id)) linkGroups.insert(model->GetLinkGroupUUID());
  }
  isOneLinkGroupSelected_ = linkGroups.size() == 1;

  std::set<QUuid> wanted = platform.TemporaryLayer.ModelUUIDs;
  if (const CLayer* layer = platform.GetWorkingLayer()) {
    wanted.insert(layer->ModelUUIDs->begin(), layer->ModelUUIDs->end());
  }
  for (const QUuid& id : std::set(objects_.GetShownModels())) {
    if (!wanted.contains(id)) objects_.RemoveModelObjects(id);
  }
  for (const QUuid& id : wanted) {
    const CModel* model = platform.FindModel(id);
    if (!model) continue;
    if (!objects_.GetShownModels().contains(id) || query_.HasModelGeometryChanged(state, id)) {
      objects_.BuildModelObjects(*model);
    } else if (highlightsChanged || query_.HasModelTransformationChanged(state, id)) {
      objects_.UpdateModelObjects(*model);
    }
  }
}

void CPlatform3DScene::applyColors(const vns::KvPropletData& colorSettings) {
  namespace Background = VNB::ColorSettings::Background;
  if (auto* gradient = dynamic_cast<KvGradientObject*>(GetSceneGraph().GetObject("gradient"))) {
    gradient->SetColorTop({colorSettings.Get(Background::Top)});
    gradient->SetColorBottom({colorSettings.Get(Background::Bottom)});
  }
  objects_.ApplyMaterials(colorSettings);
}

void CPlatform3DScene::applyToolsMode(const QString& mode, bool isPreview) {
  using namespace VNB::GUISettings::Tools::ModeOptions;
  if (!mode.isEmpty() && mode != Drag && mode != Simulate && mode != Rotate && mode != Align) return;
  const auto run = [this](KvViewMode& viewMode, bool isWanted) {
    if (isWanted) {
      GetViewModeManager().Start(viewMode);
    } else {
      GetViewModeManager().Stop(viewMode);
    }
  };
  const bool isDragTool = mode == Drag || mode == Simulate;
  run(selectMode_, isDragTool);
  run(pickMode_, isDragTool && !isPreview);
  run(transformMode_, mode == Rotate && !isPreview);
  run(alignMode_, mode == Align && !isPreview);
}

// For the view modes

std::map<QUuid, KvSceneObject*> CPlatform3DScene::GetModelObjects() const {
  std::map<QUuid, KvSceneObject*> objects;
  for (const QUuid& id : objects_.GetShownModels()) {
    if (KvSceneObject* object = FindObject(id, EObjectKind::Model)) objects[id] = object;
  }
  return objects;
}

QUuid CPlatform3DScene::GetSelectedModelId() const {
  const std::set<QUuid>& selected = objects_.highlights.selected;
  return selected.size() == 1 ? *selected.begin() : QUuid();
}

KvSceneObject* CPlatform3DScene::GetSelectedModelObject() const {
  return FindObject(GetSelectedModelId(), EObjectKind::Model);
}

bool CPlatform3DScene::IsOnlySelection(const QUuid& model) const {
  const std::set<QUuid>& selected = objects_.highlights.selected;
  return model.isNull() ? selected.empty() : isOneLinkGroupSelected_ && selected.contains(model);
}

void CPlatform3DScene::PlaceModelFromState(const QUuid& id) {
  const CPlatform* platform = State()->FindPlatform(query_.platform);
  if (const CModel* model = platform ? platform->FindModel(id) : nullptr) objects_.UpdateModelObjects(*model);
  InitiateRendering();
}
