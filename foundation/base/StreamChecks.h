#pragma once

// Reading of numbers that have limits. Beyond them these throw CbExceptionStream with the text `damage`.

#include <cmath>

#include "foundation/base/StreamBinary.h"

/// A count or a value of an enumeration, stored as u32.
template <class T>
T ReadInRange(CbStreamReadBinary& stream, T lowest, T highest, const char* damage) {
  const auto value = stream.Read<uint32_t>();
  if (value < static_cast<uint32_t>(lowest) || value > static_cast<uint32_t>(highest)) throw CbExceptionStream(damage);
  return static_cast<T>(value);
}

template <class T>
T ReadAtMost(CbStreamReadBinary& stream, T highest, const char* damage) {
  return ReadInRange(stream, T{}, highest, damage);
}

inline float ReadFinite(CbStreamReadBinary& stream, const char* damage) {
  const auto value = stream.Read<float>();
  if (!std::isfinite(value)) throw CbExceptionStream(damage);
  return value;
}
