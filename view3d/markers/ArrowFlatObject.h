#pragma once

#include <memory>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/shapes/Polyline3D.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/objects/GlyphObject.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/GroupObject.h"

/// An arrow along a polyline, in front of everything else and of a fixed width in pixels. The polyline stays shared:
/// each picture shows it as it is then.
class KvArrowFlatObject : public KvGroupObject {
 public:
  static const CbRTTI RTTI;

  explicit KvArrowFlatObject(std::shared_ptr<KvPolyline3D> polyline = nullptr);
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetColor(KvColorRGBA color);
  void SetLineWidth(float width);  ///< as of a wide line; the head grows with it

  int32_t BeginDraw(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;

 protected:
  void onMembersRead() override;

 private:
  void setUpMembers();
  bool hasSegment() const { return polyline_->GetVertexCount() >= 2; }

  std::shared_ptr<KvPolyline3D> polyline_;
  std::vector<CbVector3f> shownPoints_;
  float lineWidth_ = 10;
  std::shared_ptr<KvPropertyPhong> lineProperty_, headProperty_;
  KvObservablePointerWeak<KvPolylineObject> line_;
  KvObservablePointerWeak<KvGlyphObject> head_;
};
