#pragma once

#include <cstdint>

#include "view3d/controls/LayoutBox.h"
#include "view3d/controls/SceneControlButton.h"
#include "view3d/controls/SceneControlSlider.h"

// Handles set the properties of a layout component and of its control in one expression:
//
//     KvLayoutStaticHandle(box.AddControl(std::move(label))).GrowWidth().MarginLeft(8).TextColor(color);
//
// A handle is a value. One that is bound to a component writes to it and reads from it, and must not outlive it; it
// throws std::bad_cast where the control is of another class than it needs. An unbound one only keeps the values.
//
// Each mixin takes the final class, which its setters return.

template <class THandle>
class KvLayoutComponentHandleMixin : public IObject {
 public:
  KvLayoutComponentHandleMixin() = default;
  explicit KvLayoutComponentHandleMixin(KvLayoutComponent& component) : component_(&component) {}

  const CbRTTI& GetRTTI() const override { return THandle::RTTI; }

  /// Each of these four takes the place of the one before.
  THandle& Grow() { return setFlags(KvLayoutComponent::c_growWidth | KvLayoutComponent::c_growHeight); }
  THandle& GrowWidth() { return setFlags(KvLayoutComponent::c_growWidth); }
  THandle& GrowHeight() { return setFlags(KvLayoutComponent::c_growHeight); }
  THandle& NoGrow() { return setFlags(0); }
  uint32_t GetFlags() const { return flags_; }  ///< as set through this handle: 0 at first, also when it is bound

  THandle& MinSize(const QSize& size) { return set(minSize_, size, component_, &KvLayoutComponent::SetMinSize); }
  THandle& MinWidth(int width) { return MinSize({width, GetMinSize().height()}); }
  THandle& MinHeight(int height) { return MinSize({GetMinSize().width(), height}); }
  QSize GetMinSize() const { return component_ ? component_->GetMinSize() : minSize_; }

  THandle& Margin(const QMargins& margin) { return set(margin_, margin, component_, &KvLayoutComponent::SetMargin); }
  THandle& MarginLeft(int pixels) { return setMargin(&QMargins::setLeft, pixels); }
  THandle& MarginRight(int pixels) { return setMargin(&QMargins::setRight, pixels); }
  THandle& MarginTop(int pixels) { return setMargin(&QMargins::setTop, pixels); }
  THandle& MarginBottom(int pixels) { return setMargin(&QMargins::setBottom, pixels); }
  QMargins GetMargin() const { return component_ ? component_->GetMargin() : margin_; }

 protected:
  /// Keeps the value, and hands it to the target's setter when there is a target.
  template <class T, class TTarget, class Setter>
  THandle& set(T& kept, const T& value, TTarget* target, Setter setter) {
    kept = value;
    if (target) (target->*setter)(value);
    return static_cast<THandle&>(*this);
  }
  /// Both are null when the handle is unbound.
  KvLayoutComponent* getComponent() const { return component_; }
  template <class TControl>
  TControl* getControl() const {
    KvSceneControl* const control = component_ ? component_->GetSceneControl() : nullptr;
    return control ? &dynamic_cast<TControl&>(*control) : nullptr;
  }

  QMargins margin_;

 private:
  THandle& setFlags(uint32_t flags) { return set(flags_, flags, component_, &KvLayoutComponent::SetFlags); }
  THandle& setMargin(void (QMargins::*setSide)(int), int pixels) {
    QMargins margin = GetMargin();
    (margin.*setSide)(pixels);
    return Margin(margin);
  }

  KvLayoutComponent* component_ = nullptr;
  uint32_t flags_ = 0;
  QSize minSize_{-1, -1};
};

/// Its box flags start at 0 and replace the box's with the first setter: a box that shall go on running from top to
/// bottom needs TopToBottom again.
template <class THandle>
class KvLayoutBoxHandleMixin : public KvLayoutComponentHandleMixin<THandle> {
 public:
  using KvLayoutComponentHandleMixin<THandle>::KvLayoutComponentHandleMixin;

  THandle& LeftToRight() { return choose(0, KvLayoutBox::c_topToBottom); }
  THandle& TopToBottom() { return choose(KvLayoutBox::c_topToBottom, KvLayoutBox::c_topToBottom); }
  THandle& AlignLeft() { return choose(0, c_horizontal); }
  THandle& AlignCenter() { return choose(KvLayoutBox::c_alignCenter, c_horizontal); }
  THandle& AlignRight() { return choose(KvLayoutBox::c_alignRight, c_horizontal); }
  THandle& AlignTop() { return choose(0, c_vertical); }
  THandle& AlignMiddle() { return choose(KvLayoutBox::c_alignMiddle, c_vertical); }
  THandle& AlignBottom() { return choose(KvLayoutBox::c_alignBottom, c_vertical); }
  uint32_t GetFlags() const { return boxFlags_; }

 private:
  static constexpr uint32_t c_horizontal = KvLayoutBox::c_alignCenter | KvLayoutBox::c_alignRight;
  static constexpr uint32_t c_vertical = KvLayoutBox::c_alignMiddle | KvLayoutBox::c_alignBottom;

  THandle& choose(uint32_t flag, uint32_t among) {
    KvLayoutBox* const box = this->getComponent() ? &dynamic_cast<KvLayoutBox&>(*this->getComponent()) : nullptr;
    return this->set(boxFlags_, (boxFlags_ & ~among) | flag, box, &KvLayoutBox::SetBoxFlags);
  }

  uint32_t boxFlags_ = 0;
};

template <class THandle>
class KvLayoutControlHandleMixin : public KvLayoutComponentHandleMixin<THandle> {
 public:
  using KvLayoutComponentHandleMixin<THandle>::KvLayoutComponentHandleMixin;
  KvLayoutControlHandleMixin() { this->margin_ = KvLayoutControl::c_defaultMargin; }

  THandle& Color(KvColorRGBA color) { return this->set(color_, color, control(), &KvSceneControl::SetColor); }
  KvColorRGBA GetColor() const { return control() ? control()->GetColor() : color_; }

 protected:
  KvColorRGBA color_ = KvColorRGBA::c_DIMGRAY;

 private:
  KvSceneControl* control() const { return this->template getControl<KvSceneControl>(); }
};

template <class THandle>
class KvLayoutStaticHandleMixin : public KvLayoutControlHandleMixin<THandle> {
 public:
  using KvLayoutControlHandleMixin<THandle>::KvLayoutControlHandleMixin;
  KvLayoutStaticHandleMixin() { this->color_ = KvColorRGBA::c_LIGHTGRAY; }

  THandle& TextColor(KvColorRGBA color) {
    return this->set(textColor_, color, label(), &KvSceneControlStatic::SetTextColor);
  }
  THandle& TextOffset(const QPoint& offset) {
    return this->set(textOffset_, offset, label(), &KvSceneControlStatic::SetTextOffset);
  }
  THandle& TextAlignment(Graphics::ETextAlignment alignment) {
    return this->set(alignment_, alignment, label(), &KvSceneControlStatic::SetTextAlignment);
  }
  KvColorRGBA GetTextColor() const { return label() ? label()->GetTextColor() : textColor_; }
  QPoint GetTextOffset() const { return label() ? label()->GetTextOffset() : textOffset_; }
  Graphics::ETextAlignment GetTextAlignment() const { return label() ? label()->GetTextAlignment() : alignment_; }

 protected:
  KvColorRGBA textColor_ = KvColorRGBA::c_DIMGRAY;
  QPoint textOffset_{2, 0};
  Graphics::ETextAlignment alignment_ = Graphics::ETextAlignment::MiddleLeft;

 private:
  KvSceneControlStatic* label() const { return this->template getControl<KvSceneControlStatic>(); }
};

template <class THandle>
class KvLayoutButtonHandleMixin : public KvLayoutStaticHandleMixin<THandle> {
 public:
  using KvLayoutStaticHandleMixin<THandle>::KvLayoutStaticHandleMixin;
  KvLayoutButtonHandleMixin() {
    this->textColor_ = KvColorRGBA::c_WHITESMOKE;
    this->textOffset_ = {0, 0};
    this->alignment_ = Graphics::ETextAlignment::Center;
  }

  THandle& Disable(bool disabled = true) {
    return this->set(disabled_, disabled, button(), &KvSceneControlButton::SetDisabled);
  }
  bool IsDisabled() const { return button() ? button()->IsDisabled() : disabled_; }

 private:
  KvSceneControlButton* button() const { return this->template getControl<KvSceneControlButton>(); }

  bool disabled_ = false;
};

template <class THandle>
class KvLayoutCheckBoxButtonHandleMixin : public KvLayoutButtonHandleMixin<THandle> {
 public:
  using KvLayoutButtonHandleMixin<THandle>::KvLayoutButtonHandleMixin;

  THandle& Check(bool checked = true) {
    return this->set(checked_, checked, checkBox(), &KvSceneControlCheckBoxButton::SetCheck);
  }
  bool IsChecked() const { return checkBox() ? checkBox()->IsChecked() : checked_; }

 private:
  KvSceneControlCheckBoxButton* checkBox() const { return this->template getControl<KvSceneControlCheckBoxButton>(); }

  bool checked_ = false;
};

template <class THandle>
using KvLayoutRadioButtonHandleMixin = KvLayoutCheckBoxButtonHandleMixin<THandle>;

template <class THandle>
class KvLayoutSliderHandleMixin : public KvLayoutControlHandleMixin<THandle> {
 public:
  using KvLayoutControlHandleMixin<THandle>::KvLayoutControlHandleMixin;
  KvLayoutSliderHandleMixin() { this->color_ = KvColorRGBA::c_WHITE; }

  THandle& HandleColor(KvColorRGBA color) {
    return this->set(handleColor_, color, handle(), &KvSceneControl::SetColor);
  }
  KvColorRGBA GetHandleColor() const { return handle() ? handle()->GetColor() : handleColor_; }

 private:
  KvSceneControl* handle() const {
    const auto* const slider = this->template getControl<KvSceneControlSlider>();
    return slider ? slider->GetSliderHandle() : nullptr;
  }

  KvColorRGBA handleColor_ = KvColorRGBA::c_DIMGRAY;
};

struct KvLayoutComponentHandle : KvLayoutComponentHandleMixin<KvLayoutComponentHandle> {
  static const CbRTTI RTTI;
  using KvLayoutComponentHandleMixin::KvLayoutComponentHandleMixin;
};

struct KvLayoutBoxHandle : KvLayoutBoxHandleMixin<KvLayoutBoxHandle> {
  static const CbRTTI RTTI;
  using KvLayoutBoxHandleMixin::KvLayoutBoxHandleMixin;
};

struct KvLayoutControlHandle : KvLayoutControlHandleMixin<KvLayoutControlHandle> {
  static const CbRTTI RTTI;
  using KvLayoutControlHandleMixin::KvLayoutControlHandleMixin;
};

struct KvLayoutStaticHandle : KvLayoutStaticHandleMixin<KvLayoutStaticHandle> {
  static const CbRTTI RTTI;
  using KvLayoutStaticHandleMixin::KvLayoutStaticHandleMixin;
};

struct KvLayoutButtonHandle : KvLayoutButtonHandleMixin<KvLayoutButtonHandle> {
  static const CbRTTI RTTI;
  using KvLayoutButtonHandleMixin::KvLayoutButtonHandleMixin;
};

struct KvLayoutCheckBoxButtonHandle : KvLayoutCheckBoxButtonHandleMixin<KvLayoutCheckBoxButtonHandle> {
  static const CbRTTI RTTI;
  using KvLayoutCheckBoxButtonHandleMixin::KvLayoutCheckBoxButtonHandleMixin;
};

struct KvLayoutRadioButtonHandle : KvLayoutRadioButtonHandleMixin<KvLayoutRadioButtonHandle> {
  static const CbRTTI RTTI;
  using KvLayoutCheckBoxButtonHandleMixin::KvLayoutCheckBoxButtonHandleMixin;
};

struct KvLayoutSliderHandle : KvLayoutSliderHandleMixin<KvLayoutSliderHandle> {
  static const CbRTTI RTTI;
  using KvLayoutSliderHandleMixin::KvLayoutSliderHandleMixin;
};
