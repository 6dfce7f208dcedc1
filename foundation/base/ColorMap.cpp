#include "foundation/base/ColorMap.h"

#include <QColor>
#include <algorithm>
#include <cmath>

namespace {

float Saturate(float value) { return value > 0 ? std::min(value, 1.0f) : 0; }

float WrapHue(float hue) { return Saturate(hue - std::floor(hue)); }

template <class TColor>
float InterpolateHue(const TColor& a, const TColor& b, float t, EHueInterpolation mode) {
  if (a.saturation == 0) return b.hue;
  if (b.saturation == 0) return a.hue;
  float way = WrapHue(b.hue - a.hue);
  if (mode == EHueInterpolation::Shorter && way > 0.5f) way -= 1;
  return WrapHue(a.hue + way * t);
}

}  // namespace

KvColorHSVA KvColorHSVA::FromRGBA(KvColorRGBA color) {
  const QColor c = QColor::fromRgba(color.value);
  return {std::max(c.hsvHueF(), 0.0f), c.hsvSaturationF(), c.valueF(), c.alphaF()};  // Qt gives greys the hue -1
}

KvColorRGBA KvColorHSVA::ToRGBA() const {
  return {QColor::fromHsvF(WrapHue(hue), Saturate(saturation), Saturate(value), Saturate(alpha)).rgba()};
}

KvColorHSVA KvColorHSVA::Interpolate(const KvColorHSVA& a, const KvColorHSVA& b, float t, EHueInterpolation mode) {
  return {InterpolateHue(a, b, t, mode), std::lerp(a.saturation, b.saturation, t), std::lerp(a.value, b.value, t),
          std::lerp(a.alpha, b.alpha, t)};
}

KvColorHSLA KvColorHSLA::FromRGBA(KvColorRGBA color) {
  const QColor c = QColor::fromRgba(color.value);
  return {std::max(c.hslHueF(), 0.0f), c.hslSaturationF(), c.lightnessF(), c.alphaF()};
}

KvColorRGBA KvColorHSLA::ToRGBA() const {
  return {QColor::fromHslF(WrapHue(hue), Saturate(saturation), Saturate(lightness), Saturate(alpha)).rgba()};
}

KvColorHSLA KvColorHSLA::Interpolate(const KvColorHSLA& a, const KvColorHSLA& b, float t, EHueInterpolation mode) {
  return {InterpolateHue(a, b, t, mode), std::lerp(a.saturation, b.saturation, t),
          std::lerp(a.lightness, b.lightness, t), std::lerp(a.alpha, b.alpha, t)};
}

KvColorMap::KvColorMap(float min, float max, KvColorRGBA first, KvColorRGBA last, EHueInterpolation mode)
    : min_(min), max_(max), first_(KvColorHSVA::FromRGBA(first)), last_(KvColorHSVA::FromRGBA(last)), mode_(mode) {}

KvColorRGBA KvColorMap::GetColorValue(float value) const {
  const float t = max_ == min_ ? 0 : Saturate((value - min_) / (max_ - min_));
  return KvColorHSVA::Interpolate(first_, last_, t, mode_).ToRGBA();
}

KvColorTable::KvColorTable(uint32_t size) : entries_(std::max(size, 1u)) {}

void KvColorTable::SetRange(float min, float max) {
  min_ = min;
  max_ = max;
}

float KvColorTable::getMiddle(size_t entry) const {
  return std::lerp(min_, max_, (float(entry) + 0.5f) / float(entries_.size()));
}

void KvColorTable::AddColor(float from, float to, KvColorRGBA color) {
  AddColors(from, to, KvColorMap(from, to, color, color));
}

void KvColorTable::AddColors(float from, float to, const KvColorMap& colors) {
  for (size_t entry = 0; entry < entries_.size(); ++entry) {
    const float middle = getMiddle(entry);
    if (middle >= from && middle <= to) entries_[entry] = colors.GetColorValue(middle);
  }
}

KvColorRGBA KvColorTable::GetColorValue(float value) const {
  if (!(value >= min_)) return underflow_;
  if (value > max_) return overflow_;
  constexpr float c_rounding = 1e-3f;  // of an entry: a value computed as its lower border must not fall short of it
  const float place = Saturate((value - min_) / (max_ - min_)) * float(entries_.size()) + c_rounding;
  return entries_[std::min(size_t(place), entries_.size() - 1)];
}
