#include "view3d/markers/StockObject.h"

#include <QScopeGuard>
#include <QString>

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/ViewSnapshot.h"
#include "view3d/markers/MarkerProperties.h"
#include "view3d/objects/PrimitiveObject.h"
#include "view3d/render/Material.h"
#include "view3d/scenegraph/SceneGraph.h"

using Graphics::ETransform;

const CbRTTI KvStockObject::RTTI{"KvStockObject", {&KvGroupObject::RTTI}, CreateObject<KvStockObject>};

namespace {

constexpr float c_side = 80;            // pixels
constexpr float c_depthExtent = 20;     // of the space around the tripod that is shown
constexpr float c_frontDepths = 0.01f;  // depths cannot be cleared in a part of the picture, so it takes the foremost

CbMatrix4Rf WithoutTranslation(CbMatrix4Rf matrix) {
  matrix.SetRow(3, {});
  return matrix;
}

}  // namespace

/// In an overlay it has no place in the world, and so no bounds.
class KvStockObject::CArrow : public KvPrimitiveObject {
 public:
  CArrow() : KvPrimitiveObject(Geometry::EPrimitiveType::Arrow) {}

  void ComputeBoundingBox() override {
    if (!isInOverlay()) KvPrimitiveObject::ComputeBoundingBox();
  }
  void ComputeBoundingSphere() override {
    if (!isInOverlay()) KvPrimitiveObject::ComputeBoundingSphere();
  }

 private:
  bool isInOverlay() const {
    const auto* const stock = dynamic_cast<const KvStockObject*>(GetFather());
    return stock && stock->isOverlay_;
  }
};

KvStockObject::KvStockObject(float scale) {
  const struct {
    const char* name;
    KvColorRGBA color;
    CbVector3f direction;
  } axes[] = {{"x axis", KvColorRGBA::c_RED, {1, 0, 0}},
              {"y axis", KvColorRGBA::c_GREEN, {0, 1, 0}},
              {"z axis", KvColorRGBA::c_BLUE, {0, 0, 1}}};
  for (size_t i = 0; i < properties_.size(); ++i) {
    auto& arrow = AppendItem(std::make_unique<CArrow>());
    arrow.SetName(axes[i].name);
    arrow.SetScaling(scale);
    arrow.SetRotation(CbMatrix4Rf::CreateRotationFromTo({0, 0, 1}, axes[i].direction));
    properties_[i] = MakeDiffuseProperty(axes[i].color);
    arrow.GetMaterial(eOS_Normal).SetProperty(0, properties_[i]);
  }
  addOwnLight({1, 1, 1});
  addOwnLight({-1, -1, -1});
}

CbVector2f KvStockObject::getCorner(const KvRect& area) const {
  constexpr float c_rightMargin = 30, c_leftMargin = 20;
  constexpr CbVector2f c_bottomLeftMargin{43, 35};
  const float middle = float(area.top) + (float(area.GetHeight()) - c_side) / 2;
  switch (position_) {
    case EPosition::MiddleRight:
      return {float(area.right) - c_side - c_rightMargin, middle};
    case EPosition::BottomLeft:
      return {float(area.left) + c_bottomLeftMargin.x, float(area.bottom) - c_side - c_bottomLeftMargin.y};
    case EPosition::MiddleLeft:
      return {float(area.left) + c_leftMargin, middle};
  }
  return {1, 1};
}

int32_t KvStockObject::Draw(Graphics::CDevice& device, bool transparentPass) {
  if (!isOverlay_) return KvMarkerGroup::Draw(device, transparentPass);
  const Graphics::CViewport whole = device.GetViewport();
  const KvCamera* const camera = GetSceneGraph()->GetActiveCamera();
  const CbVector2f corner = getCorner(camera && camera->IsValidFocusRegion()
                                          ? camera->GetFocusRegion()
                                          : KvRect{.right = int(whole.width), .bottom = int(whole.height)});
  if (corner.x + c_side > whole.width || corner.y + c_side > whole.height) return 0;

  const Graphics::CViewSnapshot snapshot(device);
  device.SetViewport({.x = corner.x, .y = corner.y, .width = c_side, .height = c_side, .maxDepth = c_frontDepths});
  device.SetTransform(ETransform::Projection, CbMatrix4Rf::CreateScaling({1, 1, 1 / c_depthExtent}) *
                                                  CbMatrix4Rf::CreateTranslation({0, 0, 0.5f}));
  device.SetTransform(ETransform::View, WithoutTranslation(device.GetTransform(ETransform::View)));
  KvSceneGraph& graph = *GetSceneGraph();
  graph.PushWorldMatrix(WithoutTranslation(graph.GetMatrix()));
  const auto pop = qScopeGuard([&] { graph.PopMatrix(); });
  return KvMarkerGroup::Draw(device, transparentPass);
}

bool KvStockObject::pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options) {
  return !isOverlay_ && KvMarkerGroup::pick(ray, camera, hits, options);
}

void KvStockObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(GetName());
  for (const auto& property : properties_) stream.Write(property->GetColorDiffuse());
  stream.Write(int32_t{isOverlay_});
}

void KvStockObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  SetName(stream.Read<QString>());
  for (const auto& property : properties_) property->SetColorDiffuse(stream.Read<KvColorRGBA>());
  isOverlay_ = stream.Read<int32_t>() != 0;
  for (KvSceneObject* const arrow : GetObjectList()) arrow->InvalidateBounds();
}
