#include "builder/reactivemfc/LayoutNode.h"

#include <gtest/gtest.h>

using namespace ReactiveMFC;

namespace {

CLayoutNode& Add(CLayoutNode& group, CLayoutNode::EKind kind = CLayoutNode::Item) {
  return *group.Children.emplace_back(std::make_unique<CLayoutNode>(kind, &group));
}

void SetFixed(CLayoutNode::SAxis& axis, int size) {
  axis.Mode = CLayoutNode::Fixed;
  axis.Value = size;
}

void Arrange(CLayoutNode& root, const QRect& place) {
  root.Alignment = EAlignment::TopLeft;
  root.Measure();
  root.Arrange(place);
}

}  // namespace

TEST(LayoutNode, StretchingChildrenFillTheirGroupExactly) {
  struct {
    std::vector<int> weights;
    int space;
    std::vector<int> heights;
  } const cases[] = {
      {{100, 100}, 101, {50, 51}},
      {{1, 1, 1}, 2, {0, 1, 1}},
      {{67, 33}, 300, {201, 99}},
      {{70, 30}, 99'999, {69'999, 30'000}},
  };
  for (const auto& row : cases) {
    CLayoutNode root(CLayoutNode::Vertical);
    for (const int weight : row.weights) Add(root).Height.Value = weight;
    Arrange(root, {0, 0, 10, row.space});
    std::vector<int> heights;
    for (const auto& child : root.Children) heights.push_back(child->Rect.height());
    EXPECT_EQ(heights, row.heights);
    EXPECT_EQ(root.Children.back()->Rect.bottom() + 1, row.space);
  }
}

TEST(LayoutNode, AlignmentPlacesWhatDoesNotStretch) {
  const std::pair<EAlignment, QPoint> cases[] = {{EAlignment::TopLeft, {0, 0}},
                                                 {EAlignment::Center, {60, 30}},
                                                 {EAlignment::TopRight, {120, 0}},
                                                 {EAlignment::BottomRight, {120, 60}},
                                                 {EAlignment::MiddleLeft, {0, 30}}};
  for (const auto& [alignment, place] : cases) {
    CLayoutNode root(CLayoutNode::Horizontal);
    CLayoutNode& column = Add(root, CLayoutNode::Vertical);
    column.Width.Mode = column.Height.Mode = CLayoutNode::Stretch;
    CLayoutNode& item = Add(root);
    item.Width.Value = 0;
    SetFixed(item.Height, 40);
    CLayoutNode& inside = Add(column);
    SetFixed(inside.Width, 80);
    inside.Height.Value = 100;
    Arrange(root, {0, 0, 200, 100});
    EXPECT_EQ(inside.Rect.x(), 60) << "the default is the middle";

    CLayoutNode single(CLayoutNode::Item);
    SetFixed(single.Width, 80);
    SetFixed(single.Height, 40);
    single.Alignment = alignment;
    single.Measure();
    single.Arrange({0, 0, 200, 100});
    EXPECT_EQ(single.Rect.topLeft(), place) << static_cast<int>(alignment);
  }
}

TEST(LayoutNode, MarginsMayBeNegativeAndTooLittleSpaceKeepsMinimumSizes) {
  CLayoutNode root(CLayoutNode::Vertical);
  root.Width.MarginBefore = root.Width.MarginAfter = 6;
  CLayoutNode& caption = Add(root);
  SetFixed(caption.Height, 20);
  caption.Width.MarginBefore = -4;
  caption.Width.MarginAfter = 4;
  CLayoutNode& field = Add(root);
  SetFixed(field.Height, 24);
  Arrange(root, {0, 0, 100, 30});
  EXPECT_EQ(caption.Rect, QRect(2, 0, 88 + 4 - 4, 20)) << "begins before its group";
  EXPECT_EQ(field.Rect, QRect(6, 20, 88, 24)) << "past the end, but whole";
}

TEST(LayoutNode, HiddenGroupsTakeNoPlaceAndFittingGroupsAroundStretchingOnesStretch) {
  CLayoutNode root(CLayoutNode::Vertical);
  CLayoutNode& hidden = Add(root, CLayoutNode::Vertical);
  SetFixed(Add(hidden).Height, 50);
  hidden.Height.MarginAfter = 12;
  hidden.IsVisible = false;
  CLayoutNode& section = Add(root, CLayoutNode::Vertical);
  SetFixed(Add(section).Height, 20);
  Add(section).Height.Value = 7;
  Arrange(root, {0, 0, 100, 200});
  EXPECT_EQ(section.Rect, QRect(0, 0, 100, 200));
  EXPECT_EQ(section.Height.Weight, 100);

  CLayoutNode fixed(CLayoutNode::Vertical);
  SetFixed(Add(fixed).Height, 20);
  SetFixed(fixed.Children[0]->Width, 30);
  Arrange(fixed, {5, 5, 500, 500});
  EXPECT_EQ(fixed.Rect, QRect(5, 5, 30, 20)) << "shrinks to what it needs";
}
