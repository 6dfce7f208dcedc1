#include "foundation/math/Matrix4.h"

#include <utility>

CbMatrix4Rf CbMatrix4Rf::CreateTranslation(const CbVector3f& v) {
  CbMatrix4Rf result;
  result.SetRow(3, v);
  return result;
}

CbMatrix4Rf CbMatrix4Rf::CreateScaling(const CbVector3f& v) {
  CbMatrix4Rf result;
  for (int i = 0; i < 3; ++i) result.m[i][i] = v[i];
  return result;
}

CbMatrix4Rf CbMatrix4Rf::CreateRotation(const CbVector3f& axis, float angle) {
  const CbVector3f a = axis.GetNormalized();
  const float c = std::cos(angle), s = std::sin(angle);
  const auto row = [&](const CbVector3f& unit) { return unit * c + a * ((1 - c) * Dot(a, unit)) + Cross(a, unit) * s; };
  return CreateFromRows(row({1, 0, 0}), row({0, 1, 0}), row({0, 0, 1}));
}

CbMatrix4Rf CbMatrix4Rf::CreateRotationFromTo(const CbVector3f& a, const CbVector3f& b) {
  const CbVector3f cross = Cross(a, b);
  const float dot = Dot(a, b);
  const bool isStraight = cross.SquaredLength() <= 1.1920929e-6f * std::abs(dot);
  return CreateRotation(isStraight ? a.GetPerpendicular() : cross, std::atan2(cross.Length(), dot));
}

CbMatrix4Rf CbMatrix4Rf::CreateFromRows(const CbVector3f& x, const CbVector3f& y, const CbVector3f& z,
                                        const CbVector3f& translation) {
  CbMatrix4Rf result;
  result.SetRow(0, x);
  result.SetRow(1, y);
  result.SetRow(2, z);
  result.SetRow(3, translation);
  return result;
}

void CbMatrix4Rf::SetRow(int row, const CbVector3f& v) {
  m[row][0] = v.x;
  m[row][1] = v.y;
  m[row][2] = v.z;
}

CbMatrix4Rf CbMatrix4Rf::GetNormalizedRotation() const {
  return CreateFromRows(GetRow(0).GetNormalized(), GetRow(1).GetNormalized(), GetRow(2).GetNormalized());
}

CbMatrix4Rf CbMatrix4Rf::operator*(const CbMatrix4Rf& next) const {
  CbMatrix4Rf result;
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column) {
      float sum = 0;
      for (int i = 0; i < 4; ++i) sum += m[row][i] * next.m[i][column];
      result.m[row][column] = sum;
    }
  }
  return result;
}

CbMatrix4Rf CbMatrix4Rf::GetTransposed() const {
  CbMatrix4Rf result;
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column) result.m[row][column] = m[column][row];
  }
  return result;
}

namespace {

// The determinants of the 2 x 2 blocks in two rows, for the columns 01 02 03 12 13 23.
std::array<double, 6> GetMinors(const float (&a)[4], const float (&b)[4]) {
  const auto minor = [&](int i, int j) { return double(a[i]) * b[j] - double(a[j]) * b[i]; };
  return {minor(0, 1), minor(0, 2), minor(0, 3), minor(1, 2), minor(1, 3), minor(2, 3)};
}

double GetDeterminant(const std::array<double, 6>& s, const std::array<double, 6>& c) {
  return s[0] * c[5] - s[1] * c[4] + s[2] * c[3] + s[3] * c[2] - s[4] * c[1] + s[5] * c[0];
}

}  // namespace

float CbMatrix4Rf::GetDeterminant() const {
  return float(::GetDeterminant(GetMinors(m[0], m[1]), GetMinors(m[2], m[3])));
}

bool CbMatrix4Rf::IsFlat() const {
  constexpr float c_rounding = 1e-6f;  // of the product of the rows' lengths
  return std::abs(GetNormalizedRotation().GetDeterminant()) <= c_rounding;
}

CbMatrix4Rf CbMatrix4Rf::GetNormalMatrix() const {
  // The cofactors are the inverse transpose but for the determinant, of which the sign counts.
  const CbVector3f x = GetRow(0), y = GetRow(1), z = GetRow(2);
  const float sign = Dot(Cross(x, y), z) < 0 ? -1.0f : 1.0f;
  return CreateFromRows(Cross(y, z) * sign, Cross(z, x) * sign, Cross(x, y) * sign);
}

CbMatrix4Rf CbMatrix4Rf::GetInverse() const {
  const std::array<double, 6> s = GetMinors(m[0], m[1]), c = GetMinors(m[2], m[3]);
  const double determinant = ::GetDeterminant(s, c);
  if (determinant == 0 || !std::isfinite(determinant)) {
    throw KvExceptionNotInvertible("The matrix cannot be inverted.");
  }
  const auto element = [&](int row, int a, int b, int d, const std::array<double, 6>& minors, int i, int j, int k) {
    return float((m[row][a] * minors[i] - m[row][b] * minors[j] + m[row][d] * minors[k]) / determinant);
  };
  CbMatrix4Rf result;
  const int others[4][3] = {{1, 2, 3}, {0, 2, 3}, {0, 1, 3}, {0, 1, 2}};
  const int blocks[4][3] = {{5, 4, 3}, {5, 2, 1}, {4, 2, 0}, {3, 1, 0}};
  for (int row = 0; row < 4; ++row) {
    const auto [a, b, d] = others[row];
    const auto [i, j, k] = blocks[row];
    const float sign = row % 2 == 0 ? 1.0f : -1.0f;
    result.m[row][0] = sign * element(1, a, b, d, c, i, j, k);
    result.m[row][1] = -sign * element(0, a, b, d, c, i, j, k);
    result.m[row][2] = sign * element(3, a, b, d, s, i, j, k);
    result.m[row][3] = -sign * element(2, a, b, d, s, i, j, k);
  }
  return result;
}

CbMatrix3Cf GetInverse(const CbMatrix3Cf& matrix) {
  const CbMatrix4Rf inverse = CbMatrix4Rf::CreateFromRows(matrix[0], matrix[1], matrix[2]).GetInverse();
  return {inverse.GetRow(0), inverse.GetRow(1), inverse.GetRow(2)};
}
