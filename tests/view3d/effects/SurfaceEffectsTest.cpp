// Each surface effect on a flat sheet, against its formula computed here.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

#include "foundation/base/ColorMap.h"
#include "tests/support/Meshes.h"
#include "tests/support/Stored.h"
#include "tests/view3d/Placed.h"
#include "view3d/analysis/EffectPhongDistance.h"
#include "view3d/analysis/EffectPhongUndercut.h"
#include "view3d/effects/EffectMetallic.h"
#include "view3d/effects/EffectPhongAmbientOcclusion.h"
#include "view3d/effects/EffectPhongNormalMap.h"
#include "view3d/effects/EffectPhongReflectionLines.h"
#include "view3d/effects/EffectPhongTweening.h"
#include "view3d/mesh/MeshOperatorTangentBasis.h"
#include "view3d/mesh/MeshOperatorVertexAttribute.h"
#include "view3d/offscreen/TextureDepthObject.h"
#include "view3d/render/Constants.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/LightObject.h"
#include "view3d/textures/ColorMapTextureObject.h"
#include "view3d/textures/Texture2DProjectedObject.h"
#include "view3d/textures/Texture3DObject.h"

namespace {

using Graphics::CVertexElement;
using Kv3DView::RGBToVector3;
using Color = CbVector3f;
namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;

constexpr KvColorRGBA c_diffuse{0xFFC09050}, c_ambient{0xFF201028}, c_specular{0xFF305060}, c_emissive{0xFF081810};
constexpr float c_power = 12;
constexpr CVertexElement c_texCoord{Usage::TexCoord, 0, Format::Float2};

float Saturate(float x) { return std::clamp(x, 0.0f, 1.0f); }
Color Saturate(const Color& c) { return {Saturate(c.x), Saturate(c.y), Saturate(c.z)}; }
float Smooth(float x) { return Saturate(x) * Saturate(x) * (3 - 2 * Saturate(x)); }
Color Mix(const Color& a, const Color& b, float t) { return a + (b - a) * t; }

/// From -1 to 1 in x and y, facing +z.
Geometry::CTriangulation MakeSheet() {
  return {{{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}}, {{0, 1, 2}, {0, 2, 3}}};
}
CbVector2f GetTexCoord(const CbVector3f& p) { return {p.x / 2 + 0.5f, p.y / 2 + 0.5f}; }

/// The colour that a point of the sheet should have; none where it is not drawn.
using Formula = std::function<std::optional<Color>(const CbVector3f& local)>;

struct CSheet : CPlacedScene {
  explicit CSheet(KvCamera::EProjectionMode projection = KvCamera::EProjectionMode::Perspective)
      : CPlacedScene(projection, MakeSheet()) {
    phong->SetColorDiffuse(c_diffuse);
    phong->SetColorAmbient(c_ambient);
    phong->SetColorSpecular(c_specular);
    phong->SetColorEmissive(c_emissive);
    phong->SetPower(c_power);
    SetProperty(phong);
  }

  void SetProperty(std::shared_ptr<KvShaderProperty> property) {
    object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, std::move(property));
  }
  /// Gives each vertex the value of the function at its position.
  template <class F>
  void SetElement(const CVertexElement& element, F function) {
    using T = decltype(function(CbVector3f()));
    const std::string name = "element " + std::to_string(element.usage) + " " + std::to_string(element.index);
    const Geometry::CAttributeId<T> attribute{Geometry::EDomain::Vertex, name.c_str(), {}, false};
    const auto mesh = object.GetScopedAccessWrite();
    std::vector<T> values;
    for (const CbVector3f& position : mesh->GetPositions()) values.push_back(function(position));
    mesh->GetOrCreate(attribute) = values;
    object.UseMeshOperator(std::make_shared<KvMeshOperatorVertexAttribute<T>>(element, attribute));
    object.Update();
  }
  void UseVertexColor(KvColorRGBA color) {
    SetElement({Usage::Color, 0, Format::Color}, [&](const CbVector3f&) { return color; });
    phong->SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColor);
    base = RGBToVector3(color);
  }

  CbVector3f GetEye() const { return GetView().eye; }
  CbVector3f ToLight() const { return (GetEye() - GetView().lookAt).GetNormalized(); }
  CbVector3f GetNormal(const CbVector3f& local = {0, 0, 1}) const {
    return world.TransformDirection(local).GetNormalized();
  }
  /// Phong, with the lit colour multiplied by a texel.
  Color GetPhong(const CbVector3f& local, const Color& texel = {1, 1, 1},
                 const CbVector3f& localNormal = {0, 0, 1}) const {
    const CbVector3f normal = GetNormal(localNormal);
    const CbVector3f middle = (ToLight() + (GetEye() - world.TransformPoint(local)).GetNormalized()).GetNormalized();
    const Color highlight = RGBToVector3(c_specular) * std::pow(std::max(Dot(normal, middle), 0.0f), c_power);
    return Saturate(GetLit(normal) * texel + highlight + RGBToVector3(c_emissive));
  }
  Color GetLit(const CbVector3f& normal) const {
    return Saturate(base * Saturate(Dot(normal, ToLight())) + RGBToVector3(c_ambient));
  }

  QImage Expect(const Formula& formula, float alpha = 1) const {
    const CbMatrix4Rf toLocal = world.GetInverse();
    return Paint([&](const RayCheck::SRay&, std::span<const RayCheck::SHit> hits) -> KvColorRGBA {
      const std::optional<Color> color = hits.empty() ? std::nullopt : formula(toLocal.TransformPoint(hits[0].point));
      const Color seen = color ? Mix({1, 1, 1}, *color, alpha) : Color{1, 1, 1};
      return KvColorRGBA::ConvertToUInt32(seen.x, seen.y, seen.z, 1);
    });
  }

  std::shared_ptr<KvPropertyPhong> phong = std::make_shared<KvPropertyPhong>();
  Color base = RGBToVector3(c_diffuse);
};

// Textures

constexpr int c_side = 16;

/// Red rises along the rows and green from row to row; so any filtering of it is known.
Color GetRamp(float column, float row) {
  const auto channel = [](float texel) { return (30 + 15 * std::clamp(texel, 0.0f, c_side - 1.0f)) / 255; };
  return {channel(column), channel(row), 200 / 255.0f};
}
Color SampleRamp(const CbVector2f& place) { return GetRamp(place.x * c_side - 0.5f, place.y * c_side - 0.5f); }

template <class TTexture = KvTexture2DObject>
TTexture& AddRamp(CSheet& sheet) {
  auto& texture = sheet.AddToView<TTexture>(c_side, c_side);
  for (int y = 0; y < c_side; ++y) {
    for (int x = 0; x < c_side; ++x) texture.GetTexelArray().setPixel(x, y, qRgb(30 + 15 * x, 30 + 15 * y, 200));
  }
  return texture;
}

/// Looks along +z through the box around the sheet, so that it lies like GetTexCoord.
KvTexture2DProjectedObject& AddProjectedRamp(CSheet& sheet) {
  auto& texture = AddRamp<KvTexture2DProjectedObject>(sheet);
  KvBoundingBox3D box;
  box.Extend(CbVector3f{-1, -1, -1});
  box.Extend(CbVector3f{1, 1, 1});
  texture.SetDimension(box, KvTexture2DProjectedObject::ESide::MinZ);
  return texture;
}

Formula Texture2D(CSheet& sheet) {
  sheet.SetElement(c_texCoord, GetTexCoord);
  sheet.Use<KvEffectPhongTexture2D>().SetTexture2D(&AddRamp(sheet));
  return [&](const CbVector3f& p) { return sheet.GetPhong(p, SampleRamp(GetTexCoord(p))); };
}

Formula Texture2DProjected(CSheet& sheet) {
  sheet.UseVertexColor({0xFF60C0E0});
  sheet.Use<KvEffectPhongTexture2D>().SetTexture2D(&AddProjectedRamp(sheet));
  return [&](const CbVector3f& p) { return sheet.GetPhong(p, SampleRamp(GetTexCoord(p))); };
}

Formula Texture3D(CSheet& sheet) {
  constexpr KvColorRGBA c_voxels[] = {{0xFFFF2020}, {0xFF20FF20}, {0xFF2020FF}, {0x00FFFF20},
                                      {0xFFFF20FF}, {0xFF20FFFF}, {0xFF202020}, {0xFFFFFFFF}};
  const auto voxels = std::make_shared<KvArray3D<KvColorRGBA>>(2, 2, 2);
  std::ranges::copy(c_voxels, voxels->GetElements().begin());
  auto& texture = sheet.AddToView<KvTexture3DProjectedObject>(2, 2, 2);
  texture.SetVoxelArray(voxels);
  const CbVector3f middle = sheet.world.TransformPoint({0.2f, 0.1f, 0.1f});
  texture.SetTranslation(middle - CbVector3f{1, 1, 1});
  sheet.Use<KvEffectPhongTexture3D>().SetTexture3D(&texture);
  return [=, &sheet](const CbVector3f& p) {
    const CbVector3f offset = sheet.world.TransformPoint(p) - middle;
    return sheet.GetPhong(p, RGBToVector3(c_voxels[(offset.x > 0) + 2 * (offset.y > 0) + 4 * (offset.z > 0)]));
  };
}

// Ambient occlusion

float GetOcclusion(const CbVector3f& p) { return 0.3f + 0.25f * p.x; }
float GetBrightness(const CbVector3f& p, float factor, float threshold) {
  const float t = std::max(Saturate(GetOcclusion(p) * factor) - threshold, 0.0f) / (1 - threshold);
  return 1 - (6 * std::pow(t, 5.0f) - 15 * std::pow(t, 4.0f) + 10 * std::pow(t, 3.0f));
}

Formula AmbientOcclusion(CSheet& sheet) {
  sheet.SetElement(KvEffectPhongAmbientOcclusion::c_occlusion, GetOcclusion);
  sheet.Use<KvEffectPhongAmbientOcclusion>();
  return [&](const CbVector3f& p) { return sheet.GetPhong(p) * GetBrightness(p, 2.5f, 0.1f); };
}

Formula AmbientOcclusionTexture(CSheet& sheet) {
  sheet.SetElement(KvEffectPhongAmbientOcclusion::c_occlusion, GetOcclusion);
  sheet.SetElement(c_texCoord, GetTexCoord);
  auto& effect = sheet.Use<KvEffectPhongAmbientOcclusionTexture2D>();
  effect.SetTexture2D(&AddRamp(sheet));
  effect.SetAmbientOcclusionFactor(1.5f);
  effect.SetAmbientOcclusionMinThreshold(0.4f);
  return
      [&](const CbVector3f& p) { return sheet.GetPhong(p, SampleRamp(GetTexCoord(p))) * GetBrightness(p, 1.5f, 0.4f); };
}

// Other looks

Formula Metallic(CSheet& sheet) {
  constexpr float c_gamma = 1.4f, c_intensity = 0.9f, c_satination = 0.1f, c_contrast = 0.2f, c_back = 0.2f;
  const auto metal = std::make_shared<KvPropertyMetallic>();
  metal->SetColorDiffuse({0xFF604020});
  metal->SetColorSpecular({0xFFF0E0C0});
  metal->SetSpecularGamma(c_gamma);
  metal->SetSpecularIntensity(c_intensity);
  metal->SetSpecularSatination(c_satination);
  metal->SetSpecularContrast(c_contrast);
  metal->SetSpecularIntensityBackface(c_back);
  sheet.SetProperty(metal);
  sheet.Use<KvEffectMetallic>();

  const CbVector3f n = -sheet.GetNormal(), h = -sheet.ToLight() - sheet.GetEye().GetNormalized();
  const float t = Dot(h, n) * Dot(h, n) / Dot(h, h), k = c_contrast * (0.5f * c_intensity + 0.5f) - 0.5f;
  const float p0 = 6.65f * (-0.5f * c_intensity - c_satination) + 8 * k, p1 = -0.2f * c_intensity * k, p2 = c_intensity;
  const float p3 = 5 * k + 5.32f * (0.5f * c_intensity + c_satination) + 8 * c_intensity;
  const float f = 0.5f * (2 * p1 + (p2 - p0) * t + (2 * p0 - 5 * p1 + 4 * p2 - p3) * t * t +
                          (3 * p1 - p0 - 3 * p2 + p3) * t * t * t);
  const float highlight = std::copysign(std::pow(std::abs(f), c_gamma), f) *
                          Smooth((Dot(n, -sheet.ToLight()) + c_back) / (0.25f * (1 - c_back) + c_back));
  EXPECT_GT(std::abs(highlight), 0.05f) << "too faint to prove anything";
  const Color specular = RGBToVector3(metal->GetColorSpecular());
  const Color color =
      Saturate(specular * specular * highlight + RGBToVector3(metal->GetColorDiffuse()) * Dot(-n, sheet.ToLight()));
  return [=](const CbVector3f&) { return color; };
}

Formula ReflectionLines(CSheet& sheet) {
  sheet.Use<KvEffectPhongReflectionLines>();
  const auto getPlace = [&sheet](const CbVector3f& vertex) {
    const CbMatrix4Rf view = sheet.camera->GetCamera().GetViewMatrix();
    const CbVector3f n = view.TransformDirection(sheet.GetNormal());
    const CbVector3f d = view.TransformDirection(sheet.GetEye() - sheet.world.TransformPoint(vertex)).GetNormalized();
    const CbVector3f r = d - n * (2 * Dot(d, n));
    return r / CbVector3f{r.x, r.y, r.z + 1}.Length() * 0.5f + CbVector3f{0.5f, 0.5f, 0};
  };
  return [=, &sheet](const CbVector3f& p) {
    // The place is interpolated between the corners of the point's triangle.
    const CbVector2f uv = GetTexCoord(p);
    const float low = std::min(uv.x, uv.y), high = std::max(uv.x, uv.y);
    const CbVector3f place = getPlace({-1, -1, 0}) * (1 - high) + getPlace({1, 1, 0}) * low +
                             getPlace(uv.x > uv.y ? CbVector3f{1, -1, 0} : CbVector3f{-1, 1, 0}) * (high - low);
    const auto sample = [](float coordinate) {
      const auto isWhite = [](int texel) { return float((texel % 256 + 2) / 4 % 10 != 0); };
      const float texel = coordinate * 256 - 0.5f + 256;
      return std::lerp(isWhite(int(texel)), isWhite(int(texel) + 1), texel - std::floor(texel));
    };
    return sheet.GetPhong(p, Color{1, 1, 1} * sample(place.x) * sample(place.y));
  };
}

Formula NormalMaps(CSheet& sheet, bool withFirstMap) {
  const auto getConfidences = [](const CbVector3f& p) { return CbVector2f{0.92f + 0.08f * p.x, 0.9f + 0.1f * p.y}; };
  sheet.SetElement(c_texCoord, getConfidences);
  auto& effect = sheet.Use<KvEffectPhongNormalMap>();
  effect.SetNormalMapTexture(1, &AddProjectedRamp(sheet));
  if (withFirstMap) {
    KvTexture2DProjectedObject& plain = AddProjectedRamp(sheet);
    plain.GetTexelArray().fill(qRgb(51, 204, 255));
    plain.GetCamera().SetViewParams({0, 0, 0}, {0.8f, 0, 0.4f}, {0, 1, 0});
    effect.SetNormalMapTexture(0, &plain);
  }
  return [=, &sheet](const CbVector3f& p) {
    const CbVector3f n{0, 0, 1}, ramp = SampleRamp(GetTexCoord(p)) * 2 - Color{1, 1, 1};
    const auto getWeight = [](float along, float confidence) {
      return Smooth((along - 0.2f) * 2.5f) * std::pow(confidence, 10.0f);
    };
    const float w0 = withFirstMap ? getWeight(0.4f / std::hypot(0.4f, 0.8f), getConfidences(p).x) : 0;
    const float w1 = getWeight(n.z, withFirstMap ? getConfidences(p).y : getConfidences(p).x);
    const CbVector3f mapped =
        (n * (1 - std::min(w0 + w1, 1.0f)) + CbVector3f{-0.6f, 0.6f, 1} * w0 + ramp * w1).GetNormalized();
    const float s = -Dot(sheet.GetNormal(mapped), sheet.ToLight());
    return sheet.base * (s < 0 ? -s : 0.5f * s);
  };
}

Formula TangentSpace(CSheet& sheet) {
  // u runs along y and v along x: a mirrored texture.
  sheet.SetElement(c_texCoord, [](const CbVector3f& p) { return CbVector2f{GetTexCoord(p).y, GetTexCoord(p).x}; });
  sheet.object.UseMeshOperator(std::make_shared<KvMeshOperatorTangentBasis>(
      std::dynamic_pointer_cast<KvMeshOperatorNormal>(sheet.object.FindMeshOperator(KvMeshOperatorNormal::RTTI)),
      CVertexElement{Usage::Position, 0, Format::Float3}, CVertexElement{Usage::Normal, 0, Format::Float3}, c_texCoord,
      CVertexElement{Usage::Tangent, 0, Format::Float4}));
  auto& effect = sheet.Use<KvEffectPhongNormalMapTangentSpace>();
  effect.SetTextureNormalMap(&AddRamp(sheet));
  effect.SetStretchFactor({0.8f, 0.7f});
  return [&](const CbVector3f& p) {
    const CbVector3f m = SampleRamp({GetTexCoord(p).y * 0.8f, GetTexCoord(p).x * 0.7f}) * 255 - Color{128, 128, 128};
    return sheet.GetPhong(p, {1, 1, 1}, {m.y, m.x, m.z});
  };
}

Formula Tweening(CSheet& sheet) {
  sheet.UseVertexColor({0xFFF02040});
  sheet.SetElement(KvEffectPhongTweening::c_targetPosition, [](const CbVector3f& p) { return p * 0.2f; });
  sheet.SetElement(KvEffectPhongTweening::c_targetNormal, [](const CbVector3f&) { return CbVector3f{0.8f, 0, 0.6f}; });
  sheet.SetElement(KvEffectPhongTweening::c_targetColor, [](const CbVector3f&) { return KvColorRGBA{0xFF10E0C0}; });
  sheet.Use<KvEffectPhongTweening>().SetTweeningFactor(0.25f);
  sheet.base = Mix(sheet.base, RGBToVector3({0xFF10E0C0}), 0.25f);
  return [&](const CbVector3f& p) -> std::optional<Color> {
    if (std::max(std::abs(p.x), std::abs(p.y)) > 0.8f) return {};
    return sheet.GetPhong(p, {1, 1, 1}, {0.2f, 0, 0.9f});
  };
}

// Analysis

Formula UndercutPrecalculated(CSheet& sheet) {
  const auto getUndercut = [](const CbVector3f& p) { return 0.5f + 0.7f * p.x; };
  sheet.SetElement({Usage::TexCoord, 0, Format::Float1}, getUndercut);
  auto& effect = sheet.Use<KvEffectPhongUndercut>();
  effect.SetTechniqueActive(KvEffectPhongUndercut::ETechnique::Precalculated);
  effect.SetUndercutRangeForObjectMaterialBlending({0.1f, 0.3f});
  return [=, &sheet](const CbVector3f& p) -> std::optional<Color> {
    const float u = getUndercut(p);
    if (u < 0) return {};
    Color mapped = u < 0.5f ? Color{0, 1, 0} : Color{1, 0, 0};
    if (u >= 0.1f && u <= 0.3f) mapped = Mix(sheet.GetLit(sheet.GetNormal()), {0, 1, 0}, u / 0.3f);
    return Mix(sheet.GetPhong(p), mapped, 0.7f);
  };
}

/// A tilted plane below the sheet in each of the slots; the map runs from black to white over distances of 0.2 to 1.2.
Formula Distance(CSheet& sheet, const std::vector<uint32_t>& slots) {
  constexpr float c_slopes[] = {0.4f, -0.3f}, c_depth = 0.7f, c_min = 0.2f, c_max = 1.2f;
  constexpr uint32_t c_size = 256;
  auto& effect = sheet.Use<KvEffectPhongDistance>();
  for (const uint32_t slot : slots) {
    Geometry::CTriangulation plane = MakeSheet();
    for (CbVector3f& p : plane.ModifyPositions()) {
      p = sheet.world.TransformPoint({1.2f * p.x, 1.2f * p.y, 1.2f * p.y * c_slopes[slot] - c_depth});
    }
    KvTriangulationObject& reference = sheet.Add(plane, KvColorRGBA::c_BLACK);
    reference.SetVisible(false);
    auto& depths = sheet.AddToView<KvTextureDepthObject>(c_size, c_size);
    depths.AddDepthObject(reference);
    KvCamera& camera = depths.GetCamera();
    camera.SetMode(KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::Keep);
    camera.SetViewParams(sheet.world.TransformPoint({0, 0, 5}), sheet.world.GetTranslation(),
                         sheet.GetNormal({0, 1, 0}));
    camera.SetWidth(c_size);
    camera.SetHeight(c_size);
    camera.SetScaling(2.6f / c_size);
    camera.SetProjParams(camera.GetFOV(), 3, 9);
    effect.SetDepthTexture(slot, &depths);
  }
  auto& colors = sheet.AddToView<KvColorMapTextureObject>(c_size, false);
  KvColorTable& table = *colors.GetColorTable();
  table.SetRange(c_min, c_max);
  for (uint32_t i = 0; i < c_size; ++i) {
    table.AddColor(std::lerp(c_min, c_max, float(i) / c_size), c_max, {0xFF000000 + i * 0x010101});
  }
  effect.SetColorMapTexture(&colors);
  return [=, &sheet](const CbVector3f& p) {
    float distance = c_max;
    for (const uint32_t slot : slots) distance = std::min(distance, c_depth - p.y * c_slopes[slot]);
    return sheet.GetPhong(p) * ((distance - c_min) / (c_max - c_min));
  };
}

struct SCase {
  const char* name;
  Formula (*setUp)(CSheet&);
  float alphaAtHalfOpacity = 0.5f;
};

void PrintTo(const SCase& each, std::ostream* stream) { *stream << each.name; }

class SurfaceEffect : public testing::TestWithParam<SCase> {};

INSTANTIATE_TEST_SUITE_P(, SurfaceEffect,
                         testing::ValuesIn(std::vector<SCase>{
                             {"Texture2D", Texture2D},
                             {"Texture2DProjected", Texture2DProjected},
                             {"Texture3D", Texture3D, 1},
                             {"AmbientOcclusion", AmbientOcclusion},
                             {"AmbientOcclusionTexture", AmbientOcclusionTexture},
                             {"Metallic", Metallic},
                             {"ReflectionLines", ReflectionLines, 1},
                             {"OneNormalMap", [](CSheet& sheet) { return NormalMaps(sheet, false); }},
                             {"TwoNormalMaps", [](CSheet& sheet) { return NormalMaps(sheet, true); }},
                             {"TangentSpace", TangentSpace},
                             {"Tweening", Tweening},
                             {"UndercutPrecalculated", UndercutPrecalculated, 0.3f * 0.5f + 0.7f},
                             {"DistanceInSecondSlot", [](CSheet& sheet) { return Distance(sheet, {1}); }},
                             {"DistanceToTwo", [](CSheet& sheet) { return Distance(sheet, {0, 1}); }},
                         }),
                         testing::PrintToStringParamName());

constexpr RayCheck::STolerance c_tolerance{.step = 3};

TEST_P(SurfaceEffect, FollowsItsFormula) {
  for (const auto projection : c_projections) {
    CSheet sheet(projection);
    const QImage plain = sheet.Draw();
    const QImage expected = sheet.Expect(GetParam().setUp(sheet));
    EXPECT_TRUE(RayCheck::Matches(sheet.Draw(), expected, c_tolerance));
    EXPECT_NE(sheet.GetPicture(), plain);
    sheet.GetSceneGraph().Release();
    EXPECT_TRUE(RayCheck::Matches(sheet.Draw(), expected, c_tolerance)) << "after its resources were released";
  }
}

TEST_P(SurfaceEffect, IsBlendedByEveryTransparencyRenderer) {
  using enum KvTransparencyManager::ETransparencyRenderer;
  CSheet sheet;
  const QImage expected = sheet.Expect(GetParam().setUp(sheet), GetParam().alphaAtHalfOpacity);
  sheet.object.GetCurrentMaterial().GetProperty(0)->SetOpacity(0.5f);
  for (const auto renderer : {None, WeightedAverage, DepthPeelingMRT, DepthPeelingSRT, LinkedLists}) {
    sheet.GetSceneGraph().GetTransparencyManager()->SetTransparencyRenderer(renderer);
    EXPECT_TRUE(RayCheck::Matches(sheet.Draw(), expected, c_tolerance)) << "renderer " << int(renderer);
  }
}

TEST(SurfaceEffects, EqualPhongWithNeutralSettings) {
  const auto addPlain = [](CSheet& sheet, QRgb color) {
    auto& texture = sheet.AddToView<KvTexture2DObject>(2, 2);
    texture.GetTexelArray().fill(color);
    return &texture;
  };
  const std::pair<const char*, std::function<void(CSheet&)>> cases[] = {
      {"no occlusion element", [](CSheet& s) { s.Use<KvEffectPhongAmbientOcclusion>(); }},
      {"occlusion 0",
       [](CSheet& s) {
         s.SetElement(KvEffectPhongAmbientOcclusion::c_occlusion, [](const CbVector3f&) { return 0.0f; });
         s.Use<KvEffectPhongAmbientOcclusion>();
       }},
      {"threshold 1",
       [](CSheet& s) {
         s.SetElement(KvEffectPhongAmbientOcclusion::c_occlusion, GetOcclusion);
         s.Use<KvEffectPhongAmbientOcclusion>().SetAmbientOcclusionMinThreshold(1);
       }},
      {"white texture", [&](CSheet& s) { s.Use<KvEffectPhongTexture2D>().SetTexture2D(addPlain(s, 0xFFFFFFFF)); }},
      {"no 3D texture", [](CSheet& s) { s.Use<KvEffectPhongTexture3D>(); }},
      {"no depth texture", [](CSheet& s) { s.Use<KvEffectPhongDistance>(); }},
      {"factor below 0", [](CSheet& s) { s.Use<KvEffectPhongTweening>().SetTweeningFactor(-0.5f); }},
      {"no normal map", [](CSheet& s) { s.Use<KvEffectPhongNormalMapTangentSpace>(); }},
      {"flat normal map",
       [&](CSheet& s) {
         TangentSpace(s);
         s.Use<KvEffectPhongNormalMapTangentSpace>().SetTextureNormalMap(addPlain(s, qRgb(128, 128, 255)));
       }},
  };
  CSheet sheet;
  const QImage phong = sheet.Draw();
  EXPECT_TRUE(RayCheck::Matches(phong, sheet.Expect([&](const CbVector3f& p) { return sheet.GetPhong(p); })));
  for (const auto& [name, setUp] : cases) {
    setUp(sheet);
    EXPECT_TRUE(RayCheck::Matches(sheet.Draw(), phong)) << name;
  }

  // The last case has programs of its own for more than one light.
  const auto light = std::make_shared<KvLight>(KvColorRGBA::c_BLUE, KvColorRGBA::c_BLACK, KvColorRGBA::c_BLACK);
  light->SetDirection({0, 0, -1});
  sheet.GetSceneGraph().AppendItem(std::make_unique<KvLightObject>(light));
  const QImage withTwoLights = sheet.Draw();
  sheet.Use<KvEffectPhong>();
  EXPECT_TRUE(RayCheck::Matches(withTwoLights, sheet.Draw()));
  EXPECT_FALSE(RayCheck::Matches(withTwoLights, phong));
}

TEST(TextureEffect, FollowsTheWrapModeAndFilterOfItsTexture) {
  using Graphics::ETextureWrapMode;
  CSheet sheet;
  const auto getPlace = [](const CbVector3f& p) { return CbVector2f{p.x + 0.5f, p.y * 0.4f + 0.5f}; };
  sheet.SetElement(c_texCoord, getPlace);
  KvTexture2DObject& texture = AddRamp(sheet);
  sheet.Use<KvEffectPhongTexture2D>().SetTexture2D(&texture);
  const auto matches = [&](const std::function<Color(CbVector2f)>& sample) {
    return RayCheck::Matches(sheet.Draw(),
                             sheet.Expect([&](const CbVector3f& p) { return sheet.GetPhong(p, sample(getPlace(p))); }),
                             c_tolerance);
  };
  texture.SetBorderColor(KvColorRGBA::c_RED, true);
  EXPECT_TRUE(matches(SampleRamp));
  texture.SetWrapMode(ETextureWrapMode::Repeat);
  EXPECT_TRUE(matches([](CbVector2f uv) { return SampleRamp({uv.x - std::floor(uv.x), uv.y}); }));
  texture.SetWrapMode(ETextureWrapMode::Border);
  EXPECT_TRUE(matches([](CbVector2f uv) { return uv.x < 0 || uv.x > 1 ? Color{1, 0, 0} : SampleRamp(uv); }));

  texture.SetWrapMode(ETextureWrapMode::Clamp);
  texture.SetFilter(Graphics::ETextureFilter::Point);
  texture.ResetSize(2, 1);
  texture.GetTexelArray().setPixel(0, 0, qRgb(0, 0, 255));
  texture.GetTexelArray().setPixel(1, 0, qRgb(255, 0, 0));
  EXPECT_TRUE(matches([](CbVector2f uv) { return uv.x < 0.5f ? Color{0, 0, 1} : Color{1, 0, 0}; }));
}

TEST(TextureEffect, SkipsTheAttributeOnceItsTextureIsDestroyed) {
  CSheet sheet;
  KvTexture2DObject& texture = AddRamp(sheet);
  sheet.Use<KvEffectPhongTexture2D>().SetTexture2D(&texture);
  sheet.Draw();
  sheet.GetSceneGraph().RemoveViewItem(texture);
  EXPECT_TRUE(RayCheck::Matches(sheet.Draw(), sheet.Expect([](const CbVector3f&) { return std::nullopt; })));
}

// The mesh's own bounds are beside the picture, and the blended shape is turned inside out.
TEST(TweeningEffect, IsNotMisledByTheShapeItStartsFrom) {
  const Geometry::CTriangulation ball = TestMeshes::MakeBall(1);
  CSheet sheet;
  sheet.phong->SetColorDiffuseBackFace(c_diffuse);
  const auto getBlended = [](const CbVector3f& p) { return CbVector3f{-0.5f * p.x, 0.8f * p.y, p.z}; };
  const CbVector3f away{40, 0, 0};
  const auto show = [&](const std::function<CbVector3f(const CbVector3f&)>& getPosition) {
    const auto mesh = std::make_shared<Geometry::CTriangulation>(ball);
    mesh->GetOrCreate(Geometry::Attributes::Normal).assign(ball.GetPositions().begin(), ball.GetPositions().end());
    for (CbVector3f& p : mesh->ModifyPositions()) p = getPosition(p);
    sheet.object.SetData(mesh);
    sheet.object.Update();
  };
  show(getBlended);
  const QImage expected = sheet.Draw();

  show([&](const CbVector3f& p) { return p + away; });
  sheet.SetElement(KvEffectPhongTweening::c_targetPosition,
                   [&](const CbVector3f& p) { return getBlended(p - away) * 2 - p; });
  sheet.SetElement(KvEffectPhongTweening::c_targetNormal, [&](const CbVector3f& p) { return p - away; });
  sheet.Use<KvEffectPhongTweening>().SetTweeningFactor(0.5f);
  EXPECT_TRUE(RayCheck::Matches(sheet.Draw(), expected));
}

TEST(SurfaceEffects, GetTheirOwnProgramsBackWhenTheyAreRead) {
  CSheet sheet;
  const QImage expected = sheet.Expect(Texture2D(sheet));
  auto& effect = dynamic_cast<KvEffect&>(*sheet.object.GetCurrentMaterial().GetShader(0));
  const QByteArray stored = Store(effect);
  effect.SetEffectResource(EEffectResource::Simple);
  EXPECT_TRUE(Load(effect, stored));
  ExpectSoundStoredForm(KvEffectMetallic());
  EXPECT_TRUE(RayCheck::Matches(sheet.Draw(), expected, c_tolerance));
}

}  // namespace
