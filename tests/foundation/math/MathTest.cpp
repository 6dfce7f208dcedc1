#include <gtest/gtest.h>

#include <QBuffer>
#include <random>

#include "foundation/math/Pi.h"
#include "foundation/math/Quaternion.h"
#include "foundation/math/Transformation.h"

void PrintTo(const CbVector3f& v, std::ostream* stream) { *stream << v.x << ' ' << v.y << ' ' << v.z; }

namespace {

void ExpectNear(const CbVector3f& a, const CbVector3f& b, float tolerance = 1e-5f) {
  EXPECT_LE((a - b).Length(), tolerance) << testing::PrintToString(a) << " is not " << testing::PrintToString(b);
}
void ExpectNear(const CbMatrix4Rf& a, const CbMatrix4Rf& b, float tolerance = 1e-5f) {
  for (int i = 0; i < 16; ++i) EXPECT_NEAR(a.m[i / 4][i % 4], b.m[i / 4][i % 4], tolerance) << "element " << i;
}

std::mt19937 g_random;
CbVector3f RandomVector(float size = 1) {
  std::uniform_real_distribution<float> number(-size, size);
  return {number(g_random), number(g_random), number(g_random)};
}

TEST(Vector, PerpendicularFollowsTheSmallestComponent) {
  const struct {
    CbVector3f v, perpendicular;
  } c_cases[] = {
      {{0, 0, 2}, {1, 0, 0}}, {{0, 3, 0}, {-1, 0, 0}}, {{5, 0, 0}, {0, 1, 0}}, {{0, 3, 4}, {0, -0.8f, 0.6f}}};
  for (const auto& c : c_cases) ExpectNear(c.v.GetPerpendicular(), c.perpendicular);
  EXPECT_EQ((CbVector3f{1e-20f, 0, 0}.GetNormalized()), CbVector3f{});
}

TEST(Matrix4, TurnsLikeRowVectors) {
  const float angle = 0.3f;
  const CbMatrix4Rf aboutZ = CbMatrix4Rf::CreateRotation({0, 0, 5}, angle);
  ExpectNear(aboutZ.GetRow(0), {std::cos(angle), std::sin(angle), 0});
  ExpectNear(aboutZ.GetRow(1), {-std::sin(angle), std::cos(angle), 0});
  // First moved, then turned.
  const CbMatrix4Rf both = CbMatrix4Rf::CreateTranslation({1, 0, 0}) * CbMatrix4Rf::CreateRotation({0, 0, 1}, c_pi / 2);
  ExpectNear(both.TransformPoint({0, 0, 7}), {0, 1, 7});
  ExpectNear(both.TransformDirection({1, 0, 0}), {0, 1, 0});
}

TEST(Matrix4, TurnsOneDirectionIntoAnother) {
  for (int i = 0; i < 200; ++i) {
    const CbVector3f a = RandomVector(10), b = i % 4 == 0 ? a * -2 : i % 4 == 1 ? a * 3 : RandomVector();
    const CbMatrix4Rf rotation = CbMatrix4Rf::CreateRotationFromTo(a, b);
    ExpectNear(rotation.TransformDirection(a.GetNormalized()), b.GetNormalized(), 1e-3f);
    EXPECT_NEAR(rotation.GetDeterminant(), 1, 1e-5);
  }
}

TEST(Matrix4, InvertsOrSaysThatItCannot) {
  for (int i = 0; i < 200; ++i) {
    CbMatrix4Rf matrix;
    for (auto& row : matrix.m) {
      const CbVector3f a = RandomVector(), b = RandomVector();
      for (int k = 0; k < 4; ++k) row[k] = k < 3 ? a[k] : b.x;
    }
    if (std::abs(matrix.GetDeterminant()) > 0.05f) ExpectNear(matrix * matrix.GetInverse(), CbMatrix4Rf(), 1e-4f);
  }
  // Tiny parts have tiny determinants and are invertible all the same.
  const CbMatrix4Rf tiny = CbMatrix4Rf::CreateScaling({1e-12f, 1e-12f, 1e-12f});
  EXPECT_FLOAT_EQ(tiny.GetInverse().m[0][0], 1e12f);
  EXPECT_THROW(CbMatrix4Rf::CreateScaling({1, 0, 1}).GetInverse(), KvExceptionNotInvertible);
  EXPECT_THROW(CbMatrix4Rf::CreateScaling({1, NAN, 1}).GetInverse(), KvExceptionNotInvertible);
}

TEST(Quaternion, MatchesItsMatrix) {
  for (int i = 0; i < 200; ++i) {
    const CbVector3f axis = RandomVector(), v = RandomVector();
    const float angle = float(i) / 100 * c_pi;
    const KvQuaternion a(axis, angle), b(RandomVector(), 2);
    ExpectNear(a.GetMatrix(), CbMatrix4Rf::CreateRotation(axis, -angle));
    ExpectNear((a * b).GetMatrix(), a.GetMatrix() * b.GetMatrix());
    ExpectNear(KvQuaternion(a.GetMatrix()).GetMatrix(), a.GetMatrix(), 1e-4f);
    const KvQuaternion turned = a.GetConjugate() * KvQuaternion(v.x, v.y, v.z, 0) * a;
    ExpectNear(a.Rotate(v), {turned.x, turned.y, turned.z});
  }
}

TEST(Quaternion, SlerpTakesTheShortWay) {
  const KvQuaternion a({0, 0, 1}, 0.2f), b({0, 0, 1}, 1.0f);
  for (const KvQuaternion& end : {b, -b}) {
    ExpectNear(KvQuaternion::Slerp(a, end, 0.25f).GetMatrix(), KvQuaternion({0, 0, 1}, 0.4f).GetMatrix());
  }
  EXPECT_NEAR(KvQuaternion::Slerp(a, a, 0.5f).Norm(), 1, 1e-6);
}

TEST(Transformation, ComposesPivots) {
  const CbVector3f s{1, 2, 3}, r{4, -1, 2}, t{10, 20, 30}, factors{2, 3, 0.5f};
  const CbMatrix4Rf rotation = CbMatrix4Rf::CreateRotation({1, 2, -1}, 1);
  KvTransformation transformation;
  transformation.SetScalingPivot(s);
  transformation.SetRotationPivot(r);
  transformation.SetScaling(factors);
  transformation.SetRotation(rotation);
  transformation.SetTranslation(t);
  const auto move = [](const CbVector3f& v) { return CbMatrix4Rf::CreateTranslation(v); };
  ExpectNear(transformation.GetMatrix(),
             move(-s) * CbMatrix4Rf::CreateScaling(factors) * move(s) * move(-r) * rotation * move(r) * move(t));
}

TEST(Transformation, KeepsMirroredMatricesAndTellsItsObservers) {
  struct CCounter : KvObserver {
    void Update(KvObservable&, EMessage message, void*) override { count += message == EMessage::Changed; }
    int count = 0;
  } counter;
  const CbMatrix4Rf mirrored = CbMatrix4Rf::CreateScaling({1, -2, 1}) * CbMatrix4Rf::CreateRotation({1, 1, 0}, 1) *
                               CbMatrix4Rf::CreateTranslation({5, 6, 7});
  KvTransformation transformation;
  counter.Observe(transformation, EMessage::Changed);
  transformation = mirrored;
  ExpectNear(transformation.GetMatrix(), mirrored);
  transformation = KvTransformation(transformation);
  transformation.SetScaling(2);
  EXPECT_EQ(counter.count, 3);

  QBuffer buffer;
  buffer.open(QIODevice::ReadWrite);
  CbStreamWriteBinary(buffer).Write(transformation);
  EXPECT_EQ(buffer.size(), 64);
  buffer.seek(0);
  EXPECT_TRUE(CbStreamReadBinary(buffer).Read<KvTransformation>().IsEqualTol(transformation, 1e-5f));
  buffer.seek(60);
  CbStreamWriteBinary(buffer).Write(INFINITY);
  buffer.seek(0);
  EXPECT_THROW(CbStreamReadBinary(buffer).Read<KvTransformation>(), CbExceptionStream);
}

}  // namespace
