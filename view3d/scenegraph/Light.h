#pragma once

#include <cstdint>

#include "foundation/base/Color.h"
#include "foundation/math/Pi.h"
#include "foundation/math/Vector.h"

/// The parameters of a light source. Every light shines as a directional one.
class KvLight {
 public:
  enum class ELightType : uint32_t { Point, Spot, Directional };

  KvLight() = default;
  KvLight(KvColorRGBA diffuse, KvColorRGBA specular, KvColorRGBA ambient);
  bool operator==(const KvLight&) const = default;

  /// Back to a white directional light; direction and position stay.
  void Default();

  ELightType GetType() const { return parameters_.type; }
  void SetType(ELightType type) { parameters_.type = type; }
  KvColorRGBA GetDiffuseColor() const { return parameters_.diffuse; }
  void SetDiffuseColor(KvColorRGBA color) { parameters_.diffuse = color; }
  KvColorRGBA GetSpecularColor() const { return parameters_.specular; }
  void SetSpecularColor(KvColorRGBA color) { parameters_.specular = color; }
  KvColorRGBA GetAmbientColor() const { return parameters_.ambient; }
  void SetAmbientColor(KvColorRGBA color) { parameters_.ambient = color; }

  const CbVector3f& GetDirection() const { return direction_; }
  void SetDirection(const CbVector3f& direction) { direction_ = direction; }
  const CbVector3f& GetPosition() const { return position_; }
  void SetPosition(const CbVector3f& position) { position_ = position; }
  /// The direction counts from the camera, so that the light moves with it.
  bool IsCameraLight() const { return cameraLight_; }
  void SetCameraLight(bool cameraLight) { cameraLight_ = cameraLight; }
  /// Back faces are lit like front faces.
  bool IsTwoSidedLighting() const { return twoSided_; }
  void SetTwoSidedLighting(bool twoSided) { twoSided_ = twoSided; }

  void SetRange(float range) { parameters_.range = range; }
  void SetFallOff(float fallOff) { parameters_.fallOff = fallOff; }
  void SetAttenuation0(float attenuation) { parameters_.attenuation0 = attenuation; }
  void SetAttenuation1(float attenuation) { parameters_.attenuation1 = attenuation; }
  void SetAttenuation2(float attenuation) { parameters_.attenuation2 = attenuation; }
  void SetTheta(float angle) { parameters_.theta = angle; }
  void SetPhi(float angle) { parameters_.phi = angle; }

  void Serialize(CbStreamWriteBinary& stream) const;
  void Serialize(CbStreamReadBinary& stream);

 private:
  struct SParameters {  // stored as it is
    ELightType type = ELightType::Directional;
    KvColorRGBA diffuse = KvColorRGBA::c_WHITE;
    KvColorRGBA specular = KvColorRGBA::c_BLACK;
    KvColorRGBA ambient = KvColorRGBA::c_BLACK;
    CbVector3f position{0, 0, 0};
    CbVector3f direction{0, 0, 1};
    float range = 1.8446743e19f;  // the largest whose square is finite
    float fallOff = 1;
    float attenuation0 = 1, attenuation1 = 0, attenuation2 = 0;
    float theta = c_pi, phi = c_pi;

    bool operator==(const SParameters&) const = default;
  };
  static_assert(sizeof(SParameters) == 68);

  SParameters parameters_;
  bool cameraLight_ = false;
  CbVector3f direction_{0, 0, 0};
  CbVector3f position_{0, 0, 0};
  bool twoSided_ = false;
};
