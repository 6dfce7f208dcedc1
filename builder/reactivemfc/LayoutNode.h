#pragma once

#include <QMargins>
#include <QRect>
#include <memory>
#include <vector>

namespace ReactiveMFC {

/// Where something stands in a place that is larger than itself, row by row.
enum class EAlignment {
  TopLeft,
  TopCenter,
  TopRight,
  MiddleLeft,
  Center,
  MiddleRight,
  BottomLeft,
  BottomCenter,
  BottomRight
};

/// A rectangle of a layout: an item, or a group that divides its place among its children. Whole pixels only, and the
/// children of a stretching group fill it exactly.
///
/// Knows no windows: `CLayouter` fills in what they want to be and places them afterwards.
class CLayoutNode {
 public:
  enum EKind { Vertical, Horizontal, Item };
  enum EMode {
    Fit,      // as large as the content; a group that holds anything stretchable stretches too
    Fixed,    // `Value` pixels
    Stretch,  // takes part of the space that is left, by the weight `Value`
  };

  struct SAxis {
    EMode Mode = Stretch;
    int Value = 100;
    int Content = 0;  // what an item wants to have for `Fit`, and what it can do with for `Stretch`
    int MarginBefore = 0, MarginAfter = 0;

    int MinSize = 0, Weight = 0;                // with margins; filled in by `Measure`
    int ContentMinSize = 0, ContentWeight = 0;  // of all visible children together
    int Least = 0, ContentLeast = 0;            // below this, something stretchable becomes useless
  };

  explicit CLayoutNode(EKind kind, CLayoutNode* parent = nullptr);

  /// For the whole tree, from below.
  void Measure();
  /// For the whole tree, from above. After `Measure`.
  void Arrange(const QRect& place);

  const EKind Kind;
  CLayoutNode* const Parent;
  std::vector<std::unique_ptr<CLayoutNode>> Children;

  SAxis Width, Height;
  EAlignment Alignment = EAlignment::Center;  // where it stands when it does not stretch
  bool IsVisible = true;                      // hidden nodes take no place, nor does anything in them
  QRect Rect;                                 // without margins; filled in by `Arrange`

 private:
  void measureAxis(SAxis CLayoutNode::* axis, bool isAlong);
};

}  // namespace ReactiveMFC
