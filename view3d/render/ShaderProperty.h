#pragma once

#include <cstdint>

#include "foundation/base/Color.h"
#include "foundation/base/Observable.h"
#include "foundation/base/RTTI.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;

/// What a shader is told about the attribute it draws. One property may serve many attributes of many objects: whoever
/// changes it changes all of them at their next draw. Setters notify nobody.
class KvShaderProperty : public KvObservable, public IObject {
 public:
  static const CbRTTI RTTI;

  KvShaderProperty() = default;
  explicit KvShaderProperty(float opacity) { SetOpacity(opacity); }

  /// 0 is invisible, 1 opaque; other values are clamped.
  float GetOpacity() const { return opacity_; }
  void SetOpacity(float opacity);
  bool IsOpaque() const { return opacity_ == 1.0f; }
  bool IsVisible() const { return opacity_ > 0.0f; }
  /// Whether a mesh with vertex colours may be transparent although the opacity is 1.
  virtual bool UsesVertexColorAlpha() const { return false; }

  virtual void Serialize(CbStreamWriteBinary& stream) const = 0;
  virtual void Serialize(CbStreamReadBinary& stream) = 0;

 protected:
  void readOpacity(CbStreamReadBinary& stream);
  /// The colour with the opacity in place of its alpha.
  KvColorRGBA withOpacity(KvColorRGBA color) const;

 private:
  float opacity_ = 1.0f;
};

/// Colours of a lit surface.
class KvPropertyPhong : public KvShaderProperty {
 public:
  /// Where the diffuse colour comes from. Every value but 0 takes the vertex colours of objects that have some; those
  /// marked alpha also take their alpha.
  enum EDiffuseMaterialSource : uint32_t {
    eDMS_Material = 0,
    eDMS_VertexColor = 1,
    eDMS_VertexColor2 = 2,
    eDMS_VertexColorAlpha = 4,
    eDMS_VertexColorAlpha2 = 8,
  };
  /// No effect reads these two; they are only stored.
  enum ESpecularMaterialSource : uint32_t { eSMS_Material = 0, eSMS_VertexColor = 0x10, eSMS_VertexColor2 = 0x20 };
  enum EAmbientMaterialSource : uint32_t { eAMS_Material = 0, eAMS_VertexColor = 0x40, eAMS_VertexColor2 = 0x80 };
  /// With every value but 0, surfels without normals glow in their vertex colours.
  enum EEmissiveMaterialSource : uint32_t { eEMS_Material = 0, eEMS_VertexColor = 0x100, eEMS_VertexColor2 = 0x200 };

  static const CbRTTI RTTI;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvColorRGBA GetColorDiffuse() const { return withOpacity(diffuse_); }
  /// The front's colour unless a colour other than 0 was set.
  KvColorRGBA GetColorDiffuseBackFace() const;
  KvColorRGBA GetColorAmbient() const { return ambient_; }
  KvColorRGBA GetColorSpecular() const { return specular_; }
  KvColorRGBA GetColorEmissive() const { return emissive_; }
  float GetPower() const { return power_; }

  void SetColorDiffuse(KvColorRGBA color) { diffuse_ = color; }
  void SetColorDiffuseBackFace(KvColorRGBA color) { diffuseBackFace_ = color; }
  void SetColorAmbient(KvColorRGBA color) { ambient_ = color; }
  void SetColorSpecular(KvColorRGBA color) { specular_ = color; }  ///< black: no highlight
  void SetColorEmissive(KvColorRGBA color) { emissive_ = color; }
  void SetPower(float power) { power_ = power; }

  /// Sources carry their bit positions: diffuse bits 0 to 3, specular 4 and 5, ambient 6 and 7, emissive 8 and 9. The
  /// setters clear these bits and add the value as it is.
  uint32_t GetDiffuseMaterialSource() const { return sources_ & c_diffuseBits; }
  uint32_t GetSpecularMaterialSource() const { return sources_ & c_specularBits; }
  uint32_t GetAmbientMaterialSource() const { return sources_ & c_ambientBits; }
  uint32_t GetEmissiveMaterialSource() const { return sources_ & c_emissiveBits; }
  void SetDiffuseMaterialSource(uint32_t source) { sources_ = (sources_ & ~c_diffuseBits) | source; }
  void SetSpecularMaterialSource(uint32_t source) { sources_ = (sources_ & ~c_specularBits) | source; }
  void SetAmbientMaterialSource(uint32_t source) { sources_ = (sources_ & ~c_ambientBits) | source; }
  void SetEmissiveMaterialSource(uint32_t source) { sources_ = (sources_ & ~c_emissiveBits) | source; }
  bool UsesVertexColorAlpha() const override;

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  static constexpr uint32_t c_diffuseBits = 0xF, c_specularBits = 0x30, c_ambientBits = 0xC0, c_emissiveBits = 0x300;

  KvColorRGBA diffuse_{0xFFFFFFFF}, diffuseBackFace_{0}, ambient_{0}, specular_{0xFFFFFFFF}, emissive_{0};
  float power_ = 120.0f;
  uint32_t sources_ = 0;
};

/// Colours and highlight of a metallic surface.
class KvPropertyMetallic : public KvShaderProperty {
 public:
  static const CbRTTI RTTI;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvColorRGBA GetColorDiffuse() const { return withOpacity(diffuse_); }
  const KvColorRGBA& GetColorSpecular() const { return specular_; }
  float GetSpecularGamma() const { return gamma_; }
  float GetSpecularIntensity() const { return intensity_; }
  float GetSpecularIntensityBackface() const { return intensityBackface_; }
  float GetSpecularSatination() const { return satination_; }
  float GetSpecularContrast() const { return contrast_; }

  void SetColorDiffuse(KvColorRGBA color) { diffuse_ = color; }
  void SetColorSpecular(KvColorRGBA color) { specular_ = color; }
  void SetSpecularGamma(float value) { gamma_ = value; }
  void SetSpecularIntensity(float value) { intensity_ = value; }
  void SetSpecularIntensityBackface(float value) { intensityBackface_ = value; }
  void SetSpecularSatination(float value) { satination_ = value; }
  void SetSpecularContrast(float value) { contrast_ = value; }

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  KvColorRGBA diffuse_ = KvColorRGBA::ConvertToUInt32(0.7f, 0.7f, 0.7f, 1.0f);
  KvColorRGBA specular_ = KvColorRGBA::ConvertToUInt32(0.8f, 0.8f, 0.8f, 1.0f);
  float gamma_ = 1.0f, intensity_ = 0.6f, intensityBackface_ = 1.0f, satination_ = 0.6f, contrast_ = 0.5f;
};
