#pragma once

#include <QObject>
#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "foundation/base/Observable.h"

class KvD3DScene;
class KvSceneObject;

/// Links scenes to the inspection tool Lomarek, which listens on a port of this machine: the tool sees a scene's tree,
/// hears of changed groups, and can load single elements. Nothing is opened before OnSceneConnect, and only to the
/// loopback address.
///
/// It lives on the scenes' thread and answers from that thread's event loop. It never waits for the tool to read.
///
/// Numbers are u32 and texts as in CbStreamWriteBinary. A path is its length, 0 for the scene, 0 for the top level
/// group or 1 for the view group, and then the index in each group. A record is a path, a name and a kind.
///
///     to the tool    1 end   2 element: class name, path, stored form
///                    3 structure: count, records depth first   4 group changed: count, records from the group down
///     from the tool  1 end   5 load: path   6 refresh
class KvSceneDocking : public KvObserver {
 public:
  static constexpr int64_t c_connected = 0, c_failed = 1;

  /// The patience is how long OnSceneConnect waits for a tool that is still starting.
  explicit KvSceneDocking(std::chrono::milliseconds patience = std::chrono::seconds(4));
  ~KvSceneDocking() override;  ///< tells every tool that the link ends
  KvSceneDocking(const KvSceneDocking&) = delete;
  KvSceneDocking& operator=(const KvSceneDocking&) = delete;

  /// Connects and sends the structure; a failure is shown by the scene's message displayer. A port that is linked
  /// already is connected anew for this scene, without waiting, and gets the structure when its tool asks.
  int64_t OnSceneConnect(uint16_t port, KvD3DScene& scene);

  // These ignore a port that is not linked. A link also ends when the tool ends it and when its scene goes.

  void OnDisconnect(uint16_t port);
  void OnWantRefresh(uint16_t port);
  void OnWantLoad(uint16_t port);  ///< takes the tool's next numbers as a path, and answers with that element

  /// Sends the object to all tools that show its scene. False when it lies in no root group or a tool did not get it.
  bool InspectObject(const KvSceneObject& object);

  void Update(KvObservable& sender, EMessage message, void* data) override;

 private:
  class CLink;

  std::shared_ptr<CLink> findLink(uint16_t port);
  std::vector<std::shared_ptr<CLink>> findLinks(const KvObservable& graph) const;

  std::chrono::milliseconds patience_;
  QObject sockets_;  // their parent: one that is closed from its own signal is deleted later, at the latest with this
  std::map<uint16_t, std::shared_ptr<CLink>> links_;
};
