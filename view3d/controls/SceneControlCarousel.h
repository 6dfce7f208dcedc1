#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/math/Pi.h"
#include "view3d/scenegraph/SceneControl.h"

/// A row of controls, its cards, of which one stands in front. It owns them and sets their place, size and visibility.
///
/// A turn shows its end at once. For a smooth one hand the carousel to a KvAnimationDriver right after it:
///
///     if (carousel.TurnRight(1)) driver.AddAnimation(carousel);
class KvSceneControlCarousel : public KvSceneControl {
 public:
  enum class EAppearance : uint32_t {
    Arc,   ///< a half circle seen from the front: the cards shrink towards both ends
    Flat,  ///< a strip of slots: cards beyond them shrink and fade
  };

  static const CbRTTI RTTI;

  ~KvSceneControlCarousel() override;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  template <class T>
  T& AddControl(std::unique_ptr<T> control) {
    T& added = *control;
    add(std::move(control));
    return added;
  }
  /// Gives the card back, opaque again; null when it is none. The later ones close the gap. One that was
  /// out of sight comes back invisible.
  std::unique_ptr<KvSceneControl> RemoveControl(KvSceneControl& control);
  bool IsEmpty() const override { return cards_.empty(); }
  bool Exists(const KvSceneControl& control) const override;

  /// By that many cards, as far as there are any. True when the carousel has an animation length.
  bool TurnLeft(uint32_t count) { return turnTo(position_ - int64_t{count}); }
  bool TurnRight(uint32_t count) { return turnTo(position_ + int64_t{count}); }
  bool CanTurnLeft() const { return position_ > 0; }
  bool CanTurnRight() const { return position_ < getLastPosition(); }
  /// Whether the card is the front one or follows it within half a turn, or within the strip. On the arc these are not
  /// the cards that are drawn, which stand on both sides of the front one.
  bool IsControlVisible(const KvSceneControl& control) const;
  KvSceneControl* GetControl(const QPoint& point) const;  ///< the front-most card there, or null

  // These count from the next layout on.

  /// Only the strip sets opacities: a card that has faded there stays faded on the arc.
  void SetAppearance(EAppearance appearance) { appearance_ = appearance; }
  void SetAngleBetweenObjects(float radians) { step_ = radians; }
  float GetFrontCtrlWidth() const { return frontWidth_; }
  void SetFrontCtrlWidth(float pixels) { frontWidth_ = pixels; }
  float GetFrontCtrlHeight() const { return frontHeight_; }
  void SetFrontCtrlHeight(float pixels) { frontHeight_ = pixels; }
  void SetBackCtrlWidth(float pixels) { backWidth_ = pixels; }  ///< at the ends of the arc
  void SetFlatScenecontrolDistance(int pixels) { gap_ = pixels; }
  /// Done by itself when cards, position or size change.
  void UpdateLayout();

  KvSceneControl* IsOverControl(const QPoint& point) override { return IsVisible() ? GetControl(point) : nullptr; }

  void SetSceneGraph(KvSceneGraph* graph) override;
  int32_t Init(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  void OnBeforeResizeBuffers(Graphics::CDevice& device) override;
  int32_t Release() override;

 protected:
  void onReposition() override { UpdateLayout(); }
  void onResize() override { UpdateLayout(); }
  void onChildDestroyed(KvSceneControl& child) override { unlink(child); }
  void continueAnimation(float t) override;

 private:
  struct SDrawn {
    KvSceneControl* card;
    float key;  // higher ones are drawn later
  };

  void add(std::unique_ptr<KvSceneControl> control);
  void unlink(KvSceneControl& control);
  bool turnTo(int64_t position);
  int getLastPosition() const;
  int getSlotCount() const;
  float getAngle(size_t card) const { return (static_cast<float>(card) - shown_) * step_; }  ///< from the front
  void keepPositionInRange();
  void placeOnArc(KvSceneControl& card, float angle);
  void placeOnStrip(KvSceneControl& card, float angle);

  std::vector<KvSceneControl*> cards_;  // owned
  std::vector<SDrawn> drawn_;
  int position_ = 0;             // the index of the front card
  float shown_ = 0, start_ = 0;  // the same with its fraction during a turn: now, and when that began
  EAppearance appearance_ = EAppearance::Arc;
  float step_ = c_pi / 4;
  float frontWidth_ = 70, frontHeight_ = 115, backWidth_ = 20;
  int gap_ = 20;
};
