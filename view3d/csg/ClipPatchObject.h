#pragma once

#include "view3d/objects/TriangulationObject.h"

/// The cap that closes an object where a clip plane cuts it; its owner computes the triangles. Whenever it is drawn it
/// takes over the clipped object's state, pickability, render states and material.
class KvClipPatchObject : public KvTriangulationObject {
 public:
  static const CbRTTI RTTI;

  using KvTriangulationObject::KvTriangulationObject;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Borrowed, and forgotten when it is destroyed. Without one the patch is a plain triangulation object.
  void setClippedObject(KvSceneObject* object) { clippedObject_ = object; }
  const KvSceneObject* GetClippedObject() const { return clippedObject_.Get(); }
  /// The clipped object of an object that is a patch; else null.
  static const KvSceneObject* FindClippedObject(const KvSceneObject& object);
  /// The patch keeps its own materials.
  void ActivateUserDefinedMaterial(bool activate) { hasOwnMaterial_ = activate; }
  bool IsActivatedUserDefinedMaterial() const { return hasOwnMaterial_; }

  int32_t BeginDraw(Graphics::CDevice& device) override;

  /// Neither the clipped object nor the choice of material is stored.
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  void takeOverLook(const KvSceneObject& clipped);

  KvObservablePointerWeak<KvSceneObject> clippedObject_;
  bool hasOwnMaterial_ = false;
};
