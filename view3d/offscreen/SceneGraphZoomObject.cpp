#include "view3d/offscreen/SceneGraphZoomObject.h"

#include <QScopeGuard>
#include <algorithm>
#include <array>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/StateDescriptions.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/effects/EffectSimple.h"
#include "view3d/markers/BackgroundTextureObject.h"
#include "view3d/offscreen/RenderSceneObjectToTexture.h"
#include "view3d/render/D3DScene.h"
#include "view3d/render/Material.h"
#include "view3d/scenegraph/SceneGraph.h"

using namespace Graphics;

/// Takes half the viewport's size whenever it is made.
class KvSceneGraphZoomObject::KvBackbufferZoomTexture2DObject : public KvTexture2DObject {
 public:
  static inline const CbRTTI RTTI{"KvBackbufferZoomTexture2DObject", {&KvTexture2DObject::RTTI}};

  KvBackbufferZoomTexture2DObject() : KvTexture2DObject(1, 1, EFormat::Color, EUsage::RenderTarget) {}

  const CbRTTI& GetRTTI() const override { return RTTI; }

  int32_t Init(CDevice& device) override {
    const CViewport viewport = device.GetViewport();
    SetSize(std::max(uint32_t(viewport.width / 2), 1u), std::max(uint32_t(viewport.height / 2), 1u));
    return KvTexture2DObject::Init(device);
  }
};

/// Looks through the window's camera, narrowed around one pixel.
class KvSceneGraphZoomObject::KvBackbufferZoomObjectToTexture : public KvRenderSceneObjectToTexture {
 public:
  static inline const CbRTTI RTTI{"KvBackbufferZoomObjectToTexture", {&KvRenderSceneObjectToTexture::RTTI}};

  KvBackbufferZoomObjectToTexture(KvD3DScene& scene, KvSceneObjectList& objects, KvTexture2DObject& texture)
      : KvRenderSceneObjectToTexture(objects, texture), scene_(scene), target_(&texture) {
    SetIgnoreVisibility(false);
    SetDrawOnce(false);
    SetBackgroundColor({0});
    if (const KvCamera* const camera = scene.GetSceneGraph().GetActiveCamera()) {
      camera->GetDeviceCoordinates(camera->GetLookAt(), midPosition_);
    }
  }

  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetMidPosition(const QPoint& pixel) { midPosition_ = pixel; }

 protected:
  void setCameraParameters(KvCamera& camera) override {
    const KvCamera* const window = scene_.GetSceneGraph().GetActiveCamera();
    if (!window) return KvRenderSceneObjectToTexture::setCameraParameters(camera);
    camera = *window;
    if (midPosition_.x() != c_nowhere) narrow(camera);
    fitToTexture(camera);
  }

 private:
  static constexpr int c_nowhere = -1;
  static constexpr float c_zoomFactor = 0.1f;

  void narrow(KvCamera& camera) const {
    const CbVector3f middle = camera.ConvertMouseToWorldCoords(midPosition_, camera.GetLookAt());
    if (camera.IsPerspective()) {
      camera.SetViewParams(CbVector3f(camera.GetEyePtFocusRegion()), middle, camera.GetUpVec());
      camera.SetFOV(c_zoomFactor * camera.GetFOV());
    } else {
      camera.TranslateAbs(middle);
      camera.SetScaling(c_zoomFactor * camera.GetPixelSize());
    }
    camera.InvalidateFocusRegion();
  }

  /// The camera shows the same as before, but in the texture's pixels: labels and markers place themselves by them.
  void fitToTexture(KvCamera& camera) const {
    const auto width = float(target_->GetWidth()), height = float(target_->GetHeight());
    if (camera.IsValidFocusRegion()) {
      const float shareX = width / camera.GetWidth(), shareY = height / camera.GetHeight();
      const KvRect region = camera.GetFocusRegion();
      camera.SetFocusRegion({.left = qRound(float(region.left) * shareX),
                             .right = qRound(float(region.right) * shareX),
                             .top = qRound(float(region.top) * shareY),
                             .bottom = qRound(float(region.bottom) * shareY)});
    }
    camera.SetWidth(width);
    camera.SetHeight(height);
  }

  KvD3DScene& scene_;
  KvObservablePointerWeak<KvTexture2DObject> target_;
  QPoint midPosition_{c_nowhere, c_nowhere};
};

class KvSceneGraphZoomObject::KvBackgroundTextureObjectWithCrosshair : public KvBackgroundTextureObject {
 public:
  static inline const CbRTTI RTTI{"KvBackgroundTextureObjectWithCrosshair", {&KvBackgroundTextureObject::RTTI}};

  explicit KvBackgroundTextureObjectWithCrosshair(KvTexture2DObject& texture) : KvBackgroundTextureObject(texture) {
    SetDepth(0);
    SetPreserverAspectRatioTexture(true);
    GetAttributes().GetAttributeList() = {0, c_crosshair};
    addOwnedPart(effect_);
    effect_.SetTechnique(KvEffectSimple::ETechnique::PositionClipColor);
    for (uint32_t state = 0; state < c_stateCount; ++state) {
      GetMaterial(static_cast<EObjectState>(state)).SetShader(c_crosshair, &effect_);
    }
  }

  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetRenderCrosshair(bool render) { SetVisible(c_crosshair, render); }

  int32_t Release() override {
    vertices_ = nullptr;
    return KvBackgroundTextureObject::Release();
  }

  using KvBackgroundTextureObject::DrawGeometry;
  int32_t DrawGeometry(CDevice& device, uint32_t attribute) override {
    if (attribute != c_crosshair) return drawPicture(device, attribute);
    struct SVertex {
      CbVector4f position;
      KvColorRGBA color;
    };
    QPoint topLeft, bottomRight;
    GetPosition(topLeft, bottomRight);
    const auto makeEnd = [&](float x, float y) {
      const CbVector2f pixel{float(topLeft.x()) + (0.5f + x) * float(GetWidth()),
                             float(topLeft.y()) + (0.5f + y) * float(GetHeight())};
      return SVertex{device.GetViewport().PixelToClip(pixel, GetDepth()), KvColorRGBA::c_BLACK};
    };
    const std::array ends{makeEnd(-c_arm, 0), makeEnd(c_arm, 0), makeEnd(0, -c_arm), makeEnd(0, c_arm)};
    if (!vertices_) {
      vertices_ = device.CreateVertexBuffer(
          {{VertexUsage::Position, 0, VertexFormat::Float4}, {VertexUsage::Color, 0, VertexFormat::Color}},
          ends.size());
    }
    device.WriteBuffer(*vertices_, ends.data(), sizeof ends);
    device.Draw(ETopology::Lines, *vertices_, ends.size());
    return 0;
  }

 private:
  static constexpr uint32_t c_crosshair = 1;  // the attribute
  static constexpr float c_arm = 0.07f;       // of the rectangle's width or height

  /// Translucent objects were blended over transparent black, so the texels are multiplied by their alpha already. The
  /// colour that tints them must be so too.
  int32_t drawPicture(CDevice& device, uint32_t attribute) {
    const KvColorRGBA tint = GetColor();
    const auto restore = qScopeGuard([&] { SetColor(tint); });
    const auto [red, green, blue, alpha] = tint.GetFloats();
    SetColor(KvColorRGBA::ConvertToUInt32(red * alpha, green * alpha, blue * alpha, alpha));
    device.SetBlend(CBlendStateDesc::CreateBlending(EBlend::One, EBlend::InverseSourceAlpha, EBlend::One,
                                                    EBlend::InverseSourceAlpha));
    return KvBackgroundTextureObject::DrawGeometry(device, attribute);
  }

  KvEffectSimple effect_;
  std::shared_ptr<CBuffer> vertices_;
};

const CbRTTI KvSceneGraphZoomObject::RTTI{"KvSceneGraphZoomObject", {&KvGroupObject::RTTI}};

KvSceneGraphZoomObject::KvSceneGraphZoomObject(KvD3DScene& scene) : scene_(scene) { SetName("KvSceneGraphZoomObject"); }

KvSceneGraphZoomObject::~KvSceneGraphZoomObject() = default;

void KvSceneGraphZoomObject::Init(KvSceneGraph& graph) {
  RemoveAllItems();
  SetSceneGraph(&graph);
  auto& texture = AppendItem(std::make_unique<KvBackbufferZoomTexture2DObject>());
  renderer_ = &AppendItem(std::make_unique<KvBackbufferZoomObjectToTexture>(scene_, shown_, texture));
  background_ = &AppendItem(std::make_unique<KvBackgroundTextureObjectWithCrosshair>(texture));
  onUpdateTargetRect();
}

void KvSceneGraphZoomObject::SetMidPosition(const QPoint& pixel) {
  if (renderer_) renderer_->SetMidPosition(pixel);
}

void KvSceneGraphZoomObject::SetRenderCrosshair(bool render) {
  if (background_) background_->SetRenderCrosshair(render);
}

void KvSceneGraphZoomObject::SetTargetRect(const KvRect& rectangle) {
  if (rectangle == targetRect_) return;
  targetRect_ = rectangle;
  onUpdateTargetRect();
}

void KvSceneGraphZoomObject::onUpdateTargetRect() {
  if (background_)
    background_->SetPosition({targetRect_.left, targetRect_.top}, {targetRect_.right, targetRect_.bottom});
}

KvBackgroundTextureObject* KvSceneGraphZoomObject::GetBackgroundTextureObject() const { return background_.Get(); }

int32_t KvSceneGraphZoomObject::Draw(CDevice& device, bool transparentPass) {
  // Among the scene objects it comes across itself.
  if (transparentPass || !renderer_ || renderer_->IsRendering()) return 0;
  shown_ = GetSceneGraph()->GetSceneObjects().GetObjectList();
  const auto forget = qScopeGuard([this] { shown_.clear(); });
  return KvGroupObject::Draw(device, transparentPass);
}
