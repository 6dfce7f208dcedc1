#pragma once

#include <functional>
#include <memory>
#include <utility>

#include "foundation/base/Node.h"
#include "view3d/messages/LockingRunnable.h"
#include "view3d/messages/SceneMessageWrapper.h"
#include "view3d/scenegraph/SceneObject.h"

/// Stands for the scene object over a node, on another thread. Each operation looks the object up anew; when there is
/// none it does nothing, answers false, and writes an empty or zero value into its output.
class KvSceneObjectMessageWrapper : public KvSceneMessageWrapper {
 public:
  template <class TObject>
  using FunctionT = std::function<void(KvD3DScene&, TObject&)>;

  static const CbRTTI RTTI;

  KvSceneObjectMessageWrapper(KvNodePtr node, const KvSceneMessageHandler& handler)
      : KvSceneMessageWrapper(handler), node_(std::move(node)) {}
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void Delete() const;
  void Move(const KvNodePtr& group) const;  ///< nothing happens unless the node is that of a group
  void SetName(const QString& name) const;
  void Update() const;
  void Release() const;

  bool SetVisible(bool visible) const;  ///< whether the object is there
  bool IsVisible() const;
  void SetSelected(bool selected) const;
  bool IsSelected() const;
  void SetCurrentState(KvSceneObject::EObjectState state) const;
  void SetPickable(bool pickable) const;

  void Center() const;
  void SetTransformation(const KvTransformation& transformation) const;
  bool GetTransformation(KvTransformation& transformation) const;
  bool GetWorldXform(CbMatrix4Rf& matrix) const;
  bool GetWorldRotation(CbMatrix4Rf& rotation) const;
  bool GetWorldScaling(CbVector3f& scaling) const;
  /// Both are computed anew.
  bool GetBoundingBox(KvBoundingBox3D& box) const;
  bool GetBoundingSphere(KvBoundingSphere& sphere) const;

  /// Calls the function on the scene's thread, under the lock of the node's manager. That thread never waits for the
  /// lock: while it is taken the call is tried again every KvDataManager::c_retryDelay, and the function then runs
  /// once, after this has returned. The request is dropped without an object, a manager or a device.
  ///
  /// True when the function has run. Without `wait` the first attempt is posted, too.
  bool RunLocking(FunctionT<KvSceneObject> function, bool wait = true) const;

 protected:
  static KvSceneObject* findObject(KvD3DScene& scene, const KvNodePtr& node);

  /// Calls the function with the object on the scene's thread, if it is a TObject. One that is posted, for lack of
  /// `wait`, must own what it uses.
  template <class TObject = KvSceneObject, class Function>
  bool withObject(Function function, bool wait = true) const {
    const auto runnable = [node = node_, function = std::move(function)](KvD3DScene& scene) {
      auto* const object = dynamic_cast<TObject*>(findObject(scene, node));
      return object && call(function, *object);
    };
    return getMailbox().Deliver(runnable, wait);
  }

  /// As RunLocking, for a TObject. Data without a manager needs no lock.
  template <class TObject>
  bool runLocking(FunctionT<TObject> function, bool wait) const {
    if (!node_) return false;
    const auto find = [node = node_](KvD3DScene& scene) { return dynamic_cast<TObject*>(findObject(scene, node)); };
    const SLockingRunnable runnable{
        .mailbox = getMailbox(),
        .manager = {node_, node_->GetDataManager()},
        .isWanted = find,
        .work = [find, function = std::move(function)](KvD3DScene& scene) { function(scene, *find(scene)); }};
    return getMailbox().Deliver(runnable, wait);
  }

  /// Appends the object that `make` returns, invisible and named like the node, to the father's group or else to the
  /// top level group. False, with nothing made, when the node has no manager.
  bool create(const KvNodePtr& father, const std::function<std::unique_ptr<KvSceneObject>(KvSceneGraph&)>& make) const;
  /// The same for a TObject over the node; false also when the node's data is no TData.
  template <class TObject, class TData>
  bool createOver(const KvNodePtr& father) const {
    return hasData<TData>() && create(father, [this](KvSceneGraph&) { return std::make_unique<TObject>(node_); });
  }
  template <class TData>
  bool hasData() const {
    return node_ && node_->IsKindOfData<TData>();
  }

  const KvNodePtr& getNode() const { return node_; }

 private:
  KvNodePtr node_;
};

/// Ready-made functions for RunLocking, after the data of an object has changed. All begin with its Update and Init.
namespace KvMessageSceneObjectFunctions {
using Function = KvSceneObjectMessageWrapper::FunctionT<KvSceneObject>;

Function GetFunctionDefaultUpdateInitialize();
Function GetFunctionDefaultUpdateInitializeRender();
Function GetFunctionDefaultUpdateInitializeComputeBoundingBox();
Function GetFunctionDefaultUpdateInitializeComputeBoundingBoxInitializeRender();
Function GetFunctionDefaultUpdateInitializeComputeBoundingSphere();
}  // namespace KvMessageSceneObjectFunctions
