#include "view3d/controls/LayoutComponent.h"

const CbRTTI KvLayoutComponent::RTTI{"KvLayoutComponent"};
const CbRTTI KvLayoutControl::RTTI{"KvLayoutManagerControl", {&KvLayoutComponent::RTTI}};

QPoint KvLayoutComponent::GetPosition() const { return control_ ? control_->GetPosition() : QPoint(); }

void KvLayoutComponent::SetPosition(const QPoint& position) {
  if (control_) control_->SetPosition(position);
}

QSize KvLayoutComponent::GetSize() const { return control_ ? control_->GetSize() : QSize(0, 0); }

void KvLayoutComponent::SetSize(const QSize& size) {
  if (control_) control_->SetSize(size);
}

KvLayoutControl::KvLayoutControl(KvSceneControl& control) {
  SetMargin(c_defaultMargin);
  SetSceneControl(control);
}

void KvLayoutControl::SetSceneControl(KvSceneControl& control) {
  setControl(control);
  SetMinSize(control.GetSize());
}
