#pragma once

#include <QString>
#include <optional>
#include <vector>

#include "foundation/base/Color.h"
#include "view3d/markers/TextWriter.h"
#include "view3d/scenegraph/SceneObject.h"

/// Texts at points in space. They face the viewer, keep their size, and are hidden by what stands before their point.
/// The texts are not stored.
class KvLabelObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;

  KvLabelObject() { SetName("KvLabelObject"); }
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The shortest of the arrays gives the number of labels. With normals, a label shows only while its normal points
  /// towards the viewer.
  void SetLabels(std::vector<CbVector3f> positions, std::vector<QString> texts, std::vector<CbVector3f> normals = {});
  void SetColor(KvColorRGBA color) { color_ = color; }
  void SetFontSize(float pixels) { fontSize_ = pixels; }  ///< counts after the next Release or Update

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  int32_t Release() override;
  void ComputeBoundingSphere() override;

 private:
  std::vector<CbVector3f> positions_, normals_;
  std::vector<QString> texts_;
  float fontSize_ = 12;
  KvColorRGBA color_ = KvColorRGBA::c_BLACK;
  std::optional<CTextWriter> writer_;
};
