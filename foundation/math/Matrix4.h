#pragma once

#include <array>

#include "foundation/math/Vector.h"

/// Three vectors, an inertia tensor for example.
using CbMatrix3Cf = std::array<CbVector3f, 3>;
/// Throws KvExceptionNotInvertible when the determinant is 0 or not finite.
CbMatrix3Cf GetInverse(const CbMatrix3Cf& matrix);

/// A 4 x 4 matrix for row vectors: p' = p M. Rows 0 to 2 are the images of the axes, row 3 is the translation.
/// A default matrix is the identity.
class CbMatrix4Rf {
 public:
  float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

  static const CbMatrix4Rf IDENTITY;
  static CbMatrix4Rf CreateTranslation(const CbVector3f& v);
  static CbMatrix4Rf CreateScaling(const CbVector3f& v);
  /// About +z the rows are (cos, sin, 0), (-sin, cos, 0), (0, 0, 1). The axis needs no unit length.
  static CbMatrix4Rf CreateRotation(const CbVector3f& axis, float angle);
  /// The shortest turn that brings the direction of a to that of b.
  static CbMatrix4Rf CreateRotationFromTo(const CbVector3f& a, const CbVector3f& b);
  /// From the images of the axes and the translation.
  static CbMatrix4Rf CreateFromRows(const CbVector3f& x, const CbVector3f& y, const CbVector3f& z,
                                    const CbVector3f& translation = {});

  CbMatrix4Rf operator*(const CbMatrix4Rf& next) const;  // applies this one first
  bool operator==(const CbMatrix4Rf&) const = default;

  CbVector3f TransformPoint(const CbVector3f& v) const {  // divided by w
    const CbVector4f result = Transform({v.x, v.y, v.z, 1});
    return result.w == 1 ? result.GetXYZ() : result.GetXYZ() / result.w;
  }
  CbVector3f TransformDirection(const CbVector3f& v) const {  // without the translation
    return GetRow(0) * v.x + GetRow(1) * v.y + GetRow(2) * v.z;
  }
  CbVector4f Transform(const CbVector4f& v) const {
    const auto column = [&](int i) { return v.x * m[0][i] + v.y * m[1][i] + v.z * m[2][i] + v.w * m[3][i]; };
    return {column(0), column(1), column(2), column(3)};
  }

  CbVector3f GetRow(int row) const { return {m[row][0], m[row][1], m[row][2]}; }
  void SetRow(int row, const CbVector3f& v);
  CbVector3f GetTranslation() const { return GetRow(3); }
  /// Where the axes point to: rows 0 to 2 with length 1 (a zero row stays), nothing else.
  CbMatrix4Rf GetNormalizedRotation() const;
  CbMatrix4Rf GetTransposed() const;
  float GetDeterminant() const;  // negative when the matrix mirrors
  /// Whether it squashes space flat or to nothing. The determinant alone does not tell: rounding leaves about 1e-8
  /// instead of 0 when a flat matrix is turned, and one that makes everything tiny has less.
  bool IsFlat() const;
  /// Keeps normals across a surface whose points go through this matrix, but not their length. There is one for
  /// matrices that flatten, too.
  CbMatrix4Rf GetNormalMatrix() const;
  /// Throws KvExceptionNotInvertible when the determinant is 0 or not finite.
  CbMatrix4Rf GetInverse() const;
};

inline constexpr CbMatrix4Rf CbMatrix4Rf::IDENTITY;

template <>
inline constexpr bool c_isStoredRaw<CbMatrix4Rf> = true;  // 16 floats, row by row
