#include "builder/reports/Report3DScene.h"

#include <algorithm>

#include "builder/state/Platform.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

CReport3DScene::CReport3DScene() : KvD3DScene(std::make_unique<IMessageDisplayer>(), "CReport3DScene") {
  SetWindowVisibilityIgnored(true);
}

CReport3DScene::~CReport3DScene() { Destroy(); }

void CReport3DScene::onCreate() {
  KvD3DScene::onCreate();
  camera_ = &AddLightAndCamera(*this, KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::FrontAbove);
  models_ = &GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
}

bool CReport3DScene::RenderPicture(const CPlatform& platform, const CLayer& layer, uint32_t width, uint32_t height) {
  if (!IsCreated() && !Create(width, height)) return false;
  OnSize(width, height);
  if (!BuildPictureContent(platform, layer)) return false;
  InitiateRendering();
  if (!Render()) return false;
  picture_.image = GetPicture();
  return true;
}

bool CReport3DScene::BuildPictureContent(const CPlatform& platform, const CLayer& layer) {
  using namespace VNB::PrinterProperties;
  const float areaWidth = platform.Printer.Properties->Get(BuildVolume::Width);
  const float areaDepth = platform.Printer.Properties->Get(BuildVolume::Depth);

  // Straight down, with the operator's side at the bottom of the picture; the whole area fits.
  KvCamera& camera = camera_->GetCamera();
  const float width = static_cast<float>(GetWidth()), height = static_cast<float>(GetHeight());
  const float scale = std::max(areaDepth / height, areaWidth / width);
  camera.SetViewParams({0, 0, 1}, {0, 0, 0}, {0, -1, 0});
  camera.LookAt(KvBoundingSphere({areaWidth / 2, areaDepth / 2, 0}, scale * std::min(width, height) / 2), 0);
  // From above the highest layer, too: on a small area that is further up than the area is wide.
  camera.SetEyeDistance(camera.GetEyeDistance() + platform.Printer.Properties->Get(BuildVolume::Height));

  const auto project = [&](const CbVector3f& point) {
    QPoint pixel;
    camera.GetDeviceCoordinates(point, pixel);
    return pixel;
  };
  picture_ = {};
  picture_.origin = project({0, 0, 0});
  picture_.farCorner = project({areaWidth, areaDepth, 0});
  picture_.elliptic = platform.Printer.Properties->Get(BuildVolume::Contour) == "Ellipse";

  models_->RemoveAllItems();
  const auto white = MakePhongProperty(KvColorRGBA::c_WHITE);
  white->SetColorDiffuse({0xFFA0A0A0});  // in full light a level face would vanish in the paper
  for (const QUuid& id : layer.ModelUUIDs.Get()) {
    const CModel* model = platform.FindModel(id);
    if (!model) return false;
    auto& object = models_->AppendItem(
        std::make_unique<KvTriangulationObject>(std::make_shared<Geometry::CTriangulation>(*model->Triangulation)));
    object.SetTransformation(model->Transformation);
    object.GetCurrentMaterial().SetProperty(0, white);
    picture_.models.push_back({id, project(model->Transformation->GetTranslation())});
  }
  std::ranges::stable_sort(picture_.models, {},
                           [](const auto& model) { return std::pair(model.position.x(), model.position.y()); });
  return true;
}
