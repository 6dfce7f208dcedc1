// Textures, pictures drawn off the screen, shadows, post processes and the renderers of transparent objects.

#include <QPainter>
#include <cmath>

#include "examples/scene_gallery/Gallery.h"
#include "foundation/base/ColorMap.h"
#include "view3d/effects/EffectPhongTexture.h"
#include "view3d/markers/BackgroundTextureObject.h"
#include "view3d/markers/BillboardObject.h"
#include "view3d/objects/TexturePlaneObject.h"
#include "view3d/offscreen/RenderSceneObjectToTexture.h"
#include "view3d/offscreen/SceneGraphZoomObject.h"
#include "view3d/offscreen/ShadowMapManager.h"
#include "view3d/passes/EffectPostProcessSMAA.h"
#include "view3d/passes/EffectPostProcessZoom.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/textures/ColorMapTextureObject.h"

using Geometry::EPrimitiveType;
using ERenderer = KvTransparencyManager::ETransparencyRenderer;
using EMethod = KvShadowMapManager::EShadowMapMethod;

namespace {

KvTriangulationObject& AddSolids(CStage& stage, float opacity = 1) {
  stage.AddMesh(MakeShape(EPrimitiveType::Sphere, {40, 40, 40}, {20, 0, 12}), KvColorRGBA::c_GOLD, opacity);
  stage.AddMesh(MakeShape(EPrimitiveType::Cylinder, {12, 12, 70}, {-4, 0, -35}), KvColorRGBA::c_ORANGERED, opacity);
  auto& cube = stage.AddMesh(MakeShape(EPrimitiveType::Cube, {40, 40, 40}), KvColorRGBA::c_ROYALBLUE, opacity);
  stage.LookFrom();
  return cube;
}

/// An F on a chequered ground, which shows any mirroring.
QImage PaintSign() {
  QImage picture(128, 128, QImage::Format_ARGB32);
  QPainter painter(&picture);
  for (int i = 0; i < 64; ++i) {
    painter.fillRect(i % 8 * 16, i / 8 * 16, 16, 16, (i + i / 8) % 2 ? QColor("wheat") : QColor("ivory"));
  }
  for (const QRect& bar : {QRect(36, 24, 14, 80), QRect(36, 24, 56, 14), QRect(36, 56, 40, 14)}) {
    painter.fillRect(bar, QColor("seagreen"));
  }
  return picture;
}

void BackgroundTexture(CStage& stage) {
  auto& background = stage.AddToView<KvBackgroundTextureObject>(stage.AddToView<KvTexture2DObject>(PaintSign()));
  background.SetPreserverAspectRatioTexture(true);
  stage.AddMesh(MakeShape(EPrimitiveType::Arrow, {10, 10, 10}), KvColorRGBA::c_ORANGERED);
  stage.LookFrom();
}

void ColorMapTexture(CStage& stage) {
  auto& texture = stage.AddToView<KvColorMapTextureObject>(32, true);
  KvColorTable& table = *texture.GetColorTable();
  table.AddColors(0, 1, KvColorMap(0, 1, KvColorRGBA::c_RED, KvColorRGBA::c_BLUE, EHueInterpolation::Rising));
  table.SetUnderflowColor(KvColorRGBA::c_BLACK);
  table.SetOverflowColor(KvColorRGBA::c_GRAY);
  stage.AddToView<KvBackgroundTextureObject>(texture).SetPosition({20, 20}, {340, 60});
}

void Billboard(CStage& stage) {
  AddSolids(stage);
  auto& effect = stage.AddToView<KvEffectPhongTexture2D>();
  effect.SetTexture2D(&stage.AddToView<KvTexture2DObject>(PaintSign()));
  const auto matt = std::make_shared<KvPropertyPhong>();
  matt->SetColorSpecular(KvColorRGBA::c_BLACK);
  auto& sign = stage.Add<KvBillboardTexturedObject>();
  sign.GetCurrentMaterial().SetShader(0, &effect);
  sign.GetCurrentMaterial().SetProperty(0, matt);
  sign.SetScaling(CbVector2f{12, 12});
  sign.SetPosition({-45, -25, 0});
}

void TexturePlane(CStage& stage) {
  KvField2D<float> waves(120, 80, 9);
  for (int y = 0; y < waves.GetHeight(); ++y) {
    for (int x = 0; x < waves.GetWidth(); ++x)
      waves.SetValue(x, y, std::sin(std::hypot(float(x - 30), float(y - 20)) / 4));
  }
  stage.Add<KvTexturePlaneObject>(KvRect{.right = waves.GetWidth(), .bottom = waves.GetHeight()}).SetTexture(waves);
  stage.LookFrom({0.3f, 1, 2});
}

void RenderToTexture(CStage& stage) {
  auto& texture =
      stage.AddToView<KvTexture2DObject>(140, 140, Graphics::EFormat::Color, KvTexture2DObject::EUsage::RenderTarget);
  auto& renderer = stage.AddToView<KvRenderSceneObjectToTexture>(AddSolids(stage), texture);
  renderer.SetCameraEye({-1, 2, 1});
  renderer.SetCameraUp({0, 0, 1});
  renderer.SetLookAtFree(0.1f);
  renderer.SetGradient(KvColorRGBA::c_WHITE, KvColorRGBA::c_GOLDENROD);
  auto& inset = stage.AddToView<KvBackgroundTextureObject>(texture);
  inset.SetPosition({10, 10}, {150, 150});
  inset.SetDepth(0);
}

void Magnifier(CStage& stage) {
  AddSolids(stage);
  auto& zoom = stage.AddToView<KvSceneGraphZoomObject>(stage);
  zoom.Init(stage.GetSceneGraph());
  zoom.SetTargetRect({.left = 10, .right = 170, .top = 10, .bottom = 170});
  QPoint corner;
  stage.GetCamera().GetDeviceCoordinates({20, 20, 20}, corner);
  zoom.SetMidPosition(corner);
}

template <EMethod method>
void Shadows(CStage& stage) {
  AddSolids(stage);
  stage.GetCamera().Scale(0.55f);  // the floor lies below all that the objects can reach
  auto& shadows = stage.Keep<KvShadowMapManager>(stage);
  shadows.SetShadowMapMethod(method);
  shadows.SetEnabled(true);
}

void ZoomedRectangle(CStage& stage) {
  AddSolids(stage);
  QPoint top;
  stage.GetCamera().GetDeviceCoordinates({-4, 0, 35}, top);
  auto& zoom = stage.GetSceneGraph().AppendPostProcess(std::make_unique<KvEffectPostProcessZoom>());
  zoom.SetSourceRect({.left = top.x() - 40, .right = top.x(), .top = top.y() - 20, .bottom = top.y() + 20});
  zoom.SetTargetRect({.left = 10, .right = 170, .top = 10, .bottom = 170});
}

void AntiAliasing(CStage& stage) {
  stage.GetSceneGraph().AppendPostProcess(std::make_unique<KvEffectPostProcessSMAA>());
  ZoomedRectangle(stage);
}

template <ERenderer renderer>
void Transparency(CStage& stage) {
  stage.GetSceneGraph().GetTransparencyManager()->SetTransparencyRenderer(renderer);
  AddSolids(stage, 0.5f);
}

const SGalleryEntries c_entries{
    {"background_texture", BackgroundTexture},
    {"color_map_texture", ColorMapTexture},
    {"billboard", Billboard},
    {"texture_plane", TexturePlane},
    {"render_to_texture", RenderToTexture},
    {"magnifier", Magnifier},
    {"shadows_classic", Shadows<EMethod::Classic>},
    {"shadows_pcf", Shadows<EMethod::PCF>},
    {"shadows_variance", Shadows<EMethod::Variance>},
    {"post_zoom", ZoomedRectangle},
    {"post_anti_aliasing", AntiAliasing},
    {"transparency_weighted_average", Transparency<ERenderer::WeightedAverage>},
    {"transparency_peeling_mrt", Transparency<ERenderer::DepthPeelingMRT>},
    {"transparency_peeling_srt", Transparency<ERenderer::DepthPeelingSRT>},
    {"transparency_linked_lists", Transparency<ERenderer::LinkedLists>},
};

}  // namespace
