#include "examples/scene_gallery/Gallery.h"

#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/tools/StandardScene.h"

namespace {

constexpr float c_border = 0.05f;  // of the picture: in perspective a sphere looks larger than it is

std::map<QString, BuildScene>& Scenes() {
  static std::map<QString, BuildScene> scenes;
  return scenes;
}

}  // namespace

CStage::CStage(QSize size) : KvD3DSceneInteractive(std::make_unique<IMessageDisplayer>(), "Gallery") {
  if (!Create(static_cast<uint32_t>(size.width()), static_cast<uint32_t>(size.height()))) {
    throw CbException("The graphics device could not be started.");
  }
  auto& background = AddToView<KvGradientObject>();
  background.SetName("background");
  background.SetColorBottom(KvColorRGBA::c_LIGHTGRAY);
  camera_ = &AddLightAndCamera(*this, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::FrontAbove);
  driver_.SetScene(*this);
  GetViewModeManager().Register(navigation_);
  GetViewModeManager().Start(navigation_);
}

CStage::~CStage() {
  while (!kept_.empty()) kept_.pop_back();  // later ones may use earlier ones
  Destroy();
}

KvTriangulationObject& CStage::AddMesh(Geometry::CTriangulation mesh, KvColorRGBA color, float opacity) {
  auto& object = Add<KvTriangulationObject>(std::make_shared<Geometry::CTriangulation>(std::move(mesh)));
  const auto property = MakePhongProperty(color);
  property->SetOpacity(opacity);
  object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, property);
  return object;
}

void CStage::LookFrom(const CbVector3f& direction) {
  GetCamera().SetViewParams(direction, {0, 0, 0}, {0, 0, 1});
  LookAt(GetSceneGraph().GetSceneObjects(), c_border);
}

Geometry::CTriangulation MakeShape(Geometry::EPrimitiveType type, const CbVector3f& size, const CbVector3f& place) {
  Geometry::CTriangulation shape = Geometry::MakePrimitive(type);
  Geometry::Transform(shape, CbMatrix4Rf::CreateScaling(size) * CbMatrix4Rf::CreateTranslation(place));
  Geometry::IdentifyNormalSets(shape);
  return shape;
}

void Paint(KvSceneObject& object, KvColorRGBA color, uint32_t attribute) {
  object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(attribute, MakePhongProperty(color));
}

bool IsEmptyPicture(const QImage& picture) {
  QImage plain = picture;
  if (!plain.isNull()) plain.fill(picture.pixelColor(0, 0));
  if (picture == plain) return true;

  CStage empty(picture.size());
  empty.SetWindowVisibilityIgnored(true);
  if (!empty.Render()) throw CbException("The empty stage could not be drawn.");
  return picture == empty.GetPicture();
}

const std::map<QString, BuildScene>& GalleryScenes() { return Scenes(); }

SGalleryEntries::SGalleryEntries(std::initializer_list<std::pair<const QString, BuildScene>> scenes) {
  Scenes().insert(scenes);
}
