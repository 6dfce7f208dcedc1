#pragma once

#include <QString>
#include <array>

#include "view3d/markers/BoxObject.h"
#include "view3d/objects/Text3DObject.h"

/// A box with a text in solid letters on each side, to be read from outside.
class KvBoxObjectText : public KvBoxObject {
 public:
  static const CbRTTI RTTI;

  explicit KvBoxObjectText(EBoundsMode mode = EBoundsMode::VisibleObjects);
  const CbRTTI& GetRTTI() const override { return RTTI; }

  const QString& GetText(ESide side) const { return texts_.at(size_t(side))->GetText(); }
  void SetText(ESide side, const QString& text) { getTextObject(side).SetText(text); }
  /// How far below the middle of an upright side its text stands, as a part of the side's height.
  float GetTextPositionVertical(ESide side) const { return drops_.at(size_t(side)); }
  void SetTextPositionVertical(ESide side, float drop) { drops_.at(size_t(side)) = drop; }
  void SetTextScaling(float fontSize);

  int32_t BeginDraw(Graphics::CDevice& device) override;

 protected:
  void onMembersRead() override;

 private:
  KvText3DObject& getTextObject(ESide side);

  std::array<KvObservablePointerWeak<KvText3DObject>, c_sides.size()> texts_;
  std::array<float, c_sides.size()> drops_{0.5f, 0.5f, 0.2f, 0.2f, 0.2f, 0.2f};
};
