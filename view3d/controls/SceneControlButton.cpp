#include "view3d/controls/SceneControlButton.h"

#include <vector>

#include "view3d/scenegraph/SceneControlGroup.h"

const CbRTTI KvSceneControlButton::RTTI{
    "KvSceneControlButton", {&KvSceneControlMultiTextured::RTTI}, CreateObject<KvSceneControlButton>};
const CbRTTI KvSceneControlCheckBoxButton::RTTI{
    "KvSceneControlCheckBoxButton", {&KvSceneControlButton::RTTI}, CreateObject<KvSceneControlCheckBoxButton>};
const CbRTTI KvSceneControlRadioButton::RTTI{
    "KvSceneControlRadioButton", {&KvSceneControlCheckBoxButton::RTTI}, CreateObject<KvSceneControlRadioButton>};

namespace {

std::vector<KvSceneControlRadioButton*> FindCheckedRadioButtons(const KvSceneControl* parent) {
  std::vector<KvSceneControlRadioButton*> checked;
  if (const auto* group = dynamic_cast<const KvSceneControlGroup*>(parent)) {
    for (KvSceneControl* child : group->GetChildList()) {
      auto* const button = dynamic_cast<KvSceneControlRadioButton*>(child);
      if (button && button->IsChecked()) checked.push_back(button);
    }
  }
  return checked;
}

}  // namespace

void KvSceneControlButton::setState(EState state) {
  state_ = state;
  SetCurrentTexture(static_cast<uint32_t>(state));
}

void KvSceneControlButton::SetDisabled(bool disabled) {
  if (disabled != IsDisabled()) setState(disabled ? EState::Disabled : EState::Normal);
}

void KvSceneControlButton::show(EState unchecked, EState checked) {
  if (!IsDisabled()) setState(isChecked() ? checked : unchecked);
}

// Check box

void KvSceneControlCheckBoxButton::SetCheck(bool checked) {
  if (IsDisabled() || checked == IsChecked()) return;
  constexpr uint32_t c_toChecked = static_cast<uint32_t>(EState::NormalChecked) - static_cast<uint32_t>(EState::Normal);
  const auto state = static_cast<uint32_t>(getState());
  setState(static_cast<EState>(checked ? state + c_toChecked : state - c_toChecked));
}

void KvSceneControlCheckBoxButton::OnLeftClick(int clicks) {
  if (clicks != 0) SetCheck(!IsChecked());
}

void KvSceneControlCheckBoxButton::makePictureSquare() {
  if (!GetSize().isEmpty())
    SetTextureScaling({static_cast<float>(GetSize().height()) / static_cast<float>(GetSize().width()), 1});
  SetMouseOverOutsideTexture(true);
}

void KvSceneControlCheckBoxButton::ConfigureSizingForCheckboxLeftButton() {
  makePictureSquare();
  SetTextOffset({GetSize().height(), 0});
}

void KvSceneControlCheckBoxButton::ConfigureSizingForCheckboxRightButton() {
  makePictureSquare();
  SetTextureOffset({GetSize().width() - GetSize().height(), 0});
}

// Radio button

void KvSceneControlRadioButton::OnLeftClick(int clicks) {
  if (clicks == 0 || IsDisabled() || IsChecked()) return;
  for (KvSceneControlRadioButton* other : FindCheckedRadioButtons(GetParent())) other->SetCheck(false);
  SetCheck(true);
}

KvSceneControlRadioButton* KvSceneControlRadioButton::GetSelectedInParentGroup() {
  if (IsChecked()) return this;
  const auto checked = FindCheckedRadioButtons(GetParent());
  return checked.empty() ? nullptr : checked.front();
}
