#include "view3d/controls/LayoutBox.h"

#include <algorithm>
#include <functional>
#include <utility>

const CbRTTI KvLayoutBox::RTTI{"KvLayoutBox", {&KvLayoutComponent::RTTI}};

KvSceneControlGroup* KvLayoutBox::GetSceneControl() const {
  return static_cast<KvSceneControlGroup*>(KvLayoutComponent::GetSceneControl());
}

// Content

template <class TComponent, class TControl>
TComponent& KvLayoutBox::add(std::unique_ptr<TControl> control) {
  if (!GetSceneControl()) throw CbException("The group of the layout does not exist any more.");
  auto component = std::make_unique<TComponent>(GetSceneControl()->AddControl(std::move(control)));
  TComponent& added = *component;
  components_.push_back(std::move(component));
  return added;
}

KvLayoutControl& KvLayoutBox::AddControl(std::unique_ptr<KvSceneControl> control) {
  return add<KvLayoutControl>(std::move(control));
}

KvLayoutBox& KvLayoutBox::AddBox(std::unique_ptr<KvSceneControlGroup> group) {
  return add<KvLayoutBox>(std::move(group));
}

std::unique_ptr<KvSceneControl> KvLayoutBox::RemoveComponent(KvLayoutComponent& component) {
  const auto own = std::ranges::find_if(components_, [&](const auto& each) { return each.get() == &component; });
  if (own != components_.end()) {
    KvSceneControl* const control = component.GetSceneControl();
    components_.erase(own);
    return control && GetSceneControl() ? GetSceneControl()->RemoveControl(*control) : nullptr;
  }
  for (const auto& each : components_) {
    auto* const box = dynamic_cast<KvLayoutBox*>(each.get());
    if (auto removed = box ? box->RemoveComponent(component) : nullptr) return removed;
  }
  return nullptr;
}

void KvLayoutBox::RemoveAndDestroyAllComponents() {
  components_.clear();
  if (GetSceneControl()) GetSceneControl()->RemoveAndDeleteAllControls();
}

// The passes

template <class Getter>
QSize KvLayoutBox::getStackSize(Getter getSize) const {
  QSize stack(0, 0);
  for (const auto& component : components_) {
    const QSize outer = alongStack(std::invoke(getSize, *component).grownBy(component->GetMargin()));
    stack = {stack.width() + outer.width(), std::max(stack.height(), outer.height())};
  }
  return alongStack(stack);
}

void KvLayoutBox::CalculateMinSize() {
  std::erase_if(components_, [](const auto& component) { return !component->GetSceneControl(); });
  for (const auto& component : components_) component->CalculateMinSize();
  SetMinSize(getStackSize(&KvLayoutComponent::GetMinSize));
  SetSize(GetMinSize());
}

void KvLayoutBox::CalculateGrow() {
  const uint32_t growsAlong = isTopToBottom() ? c_growHeight : c_growWidth;
  const uint32_t growsAcross = isTopToBottom() ? c_growWidth : c_growHeight;
  const auto getOuterMinSize = [&](const KvLayoutComponent& component) {
    return alongStack(component.GetMinSize().grownBy(component.GetMargin()));
  };
  const QSize room = alongStack(GetSize());
  int64_t free = room.width(), weight = 0;
  for (const auto& component : components_) {
    free -= getOuterMinSize(*component).width();
    if (component->GetFlags() & growsAlong) weight += getOuterMinSize(*component).width();
  }

  // Each takes its share of what the earlier ones have left, so the last one gets the remainders of the divisions.
  for (const auto& component : components_) {
    QSize outer = getOuterMinSize(*component);
    if (component->GetFlags() & growsAlong) {
      const int64_t share = weight > 0 ? free * outer.width() / weight : free;
      free -= share;
      weight -= outer.width();
      outer.rwidth() += static_cast<int>(share);
    }
    if (component->GetFlags() & growsAcross) outer.setHeight(room.height());
    component->SetSize(alongStack(outer).shrunkBy(component->GetMargin()));
    component->CalculateGrow();
  }
}

void KvLayoutBox::CalculateContent() {
  contentSize_ = getStackSize(&KvLayoutComponent::GetSize);
  const QSize free = GetSize() - contentSize_;
  const auto align = [&](int room, uint32_t halfway, uint32_t atTheEnd) {
    return boxFlags_ & halfway ? room / 2 : boxFlags_ & atTheEnd ? room : 0;
  };
  QPoint corner(align(free.width(), c_alignCenter, c_alignRight), align(free.height(), c_alignMiddle, c_alignBottom));
  for (const auto& component : components_) {
    const QMargins& margin = component->GetMargin();
    component->SetPosition(corner + QPoint(margin.left(), margin.top()));
    component->CalculateContent();
    const QSize outer = component->GetSize().grownBy(margin);
    corner += isTopToBottom() ? QPoint(0, outer.height()) : QPoint(outer.width(), 0);
  }
}
