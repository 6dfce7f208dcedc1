#pragma once

#include "view3d/render/EffectTransparency.h"

/// Collects the transparent fragments of each pixel in a list, then blends each list in the order of its depths. The
/// objects are drawn only once, and the result is exact.
///
/// There is room for 8 fragments a pixel on average, or for as many as the device's largest buffer holds. Fragments
/// that come after that are not shown.
class KvEffectTransparencyLinkedLists : public KvEffectTransparency {
 public:
  static const CbRTTI RTTI;

  KvEffectTransparencyLinkedLists();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The elements of all lists, and the first element of each pixel. Null until something transparent is drawn.
  const std::shared_ptr<Graphics::CBuffer>& GetFragmentLinkUAV() const { return fragments_; }
  const std::shared_ptr<Graphics::CBuffer>& GetStartOffsetUAV() const { return startOffsets_; }

  std::string_view GetTechniqueSuffix() const override { return "_TransparencyLinkedLists"; }
  void EnableRenderStates(Graphics::CDevice& device) override;

 protected:
  void beginSurfaces(Graphics::CDevice& device) override;
  void bindResources(Graphics::CDevice& device, Graphics::CEffect& effect) override;
  void finishSurfaces(Graphics::CDevice& device, KvSceneObject& object) override;
  void createTargets(Graphics::CDevice& device, uint32_t width, uint32_t height) override;
  void releaseTargets() override;

 private:
  std::shared_ptr<Graphics::CBuffer> fragments_, startOffsets_, constants_;
};
