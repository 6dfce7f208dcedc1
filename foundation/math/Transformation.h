#pragma once

#include "foundation/base/Observable.h"
#include "foundation/math/Matrix4.h"

/// Where an object is, how it is turned and how large. Sends message Changed on each change.
///
///     local matrix = T(-s) S T(s) * T(-r) R T(r) * T(translation)    with scaling pivot s and rotation pivot r
///
/// Copies have no observers; assigning keeps the target's and tells them. Setting a pivot leaves the translation alone.
/// Stored as its local matrix, without the pivots.
class KvTransformation : public KvObservable {
 public:
  KvTransformation() = default;
  /// Every matrix without a zero row comes back unchanged from `GetMatrix`.
  explicit KvTransformation(const CbMatrix4Rf& matrix) { setFromMatrix(matrix); }
  KvTransformation(const KvTransformation& other) = default;
  KvTransformation& operator=(const KvTransformation& other);
  KvTransformation& operator=(const CbMatrix4Rf& matrix);

  const CbVector3f& GetTranslation() const { return translation_; }
  const CbMatrix4Rf& GetRotation() const { return rotation_; }
  const CbVector3f& GetScaling() const { return scaling_; }
  const CbVector3f& GetRotationPivot() const { return rotationPivot_; }
  const CbVector3f& GetScalingPivot() const { return scalingPivot_; }
  CbMatrix4Rf GetMatrix() const;  // the local matrix

  void Reset() { *this = KvTransformation(); }  // to the identity, with both pivots at the origin
  void SetTranslation(const CbVector3f& translation);
  void SetRotation(const CbMatrix4Rf& rotation);  // its upper 3 x 3
  void SetScaling(float factor) { SetScaling(CbVector3f{factor, factor, factor}); }
  void SetScaling(const CbVector3f& factors);
  void SetRotationPivot(const CbVector3f& pivot);
  void SetScalingPivot(const CbVector3f& pivot);

  /// Whether no element of the local matrices differs by more than the tolerance.
  bool IsEqualTol(const KvTransformation& other, float tolerance) const;

 private:
  void setFromMatrix(const CbMatrix4Rf& matrix);

  CbVector3f translation_;
  CbMatrix4Rf rotation_;
  CbVector3f scaling_{1, 1, 1};
  CbVector3f rotationPivot_;
  CbVector3f scalingPivot_;
};

template <>
struct CbStored<KvTransformation> {
  static void Write(CbStreamWriteBinary& stream, const KvTransformation& value) { stream.Write(value.GetMatrix()); }
  static KvTransformation Read(CbStreamReadBinary& stream);  // refuses numbers that are not finite
};
