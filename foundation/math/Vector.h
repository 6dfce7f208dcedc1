#pragma once

#include <cfloat>
#include <cmath>

#include "foundation/base/StreamBinary.h"

/// Vectors of plain floats, x, y, ... in a row, in memory as in files.
///
/// All have the usual operators (* and / also per component), `Dot(a, b)`, `Length()`, `SquaredLength()` and
/// `GetNormalized()`, which is the zero vector when the squared length is at most FLT_MIN.
struct CbVector2f {
  float x = 0, y = 0;

  bool operator==(const CbVector2f&) const = default;
  inline float SquaredLength() const;
  inline float Length() const;
  inline CbVector2f GetNormalized() const;
};

struct CbVector3f {
  float x = 0, y = 0, z = 0;

  bool operator==(const CbVector3f&) const = default;
  constexpr float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
  constexpr float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  inline float SquaredLength() const;
  inline float Length() const;
  inline CbVector3f GetNormalized() const;
  /// A unit vector across this one, always the same for the same vector.
  CbVector3f GetPerpendicular() const;
};

struct CbVector4f {
  float x = 0, y = 0, z = 0, w = 0;

  bool operator==(const CbVector4f&) const = default;
  constexpr CbVector3f GetXYZ() const { return {x, y, z}; }
  inline float SquaredLength() const;
  inline float Length() const;
  inline CbVector4f GetNormalized() const;
};

constexpr CbVector2f operator-(CbVector2f a) { return {-a.x, -a.y}; }
constexpr CbVector2f operator+(CbVector2f a, CbVector2f b) { return {a.x + b.x, a.y + b.y}; }
constexpr CbVector2f operator-(CbVector2f a, CbVector2f b) { return {a.x - b.x, a.y - b.y}; }
constexpr CbVector2f operator*(CbVector2f a, CbVector2f b) { return {a.x * b.x, a.y * b.y}; }
constexpr CbVector2f operator*(CbVector2f a, float f) { return {a.x * f, a.y * f}; }
constexpr CbVector2f operator/(CbVector2f a, float f) { return {a.x / f, a.y / f}; }
constexpr float Dot(CbVector2f a, CbVector2f b) { return a.x * b.x + a.y * b.y; }
constexpr float Cross(CbVector2f a, CbVector2f b) { return a.x * b.y - a.y * b.x; }
/// Turned from x towards y, by the angle that has this cosine and sine.
constexpr CbVector2f GetRotated(CbVector2f v, float cosine, float sine) {
  return {cosine * v.x - sine * v.y, sine * v.x + cosine * v.y};
}

constexpr CbVector3f operator-(const CbVector3f& a) { return {-a.x, -a.y, -a.z}; }
constexpr CbVector3f operator+(const CbVector3f& a, const CbVector3f& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr CbVector3f operator-(const CbVector3f& a, const CbVector3f& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr CbVector3f operator*(const CbVector3f& a, const CbVector3f& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
constexpr CbVector3f operator*(const CbVector3f& a, float f) { return {a.x * f, a.y * f, a.z * f}; }
constexpr CbVector3f operator/(const CbVector3f& a, float f) { return {a.x / f, a.y / f, a.z / f}; }
constexpr float Dot(const CbVector3f& a, const CbVector3f& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr CbVector3f Cross(const CbVector3f& a, const CbVector3f& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

constexpr CbVector4f operator-(const CbVector4f& a) { return {-a.x, -a.y, -a.z, -a.w}; }
constexpr CbVector4f operator+(const CbVector4f& a, const CbVector4f& b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}
constexpr CbVector4f operator-(const CbVector4f& a, const CbVector4f& b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
}
constexpr CbVector4f operator*(const CbVector4f& a, const CbVector4f& b) {
  return {a.x * b.x, a.y * b.y, a.z * b.z, a.w * b.w};
}
constexpr CbVector4f operator*(const CbVector4f& a, float f) { return {a.x * f, a.y * f, a.z * f, a.w * f}; }
constexpr CbVector4f operator/(const CbVector4f& a, float f) { return {a.x / f, a.y / f, a.z / f, a.w / f}; }
constexpr float Dot(const CbVector4f& a, const CbVector4f& b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }

template <class T>
concept IsCbVector = std::is_same_v<T, CbVector2f> || std::is_same_v<T, CbVector3f> || std::is_same_v<T, CbVector4f>;

constexpr CbVector2f operator*(float f, const CbVector2f& a) { return a * f; }
constexpr CbVector3f operator*(float f, const CbVector3f& a) { return a * f; }
constexpr CbVector4f operator*(float f, const CbVector4f& a) { return a * f; }
template <IsCbVector T>
constexpr T& operator+=(T& a, const T& b) {
  return a = a + b;
}
template <IsCbVector T>
constexpr T& operator-=(T& a, const T& b) {
  return a = a - b;
}
template <IsCbVector T>
constexpr T& operator*=(T& a, float f) {
  return a = a * f;
}
template <IsCbVector T>
constexpr T& operator/=(T& a, float f) {
  return a = a / f;
}
template <IsCbVector T>
T Normalize(const T& a) {
  const float square = Dot(a, a);
  return square > FLT_MIN ? a / std::sqrt(square) : T{};
}
constexpr bool IsFinite(float f) { return f - f == 0; }
template <IsCbVector T>
constexpr bool IsFinite(const T& a) {  // all components are
  const T difference = a - a;
  return difference == T{};
}

float CbVector2f::SquaredLength() const { return Dot(*this, *this); }
float CbVector3f::SquaredLength() const { return Dot(*this, *this); }
float CbVector4f::SquaredLength() const { return Dot(*this, *this); }
float CbVector2f::Length() const { return std::sqrt(SquaredLength()); }
float CbVector3f::Length() const { return std::sqrt(SquaredLength()); }
float CbVector4f::Length() const { return std::sqrt(SquaredLength()); }
CbVector2f CbVector2f::GetNormalized() const { return Normalize(*this); }
CbVector3f CbVector3f::GetNormalized() const { return Normalize(*this); }
CbVector4f CbVector4f::GetNormalized() const { return Normalize(*this); }

template <>
inline constexpr bool c_isStoredRaw<CbVector2f> = true;
template <>
inline constexpr bool c_isStoredRaw<CbVector3f> = true;
template <>
inline constexpr bool c_isStoredRaw<CbVector4f> = true;
