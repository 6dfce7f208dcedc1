#pragma once

#include <memory>
#include <optional>

#include "view3d/effects/EffectSimple.h"
#include "view3d/markers/LineList.h"
#include "view3d/markers/TextWriter.h"
#include "view3d/scenegraph/SceneObject.h"

/// Unlit lines and texts that a derived class lays out in Draw, for each picture anew.
class KvScreenLinesObject : public KvSceneObject {
 public:
  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;
  int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;
  using KvSceneObject::DrawGeometry;

 protected:
  explicit KvScreenLinesObject(float fontSize);

  CLineList lines_;                    ///< of lines at the same depth the last one shows
  std::optional<CTextWriter> writer_;  ///< from Init to Release

 private:
  float fontSize_;
  std::unique_ptr<KvEffectSimple> effect_;
};
