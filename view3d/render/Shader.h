#pragma once

#include "view3d/scenegraph/SceneObject.h"

class KvShaderProperty;

/// Draws the attributes of other scene objects; a material says which. It has no geometry of its own.
class KvShader : public KvSceneObject {
 public:
  static const CbRTTI RTTI;

  KvShader();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  int32_t Draw(Graphics::CDevice&, bool /*transparentPass*/) override { return 0; }
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

  /// Whether vertices are drawn elsewhere than the mesh has them. Then no speed-up may rely on the object's bounds or
  /// shape.
  virtual bool MovesVertices() const { return false; }
  /// Whether back faces of a closed, opaque mesh can be seen, as through discarded fragments.
  virtual bool ShowsBackFaces() const { return false; }

  /// Draws one attribute of the object. The property may be null.
  virtual void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                          KvShaderProperty* property) = 0;
  /// For objects that move while their attribute is being drawn: what follows is drawn where they are now.
  virtual void UpdateConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                               KvShaderProperty* property) = 0;
};
