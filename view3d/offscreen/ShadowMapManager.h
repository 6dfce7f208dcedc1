#pragma once

#include <cstdint>
#include <memory>

#include "foundation/base/Observable.h"

class KvBillboardShadowObject;
class KvD3DScene;
class KvEffectShadowMapBase;
class KvLightObject;
class KvShadowMapObjectBase;
class KvShadowMapPropertyBase;

/// Lets all objects of a scene cast a shadow on an unseen floor below them. Below is what the camera sees so: floor and
/// light turn with it.
///
///     KvShadowMapManager shadows(scene);
///     shadows.SetEnabled(true);
///
/// It gives the scene a floor, a shadow map, an effect and an invisible light, and brings them up to date before each
/// frame. These stay, as they last were, when the manager goes; the scene may go first.
class KvShadowMapManager : public KvObserver {
 public:
  enum class EShadowMapMethod : uint32_t { None = 0, Classic = 1, PCF = 2, Variance = 3 };

  explicit KvShadowMapManager(KvD3DScene& scene);
  ~KvShadowMapManager() override;
  KvShadowMapManager(const KvShadowMapManager&) = delete;
  KvShadowMapManager& operator=(const KvShadowMapManager&) = delete;

  /// Without an active camera the shadows come as soon as there is one.
  void SetEnabled(bool enabled);
  bool IsEnabled() const { return isEnabled_; }
  void SetShadowMapMethod(EShadowMapMethod method);  ///< PCF at first
  EShadowMapMethod GetShadowMapMethod() const { return method_; }
  void SetIntensity(float intensity);  ///< the opacity of a full shadow
  float GetIntensity() const { return intensity_; }
  /// The floor's height above the lowest point that the objects can reach while the camera turns about its pivot.
  void SetZOffset(float offset);
  float GetZOffset() const { return zOffset_; }

  void Update(KvObservable& sender, EMessage message, void* data) override;

 protected:
  /// With `recreate` the shadow map and the effect are made anew.
  void update(bool recreate);

 private:
  void changed(bool recreate);
  void createItems();
  template <class TMap, class TEffect, class TProperty>
  void createMethod();
  void placeItems();
  void deleteItems();

  KvObservablePointerWeak<KvD3DScene> scene_;
  KvObservablePointerWeak<KvBillboardShadowObject> ground_;
  KvObservablePointerWeak<KvShadowMapObjectBase> map_;
  KvObservablePointerWeak<KvEffectShadowMapBase> effect_;
  KvObservablePointerWeak<KvLightObject> light_;
  std::shared_ptr<KvShadowMapPropertyBase> property_;
  EShadowMapMethod method_ = EShadowMapMethod::PCF;
  float intensity_ = 0.4f;
  float zOffset_ = -10;
  bool isEnabled_ = false;
};
