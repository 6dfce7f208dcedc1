#include "view3d/controls/SceneControlPieTimer.h"

#include "foundation/graphics/Device.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvSceneControlPieTimer::RTTI{
    "KvSceneControlPieTimer", {&KvSceneControlStatic::RTTI}, CreateObject<KvSceneControlPieTimer>};

namespace {

constexpr QPoint c_toCorner(KvSceneControlPieTimer::c_diameter / 2, KvSceneControlPieTimer::c_diameter / 2);

}  // namespace

KvSceneControlPieTimer::KvSceneControlPieTimer() {
  addOwnedPart(effect_);
  addOwnedPart(quad_);
  quad_.SetVertexDeclaration({{Graphics::VertexUsage::Position, 0, Graphics::VertexFormat::Float4},
                              {Graphics::VertexUsage::TexCoord, 0, Graphics::VertexFormat::Float2}});
  SetTextColor(KvColorRGBA::c_WHITE);
  SetColorBefore({0});
  SetPercentage(100);
}

void KvSceneControlPieTimer::SetPercentage(float percentage) {
  constexpr float c_degreesPerPercent = 3.6f;
  effect_.SetAngle(percentage * c_degreesPerPercent);
}

KvSceneControl* KvSceneControlPieTimer::IsOverControl(const QPoint& point) {
  // The base class takes the position for a corner, counted from the parent.
  return KvSceneControlStatic::IsOverControl(point + c_toCorner + GetAbsolutePosition() - GetPosition());
}

int32_t KvSceneControlPieTimer::Draw(Graphics::CDevice& device, bool) {
  const KvCamera* const camera = GetSceneGraph() ? GetSceneGraph()->GetActiveCamera() : nullptr;
  // A perspective would mirror what lies behind the eye, and knows no pixel for what lies beside it.
  const auto isInFront = [&] {
    return camera->GetViewMatrix().TransformPoint(positionWorld_).z > camera->GetNearPlane();
  };
  if (!camera || (camera->IsPerspective() && !isInFront())) {
    SetSize(0, 0);  // is not hit, either
    return 0;
  }
  QPoint centre;
  camera->GetDeviceCoordinates(positionWorld_, centre);
  SetSize(c_diameter, c_diameter);
  SetPosition(centre);
  effect_.SetTexture(texture_.Get());
  effect_.DrawShader(device, *this);
  return 0;
}

void KvSceneControlPieTimer::DrawGeometry(Graphics::CDevice& device) {
  const Graphics::CViewport viewport = device.GetViewport();
  const auto toClip = [&](const QPoint& pixel) {
    return CbVector2f{2 * static_cast<float>(pixel.x()) / viewport.width - 1,
                      1 - 2 * static_cast<float>(pixel.y()) / viewport.height};
  };
  const CbVector2f topLeft = toClip(GetPosition() - c_toCorner), bottomRight = toClip(GetPosition() + c_toCorner);
  constexpr float c_depth = 0.5f;
  const float vertices[4][6] = {{topLeft.x, topLeft.y, c_depth, 1, 0, 0},
                                {bottomRight.x, topLeft.y, c_depth, 1, 1, 0},
                                {topLeft.x, bottomRight.y, c_depth, 1, 0, 1},
                                {bottomRight.x, bottomRight.y, c_depth, 1, 1, 1}};
  quad_.SetVertexData(device, vertices);
  quad_.DrawGeometry(device);
}
