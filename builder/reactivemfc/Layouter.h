#pragma once

#include <QLayout>
#include <memory>
#include <vector>

#include "builder/reactivemfc/LayoutNode.h"

namespace ReactiveMFC {

// The same margins and gaps in all windows.
inline constexpr QMargins LayoutPageMargins{6, 6, 6, 6};       // around a page or dialog
inline constexpr QMargins LayoutSheetMargins{10, 10, 10, 10};  // around the frame of a sheet
inline constexpr QMargins LayoutSectionSpacing{0, 0, 0, 12};   // below a section
inline constexpr QMargins LayoutCaptionMargins{8, 6, 8, 0};    // around a captioned field
inline constexpr QMargins LayoutFieldMargins{-4, 0, 4, 0};     // of a caption: its text begins where the field begins
inline constexpr QMargins LayoutHorizontalGap{8, 0, 0, 0};     // before the next control in a row
inline constexpr QMargins LayoutVerticalGap{0, 8, 0, 0};       // above the next button in a column
inline constexpr QMargins LayoutSmallVerticalGap{0, 4, 0, 0};  // above the next control in a pane
inline constexpr QMargins LayoutButtonMargins{0, 0, 8, 6};     // of the buttons below captioned fields
inline constexpr QMargins LayoutIndentMargins{16, 0, 16, 0};   // of what depends on the control above it
inline constexpr QMargins LayoutLeftIndent{16, 0, 0, 0};
inline constexpr QMargins LayoutTopIndent{0, 16, 0, 0};
inline constexpr int c_textPadding = 4;  // between a text and the edge of its control

/// Places the windows of a page, pane or dialog: a tree of vertical and horizontal groups, written down once.
///
///     CLayouter& layout = *new CLayouter(this);
///     layout.Add(toolBar);
///     layout.BeginHorizontal().SetMargins(LayoutCaptionMargins);
///     layout.Add(list);
///     layout.Add(preview).SetStretchWidth(30);
///     layout.End();
///
/// Windows keep the size they prefer where their size policy asks for it (edits, buttons and labels their height) and
/// stretch otherwise. Whoever is hidden takes no place, and no margins of a group that holds nothing else; showing it
/// again is enough. Most windows are written with `CForm`, which does all this.
class CLayouter : public QLayout {
 public:
  explicit CLayouter(QWidget* host);
  ~CLayouter() override;

  /// Forgets the layout, not the windows.
  CLayouter& Begin();
  CLayouter& BeginVertical() { return beginGroup(CLayoutNode::Vertical); }
  CLayouter& BeginHorizontal() { return beginGroup(CLayoutNode::Horizontal); }
  CLayouter& End();
  CLayouter& Add(QWidget* window);  // null adds nothing
  CLayouter& AddSpacer();
  /// A frame or background behind the whole group that is open.
  CLayouter& SetGroupWindow(QWidget* window);

  // These concern what was just added, opened or closed.
  CLayouter& SetFixedWidth(int width);
  CLayouter& SetFixedHeight(int height);
  CLayouter& SetFixedSize(const QSize& size);
  CLayouter& SetFit();  // as small as its content allows, both ways
  CLayouter& SetStretchWidth(int weight);
  CLayouter& SetStretchHeight(int weight);
  CLayouter& SetStretch(int horizontalWeight, int verticalWeight);
  CLayouter& SetMargins(const QMargins& margins);
  CLayouter& SetAlignment(EAlignment alignment);
  CLayouter& SetVisible(bool isVisible);  // with all that is in it

  /// Places everything now. Otherwise that happens before the next painting.
  void Apply() { activate(); }
  /// What the layout occupies, margins included.
  QRect GetOuterRect() const;

  void addItem(QLayoutItem* item) override;
  int count() const override { return static_cast<int>(places_.size()); }
  QLayoutItem* itemAt(int index) const override;
  QLayoutItem* takeAt(int index) override;
  void invalidate() override;
  QSize minimumSize() const override;
  QSize sizeHint() const override { return minimumSize(); }
  Qt::Orientations expandingDirections() const override;
  void setGeometry(const QRect& rect) override;

 private:
  struct SPlace {
    std::unique_ptr<QLayoutItem> item;
    CLayoutNode* node;
  };

  CLayouter& beginGroup(CLayoutNode::EKind kind);
  CLayouter& addNode(CLayoutNode::EKind kind);
  void addWindow(QWidget* window, CLayoutNode* node);
  void measure() const;

  std::unique_ptr<CLayoutNode> root_;
  CLayoutNode* group_ = nullptr;  // where the next one goes
  CLayoutNode* last_ = nullptr;   // what the setters change
  std::vector<SPlace> places_;
  mutable bool isMeasured_ = false;
};

/// Dialog units follow the font: quarters of a letter's width, eighths of its height.
QSize MapDialogUnits(const QSize& size, const QWidget& window);

/// The least size of whatever is clicked.
inline QSize GetMinimumButtonSize(const QWidget& window) { return MapDialogUnits({50, 14}, window); }

/// Makes the window exactly as large as its layout needs it.
void FitWindowToLayout(QWidget& window);

}  // namespace ReactiveMFC
