// Shows what the 3D library can draw, scene by scene: scene_gallery [scene]
// or draws the scenes without a display: scene_gallery --pictures DIR [scene...]

#include <QApplication>
#include <QCommandLineParser>
#include <QDir>
#include <QHBoxLayout>
#include <QListWidget>
#include <QTimer>
#include <algorithm>
#include <iostream>

#include "examples/scene_gallery/Gallery.h"
#include "foundation/graphics/Codes.h"
#include "interaction/SceneWidget.h"

namespace {

constexpr QSize c_pictureSize{640, 480};
constexpr int c_listWidth = 220;
constexpr int c_frameMilliseconds = 16;

/// The list of scenes beside the chosen one.
class CGalleryWindow : public QWidget {
 public:
  explicit CGalleryWindow(const QString& firstScene) : layout_(new QHBoxLayout(this)) {
    setWindowTitle("Kv3DView gallery");
    resize(c_pictureSize + QSize(c_listWidth, 0));
    auto* const list = new QListWidget;
    list->setFixedWidth(c_listWidth);
    layout_->addWidget(list);
    connect(list, &QListWidget::currentTextChanged, this, &CGalleryWindow::showScene);
    for (const auto& [name, build] : GalleryScenes()) list->addItem(name);
    list->setCurrentItem(list->findItems(firstScene, Qt::MatchExactly).front());

    // A scene never draws by itself, and animations change it without any input.
    auto* const timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, [this] {
      if (!stage_->GetDriver().IsIdle()) stage_->GetDriver().Continue();
      if (stage_->IsRenderingInitiated()) view_->update();
    });
    timer->start(c_frameMilliseconds);
  }

 private:
  void showScene(const QString& name) {
    view_.reset();
    stage_ = std::make_unique<CStage>(c_pictureSize);
    GalleryScenes().at(name)(*stage_);
    view_ = std::make_unique<KvSceneWidget>(*stage_);
    layout_->addWidget(view_.get(), 1);
  }

  QHBoxLayout* layout_;
  std::unique_ptr<CStage> stage_;
  std::unique_ptr<KvSceneWidget> view_;
};

void DrawPicture(const QString& name, const QDir& folder) {
  CStage stage(c_pictureSize);
  GalleryScenes().at(name)(stage);
  stage.SetWindowVisibilityIgnored(true);
  if (!stage.Render()) throw CbException("The scene " + name.toStdString() + " could not be drawn.");
  stage.SaveScreenshot(folder.filePath(name + ".png"), Graphics::EImageFileFormat::Png);
  if (IsEmptyPicture(stage.GetPicture())) throw CbException("The scene " + name.toStdString() + " shows nothing.");
}

int Run(const QStringList& arguments) {
  QCommandLineParser parser;
  parser.addPositionalArgument("scene", "The scenes to show or draw; all of them without a name.", "[scene...]");
  parser.addOption({"list", "Prints the names of the scenes."});
  parser.addOption({"pictures", "Draws each scene into folder/name.png instead of a window.", "folder"});
  parser.addHelpOption();
  parser.process(arguments);

  QStringList names = parser.positionalArguments();
  for (const QString& name : names) {
    if (!GalleryScenes().contains(name)) throw CbException("There is no scene " + name.toStdString() + ".");
  }
  if (names.isEmpty()) {
    for (const auto& [name, build] : GalleryScenes()) names.append(name);
  }

  if (parser.isSet("list")) {
    for (const QString& name : names) std::cout << name.toStdString() << "\n";
    return 0;
  }
  if (parser.isSet("pictures")) {
    const QDir folder(parser.value("pictures"));
    QDir().mkpath(folder.path());
    for (const QString& name : names) DrawPicture(name, folder);
    return 0;
  }
  CGalleryWindow window(names.front());
  window.show();
  return QApplication::exec();
}

}  // namespace

int main(int count, char** arguments) try {
  // No option needs a display.
  if (std::any_of(arguments, arguments + count, [](const char* argument) { return argument[0] == '-'; })) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
  }
  const QApplication application(count, arguments);
  return Run(QCoreApplication::arguments());
} catch (const std::exception& failure) {
  std::cerr << failure.what() << "\n";
  return 1;
}
