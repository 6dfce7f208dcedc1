#pragma once

#include <QImage>
#include <QSize>
#include <QString>
#include <initializer_list>
#include <map>
#include <memory>
#include <vector>

#include "foundation/shapes/Primitive.h"
#include "interaction/D3DSceneInteractive.h"
#include "interaction/VMAnalyzeScene.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/AnimationDriver.h"

/// What a scene of the gallery starts with: a light background, a light, a camera, and the mouse to turn it.
class CStage : public KvD3DSceneInteractive {
 public:
  explicit CStage(QSize size);  ///< throws CbException without a graphics device
  ~CStage() override;

  /// Makes a scene object and appends it to the top level group.
  template <class T, class... Arguments>
  T& Add(Arguments&&... arguments) {
    return GetSceneGraph().AppendItem(std::make_unique<T>(std::forward<Arguments>(arguments)...));
  }
  /// The same for a view item, such as an effect.
  template <class T, class... Arguments>
  T& AddToView(Arguments&&... arguments) {
    return GetSceneGraph().AppendViewItem(std::make_unique<T>(std::forward<Arguments>(arguments)...));
  }
  /// Makes something that is no part of the scene graph, such as a manager, and that lives as long as the scene.
  template <class T, class... Arguments>
  T& Keep(Arguments&&... arguments) {
    const auto kept = std::make_shared<T>(std::forward<Arguments>(arguments)...);
    kept_.push_back(kept);
    return *kept;
  }
  KvTriangulationObject& AddMesh(Geometry::CTriangulation mesh, KvColorRGBA color, float opacity = 1);

  /// The window steps its animations; a stored picture shows the scene before their first step.
  KvAnimationDriver& GetDriver() { return driver_; }
  KvCamera& GetCamera() { return camera_->GetCamera(); }
  /// Frames all scene objects, seen from that direction with z up. A scene calls it when its objects are there.
  void LookFrom(const CbVector3f& direction = {1, 2.5f, 1.5f});

 private:
  KvCameraObject* camera_;
  KvVMAnalyzeScene navigation_;
  KvAnimationDriver driver_;
  std::vector<std::shared_ptr<void>> kept_;
};

/// A primitive of that size in that place, with hard edges.
Geometry::CTriangulation MakeShape(Geometry::EPrimitiveType type, const CbVector3f& size, const CbVector3f& place = {});

/// Gives the parts of the object that have that attribute a lit surface of one colour.
void Paint(KvSceneObject& object, KvColorRGBA color, uint32_t attribute = 0);

/// Adds an effect to the stage and has the object drawn with it.
template <class TEffect>
TEffect& DrawWith(CStage& stage, KvSceneObject& object) {
  auto& effect = stage.AddToView<TEffect>();
  object.GetMaterial(KvSceneObject::eOS_Normal).SetShader(0, &effect);
  return effect;
}

/// Whether the picture is that of a stage with nothing on it, or has one colour only.
bool IsEmptyPicture(const QImage& picture);

using BuildScene = void (*)(CStage&);

/// All scenes by their names.
const std::map<QString, BuildScene>& GalleryScenes();

/// Enters the scenes of one file into the gallery:
///
///     const SGalleryEntries c_entries{{"solids", Solids}, {"lines", Lines}};
struct SGalleryEntries {
  SGalleryEntries(std::initializer_list<std::pair<const QString, BuildScene>> scenes);
};
