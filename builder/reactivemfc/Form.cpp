#include "builder/reactivemfc/Form.h"

#include <QAbstractItemView>

#include "builder/reactivemfc/DockablePane.h"
#include "builder/reactivemfc/RichStaticCtrl.h"
#include "builder/reactivemfc/StaticCtrl.h"

namespace ReactiveMFC {

namespace {

CLayouter& MakeLayouter(QWidget* host) {
  QWidget* const inside = GetInside(host);
  if (auto* const present = dynamic_cast<CLayouter*>(inside->layout())) return *present;
  auto* const layouter = new CLayouter(inside);
  if (!qobject_cast<QDockWidget*>(host)) layouter->SetMargins(LayoutPageMargins);  // lists fill their panes
  return *layouter;
}

/// Screen readers read the caption; QLabel does not tell it about all kinds of controls.
void Name(QWidget* control, QString caption) {
  if (qobject_cast<QAbstractItemView*>(control->focusProxy())) control = control->focusProxy();
  if (!control->accessibleName().isEmpty()) return;
  if (caption.endsWith(':')) caption.chop(1);
  control->setAccessibleName(caption);
}

}  // namespace

CFormLayout::CFormLayout(QWidget* host, ECaptions captions) : layouter_(MakeLayouter(host)), captions_(captions) {}

CLayouter& CFormLayout::Layouter() {
  if (std::exchange(isInSection_, false)) layouter_.End();
  return layouter_;
}

void CFormLayout::Section(const QString& heading) {
  Layouter();  // behind the one before
  isInSection_ = true;
  heading_ = heading;
  layouter_.BeginVertical().SetMargins(LayoutSectionSpacing);
  if (!heading.isEmpty()) layouter_.Add(new CStaticCtrl(heading, {.IsHeading = true}));
}

void CFormLayout::BeginRow() {
  layouter_.BeginHorizontal().SetMargins(LayoutCaptionMargins).SetAlignment(EAlignment::MiddleLeft);
  isInRow_ = isFirstInRow_ = true;
}

void CFormLayout::EndRow() {
  layouter_.End();
  isInRow_ = false;
}

void CFormLayout::BeginIndent() {
  layouter_.BeginVertical().SetMargins(LayoutIndentMargins).SetAlignment(EAlignment::MiddleLeft);
}
void CFormLayout::EndIndent() { layouter_.End(); }

/// Opens the group that holds a control and its caption.
CLayouter& CFormLayout::beginField() {
  hasFields_ = true;
  if (captions_ == Above) {
    layouter_.BeginVertical();
  } else {
    layouter_.BeginHorizontal();
  }
  // A button stands beside the field, not its caption.
  layouter_.SetAlignment(isInRow_ && captions_ == Above ? EAlignment::BottomLeft : EAlignment::MiddleLeft);
  if (!isInRow_) return layouter_.SetMargins(LayoutCaptionMargins);
  if (!std::exchange(isFirstInRow_, false)) layouter_.SetMargins(LayoutHorizontalGap);
  return layouter_;
}

CLayouter& CFormLayout::Add(QWidget* control) {
  QWidget* const list = control->focusProxy() ? control->focusProxy() : control;
  if (qobject_cast<QAbstractItemView*>(list) && !heading_.isEmpty()) list->setAccessibleName(heading_);
  beginField();
  layouter_.Add(control).SetAlignment(EAlignment::MiddleLeft);
  const bool isText = dynamic_cast<CStaticCtrl*>(control) || dynamic_cast<CRichStaticCtrl*>(control);
  if (isText) layouter_.SetMargins(LayoutFieldMargins);
  return layouter_.End();
}

CLayouter& CFormLayout::Add(const QString& caption, QWidget* control) {
  Name(control, caption);
  auto* const label = new CStaticCtrl(caption, {.AutoWidth = captions_ == Beside});
  label->setBuddy(control);
  beginField();
  layouter_.Add(label).SetMargins(LayoutFieldMargins);
  if (captions_ == Beside) {
    captionsBeside_.push_back(label);
    int width = 0;
    for (const QWidget* const other : captionsBeside_) width = std::max(width, other->sizeHint().width());
    for (QWidget* const other : captionsBeside_) other->setMinimumWidth(width);
  }
  layouter_.Add(control).SetAlignment(EAlignment::MiddleLeft);
  if (captions_ == Above && dynamic_cast<CStaticCtrl*>(control)) layouter_.SetMargins(LayoutFieldMargins);
  return layouter_.End();
}

CLayouter& CFormLayout::AddWithRemark(const QString& caption, QWidget* remark, QWidget* control) {
  Name(control, caption);
  auto* const label = new CStaticCtrl(caption, {.AutoWidth = true});
  label->setBuddy(control);
  beginField().BeginHorizontal();
  layouter_.Add(label).SetMargins(LayoutFieldMargins);
  layouter_.Add(remark).End();
  return layouter_.Add(control).End();
}

void CFormLayout::AddButtons(const std::vector<QWidget*>& buttons) {
  // Where the fields end, if there are any.
  Layouter().BeginHorizontal().SetMargins(LayoutVerticalGap + (hasFields_ ? LayoutButtonMargins : QMargins()));
  layouter_.SetAlignment(EAlignment::MiddleRight);
  for (QWidget* const button : buttons) {
    layouter_.Add(button);
    if (button != buttons.front()) layouter_.SetMargins(LayoutHorizontalGap);
  }
  layouter_.End();
}

}  // namespace ReactiveMFC
