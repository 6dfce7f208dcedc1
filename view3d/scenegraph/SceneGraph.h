#pragma once

#include <array>
#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <typeindex>
#include <vector>

#include <QPoint>

#include "foundation/base/Signal.h"
#include "view3d/cameras/Camera.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/SceneControlGroup.h"

class KvCameraObject;
class KvConstantBufferManager;
class KvShader;
class KvShaderProperty;
class KvTrackBallObject;
class KvTransparencyManager;

namespace Graphics {
class CTimer;
}

/// Everything that one scene shows, in the order it is drawn: the view (effects, background, cameras), the scene
/// objects, their transparent parts, the overlay controls, the post processes.
///
/// Messages: Changed when an object was renamed (data: the object), Regrouped (the group), Visibility and
/// SubObjectChanged for visibility and pickability below a group (the group), Selection (the object, or nothing).
class KvSceneGraph : public KvObservable, public KvObserver {
 public:
  KvSceneGraph();
  ~KvSceneGraph() override;
  KvSceneGraph(const KvSceneGraph&) = delete;
  KvSceneGraph& operator=(const KvSceneGraph&) = delete;

  CbSignalT<> EndOfFrame;

  // Content; what is appended belongs to the scene from then on

  template <class T>
  T& AppendItem(std::unique_ptr<T> object) {
    return objects_.AppendItem(std::move(object));
  }
  template <class T>
  T& AppendViewItem(std::unique_ptr<T> object) {
    return view_.AppendItem(std::move(object));
  }
  template <class T>
  T& AppendPostProcess(std::unique_ptr<T> effect) {
    return postProcesses_.AppendItem(std::move(effect));
  }
  template <class T>
  T& AppendControl(std::unique_ptr<T> control) {
    return controls_.AddControl(std::move(control));
  }
  /// Gives a scene object, view item or post process back, from whatever group holds it; null when none does.
  std::unique_ptr<KvSceneObject> RemoveItem(KvSceneObject& object);
  std::unique_ptr<KvSceneObject> RemoveViewItem(KvSceneObject& object) { return RemoveItem(object); }
  std::unique_ptr<KvSceneObject> RemovePostProcess(KvSceneObject& effect) { return RemoveItem(effect); }
  std::unique_ptr<KvSceneControl> RemoveControl(KvSceneControl& control) { return controls_.RemoveControl(control); }
  /// These destroy what they remove; lights stay.
  void RemoveAllItems() { objects_.RemoveAllItems(); }
  void RemoveAllViewItems() { view_.RemoveAllItems(); }  ///< the default shader and the transparency effect too
  void RemoveAllPostProcesses() { postProcesses_.RemoveAllItems(); }
  void RemoveAllControls() { controls_.RemoveAndDeleteAllControls(); }
  /// Back to the content of a new scene; only the default properties stay.
  void Reset();

  const KvGroupObject& GetSceneObjects() const { return objects_; }
  KvGroupObject& GetSceneObjects() { return objects_; }
  const KvGroupObject& GetViewObjects() const { return view_; }
  KvGroupObject& GetViewObjects() { return view_; }
  const KvSceneControlGroup& GetSceneControlObjects() const { return controls_; }
  KvSceneControlGroup& GetSceneControlObjects() { return controls_; }
  const KvGroupObject& GetPostProcessObjects() const { return postProcesses_; }
  KvGroupObject& GetPostProcessObjects() { return postProcesses_; }

  /// Searches the scene objects, then the view items.
  KvSceneObject* GetObject(const QString& name, KvSceneObject* after = nullptr);
  KvSceneObject* GetObject(const CbRTTI& type, KvSceneObject* after = nullptr);
  bool Exists(const KvSceneObject& object) const { return objects_.Exists(object) || view_.Exists(object); }
  /// The first object over the node, depth first among the members of the group or else of the scene objects.
  KvSceneObject* GetObject(const KvNodePtr& node, const KvGroupObject* group = nullptr) const;
  bool Exists(const KvNodePtr& node) const { return objects_.Exists(node) || view_.Exists(node); }
  bool Exists(const KvSceneControl& control) const { return controls_.Exists(control); }
  /// All scene objects with their groups, each group's members together.
  void GetSceneObjects(KvSceneObjectList& list);
  /// Below a group for which the function returns false nothing is visited.
  static void ForEachSceneObject(KvGroupObject& group, const std::function<bool(KvSceneObject&)>& function);
  KvSceneControl* IsOverControl(const QPoint& point);  ///< the control there, or null

  // What objects are drawn with when they bring nothing of their own

  KvShader* GetDefaultShader() const;  ///< null when it was taken out of the view items and destroyed
  const std::shared_ptr<KvShaderProperty>& GetDefaultProperty(KvSceneObject::EObjectState state) const {
    return defaultProperties_[state];
  }
  /// Never null.
  const std::shared_ptr<KvTransparencyManager>& GetTransparencyManager() const { return transparencyManager_; }
  void SetTransparencyManager(const std::shared_ptr<KvTransparencyManager>& manager);
  KvConstantBufferManager& GetConstantBufferManager() { return *constantBufferManager_; }
  /// The scene's one object of that type, for effects that share targets. It lives as long as somebody holds it.
  template <class T>
  std::shared_ptr<T> GetSharedResource() {
    std::weak_ptr<void>& known = sharedResources_[typeid(T)];
    std::shared_ptr<T> resource = std::static_pointer_cast<T>(known.lock());
    if (!resource) known = resource = std::make_shared<T>();
    return resource;
  }
  bool IsClippingAllowed() const { return clippingAllowed_; }
  void SetClippingAllowed(bool allowed) { clippingAllowed_ = allowed; }

  // Camera

  KvCameraObject* GetActiveCameraObject() const;
  KvCamera* GetActiveCamera() const;  ///< of that object; null without one
  void SetActiveCameraObject(KvCameraObject* camera);
  /// Changes the projection of all cameras; each keeps showing what it shows.
  void SetCameraMode(KvCamera::EProjectionMode projection);
  KvTrackBallObject& GetTrackBallObject();
  KvTrackBall& GetTrackBall();

  // Selection, in the order it was made

  bool ClearSelections();  ///< whether anything was selected
  const KvSceneObjectList& GetSelectionsList() const { return selection_; }
  uint32_t GetSelectionsCount() const { return static_cast<uint32_t>(selection_.size()); }
  bool IsSelected(const KvSceneObject& object) const;
  KvSceneObject* GetSelectedObject() const;  ///< the only one, else null
  KvSceneObject* GetLastSelectedObject() const;

  // The matrix stack of the draw or pick in progress; each push needs its pop

  void PushMatrix(const CbMatrix4Rf& local);       ///< pushes local x top
  void PushWorldMatrix(const CbMatrix4Rf& world);  ///< ignores the top: for objects drawn outside the tree walk
  void PopMatrix();
  const CbMatrix4Rf& GetMatrix() const;  ///< object to world while drawing, to the ray's space while picking

  // Device

  int32_t Init(Graphics::CDevice& device);
  int32_t Draw(Graphics::CDevice& device);
  int32_t Release();
  void OnBeforeResizeBuffers(Graphics::CDevice& device);
  void EndFrame();
  /// The scene gives its graph a timer with each new device; Release takes it away, and GetTimer throws CbException
  /// then.
  void ResetTimer(Graphics::CDevice& device);
  Graphics::CTimer& GetTimer() const;
  double GetElapsedRenderTime() const;  ///< seconds between the ends of the last two frames

  /// Appends all hits along the ray through a window point, or along a ray in the world, in no particular order. True
  /// when there is any.
  bool PickSceneObject(const QPoint& point, const KvCamera& camera, KvPickInfoList& hits,
                       const SPickOptions& options = {});
  bool PickSceneObject(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits,
                       const SPickOptions& options = {});
  /// Marks the hits that a clip plane among the view items cuts away: they are clipped off, and no hits any more.
  void ConsiderClippingPlanes(const KvCamera& camera, KvPickInfoList& hits) const;

  void Update(KvObservable& sender, EMessage message, void* data) override;
  /// Throws CbException with the name of a class that could not be read back.
  void Serialize(CbStreamWriteBinary& stream) const;
  /// Replaces the content; no camera is active then. The transparency renderer stays, and takes the stored number of
  /// layers. A stream that is refused leaves the scene as it was.
  void Serialize(CbStreamReadBinary& stream);

 private:
  friend class KvSceneObject;  // keeps the selection

  void addSelectedObject(KvSceneObject& object);
  void removeSelectedObject(KvSceneObject& object);
  void addSelectedObjects(KvSceneObject& root);
  // These three stand in tools/DefaultItems.cpp.
  void makeDefaultShader();
  void makeTrackBallObject();
  void takeLayerCount(const KvSceneObject& storedEffect);

  template <class Key>
  KvSceneObject* find(const Key& nameOrType, KvSceneObject* after);
  int32_t initWaiting(Graphics::CDevice& device);
  bool pick(const CbMatrix4Rf& worldToRay, const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits,
            const SPickOptions& options);

  std::unique_ptr<KvConstantBufferManager> constantBufferManager_;
  std::array<std::shared_ptr<KvShaderProperty>, KvSceneObject::c_stateCount> defaultProperties_;
  KvObservablePointerWeak<KvShader> defaultShader_;  ///< a view item
  std::map<std::type_index, std::weak_ptr<void>> sharedResources_;
  bool clippingAllowed_ = true;
  std::vector<CbMatrix4Rf> matrices_;
  KvSceneObjectList selection_;  ///< outlives the groups, which unselect what they give up
  KvGroupObject objects_;
  KvGroupObject view_;
  KvSceneControlGroup controls_;
  KvGroupObject postProcesses_;
  KvObservablePointerWeak<KvCameraObject> activeCamera_;
  std::shared_ptr<KvTransparencyManager> transparencyManager_;
  std::unique_ptr<KvSceneObject> trackBall_;  ///< a KvTrackBallObject
  std::unique_ptr<Graphics::CTimer> timer_;
  std::chrono::steady_clock::time_point frameEnd_{}, previousFrameEnd_{};
};
