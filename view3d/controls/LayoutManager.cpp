#include "view3d/controls/LayoutManager.h"

#include <algorithm>
#include <utility>

#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvLayoutManager::RTTI{"KvLayoutManager", {&KvLayoutComponent::RTTI}};

KvLayoutManager::KvLayoutManager() : groupInNoGraph_(std::make_unique<KvSceneControlGroup>()), root_(*groupInNoGraph_) {
  groupInNoGraph_->SetName("LayoutManager: Window");
  Reset();
}

KvLayoutManager::~KvLayoutManager() { takeGroup(); }

std::unique_ptr<KvSceneControl> KvLayoutManager::takeGroup() {
  if (groupInNoGraph_) return std::move(groupInNoGraph_);
  KvSceneControlGroup* const group = root_.GetSceneControl();
  auto* const parent = group ? dynamic_cast<KvSceneControlGroup*>(group->GetParent()) : nullptr;
  return parent ? parent->RemoveControl(*group) : nullptr;
}

void KvLayoutManager::SetSceneGraph(KvSceneGraph& graph) {
  if (auto group = takeGroup()) graph.AppendControl(std::move(group));
}

void KvLayoutManager::Recalculate() {
  root_.CalculateMinSize();
  const QSize least = root_.GetMinSize();
  if (root_.GetFlags() & KvLayoutComponent::c_growWidth) size_.setWidth(std::max(size_.width(), least.width()));
  if (root_.GetFlags() & KvLayoutComponent::c_growHeight) size_.setHeight(std::max(size_.height(), least.height()));
  root_.SetSize(size_);
  root_.CalculateGrow();
  root_.CalculateContent();
  size_ = root_.GetContentSize();
  root_.SetSize(size_);
}

void KvLayoutManager::Reset() {
  root_.RemoveAndDestroyAllComponents();
  root_.SetBoxFlags(KvLayoutBox::c_topToBottom);
}
