#pragma once

#include <string>
#include <vector>

#include "view3d/render/Effect.h"

class KvLight;

/// What the effects of lit surfaces share: up to 8 directional lights from the object's groups, nearest group first,
/// the transformations, the clip plane, and their part in the passes of every transparency renderer.
///
/// A derived class names the technique and fills the material block. Its technique file includes lit_surface.effect.
class KvEffectLit : public KvEffect {
 public:
  using KvEffect::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

  /// Settings of derived classes are not stored. Reading sets the source back to the effect's own.
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  struct SMaterial {  // block cbMaterialPhong
    CbVector4f diffuse{};
    CbVector3f diffuseBackFace{};
    int32_t hasSpecular = 0;
    CbVector3f specular{};
    float power = 0;
    CbVector3f ambient{};
    float pad0 = 0;
    CbVector3f emissive{};
    float pad1 = 0;
  };
  static_assert(sizeof(SMaterial) == 80);

  KvEffectLit(const QString& name, EEffectResource resource);

  /// Without the suffix of the transparency renderer. Empty: the attribute is not drawn.
  virtual std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const = 0;
  /// Here: the transformations and the clip plane.
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;
  void setMaterialConstants(Graphics::CDevice& device, const SMaterial& material);
  /// The lights that shine on the object, in the order the programs get them.
  static std::vector<const KvLight*> findLights(const KvSceneObject& object);
  virtual void setLightSources(Graphics::CDevice& device, KvSceneObject& object);
  /// Appends what the scene's transparency renderer wants to the technique's name, and gives the effect what that
  /// reads. False when the object is not to be drawn in the pass in progress.
  virtual bool setTransparencyConstants(Graphics::CDevice& device, const KvShaderProperty* property,
                                        std::string& technique);

 private:
  void hideBackFaces(Graphics::CDevice& device, KvSceneObject& object, const KvShaderProperty* property) const;

  EEffectResource ownResource_;
};
