#include "builder/reactivemfc/Layouter.h"

#include <QFontMetrics>
#include <QWidget>
#include <algorithm>

namespace ReactiveMFC {

namespace {

/// Whether a window wants to be larger than its hint says; edits and buttons do not want to be higher.
bool Stretches(QSizePolicy::Policy policy) {
  return policy & QSizePolicy::ExpandFlag || (policy & QSizePolicy::GrowFlag && policy & QSizePolicy::ShrinkFlag);
}

bool IsInside(const CLayoutNode* node, const CLayoutNode* group) {
  while (node && node != group) node = node->Parent;
  return node != nullptr;
}

}  // namespace

CLayouter::CLayouter(QWidget* host) : QLayout(host) { Begin(); }

CLayouter::~CLayouter() = default;

CLayouter& CLayouter::Begin() {
  places_.clear();
  root_ = std::make_unique<CLayoutNode>(CLayoutNode::Vertical);
  root_->Alignment = EAlignment::TopLeft;
  group_ = last_ = root_.get();
  invalidate();
  return *this;
}

CLayouter& CLayouter::addNode(CLayoutNode::EKind kind) {
  last_ = group_->Children.emplace_back(std::make_unique<CLayoutNode>(kind, group_)).get();
  invalidate();
  return *this;
}

CLayouter& CLayouter::beginGroup(CLayoutNode::EKind kind) {
  addNode(kind);
  group_ = last_;
  return *this;
}

CLayouter& CLayouter::End() {
  last_ = group_;
  if (group_->Parent) group_ = group_->Parent;
  return *this;
}

void CLayouter::addWindow(QWidget* window, CLayoutNode* node) {
  addChildWidget(window);
  places_.push_back({std::make_unique<QWidgetItem>(window), node});
  invalidate();
}

CLayouter& CLayouter::Add(QWidget* window) {
  if (!window) return *this;
  addNode(CLayoutNode::Item);
  addWindow(window, last_);
  const QSizePolicy policy = window->sizePolicy();
  if (!Stretches(policy.horizontalPolicy())) last_->Width.Mode = CLayoutNode::Fit;
  if (!Stretches(policy.verticalPolicy())) last_->Height.Mode = CLayoutNode::Fit;
  return *this;
}

CLayouter& CLayouter::AddSpacer() { return addNode(CLayoutNode::Item); }

CLayouter& CLayouter::SetGroupWindow(QWidget* window) {
  if (!window) return *this;
  addWindow(window, group_);
  window->lower();
  return *this;
}

CLayouter& CLayouter::SetFixedWidth(int width) {
  last_->Width.Mode = CLayoutNode::Fixed;
  last_->Width.Value = width;
  return *this;
}
CLayouter& CLayouter::SetFixedHeight(int height) {
  last_->Height.Mode = CLayoutNode::Fixed;
  last_->Height.Value = height;
  return *this;
}
CLayouter& CLayouter::SetFixedSize(const QSize& size) {
  return SetFixedWidth(size.width()).SetFixedHeight(size.height());
}
CLayouter& CLayouter::SetFit() {
  last_->Width.Mode = last_->Height.Mode = CLayoutNode::Fit;
  return *this;
}
CLayouter& CLayouter::SetStretchWidth(int weight) {
  last_->Width.Mode = CLayoutNode::Stretch;
  last_->Width.Value = weight;
  return *this;
}
CLayouter& CLayouter::SetStretchHeight(int weight) {
  last_->Height.Mode = CLayoutNode::Stretch;
  last_->Height.Value = weight;
  return *this;
}
CLayouter& CLayouter::SetStretch(int horizontalWeight, int verticalWeight) {
  return SetStretchWidth(horizontalWeight).SetStretchHeight(verticalWeight);
}
CLayouter& CLayouter::SetMargins(const QMargins& margins) {
  last_->Width.MarginBefore = margins.left();
  last_->Width.MarginAfter = margins.right();
  last_->Height.MarginBefore = margins.top();
  last_->Height.MarginAfter = margins.bottom();
  return *this;
}
CLayouter& CLayouter::SetAlignment(EAlignment alignment) {
  last_->Alignment = alignment;
  return *this;
}
CLayouter& CLayouter::SetVisible(bool isVisible) {
  last_->IsVisible = isVisible;  // for spacers; all else goes by its windows
  for (const SPlace& place : places_) {
    if (IsInside(place.node, last_)) place.item->widget()->setVisible(isVisible);
  }
  return *this;
}

QRect CLayouter::GetOuterRect() const {
  const CLayoutNode::SAxis &width = root_->Width, &height = root_->Height;
  return root_->Rect.marginsAdded({width.MarginBefore, height.MarginBefore, width.MarginAfter, height.MarginAfter});
}

void CLayouter::addItem(QLayoutItem* item) {  // what Qt itself adds, for instance from `addWidget`
  addNode(CLayoutNode::Item);
  places_.push_back({std::unique_ptr<QLayoutItem>(item), last_});
}

QLayoutItem* CLayouter::itemAt(int index) const {
  return index >= 0 && index < count() ? places_[static_cast<size_t>(index)].item.get() : nullptr;
}

QLayoutItem* CLayouter::takeAt(int index) {
  if (!itemAt(index)) return nullptr;
  const auto place = places_.begin() + index;
  place->node->IsVisible = place->node->Kind != CLayoutNode::Item;  // the place closes up
  QLayoutItem* const item = place->item.release();
  places_.erase(place);
  invalidate();
  return item;
}

void CLayouter::invalidate() {
  isMeasured_ = false;
  QLayout::invalidate();
}

void CLayouter::measure() const {
  if (isMeasured_) return;
  isMeasured_ = true;

  // Groups stand and fall with the windows in them.
  for (const SPlace& place : places_) {
    for (CLayoutNode* node = place.node; node != root_.get(); node = node->Parent) node->IsVisible = false;
  }
  for (const SPlace& place : places_) {
    if (place.item->isEmpty()) continue;
    for (CLayoutNode* node = place.node; node != root_.get(); node = node->Parent) node->IsVisible = true;
    if (place.node->Kind != CLayoutNode::Item) continue;
    const QSize preferred = place.item->sizeHint(), least = place.item->minimumSize();
    CLayoutNode::SAxis &width = place.node->Width, &height = place.node->Height;
    width.Content = std::max(0, width.Mode == CLayoutNode::Fit ? preferred.width() : least.width());
    height.Content = std::max(0, height.Mode == CLayoutNode::Fit ? preferred.height() : least.height());
  }
  root_->Measure();
}

QSize CLayouter::minimumSize() const {
  measure();
  return {root_->Width.Least, root_->Height.Least};
}

Qt::Orientations CLayouter::expandingDirections() const {
  measure();
  Qt::Orientations directions;
  if (root_->Width.Weight > 0) directions |= Qt::Horizontal;
  if (root_->Height.Weight > 0) directions |= Qt::Vertical;
  return directions;
}

void CLayouter::setGeometry(const QRect& rect) {
  QLayout::setGeometry(rect);
  measure();
  root_->Arrange(rect);
  for (const SPlace& place : places_) {
    if (!place.item->isEmpty()) place.item->widget()->setGeometry(place.node->Rect);
  }
}

QSize MapDialogUnits(const QSize& size, const QWidget& window) {
  const QFontMetrics font = window.fontMetrics();
  const QString letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
  return {size.width() * font.horizontalAdvance(letters) / 52 / 4, size.height() * font.height() / 8};
}

void FitWindowToLayout(QWidget& window) {
  if (QLayout* const layout = window.layout()) {
    layout->activate();
    window.resize(layout->minimumSize());
  }
}

}  // namespace ReactiveMFC
