#include "foundation/math/Transformation.h"

KvTransformation& KvTransformation::operator=(const KvTransformation& other) {
  translation_ = other.translation_;
  rotation_ = other.rotation_;
  scaling_ = other.scaling_;
  rotationPivot_ = other.rotationPivot_;
  scalingPivot_ = other.scalingPivot_;
  NotifyObservers(EMessage::Changed);
  return *this;
}

KvTransformation& KvTransformation::operator=(const CbMatrix4Rf& matrix) {
  setFromMatrix(matrix);
  NotifyObservers(EMessage::Changed);
  return *this;
}

void KvTransformation::setFromMatrix(const CbMatrix4Rf& matrix) {
  CbVector3f rows[3];
  for (int i = 0; i < 3; ++i) {
    scaling_[i] = matrix.GetRow(i).Length();
    rows[i] = matrix.GetRow(i).GetNormalized();
  }
  rotation_ = CbMatrix4Rf::CreateFromRows(rows[0], rows[1], rows[2]);
  translation_ = matrix.GetTranslation();
  rotationPivot_ = scalingPivot_ = {};
}

CbMatrix4Rf KvTransformation::GetMatrix() const {
  CbMatrix4Rf result;
  for (int i = 0; i < 3; ++i) result.SetRow(i, rotation_.GetRow(i) * scaling_[i]);
  // The images of both pivots fix the translation.
  const CbVector3f scaled = scalingPivot_ - scalingPivot_ * scaling_ - rotationPivot_;
  result.SetRow(3, rotation_.TransformDirection(scaled) + rotationPivot_ + translation_);
  return result;
}

void KvTransformation::SetTranslation(const CbVector3f& translation) {
  translation_ = translation;
  NotifyObservers(EMessage::Changed);
}

void KvTransformation::SetRotation(const CbMatrix4Rf& rotation) {
  rotation_ = CbMatrix4Rf::CreateFromRows(rotation.GetRow(0), rotation.GetRow(1), rotation.GetRow(2));
  NotifyObservers(EMessage::Changed);
}

void KvTransformation::SetScaling(const CbVector3f& factors) {
  scaling_ = factors;
  NotifyObservers(EMessage::Changed);
}

void KvTransformation::SetRotationPivot(const CbVector3f& pivot) {
  rotationPivot_ = pivot;
  NotifyObservers(EMessage::Changed);
}

void KvTransformation::SetScalingPivot(const CbVector3f& pivot) {
  scalingPivot_ = pivot;
  NotifyObservers(EMessage::Changed);
}

bool KvTransformation::IsEqualTol(const KvTransformation& other, float tolerance) const {
  const CbMatrix4Rf a = GetMatrix(), b = other.GetMatrix();
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column) {
      if (!(std::abs(a.m[row][column] - b.m[row][column]) <= tolerance)) return false;
    }
  }
  return true;
}

KvTransformation CbStored<KvTransformation>::Read(CbStreamReadBinary& stream) {
  const auto matrix = stream.Read<CbMatrix4Rf>();
  for (const auto& row : matrix.m) {
    for (float value : row) {
      if (!std::isfinite(value)) throw CbExceptionStream("The data is damaged: a transformation is not finite.");
    }
  }
  return KvTransformation(matrix);
}
