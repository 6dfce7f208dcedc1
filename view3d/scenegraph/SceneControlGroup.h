#pragma once

#include <memory>
#include <vector>

#include "view3d/scenegraph/SceneControl.h"

/// Overlay controls that move, hide and go together. The group owns them and has no area of its own.
///
/// Higher z-indices are drawn over lower ones and asked first for the mouse; among equal ones, those added earlier.
class KvSceneControlGroup : public KvSceneControl {
 public:
  static const CbRTTI RTTI;

  ~KvSceneControlGroup() override;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  template <class T>
  T& AddControl(std::unique_ptr<T> control) {
    T& added = *control;
    add(std::move(control));
    return added;
  }
  /// Gives the control back, released; null when it is no member. Dropping the result deletes it.
  std::unique_ptr<KvSceneControl> RemoveControl(KvSceneControl& control);
  void RemoveAndDeleteAllControls();
  const std::vector<KvSceneControl*>& GetChildList() const { return controls_; }  ///< the front-most first
  bool Exists(const KvSceneControl& control) const override;

  KvSceneControl* IsOverControl(const QPoint& point) override;

  void SetSceneGraph(KvSceneGraph* graph) override;
  int32_t Init(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  void OnBeforeResizeBuffers(Graphics::CDevice& device) override;
  int32_t Release() override;

  void Update(KvObservable& sender, EMessage message, void* data) override;
  using KvSceneControl::Update;

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  void onChildDestroyed(KvSceneControl& child) override { unlink(child); }

 private:
  void add(std::unique_ptr<KvSceneControl> control);
  void insertSorted(KvSceneControl& control);
  void unlink(KvSceneControl& control);

  std::vector<KvSceneControl*> controls_;
};
