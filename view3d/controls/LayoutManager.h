#pragma once

#include <memory>

#include "view3d/controls/LayoutBox.h"

/// Arranges scene controls in nested boxes, below a root box that runs from top to bottom.
///
///     KvLayoutManager layout;
///     layout.SetSceneGraph(graph);
///     KvLayoutStaticHandle(layout.GetRootBox().AddControl(std::move(label))).GrowWidth().TextColor(color);
///     layout.Recalculate();  // after each change: nothing is laid out by itself
///
/// Its controls go with it or with the scene graph, whichever goes first.
class KvLayoutManager : public IObject {
 public:
  static const CbRTTI RTTI;

  KvLayoutManager();
  ~KvLayoutManager() override;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetSceneGraph(KvSceneGraph& graph);  ///< the controls are shown there, and no longer in another one
  KvLayoutBox& GetRootBox() { return root_; }

  QPoint GetPosition() const { return root_.GetPosition(); }
  void SetPosition(const QPoint& position) { root_.SetPosition(position); }
  /// The room for the next Recalculate, which makes it the size of the content.
  const QSize& GetSize() const { return size_; }
  void SetSize(const QSize& size) { size_ = size; }

  void Recalculate();
  void Reset();  ///< destroys all components with their controls

 private:
  std::unique_ptr<KvSceneControl> takeGroup();

  std::unique_ptr<KvSceneControlGroup> groupInNoGraph_;
  KvLayoutBox root_;
  QSize size_{0, 0};
};
