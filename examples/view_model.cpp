// Shows a model file: view_model model.stl
// or draws it without a display: view_model model.stl --picture model.png --size 800x600 --view front

#include <QApplication>
#include <QCommandLineParser>
#include <QMap>
#include <QMouseEvent>
#include <QPainter>
#include <QWheelEvent>
#include <QWidget>
#include <algorithm>
#include <cmath>
#include <iostream>

#include "foundation/modelfiles/ModelFiles.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/cameras/TrackBall.h"
#include "view3d/effects/Material.h"
#include "view3d/effects/ShaderProperty.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/objects/StandardScene.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

/// From where one looks at the origin, and what is up then.
struct SView {
  CbVector3f eye, up;
};
const QMap<QString, SView> c_views{
    {"default", {{0, 2.5f, 1}, {0, 0, 1}}}, {"top", {{0, 0, 1}, {0, -1, 0}}},  {"bottom", {{0, 0, -1}, {0, 1, 0}}},
    {"front", {{0, 1, 0}, {0, 0, 1}}},      {"back", {{0, -1, 0}, {0, 0, 1}}}, {"left", {{-1, 0, 0}, {0, 0, 1}}},
    {"right", {{1, 0, 0}, {0, 0, 1}}},
};

class CModelScene : public KvD3DScene {
 public:
  CModelScene(QSize size, Geometry::CTriangulation model, const SView& view)
      : KvD3DScene(std::make_unique<IMessageDisplayer>(), "Model") {
    if (!Create(static_cast<uint32_t>(size.width()), static_cast<uint32_t>(size.height()))) {
      throw CbException("The graphics device could not be started.");
    }
    auto& gradient = GetSceneGraph().AppendViewItem(std::make_unique<KvGradientObject>());
    gradient.SetColorBottom(KvColorRGBA::c_LIGHTGRAY);
    KvCameraObject& camera =
        AddLightAndCamera(*this, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::FrontAbove);
    camera.GetCamera().SetViewParams(view.eye, {0, 0, 0}, view.up);

    Geometry::IdentifyNormalSets(model);
    auto& object = GetSceneGraph().AppendItem(
        std::make_unique<KvTriangulationObject>(std::make_shared<Geometry::CTriangulation>(std::move(model))));
    const auto property = MakePhongProperty({0xFFF59C78});
    object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, property);

    LookAtEntirely(object);
  }
};

/// The left button turns the model, the wheel zooms.
class CModelWidget : public QWidget {
 public:
  explicit CModelWidget(KvD3DScene& scene) : scene_(scene) {
    scene_.SetWindowVisible(true);
    resize(static_cast<int>(scene.GetWidth()), static_cast<int>(scene.GetHeight()));
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    scene_.Render();
    QPainter(this).drawImage(rect(), scene_.GetPicture());
  }
  void resizeEvent(QResizeEvent*) override {
    const QSize pixels = size() * devicePixelRatio();
    scene_.OnSize(static_cast<uint32_t>(pixels.width()), static_cast<uint32_t>(pixels.height()));
  }
  void mousePressEvent(QMouseEvent* event) override {
    if (event->button() != Qt::LeftButton) return;
    trackBall().SetCurrentCamera(camera().GetCamera());
    camera().BeginDragging(trackBall());
    trackBall().SetProjectionMode(KvTrackBall::EMode::Universal);
    trackBall().OnBeginRotation(pixel(*event));
  }
  void mouseMoveEvent(QMouseEvent* event) override {
    if (!camera().IsBeingDragged()) return;
    trackBall().OnMouseMove(pixel(*event));
    camera().ContinueDragging(trackBall());
    update();
  }
  void mouseReleaseEvent(QMouseEvent* event) override {
    if (event->button() != Qt::LeftButton || !camera().IsBeingDragged()) return;
    trackBall().OnEndRotation(pixel(*event));
    camera().EndDragging(trackBall());
  }
  void wheelEvent(QWheelEvent* event) override {
    KvCamera& view = camera().GetCamera();
    view.Scale(std::pow(1.1f, static_cast<float>(event->angleDelta().y()) / 120));
    KvBoundingSphere visible;
    view.ComputeVisibleBoundingSphere(visible);
    view.LookAt(visible, 0);  // near and far plane follow
    update();
  }

 private:
  KvCameraObject& camera() { return *scene_.GetSceneGraph().GetActiveCameraObject(); }
  KvTrackBall& trackBall() { return scene_.GetSceneGraph().GetTrackBall(); }
  QPoint pixel(const QMouseEvent& event) const { return (event.position() * devicePixelRatio()).toPoint(); }

  KvD3DScene& scene_;
};

QSize ReadSize(const QString& text) {
  const QStringList parts = text.split('x');
  const QSize size = parts.size() == 2 ? QSize(parts[0].toInt(), parts[1].toInt()) : QSize();
  if (size.isEmpty()) throw CbException("The size must be given like 800x600.");
  return size;
}

int Run(const QStringList& arguments) {
  QCommandLineParser parser;
  parser.addPositionalArgument("model", "An stl, ply, asc or hps file.");
  parser.addOption({"picture", "Draws the model into a picture instead of a window.", "file"});
  parser.addOption({"size", "Width and height in pixels.", "size", "800x600"});
  parser.addOption({"view", "From where: " + QStringList(c_views.keys()).join(", ") + ".", "view", "default"});
  parser.addHelpOption();
  parser.process(arguments);
  if (parser.positionalArguments().size() != 1) parser.showHelp(1);
  const auto view = c_views.find(parser.value("view"));
  if (view == c_views.end()) parser.showHelp(1);

  const QString path = parser.positionalArguments().front();
  CModelScene scene(ReadSize(parser.value("size")), ModelFiles::Read(path), *view);
  if (parser.isSet("picture")) {
    scene.SetWindowVisibilityIgnored(true);
    if (!scene.Render()) return 1;
    scene.SaveScreenshot(parser.value("picture"));
    return 0;
  }
  CModelWidget window(scene);
  window.setWindowTitle(path);
  window.show();
  return QApplication::exec();
}

}  // namespace

int main(int count, char** arguments) try {
  const bool inWindow = std::none_of(arguments, arguments + count, [](const char* argument) {
    return std::string_view(argument).starts_with("--picture");
  });
  std::unique_ptr<QCoreApplication> application;
  if (inWindow) {
    application = std::make_unique<QApplication>(count, arguments);
  } else {
    application = std::make_unique<QCoreApplication>(count, arguments);
  }
  return Run(QCoreApplication::arguments());
} catch (const std::exception& failure) {
  std::cerr << failure.what() << "\n";
  return 1;
}
