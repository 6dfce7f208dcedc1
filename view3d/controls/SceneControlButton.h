#pragma once

#include <cstdint>

#include "view3d/controls/SceneControlMultiTextured.h"

/// A push button. It shows the texture whose id is the number of its state. What a click does is up to a derived class,
/// in OnLeftClick, which the interactive scene does not call while the button is disabled.
class KvSceneControlButton : public KvSceneControlMultiTextured {
 public:
  enum class EState : uint32_t {
    Disabled,
    Normal,
    MouseOver,
    Selected,  ///< pressed
    NormalChecked,
    MouseOverChecked,
    SelectedChecked,
  };

  static const CbRTTI RTTI;

  KvSceneControlButton() { setState(EState::Normal); }
  const CbRTTI& GetRTTI() const override { return RTTI; }

  using KvSceneControlMultiTextured::AddTexture;
  void AddTexture(EState state, KvTexture2DObject* texture) { AddTexture(static_cast<uint32_t>(state), texture); }

  bool IsDisabled() const { return state_ == EState::Disabled; }
  void SetDisabled(bool disabled);  ///< a disabled button ignores all else, and comes back unchecked

  void ShowNormal() override { show(EState::Normal, EState::NormalChecked); }
  void ShowMouseOver() override { show(EState::MouseOver, EState::MouseOverChecked); }
  void ShowSelected() override { show(EState::Selected, EState::SelectedChecked); }

 protected:
  EState getState() const { return state_; }
  void setState(EState state);
  bool isChecked() const { return state_ >= EState::NormalChecked; }

 private:
  void show(EState unchecked, EState checked);

  EState state_ = EState::Normal;
};

/// A button that a click checks and unchecks.
class KvSceneControlCheckBoxButton : public KvSceneControlButton {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  bool IsChecked() const { return isChecked(); }
  void SetCheck(bool checked);
  void OnLeftClick(int clicks) override;

  /// The picture becomes a square at that edge, beside the text, by the size that the control has now. All of the
  /// control reacts.
  void ConfigureSizingForCheckboxLeftButton();
  void ConfigureSizingForCheckboxRightButton();

 private:
  void makePictureSquare();
};

/// A check box that a click only checks, and that then unchecks the other radio buttons of its group.
class KvSceneControlRadioButton : public KvSceneControlCheckBoxButton {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void OnLeftClick(int clicks) override;
  KvSceneControlRadioButton* GetSelectedInParentGroup();  ///< the checked one, this one first; may be null
};
