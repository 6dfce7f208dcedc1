#include <gtest/gtest.h>

#include <QRect>
#include <optional>
#include <random>

#include "view3d/controls/LayoutHandles.h"
#include "view3d/controls/LayoutManager.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

template <class T = KvSceneControl>
KvLayoutControl& Add(KvLayoutBox& box, int width, int height) {
  auto control = std::make_unique<T>();
  control->SetSize(width, height);
  return box.AddControl(std::move(control));
}

QRect GetPlace(const KvLayoutComponent& component) { return {component.GetPosition(), component.GetSize()}; }

void FillAtRandom(KvLayoutBox& box, std::mt19937& random, int depth) {
  const auto upTo = [&](int most) { return static_cast<int>(random() % static_cast<uint32_t>(most + 1)); };
  box.SetBoxFlags(random() & 0xF1);
  for (int count = 1 + upTo(3); count > 0; --count) {
    KvLayoutBox* const inner = depth > 0 && upTo(2) == 0 ? &box.AddBox() : nullptr;
    if (inner) FillAtRandom(*inner, random, depth - 1);
    KvLayoutComponent& component =
        inner ? *inner : static_cast<KvLayoutComponent&>(Add(box, 1 + upTo(60), 1 + upTo(30)));
    component.SetFlags(random() & 0x30);
    component.SetMargin({upTo(3), upTo(3), upTo(3), upTo(3)});
  }
}

void ExpectTidy(const KvLayoutBox& box, const QSize& size) {
  const bool isVertical = box.GetBoxFlags() & KvLayoutBox::c_topToBottom;
  QRect taken;
  for (const auto& component : box.GetComponents()) {
    const QRect outer = GetPlace(*component).marginsAdded(component->GetMargin());
    EXPECT_TRUE(QRect({}, size).contains(outer));
    EXPECT_FALSE(taken.intersects(outer));
    EXPECT_EQ(component->GetSize().expandedTo(component->GetMinSize()), component->GetSize());
    taken |= outer;
    if (const auto* inner = dynamic_cast<const KvLayoutBox*>(component.get())) ExpectTidy(*inner, inner->GetSize());
  }
  for (const auto& component : box.GetComponents()) {
    const QSize outer = component->GetSize().grownBy(component->GetMargin());
    const QSize filled = isVertical ? QSize(outer.width(), taken.height()) : QSize(taken.width(), outer.height());
    EXPECT_TRUE(!(component->GetFlags() & KvLayoutComponent::c_growWidth) || filled.width() == size.width());
    EXPECT_TRUE(!(component->GetFlags() & KvLayoutComponent::c_growHeight) || filled.height() == size.height());
  }
}

}  // namespace

TEST(Layout, StacksControlsWithTheirMargins) {
  KvLayoutManager layout;
  const KvLayoutControl &first = Add(layout.GetRootBox(), 100, 20), &second = Add(layout.GetRootBox(), 60, 30);
  layout.Recalculate();
  EXPECT_EQ(layout.GetSize(), QSize(104, 58));
  EXPECT_EQ(GetPlace(first), QRect(2, 2, 100, 20));
  EXPECT_EQ(GetPlace(second), QRect(2, 26, 60, 30));

  KvLayoutBoxHandle(layout.GetRootBox()).AlignRight().AlignCenter().AlignBottom();  // which also turns it
  layout.SetSize({301, 40});
  layout.Recalculate();
  EXPECT_EQ(first.GetPosition(), QPoint((301 - 168) / 2 + 2, 40 - 34 + 2));
  EXPECT_EQ(second.GetPosition(), first.GetPosition() + QPoint(104, 0));
}

TEST(Layout, GrowersShareWhatIsLeftByTheirSizes) {
  KvLayoutManager layout;
  KvLayoutBox& row = layout.GetRootBox().AddBox();
  KvLayoutBoxHandle(row).Grow();
  KvLayoutControl &fixed = Add(row, 46, 10), &small = Add(row, 46, 10), &large = Add(row, 96, 10);
  KvLayoutControlHandle(small).GrowWidth();
  KvLayoutControlHandle(large).Grow();
  layout.SetSize({300, 80});
  layout.Recalculate();
  EXPECT_EQ(GetPlace(fixed), QRect(2, 2, 46, 10));
  EXPECT_EQ(GetPlace(small), QRect(52, 2, 46 + 33, 10));
  EXPECT_EQ(GetPlace(large), QRect(135, 2, 96 + 67, 76));
}

TEST(Layout, RandomTreesHaveNoOverlapAndTheirGrowersFillThem) {
  for (uint32_t seed = 0; seed < 300 && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    KvLayoutManager layout;
    FillAtRandom(layout.GetRootBox(), random, 3);
    layout.GetRootBox().CalculateMinSize();
    const QSize size = layout.GetRootBox().GetMinSize() + QSize(seed % 3 * 37, seed % 5 * 23);
    layout.SetSize(size);
    layout.Recalculate();
    ExpectTidy(layout.GetRootBox(), size);
  }
}

TEST(Layout, ItsControlsGoOnceWithWhateverGoesFirst) {
  for (const bool graphFirst : {true, false}) {
    std::optional<KvSceneGraph> graph(std::in_place);
    std::optional<KvLayoutManager> layout(std::in_place);
    layout->SetSceneGraph(*graph);
    KvLayoutBox& root = layout->GetRootBox();
    KvLayoutBox& inner = root.AddBox().AddBox();
    KvLayoutControl& removed = Add(inner, 10, 10);
    const KvObservablePointerWeak<KvSceneControl> inInner = Add(inner, 10, 10).GetSceneControl();
    const KvObservablePointerWeak<KvSceneControl> last = Add(root, 30, 30).GetSceneControl();
    EXPECT_EQ(root.RemoveComponent(removed)->GetSize(), QSize(10, 10));
    EXPECT_TRUE(root.RemoveComponent(inner));
    EXPECT_FALSE(inInner || root.RemoveComponent(root));
    delete Add(root, 99, 99).GetSceneControl();
    layout->Recalculate();
    EXPECT_EQ(layout->GetSize(), QSize(34, 34));

    if (graphFirst) {
      graph.reset();
      layout->Recalculate();
    } else {
      layout.reset();
      EXPECT_TRUE(graph->GetSceneControlObjects().GetChildList().empty());
    }
    EXPECT_FALSE(last);
  }
}

TEST(LayoutHandles, BoundOnesWriteThroughAndUnboundOnesKeepTheirValues) {
  KvLayoutManager layout;
  KvLayoutControl& component = Add<KvSceneControlRadioButton>(layout.GetRootBox(), 40, 10);
  auto& button = dynamic_cast<KvSceneControlRadioButton&>(*component.GetSceneControl());
  KvLayoutRadioButtonHandle bound(component), unbound;
  EXPECT_EQ(unbound.GetTextColor(), KvColorRGBA::c_WHITESMOKE);
  EXPECT_EQ(unbound.GetColor(), KvColorRGBA::c_LIGHTGRAY);
  for (KvLayoutRadioButtonHandle* handle : {&bound, &unbound}) {
    handle->GrowWidth().GrowHeight().MinWidth(50).MarginTop(9).Check().TextOffset({3, 4}).Color(KvColorRGBA::c_RED);
    EXPECT_TRUE(handle->IsChecked());
    EXPECT_EQ(handle->GetMargin(), QMargins(2, 9, 2, 2));
  }
  EXPECT_EQ(unbound.GetMinSize(), QSize(50, -1));
  EXPECT_EQ(component.GetMinSize(), QSize(50, 10));
  EXPECT_EQ(component.GetFlags(), KvLayoutComponent::c_growHeight);
  EXPECT_TRUE(button.IsChecked() && button.GetTextOffset() == QPoint(3, 4) && button.GetColor() == KvColorRGBA::c_RED);
  button.SetDisabled(true);
  EXPECT_TRUE(bound.IsDisabled());

  KvLayoutControl& slider = Add<KvSceneControlSlider>(layout.GetRootBox(), 40, 10);
  dynamic_cast<KvSceneControlSlider&>(*slider.GetSceneControl())
      .SetSliderHandle(std::make_unique<KvSceneControlButton>());
  KvLayoutSliderHandle(slider).HandleColor(KvColorRGBA::c_GOLD);
  EXPECT_EQ(KvLayoutSliderHandle(slider).GetHandleColor(), KvColorRGBA::c_GOLD);
  EXPECT_THROW(KvLayoutStaticHandle(slider).TextColor({}), std::bad_cast);
}
