// Shows a model file: view_model model.stl
// or draws it without a display: view_model model.stl --picture model.png --size 800x600 --view front

#include <QApplication>
#include <QCommandLineParser>
#include <QMap>
#include <algorithm>
#include <iostream>

#include "foundation/graphics/Codes.h"
#include "foundation/modelfiles/ModelFiles.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "interaction/D3DSceneInteractive.h"
#include "interaction/SceneWidget.h"
#include "interaction/VMAnalyzeScene.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

namespace {

/// The model on a light background; the left button turns it, the wheel zooms.
class CModelScene : public KvD3DSceneInteractive {
 public:
  CModelScene(QSize size, Geometry::CTriangulation model, ECameraPreset view)
      : KvD3DSceneInteractive(std::make_unique<IMessageDisplayer>(), "Model") {
    if (!Create(static_cast<uint32_t>(size.width()), static_cast<uint32_t>(size.height()))) {
      throw CbException("The graphics device could not be started.");
    }
    auto& gradient = GetSceneGraph().AppendViewItem(std::make_unique<KvGradientObject>());
    gradient.SetColorBottom(KvColorRGBA::c_LIGHTGRAY);
    KvCameraObject& camera =
        AddLightAndCamera(*this, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::FrontAbove);
    SetCameraPreset(camera.GetCamera(), view);

    Geometry::IdentifyNormalSets(model);
    auto& object = GetSceneGraph().AppendItem(
        std::make_unique<KvTriangulationObject>(std::make_shared<Geometry::CTriangulation>(std::move(model))));
    const auto property = MakePhongProperty({0xFFF59C78});
    object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, property);

    LookAtEntirely(object);
    camera.GetCamera().Scale(0.95f);  // in perspective a sphere looks larger than it is
    GetViewModeManager().Register(navigation_);
    GetViewModeManager().Start(navigation_);
  }

 private:
  KvVMAnalyzeScene navigation_;
};

QSize ReadSize(const QString& text) {
  const QStringList parts = text.split('x');
  const QSize size = parts.size() == 2 ? QSize(parts[0].toInt(), parts[1].toInt()) : QSize();
  if (size.isEmpty()) throw CbException("The size must be given like 800x600.");
  return size;
}

int Run(const QStringList& arguments) {
  using enum ECameraPreset;
  const QMap<QString, ECameraPreset> views{{"default", Default}, {"top", Top},   {"bottom", Bottom}, {"front", Front},
                                           {"back", Back},       {"left", Left}, {"right", Right}};
  QCommandLineParser parser;
  parser.addPositionalArgument("model", "An stl, ply, asc or hps file.");
  parser.addOption({"picture", "Draws the model into a picture instead of a window.", "file"});
  parser.addOption({"size", "Width and height in pixels.", "size", "800x600"});
  parser.addOption({"view", "From where: " + views.keys().join(", ") + ".", "view", "default"});
  parser.addHelpOption();
  parser.process(arguments);
  if (parser.positionalArguments().size() != 1) parser.showHelp(1);
  const auto view = views.find(parser.value("view"));
  if (view == views.end()) parser.showHelp(1);

  const QString path = parser.positionalArguments().front();
  CModelScene scene(ReadSize(parser.value("size")), ModelFiles::Read(path), *view);
  if (parser.isSet("picture")) {
    scene.SetWindowVisibilityIgnored(true);
    if (!scene.Render()) return 1;
    scene.SaveScreenshot(parser.value("picture"), Graphics::EImageFileFormat::Png);
    return 0;
  }
  KvSceneWidget window(scene);
  window.resize(static_cast<int>(scene.GetWidth()), static_cast<int>(scene.GetHeight()));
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
