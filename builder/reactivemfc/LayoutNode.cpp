#include "builder/reactivemfc/LayoutNode.h"

#include <algorithm>

namespace ReactiveMFC {

CLayoutNode::CLayoutNode(EKind kind, CLayoutNode* parent) : Kind(kind), Parent(parent) {
  if (kind != Item) Width.Mode = Height.Mode = Fit;
}

void CLayoutNode::Measure() {
  for (const auto& child : Children) child->Measure();
  measureAxis(&CLayoutNode::Width, Kind == Horizontal);
  measureAxis(&CLayoutNode::Height, Kind == Vertical);
}

void CLayoutNode::measureAxis(SAxis CLayoutNode::* axis, bool isAlong) {
  SAxis& own = this->*axis;
  own.ContentMinSize = own.ContentWeight = own.ContentLeast = 0;
  for (const auto& child : Children) {
    if (!child->IsVisible) continue;
    const SAxis& other = (*child).*axis;
    if (isAlong) {
      own.ContentMinSize += other.MinSize;
      own.ContentWeight += other.Weight;
      own.ContentLeast += other.Least;
    } else {
      own.ContentMinSize = std::max(own.ContentMinSize, other.MinSize);
      own.ContentWeight = std::max(own.ContentWeight, other.Weight);
      own.ContentLeast = std::max(own.ContentLeast, other.Least);
    }
  }
  if (Kind == Item) own.ContentMinSize = own.ContentLeast = own.Content;
  own.MinSize = own.MarginBefore + own.MarginAfter;
  own.Weight = 0;
  switch (own.Mode) {
    case Fit:
      own.MinSize += own.ContentMinSize;
      own.Weight = own.ContentWeight > 0 ? 100 : 0;
      break;
    case Fixed:
      own.MinSize += own.Value;
      break;
    case Stretch:
      own.Weight = own.Value;
      break;
  }
  own.Least = own.Mode == Fixed ? own.MinSize : own.MarginBefore + own.MarginAfter + own.ContentLeast;
}

namespace {

/// A part of one axis.
struct SSpan {
  int begin, size;
};

/// Where a node stands that does not stretch. The position is 0 at the beginning, 1 in the middle, 2 at the end.
SSpan Align(SSpan place, const CLayoutNode::SAxis& axis, int position) {
  if (axis.Weight > 0) return place;
  const int end = place.begin + place.size;
  if (position == 1) place.begin = (place.begin + end) / 2 - axis.MinSize / 2;
  if (position == 2) place.begin = end - axis.MinSize;
  return {place.begin, axis.MinSize};
}

SSpan RemoveMargins(SSpan place, const CLayoutNode::SAxis& axis) {
  return {place.begin + axis.MarginBefore, place.size - axis.MarginBefore - axis.MarginAfter};
}

}  // namespace

void CLayoutNode::Arrange(const QRect& place) {
  const int column = static_cast<int>(Alignment) % 3, row = static_cast<int>(Alignment) / 3;
  const SSpan x = RemoveMargins(Align({place.x(), place.width()}, Width, column), Width);
  const SSpan y = RemoveMargins(Align({place.y(), place.height()}, Height, row), Height);
  Rect = QRect(x.begin, y.begin, x.size, y.size);

  const bool isRow = Kind == Horizontal;
  const SAxis& along = isRow ? Width : Height;
  int extra = std::max(0, (isRow ? x.size : y.size) - along.ContentMinSize);
  int remainingWeight = along.ContentWeight;
  int position = isRow ? x.begin : y.begin;
  for (const auto& child : Children) {
    if (!child->IsVisible) continue;
    const SAxis& axis = isRow ? child->Width : child->Height;
    int size = axis.MinSize;
    if (remainingWeight > 0) {
      // What division leaves over goes on to the next ones, so that nothing is left at the end.
      const int share = static_cast<int>(int64_t(extra) * axis.Weight / remainingWeight);
      remainingWeight -= axis.Weight;
      extra -= share;
      size += share;
    }
    child->Arrange(isRow ? QRect(position, y.begin, size, y.size) : QRect(x.begin, position, x.size, size));
    position += size;
  }
}

}  // namespace ReactiveMFC
