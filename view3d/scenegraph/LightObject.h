#pragma once

#include <memory>
#include <vector>

#include "view3d/scenegraph/Light.h"
#include "view3d/scenegraph/SceneObject.h"

class KvShadowMapObjectBase;

/// A light in the scene: it shines on everything in its group and below, as long as it is visible.
class KvLightObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;

  /// Several objects may share a light.
  explicit KvLightObject(std::shared_ptr<KvLight> light = std::make_shared<KvLight>());
  const CbRTTI& GetRTTI() const override { return RTTI; }

  const KvLight& GetLight() const { return *light_; }
  KvLight& GetLight() { return *light_; }

  /// Objects that throw shadows in this light; those destroyed since are left out.
  void AddOccluderObject(KvSceneObject& object);
  KvSceneObjectList GetOccluders() const;
  /// Borrowed; null without one and when it was destroyed.
  KvShadowMapObjectBase* GetShadowMapObject() const { return shadowMap_.Get(); }
  void SetShadowMapObject(KvShadowMapObjectBase* map);

  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  void Dump(std::ostream& stream, uint32_t depth) const override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  std::shared_ptr<KvLight> light_;
  std::vector<KvObservablePointerWeak<KvSceneObject>> occluders_;
  KvObservablePointerWeak<KvShadowMapObjectBase> shadowMap_;
};
