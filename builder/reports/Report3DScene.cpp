#include "builder/reports/Report3DScene.h"

#include <tbb/parallel_for.h>

#include <algorithm>

#include "builder/geometry/Coarsen.h"
#include "builder/state/Platform.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

namespace {

constexpr uint32_t c_oversampling = 2;  // drawn pixels along each side of a pixel of the picture
constexpr float c_detail = 1.5f;        // pixels of the picture; smaller triangles cost time and show nothing more

std::shared_ptr<Geometry::CTriangulation> MakeCoarseCopy(const Geometry::CTriangulation& mesh, float cell) {
  Geometry::SCoarseMesh coarse = Geometry::Coarsen(mesh.GetPositions(), mesh.GetTriangles(), cell);
  // Little gain is not worth the model's hard edges.
  if (coarse.triangles.size() > mesh.GetTriangleCount() / 2) return std::make_shared<Geometry::CTriangulation>(mesh);
  return std::make_shared<Geometry::CTriangulation>(std::move(coarse.positions), std::move(coarse.triangles));
}

}  // namespace

CReport3DScene::CReport3DScene() : KvD3DScene(std::make_unique<IMessageDisplayer>(), "CReport3DScene") {
  SetWindowVisibilityIgnored(true);
}

CReport3DScene::~CReport3DScene() { Destroy(); }

void CReport3DScene::onCreate() {
  KvD3DScene::onCreate();
  camera_ = &AddLightAndCamera(*this, KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::FrontAbove);
  models_ = &GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
}

void CReport3DScene::handleException(std::exception_ptr exception) try {
  std::rethrow_exception(exception);
} catch (const std::exception& failure) {
  failure_ = failure.what();
}

bool CReport3DScene::RenderPicture(const CPlatform& platform, const CLayer& layer, uint32_t width, uint32_t height) {
  failure_.clear();
  if (!IsCreated() && !Create(width * c_oversampling, height * c_oversampling)) return false;
  OnSize(width * c_oversampling, height * c_oversampling);
  if (!BuildPictureContent(platform, layer)) return false;
  InitiateRendering();
  if (!Render()) return false;
  picture_.image =
      GetPicture().scaled(GetPicture().size() / c_oversampling, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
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
    CbVector3f drawn;
    camera.GetDeviceCoordinates(point, drawn);
    return (QPointF(drawn.x, drawn.y) / c_oversampling).toPoint();
  };
  picture_ = {};
  picture_.origin = project({0, 0, 0});
  picture_.farCorner = project({areaWidth, areaDepth, 0});
  picture_.elliptic = platform.Printer.Properties->Get(BuildVolume::Contour) == "Ellipse";

  std::vector<const CModel*> models;
  for (const QUuid& id : layer.ModelUUIDs.Get()) {
    models.push_back(platform.FindModel(id));
    if (!models.back()) return false;
  }
  models_->RemoveAllItems();
  std::vector<std::shared_ptr<Geometry::CTriangulation>> meshes(models.size());
  tbb::parallel_for(size_t(0), models.size(), [&](size_t i) {
    meshes[i] = MakeCoarseCopy(*models[i]->Triangulation, c_detail * c_oversampling * scale);
  });

  const auto white = MakePhongProperty(KvColorRGBA::c_WHITE);
  white->SetColorDiffuse({0xFFA0A0A0});  // in full light a level face would vanish in the paper
  for (size_t i = 0; i < models.size(); ++i) {
    auto& object = models_->AppendItem(std::make_unique<KvTriangulationObject>(meshes[i]));
    object.SetTransformation(models[i]->Transformation);
    object.GetCurrentMaterial().SetProperty(0, white);
    picture_.models.push_back({models[i]->UUID, project(models[i]->Transformation->GetTranslation())});
  }
  std::ranges::stable_sort(picture_.models, {},
                           [](const auto& model) { return std::pair(model.position.x(), model.position.y()); });
  return true;
}
