#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "foundation/math/Pi.h"
#include "tests/view3d/Placed.h"
#include "tests/view3d/offscreen/Shapes.h"
#include "view3d/markers/BillboardObject.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/offscreen/ShadowMapManager.h"
#include "view3d/offscreen/ShadowMapObject.h"
#include "view3d/scenegraph/ClipPlaneObject.h"

namespace {

using EMethod = KvShadowMapManager::EShadowMapMethod;
constexpr QSize c_size{300, 340};

/// Compares the floor, wherever it can be seen, with one ray upwards from each of its points.
void ExpectShadowOnFloor(CPlacedScene& scene, const CbMatrix4Rf& place, EMethod method, float intensity) {
  const QImage picture = scene.Draw();
  const RayCheck::SView view = scene.GetView();
  const CbVector3f away = (view.lookAt - view.eye).GetNormalized(), right = Cross(view.up, away).GetNormalized();
  const CbVector3f up = Cross(away, right), normal = up * std::cos(0.2f) - away * std::sin(0.2f);
  const KvBoundingSphere sphere = scene.object.GetBoundingSphere().Transform(place);
  const CbVector3f pivot = scene.camera->GetRotationPivot();
  const float height = -10 - (sphere.GetCenter() - pivot).Length() - sphere.GetRadius();
  const float margin = (method == EMethod::Classic ? 2 : 12) * 2 * sphere.GetRadius() / 512;
  RayCheck::CWorld world;
  world.Add(MakeLetterF(), place);

  int dark = 0, wrong = 0;
  std::set<int> between;
  const int shadowed = int(std::lround(255 * (1 - intensity)));
  for (int y = c_size.height() / 2; y < c_size.height(); ++y) {
    for (int x = y % 2; x < c_size.width(); x += 2) {
      const QRgb pixel = picture.pixel(x, y);
      const RayCheck::SRay ray = view.GetRay({x + 0.5, y + 0.5});
      if (qRed(pixel) != qGreen(pixel)) continue;  // the letter itself
      const CbVector3f point =
          ray.origin + ray.direction * ((height - Dot(ray.origin - pivot, normal)) / Dot(ray.direction, normal));
      constexpr int c_around = 12;
      int hits = !world.Cast({point, up}).empty();
      const int expected = hits ? shadowed : 255;
      if (std::abs(qGreen(pixel) - expected) <= 3) {
        dark += hits;
        continue;
      }
      for (int i = 0; i < c_around; ++i) {
        const float angle = 2 * c_pi * float(i) / c_around;
        hits += !world.Cast({point + (right * std::cos(angle) + away * std::sin(angle)) * margin, up}).empty();
      }
      wrong += hits == 0 || hits == c_around + 1;
      if (qGreen(pixel) > shadowed + 3 && qGreen(pixel) < 252) between.insert(qGreen(pixel));
    }
  }
  EXPECT_EQ(wrong, 0);
  EXPECT_GT(dark, 100);
  EXPECT_EQ(between.size() >= 4, method != EMethod::Classic) << between.size();
}

void StepBack(CPlacedScene& scene) {
  KvCamera& camera = scene.camera->GetCamera();
  camera.Scale(0.55f);
}

TEST(Shadows, FallStraightDownFromTheObjects) {
  for (const auto projection : c_projections) {
    CPlacedScene scene(projection, MakeLetterF(), c_size);
    KvShadowMapManager shadows(scene);
    shadows.SetEnabled(true);
    for (const EMethod method : {EMethod::Classic, EMethod::PCF, EMethod::Variance}) {
      SCOPED_TRACE(testing::Message() << "projection " << int(projection) << ", method " << int(method));
      shadows.SetShadowMapMethod(method);
      shadows.SetIntensity(0.4f);
      scene.LookFrom({1, 2, 0.5f});
      StepBack(scene);
      ExpectShadowOnFloor(scene, scene.object.GetWorldXform(), method, 0.4f);

      // Everything changes at once, also the top level group, in which the light stands.
      const CbMatrix4Rf top =
          Place(scene.GetSceneGraph().GetSceneObjects(), {1, 0, 0}, 0.2f * float(method), {5, 0, 3});
      scene.LookFrom({-2, 1, 0.3f});
      scene.camera->SetRotationPivot(scene.camera->GetRotationPivot() + CbVector3f{3, 4, 0});
      StepBack(scene);
      shadows.SetIntensity(1);
      ExpectShadowOnFloor(scene, scene.world * top, method, 1);
    }
  }
}

class ShadowTest : public testing::Test {
 protected:
  ShadowTest() {
    scene.LookFrom({1, 2, 0.5f});
    StepBack(scene);
    without = scene.Draw();
  }
  int GetDarkestGrey() {
    const QImage picture = scene.Draw();
    int darkest = 255;
    for (int i = 0; i < picture.width() * picture.height(); ++i) {
      const QRgb pixel = picture.pixel(i % picture.width(), i / picture.width());
      if (qRed(pixel) == qGreen(pixel)) darkest = std::min(darkest, qGreen(pixel));
    }
    return darkest;
  }
  template <class T>
  T& Find() {
    return dynamic_cast<T&>(*graph.GetObject(T::RTTI));
  }

  CPlacedScene scene{KvCamera::EProjectionMode::Perspective, MakeLetterF(), {120, 120}};
  KvSceneGraph& graph = scene.GetSceneGraph();
  KvShadowMapManager shadows{scene};
  QImage without;
};

TEST_F(ShadowTest, ComeAndGoWithoutLeavingAnything) {
  const uint32_t viewItems = graph.GetViewObjects().GetObjectCount();
  shadows.SetEnabled(true);
  const QImage with = scene.Draw();
  EXPECT_NE(with, without);
  EXPECT_FALSE(scene.IsRenderingInitiated()) << "the scene comes to rest";
  const float radius = graph.GetSceneObjects().GetBoundingSphere().GetRadius();
  EXPECT_NEAR(Find<KvBillboardShadowObject>().GetHalfSide(), 2 * (radius + 100), 0.01);

  shadows.SetShadowMapMethod(EMethod::None);
  EXPECT_EQ(scene.Draw(), without);
  shadows.SetShadowMapMethod(EMethod::PCF);
  graph.GetSceneObjects().RemoveAllLights();
  graph.Release();
  EXPECT_EQ(scene.Draw(), with);
  shadows.SetEnabled(false);
  EXPECT_EQ(graph.GetViewObjects().GetObjectCount(), viewItems);
  EXPECT_TRUE(graph.GetSceneObjects().GetLightObjectList().empty());

  auto shortLived = std::make_unique<CTestScene>();
  KvShadowMapManager outliving(*shortLived);
  outliving.SetEnabled(true);
  shortLived->Draw();
  shortLived = nullptr;
  outliving.SetEnabled(false);
}

TEST_F(ShadowTest, FallOnAMirroredFloor) {
  shadows.SetEnabled(true);
  const QImage with = scene.Draw();
  Find<KvBillboardShadowObject>().GetTransformation().SetScaling({-1, 1, 1});
  EXPECT_TRUE(RayCheck::Matches(scene.Draw(), with));
}

TEST_F(ShadowTest, AreCastByAllVisibleAttributes) {
  scene.object.GetScopedAccessWrite()->GetOrCreate(Geometry::Attributes::TriangleType).assign(36, 2);
  scene.object.Update();
  shadows.SetEnabled(true);
  EXPECT_NEAR(GetDarkestGrey(), 153, 1);
  scene.object.SetVisible(2, false);
  EXPECT_EQ(GetDarkestGrey(), 255);
  scene.object.SetVisible(2, true);
  scene.father.SetVisible(false);
  EXPECT_EQ(GetDarkestGrey(), 255);
}

TEST_F(ShadowTest, StayWhenAnotherSceneBorrowsTheObject) {
  shadows.SetEnabled(true);
  const QImage with = scene.Draw();
  const CTestScene other;
  scene.object.Init(*other.GetDevice());
  EXPECT_EQ(scene.Draw(), with);
}

TEST_F(ShadowTest, StayWhenViewItemsComeLater) {
  shadows.SetEnabled(true);
  const QImage with = scene.Draw();
  auto& gradient = scene.AddToView<KvGradientObject>();
  gradient.SetColorTop(KvColorRGBA::c_WHITE);
  gradient.SetColorBottom(KvColorRGBA::c_WHITE);
  EXPECT_TRUE(scene.Draw() == with);

  scene.camera->MoveToListTail();
  scene.LookFrom({-2, 1, 0.3f});
  StepBack(scene);
  const QImage first = scene.Draw();
  EXPECT_FALSE(scene.IsRenderingInitiated());
  EXPECT_TRUE(scene.Draw() == first);
}

TEST_F(ShadowTest, FollowAClipPlaneInTheSpaceOfTheWindowsCamera) {
  shadows.SetEnabled(true);
  const CbMatrix4Rf view = scene.camera->GetCamera().GetViewMatrix();
  auto& plane = scene.AddToView<KvClipPlaneObject>();
  scene.object.GetClipPlaneAttributes().AddClipPlane(plane);
  scene.object.GetClipPlaneAttributes().SetClipOffset(4);
  for (const EMethod method : {EMethod::Classic, EMethod::Variance}) {
    shadows.SetShadowMapMethod(method);
    plane.SetPlane(KvPlane({1, 0, 0}, 0.0f));
    plane.SetWorldSpace(false);
    const QImage picture = scene.Draw();
    plane.SetPlane(plane.GetPlane(view, true));
    plane.SetWorldSpace(true);
    EXPECT_TRUE(RayCheck::Matches(picture, scene.Draw())) << int(method);
  }
}

TEST_F(ShadowTest, ASecondLightDarkensTheFloorAgain) {
  shadows.SetShadowMapMethod(EMethod::Classic);
  shadows.SetEnabled(true);
  const CbVector3f up = scene.camera->GetCamera().GetBillboardMatrix().GetRow(1);
  for (const auto type : {KvLight::ELightType::Directional, KvLight::ELightType::Spot}) {
    auto& light = graph.AppendItem(std::make_unique<KvLightObject>());
    light.SetTranslation({0, 0, -50});  // which must not change its direction
    light.GetLight().SetType(type);
    light.GetLight().SetDirection(-up);
    light.GetLight().SetPosition(up * 200 + CbVector3f{0, 0, 50});
    light.AddOccluderObject(scene.object);
    auto& map = scene.AddToView<KvShadowMapObjectClassic>(512, 512);
    map.MoveToListHead();
    map.SetLightObject(&light);
    light.SetShadowMapObject(&map);
    Find<KvEffectShadowMapClassic>().AddShadowLight(light);
    EXPECT_NEAR(GetDarkestGrey(), 255 * 0.6 * 0.6, 2);

    light.SetScaling(0);
    EXPECT_THROW(map.Draw(*scene.GetDevice(), false), KvExceptionNotInvertible);
    graph.RemoveItem(light);
    EXPECT_NEAR(GetDarkestGrey(), 255 * 0.6, 2);
  }
}

TEST(Shadows, TheJitteredSamplesCoverTheDiscEvenly) {
  Graphics::CDevice device(1, 1);
  KvShadowMapObjectPCF map(8, 8);
  const std::vector<std::byte> texels = device.ReadTexels(*map.GetJitterTextureObject().GetInitialized(device));
  ASSERT_EQ(texels.size(), 4u * 128 * 128 * 32);
  const auto get = [&](size_t i) { return double(texels[i]) / 127.5 - 1; };
  double longest = 0, inner = 0;
  for (size_t i = 0; i < texels.size(); i += 4) {  // blue, green, red, alpha
    for (const double radius : {std::hypot(get(i + 2), get(i + 1)), std::hypot(get(i), get(i + 3))}) {
      longest = std::max(longest, radius);
      inner += radius < 0.5;
    }
  }
  EXPECT_LT(longest, 1.02);
  EXPECT_NEAR(inner / double(texels.size() / 2), 0.25, 0.01);
}

}  // namespace
