#pragma once

#include <exception>

class KvD3DSceneInteractive;
class KvViewModeManager;

/// A tool in a 3D scene: while it is active, it gets the input that it registered for.
///
/// Registered with the manager of its scene at construction, then started and stopped as often as one likes:
///
///     class CMeasure : public KvViewMode {
///      public:
///       explicit CMeasure(KvViewModeManager& manager) { manager.Register(*this); }
///      protected:
///       void registerEventHandlers() override {
///         getViewModeManager()->RegisterEventHandler(
///             KvMouseButtonRegistration{*this, EventManager::ClickLeft, [this](QPoint p) { return Measure(p); }});
///       }
///     };
///
/// The destructor stops and unregisters the mode. A class that overrides onSetActive or onExit calls unregister in its
/// own destructor, where they can still be reached.
class KvViewMode {
 public:
  KvViewMode() = default;
  virtual ~KvViewMode();
  KvViewMode(const KvViewMode&) = delete;
  KvViewMode& operator=(const KvViewMode&) = delete;

  bool IsActive() const;

 protected:
  friend class KvViewModeManager;

  virtual void registerEventHandlers() {}
  virtual int onInit() { return 1; }  ///< 0 refuses the start
  virtual int onExit(int result) { return result; }
  virtual void onBreak() {}  ///< a drag ended without its release
  virtual void onSetActive(bool) {}
  virtual void onException(std::exception_ptr exception);  ///< of a handler; writes to the error stream
  virtual int getPriority() const { return 0; }            ///< higher ones are asked first

  KvViewModeManager* getViewModeManager() const { return manager_; }  ///< null while it is not registered
  KvD3DSceneInteractive* getAssociatedScene() const;

  void unregister();  ///< stops the mode, too

 private:
  KvViewModeManager* manager_ = nullptr;
};
