#pragma once

#include <QPoint>
#include <QUuid>
#include <functional>
#include <memory>
#include <optional>

#include "foundation/base/Observable.h"
#include "interaction/ViewMode.h"

class CPlatform3DScene;
class KvCamera;
class KvGroupObject;
class KvPickInfo;
struct KvRay;
class KvSceneObject;

/// Base of the view modes that work on the models of a platform scene. They refuse to start in any other scene.
class CVMPlatformTool : public KvViewMode, private KvObserver {
 protected:
  /// Valid until the scene picks again or changes.
  struct SModelHit {
    QUuid model;
    KvSceneObject* object;
    const KvPickInfo* info;
  };

  explicit CVMPlatformTool(KvViewModeManager& manager);

  int onInit() override;
  int onExit(int result) override;
  /// Before each picture, to bring the markers up to date. An action may be running meanwhile on another thread: read
  /// the scene, not the state.
  virtual void updateMarkers() {}

  CPlatform3DScene& getScene() const;
  const KvCamera& getCamera() const;
  KvRay getPickRay(QPoint point) const;  ///< in the world
  /// For what the tool draws; removed with all its members when the tool stops.
  KvGroupObject& addMarkerGroup(const QString& name);

  /// The nearest model under the point.
  std::optional<SModelHit> pickModel(QPoint point) const;
  /// Dispatches the selection of this model and those linked with it; of none for the invalid id.
  void selectOnly(const QUuid& model) const;
  /// Calls the function when the actions dispatched so far have run, unless the tool is destroyed by then.
  void afterActions(std::function<void()> function) const;

 private:
  void Update(KvObservable& sender, EMessage message, void* data) override;

  KvObservablePointerWeak<KvGroupObject> markers_;
  const std::shared_ptr<void> lifetime_ = std::make_shared<char>();
};
