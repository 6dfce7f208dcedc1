#pragma once

#include <type_traits>

#include "foundation/base/RTTI.h"
#include "view3d/messages/SceneMessageHandler.h"

/// Base of the values through which a thread works on a scene that it does not own.
///
/// Unless it says otherwise, an operation returns when the scene's thread has done it, and throws what was thrown
/// there. One wrapper may be used by several threads at once. After its handler or scene has gone it does nothing and
/// answers false.
class KvSceneMessageWrapper : public IObject {
 public:
  static const CbRTTI RTTI;

  explicit KvSceneMessageWrapper(const KvSceneMessageHandler& handler) : mailbox_(handler.GetSceneMailbox()) {}
  const CbRTTI& GetRTTI() const override { return RTTI; }

 protected:
  const CSceneMailbox& getMailbox() const { return mailbox_; }

  /// Calls the function with the scene, on the scene's thread. One without a result counts as done.
  template <class Function>
  bool send(const Function& function) const {
    return mailbox_.Send([&](KvD3DScene& scene) { return call(function, scene); });
  }
  template <class Function, class Argument>
  static bool call(const Function& function, Argument& argument) {
    if constexpr (std::is_void_v<decltype(function(argument))>) {
      function(argument);
      return true;
    } else {
      return function(argument);
    }
  }

 private:
  CSceneMailbox mailbox_;
};
