#include "builder/views/AvailableModelsPreview3DScene.h"

#include "builder/geometry/ModelFile.h"
#include "builder/views/DrawingFailure.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

CAvailableModelsPreview3DScene::CAvailableModelsPreview3DScene()
    : KvD3DSceneInteractive(std::make_unique<IMessageDisplayer>(), "Available Models Preview") {}

CAvailableModelsPreview3DScene::~CAvailableModelsPreview3DScene() { Destroy(); }

void CAvailableModelsPreview3DScene::onCreate() {
  KvD3DSceneInteractive::onCreate();
  auto& gradient = GetSceneGraph().AppendViewItem(std::make_unique<KvGradientObject>());
  gradient.SetName("gradient");
  gradient.SetColorTop(KvColorRGBA::c_WHITE);
  gradient.SetColorBottom(KvColorRGBA::c_LIGHTGRAY);
  AddLightAndCamera(*this, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::FrontAbove);
  edgeSmoothing_.Create();
  spaceballEnabled = true;
  GetViewModeManager().Start(analyzeMode_);
  lookAtModel();  // it may have come before the device
}

void CAvailableModelsPreview3DScene::onDestroy() {
  GetViewModeManager().Stop(analyzeMode_);
  GetSceneGraph().Reset();
  KvD3DSceneInteractive::onDestroy();
}

void CAvailableModelsPreview3DScene::handleException(std::exception_ptr exception) { ReportDrawingFailure(exception); }

bool CAvailableModelsPreview3DScene::ShowModel(const QString& path) {
  KvSceneGraph& graph = GetSceneGraph();
  if (KvSceneObject* shown = graph.GetObject("model_object")) graph.RemoveItem(*shown);
  InitiateRendering();

  const auto mesh = std::make_shared<Geometry::CTriangulation>();
  const bool isLoaded = !path.isEmpty() && LoadModelFile({.identifyNormalSets = true}, path, *mesh).success;
  if (isLoaded) {
    auto& object = graph.AppendItem(std::make_unique<KvTriangulationObject>(mesh));
    object.SetName("model_object");
    constexpr KvColorRGBA c_modelColor{0xFFF59C78};
    object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, MakePhongProperty(c_modelColor));
    lookAtModel();
  }
  Render();
  return isLoaded;
}

void CAvailableModelsPreview3DScene::lookAtModel() {
  KvSceneObject* const model = GetSceneGraph().GetObject("model_object");
  KvCameraObject* const camera = GetSceneGraph().GetActiveCameraObject();
  if (!model || !camera) return;
  SetCameraPreset(camera->GetCamera(), ECameraPreset::Default);
  constexpr float c_border = 0.05f;  // in perspective a sphere looks larger than it is
  LookAt(*model, c_border);
}
