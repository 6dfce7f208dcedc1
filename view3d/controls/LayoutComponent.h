#pragma once

#include <QMargins>
#include <QPoint>
#include <QSize>
#include <cstdint>

#include "view3d/scenegraph/SceneControl.h"

/// A place in a layout of scene controls: one control, or a box of further components. Its position and size are those
/// of its control, which it does not own; once that is destroyed it takes no room.
class KvLayoutComponent : public IObject {
 public:
  /// The flags: in which directions it takes a share of the room that is left in its box.
  static constexpr uint32_t c_growWidth = 0x10, c_growHeight = 0x20;

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvLayoutComponent(const KvLayoutComponent&) = delete;
  KvLayoutComponent& operator=(const KvLayoutComponent&) = delete;

  uint32_t GetFlags() const { return flags_; }
  void SetFlags(uint32_t flags) { flags_ = flags; }
  const QSize& GetMinSize() const { return minSize_; }
  void SetMinSize(const QSize& size) { minSize_ = size; }
  const QMargins& GetMargin() const { return margin_; }  ///< kept free around it
  void SetMargin(const QMargins& margin) { margin_ = margin; }

  virtual KvSceneControl* GetSceneControl() const { return control_.Get(); }  ///< may be null
  QPoint GetPosition() const;
  void SetPosition(const QPoint& position);
  QSize GetSize() const;
  virtual void SetSize(const QSize& size);

  // The three passes of KvLayoutManager::Recalculate

  virtual void CalculateMinSize() {}  ///< from the leaves up
  virtual void CalculateGrow() {}     ///< sizes, from the root down
  virtual void CalculateContent() {}  ///< positions

 protected:
  KvLayoutComponent() = default;
  void setControl(KvSceneControl& control) { control_ = &control; }

 private:
  KvObservablePointerWeak<KvSceneControl> control_;
  uint32_t flags_ = 0;
  QSize minSize_{-1, -1};
  QMargins margin_;
};

/// One control in a layout. It never becomes smaller than its minimum size.
///
/// That is the size which the control had when it was set, and Recalculate does not measure it anew. A label that sizes
/// to its text has not done so before its first picture: give it its size first, or set the minimum size, and do so
/// again after a change of the text. Else it is drawn over its neighbours.
class KvLayoutControl : public KvLayoutComponent {
 public:
  static constexpr QMargins c_defaultMargin{2, 2, 2, 2};

  static const CbRTTI RTTI;

  explicit KvLayoutControl(KvSceneControl& control);
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetSceneControl(KvSceneControl& control);  ///< its size becomes the minimum size
  void SetSize(const QSize& size) override { KvLayoutComponent::SetSize(size.expandedTo(GetMinSize())); }
};
