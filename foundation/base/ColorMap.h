#pragma once

#include <cstdint>
#include <vector>

#include "foundation/base/Color.h"

/// Which way around the circle of hues leads from one colour to another.
enum class EHueInterpolation : uint32_t { Shorter = 0, Rising = 1 };

/// A colour as hue, saturation, value and alpha, each from 0 to 1. Red has hue 0, green 1/3, blue 2/3.
struct KvColorHSVA {
  float hue = 0, saturation = 0, value = 0, alpha = 1;

  static KvColorHSVA FromRGBA(KvColorRGBA color);
  KvColorRGBA ToRGBA() const;
  /// A grey has no hue of its own and takes that of the other colour.
  static KvColorHSVA Interpolate(const KvColorHSVA& a, const KvColorHSVA& b, float t, EHueInterpolation mode);
};

/// The same with lightness in place of value: 0 is black, 0.5 the full colour, 1 white.
struct KvColorHSLA {
  float hue = 0, saturation = 0, lightness = 0, alpha = 1;

  static KvColorHSLA FromRGBA(KvColorRGBA color);
  KvColorRGBA ToRGBA() const;
  static KvColorHSLA Interpolate(const KvColorHSLA& a, const KvColorHSLA& b, float t, EHueInterpolation mode);
};

/// A smooth run of colours through the hues, over a range of values.
class KvColorMap {
 public:
  KvColorMap(float min, float max, KvColorRGBA first = KvColorRGBA::c_BLUE, KvColorRGBA last = KvColorRGBA::c_RED,
             EHueInterpolation mode = EHueInterpolation::Shorter);

  /// Values outside the range get the colour of its nearer end. An empty range gives the first colour.
  KvColorRGBA GetColorValue(float value) const;

 private:
  float min_, max_;
  KvColorHSVA first_, last_;
  EHueInterpolation mode_;
};

/// Colours for the intervals of a range of values, kept as entries of equal width, and two for the values outside.
/// It starts with the range from 0 to 1, and all colours are 0.
class KvColorTable {
 public:
  explicit KvColorTable(uint32_t size);  ///< at least one entry

  uint32_t GetSize() const { return static_cast<uint32_t>(entries_.size()); }
  /// The entries keep their colours, so set the range first.
  void SetRange(float min, float max);
  float GetMin() const { return min_; }
  float GetMax() const { return max_; }

  /// Colours the entries whose middle lies between the two values, in one colour or running through the hues.
  void AddColor(float from, float to, KvColorRGBA color);
  void AddColors(float from, float to, const KvColorMap& colors);
  void SetUnderflowColor(KvColorRGBA color) { underflow_ = color; }
  void SetOverflowColor(KvColorRGBA color) { overflow_ = color; }
  KvColorRGBA GetUnderflowColor() const { return underflow_; }
  KvColorRGBA GetOverflowColor() const { return overflow_; }

  /// Both ends belong to the range. What is not a number lies below it.
  KvColorRGBA GetColorValue(float value) const;

 private:
  float getMiddle(size_t entry) const;

  std::vector<KvColorRGBA> entries_;
  float min_ = 0, max_ = 1;
  KvColorRGBA underflow_, overflow_;
};
