#pragma once

#include <memory>
#include <vector>

#include "view3d/controls/LayoutComponent.h"
#include "view3d/scenegraph/SceneControlGroup.h"

/// Stacks components from left to right or from top to bottom. It owns them; their controls belong to its group.
///
/// Along the stack, those that grow share the room that is left by their minimum sizes; across it they take all of the
/// box. The alignment moves the whole stack, not its components one by one.
class KvLayoutBox : public KvLayoutComponent {
 public:
  /// The box flags. Without any: from left to right, at the top left.
  static constexpr uint32_t c_topToBottom = 0x1, c_alignCenter = 0x10, c_alignRight = 0x20, c_alignMiddle = 0x40,
                            c_alignBottom = 0x80;

  static const CbRTTI RTTI;

  explicit KvLayoutBox(KvSceneControlGroup& group) { SetSceneControl(group); }
  ~KvLayoutBox() override { RemoveAndDestroyAllComponents(); }
  const CbRTTI& GetRTTI() const override { return RTTI; }

  uint32_t GetBoxFlags() const { return boxFlags_; }
  void SetBoxFlags(uint32_t flags) { boxFlags_ = flags; }
  KvSceneControlGroup* GetSceneControl() const override;
  void SetSceneControl(KvSceneControlGroup& group) { setControl(group); }

  /// Both throw CbException when the box's group has been destroyed.
  KvLayoutControl& AddControl(std::unique_ptr<KvSceneControl> control);
  KvLayoutBox& AddBox(std::unique_ptr<KvSceneControlGroup> group = std::make_unique<KvSceneControlGroup>());
  const std::vector<std::unique_ptr<KvLayoutComponent>>& GetComponents() const { return components_; }
  /// Destroys a component of this box or of one inside it, and gives its control back; of a box that is its emptied
  /// group. Null when there is no such component. Dropping the result deletes it.
  std::unique_ptr<KvSceneControl> RemoveComponent(KvLayoutComponent& component);
  void RemoveAndDestroyAllComponents();  ///< and all controls of its group

  const QSize& GetContentSize() const { return contentSize_; }  ///< of the stack with its margins, as last laid out

  void CalculateMinSize() override;
  void CalculateGrow() override;
  void CalculateContent() override;

 private:
  template <class TComponent, class TControl>
  TComponent& add(std::unique_ptr<TControl> control);
  template <class Getter>
  QSize getStackSize(Getter getSize) const;
  /// Exchanges width and height when the stack runs downwards: the width of the result lies along the stack.
  QSize alongStack(const QSize& size) const { return isTopToBottom() ? size.transposed() : size; }
  bool isTopToBottom() const { return boxFlags_ & c_topToBottom; }

  uint32_t boxFlags_ = 0;
  std::vector<std::unique_ptr<KvLayoutComponent>> components_;
  QSize contentSize_{0, 0};
};
