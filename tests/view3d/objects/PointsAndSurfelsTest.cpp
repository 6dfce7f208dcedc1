#include <gtest/gtest.h>

#include <QLineF>
#include <cmath>

#include "foundation/math/Pi.h"
#include "foundation/shapes/Primitive.h"
#include "tests/support/Stored.h"
#include "tests/view3d/Placed.h"
#include "view3d/effects/EffectPhongSplat.h"
#include "view3d/effects/PropertyPhongSurfel.h"
#include "view3d/objects/PointCloudObject.h"
#include "view3d/objects/SurfelCollectionObject.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/LightObject.h"

namespace {

using EAttribute = KvSurfelCollectionBase::ESurfelAttribute;
using Collection = std::shared_ptr<KvSurfelCollectionBase>;

constexpr int c_pixelCount = 160 * 120;

Collection MakeCollection(std::initializer_list<EAttribute> attributes, std::vector<KvSurfel> surfels) {
  const auto collection = std::make_shared<KvSurfelCollectionBase>(attributes);
  collection->GetSurfels() = std::move(surfels);
  return collection;
}

/// 5,000 surfels, evenly spread over a sphere of radius 5 and 1.5 spacings large.
Collection MakeBall() {
  constexpr int c_count = 5000;
  std::vector<KvSurfel> surfels;
  for (int i = 0; i < c_count; ++i) {
    const float z = 1 - (2 * static_cast<float>(i) + 1) / c_count, angle = 2.399963f * static_cast<float>(i);
    const CbVector3f normal{std::sqrt(1 - z * z) * std::cos(angle), std::sqrt(1 - z * z) * std::sin(angle), z};
    surfels.push_back({.position = normal * 5, .normal = normal});
  }
  const Collection ball = MakeCollection({EAttribute::Normal}, std::move(surfels));
  ball->SetDefaultRadius(1.5f * std::sqrt(4 * c_pi * 25 / c_count));
  return ball;
}

class Points : public CPlacedObjectsTest {
 protected:
  template <class TEffect = KvEffectPhongSurfel>
  KvSurfelCollectionObject& AddSurfels(const Collection& collection, const std::shared_ptr<KvPropertyPhong>& property) {
    auto& object = Add<KvSurfelCollectionObject>(collection);
    object.GetCurrentMaterial().SetShader(0, &scene_.GetSceneGraph().AppendViewItem(std::make_unique<TEffect>()));
    object.GetCurrentMaterial().SetProperty(0, property);
    return object;
  }
  static std::shared_ptr<KvPropertyPhong> MakeMatte() {
    const auto property = MakePhongProperty(KvColorRGBA::c_GOLD);
    property->SetColorSpecular(KvColorRGBA::c_BLACK);
    return property;
  }
  /// The ball has no holes, its outline is right within a disc, and inside it is lit like a mesh.
  template <class TEffect>
  void ExpectBallLikeMesh() {
    const Collection ball = MakeBall();
    KvSurfelCollectionObject& object = AddSurfels<TEffect>(ball, MakeMatte());
    Frame(6);
    const QImage picture = scene_.Draw();
    object.SetVisible(false);
    auto& mesh = Add<KvTriangulationObject>(std::make_shared<Geometry::CTriangulation>(
        Geometry::MakePrimitive(Geometry::EPrimitiveType::Sphere, {.tessellation = 4})));
    mesh.SetScaling(10);
    mesh.GetCurrentMaterial().SetProperty(0, MakeMatte());
    const QImage expected = scene_.Draw();
    for (int i = 0; i < c_pixelCount; ++i) {
      const QPoint pixel(i % 160, i / 160);
      const RayCheck::SRay ray = GetView().GetRay(pixel + QPointF(0.5, 0.5));
      const float offCentre = Cross(ray.direction, world_.GetTranslation() - ray.origin).Length();
      const bool isDrawn = picture.pixel(pixel) != KvColorRGBA::c_WHITE.value;
      ASSERT_TRUE(isDrawn ? offCentre < 5 + ball->GetDefaultRadius() : offCentre > 5) << offCentre;
      const int difference = std::abs(qRed(picture.pixel(pixel)) - qRed(expected.pixel(pixel)));
      ASSERT_TRUE(offCentre > 4 || difference <= 12) << difference;
    }
  }
};
IN_BOTH_PROJECTIONS(Points);

TEST_P(Points, OfACloudLightOnePixelEach) {
  const auto cloud = std::make_shared<Geometry::CPointCloud>();
  auto& object = Add<KvPointCloudObject>(cloud);
  Frame(5, {0.1f, 0.2f, 1});
  EXPECT_EQ(CountPixels(scene_.Draw(), KvColorRGBA::c_WHITE), c_pixelCount);
  for (uint32_t i = 0; i < 25; ++i) {
    cloud->AddPoint({static_cast<float>(i % 5) - 2.1f, static_cast<float>(i / 5) - 2.1f, static_cast<float>(i % 2)});
    cloud->GetOrCreate(Geometry::Attributes::Color)[i] = {0xFF400000 + 10 * i};
  }
  object.Update();
  const QImage picture = scene_.Draw();
  EXPECT_EQ(CountPixels(picture, KvColorRGBA::c_WHITE), c_pixelCount - 25);
  for (uint32_t i = 0; i < 25; ++i) EXPECT_EQ(picture.pixel(GetPixel(cloud->GetPositions()[i])), 0xFF400000 + 10 * i);

  Load(object, Store(object));  // takes the shaders out of its materials
  EXPECT_TRUE(scene_.Draw() == picture);
  const KvPointCloudObject copy = object;
  cloud->AddPoint({});
  EXPECT_EQ(copy.GetPointCloud()->GetPointCount(), 25u);
}

TEST_P(Points, WithoutColorsTakeThatOfTheMaterial) {
  auto& object = Add<KvPointCloudObject>(std::make_shared<Geometry::CPointCloud>(std::vector<CbVector3f>{{1, 2, 0}}));
  Frame(5);
  const auto red = std::make_shared<KvPropertyPhong>();
  red->SetColorDiffuse(KvColorRGBA::c_RED);
  object.GetCurrentMaterial().SetProperty(0, red);
  EXPECT_EQ(CountPixels(scene_.Draw(), KvColorRGBA::c_RED), 1);
  object.Select();
  EXPECT_EQ(CountPixels(scene_.Draw(), KvColorRGBA::c_BLUE), 1);
}

TEST_P(Points, LeaveTheirSurfelEffectBehindInTheOldScene) {
  for (const bool isMoved : {true, false}) {
    KvSurfelCollectionObject& object = AddSurfels(MakeBall(), MakeMatte());
    auto& group = scene_.GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
    object.MoveTo(group);
    EXPECT_TRUE(object.GetCurrentMaterial().GetShader(0));
    Frame(6);
    scene_.Draw();
    CTestScene other;
    if (isMoved) {
      group.MoveTo(other.GetSceneGraph().GetSceneObjects());
    } else {
      other.GetSceneGraph().AppendItem(scene_.GetSceneGraph().RemoveItem(group));
    }
    other.LookFrom({1, 1, 1});
    EXPECT_LT(CountPixels(other.Draw(), KvColorRGBA::c_WHITE), 80 * 80);
  }
}

TEST(PointCloudObject, RefusesColorsOfAnotherType) {
  const auto cloud = std::make_shared<Geometry::CPointCloud>(std::vector<CbVector3f>{{1, 2, 3}});
  cloud->GetOrCreate(Geometry::CAttributeId<CbVector3f>{Geometry::EDomain::Vertex, "color", {}, true});
  KvPointCloudObject object(cloud);
  Graphics::CDevice device(1, 1);
  EXPECT_THROW(object.Init(device), CbExceptionPreconditionViolation);
  EXPECT_EQ(object.GetBoundingSphere(), KvBoundingSphere({1, 2, 3}, 0));
}

TEST_P(Points, ASurfelCoversItsTiltedDisc) {
  Frame(5, {0, 0, 1});
  const float radius = 20 * GetCamera().GetPixelSize();
  const Collection one = MakeCollection({EAttribute::Normal}, {{.position = {}, .radius = radius / 4}});
  one->SetDefaultRadius(radius);
  KvSurfelCollectionObject& object = AddSurfels(one, MakeUnlitProperty(KvColorRGBA::c_RED));
  const auto measureShare = [&] {
    return static_cast<float>(CountPixels(scene_.Draw(), KvColorRGBA::c_RED)) / (400 * c_pi);
  };
  for (const float tilt : {0.0f, 0.5f, 1.1f}) {
    one->GetSurfels()[0].normal = {std::sin(tilt), 0, std::cos(tilt)};
    object.Update();
    EXPECT_NEAR(measureShare() / std::cos(tilt), 1, 0.05f) << tilt;
  }
  one->GetSurfels()[0].normal = {0, 0, 1};
  one->AddAttribute(EAttribute::Radius);
  object.ScaleUpDisplayedSurfels(6);
  object.ScaleDownDisplayedSurfels(3);
  EXPECT_NEAR(measureShare(), 0.25f, 0.01f) << "twice its own radius";
  object.ResetSurfelScale();
  object.SetScaling(4);
  EXPECT_NEAR(measureShare(), 1, 0.03f);
}

TEST_P(Points, SurfelsAreBlackFromBehindAndCanBeLifted) {
  const auto property = std::make_shared<KvPropertyPhongSurfel>();
  property->SetColorDiffuse(KvColorRGBA::c_RED);
  property->SetColorSpecular(KvColorRGBA::c_BLACK);
  auto light = dynamic_cast<KvLightObject*>(scene_.GetSceneGraph().GetSceneObjects().GetLightObjectList().front());
  light->GetLight().SetTwoSidedLighting(true);
  const Collection one = MakeCollection({EAttribute::Normal}, {{.position = {}, .normal = {0, 0, 1}}});
  AddSurfels(one, property);
  Frame(5, {0, 0, -1});
  EXPECT_EQ(scene_.Draw().pixel(80, 60), KvColorRGBA::c_BLACK.value);
  Frame(5, {0, 0, 1});
  EXPECT_EQ(scene_.Draw().pixel(80, 60), KvColorRGBA::c_RED.value);

  AddSurfels(MakeCollection({}, {{.position = {0, 0, 0.5f}}}), MakeUnlitProperty({0x800000FF}));
  EXPECT_NEAR(qBlue(scene_.Draw().pixel(80, 60)), 128, 2);
  property->SetShiftFactor(0.5f);
  EXPECT_EQ(scene_.Draw().pixel(80, 60), KvColorRGBA::c_RED.value);
}

TEST_P(Points, SurfelsWithoutNormalsFaceTheViewerInTheirColors) {
  const auto property = std::make_shared<KvPropertyPhongSurfel>();
  property->SetEmissiveMaterialSource(KvPropertyPhong::eEMS_VertexColor);
  AddSurfels(MakeCollection({EAttribute::Color}, {{.position = {}, .color = KvColorRGBA::c_INDIGO}}), property);
  Frame(5);
  const float radius = 2 / GetCamera().GetPixelSize();
  EXPECT_NEAR(CountPixels(scene_.Draw(), KvColorRGBA::c_INDIGO) / (c_pi * radius * radius), 1, 0.03f);
}

TEST_P(Points, SurfelsAreTranslucentUnderEveryRenderer) {
  AddSurfels(MakeCollection({}, {{.position = {}}, {.position = {0, 0, 1}}}), MakeUnlitProperty({0x800000FF}));
  Frame(5, {0, 0, 1});
  using enum KvTransparencyManager::ETransparencyRenderer;
  for (const auto renderer : {None, WeightedAverage, DepthPeelingMRT, DepthPeelingSRT, LinkedLists}) {
    scene_.GetSceneGraph().GetTransparencyManager()->SetTransparencyRenderer(renderer);
    const QImage picture = scene_.Draw();
    EXPECT_NEAR(qRed(picture.pixel(80, 60)), 63, 2) << static_cast<int>(renderer);
    EXPECT_EQ(qRed(picture.pixel(GetPixel({1.8f, 1.8f, 0}))), 255) << "beside the discs";
  }
}

TEST_P(Points, DenseSurfelsLookLikeTheirSurface) { ExpectBallLikeMesh<KvEffectPhongSurfel>(); }

TEST_P(Points, SurfelsArePickedWithinOneAndAHalfPixels) {
  const Collection ball = MakeBall();
  ball->GetSurfels().resize(1500);
  KvSurfelCollectionObject& object = AddSurfels(ball, MakeMatte());
  object.SetScaling(2);
  Frame(12);
  int hitCount = 0;
  for (int i = 0; i < c_pixelCount; i += 211) {
    const QPointF pixel(i % 160, i / 160);
    const RayCheck::SRay ray = GetView().GetRay(pixel);
    const auto findNearest = [&](double pixels) {
      float nearest = FLT_MAX;
      for (const CbVector3f& position : ball->GetPositions()) {
        const CbVector3f point = world_.TransformPoint(position * 2);
        if (QLineF(GetView().Project(point), pixel).length() < pixels)
          nearest = std::min(nearest, (point - ray.origin).Length());
      }
      return nearest;
    };
    // Off the middle of a perspective picture a pixel spans a slightly smaller angle.
    const KvPickInfoList hits = Pick(ray);
    const float distance = hits.IsEmpty() ? FLT_MAX : hits[0].GetDistance();
    EXPECT_LE(distance, findNearest(1.49) + 1e-3f);
    EXPECT_GE(distance, findNearest(1.8) - 1e-3f);
    hitCount += !hits.IsEmpty();
  }
  EXPECT_GT(hitCount, 5);

  RayCheck::SRay away = GetView().GetRay(GetView().Project(world_.TransformPoint(ball->GetSurfels()[0].position * 2)));
  EXPECT_FALSE(Pick(away).IsEmpty());
  away.direction = -away.direction;
  EXPECT_TRUE(Pick(away).IsEmpty());
}

TEST_P(Points, SplatsLookLikeTheirSurfaceInPerspectiveOnly) {
  if (GetCamera().IsPerspective()) return ExpectBallLikeMesh<KvEffectPhongSplat>();
  AddSurfels<KvEffectPhongSplat>(MakeBall(), MakeMatte());
  Frame(6);
  EXPECT_EQ(CountPixels(scene_.Draw(), KvColorRGBA::c_WHITE), c_pixelCount);
}

class Splats : public Points {};
INSTANTIATE_TEST_SUITE_P(, Splats, testing::Values(KvCamera::EProjectionMode::Perspective));

TEST_P(Splats, MixOnOneSurfaceAndHideWhatIsFarBehind) {
  const auto make = [](const CbVector3f& position, KvColorRGBA color) {
    return KvSurfel{
        .position = position, .normal = {0, 0, 1}, .color = color, .tangentAxes = {{{2, 0, 0}, {0, -1, 0}}}};
  };
  const auto property = std::make_shared<KvPropertyPhong>();
  property->SetColorSpecular(KvColorRGBA::c_BLACK);
  AddSurfels<KvEffectPhongSplat>(
      MakeCollection({EAttribute::Normal, EAttribute::Color, EAttribute::TangentAxes},
                     {make({-1, 0, 0}, KvColorRGBA::c_RED), make({0, 0, -4}, KvColorRGBA::c_LIME),
                      make({1, 0, 0}, KvColorRGBA::c_BLUE)}),
      property);
  for (const QSize size : {QSize(160, 120), QSize(200, 170)}) {
    scene_.OnSize(static_cast<uint32_t>(size.width()), static_cast<uint32_t>(size.height()));
    Frame(6, {0, 0, 1});
    const QImage picture = scene_.Draw();
    for (const float x : {-0.5f, 0.0f, 0.5f}) {
      const QRgb mixed = picture.pixel(GetPixel({x, 0, 0}));
      EXPECT_NEAR(qRed(mixed) + qBlue(mixed), 255, 3);
      EXPECT_EQ(qGreen(mixed), 0);
      EXPECT_NEAR(qBlue(mixed), 255 / (1 + std::exp(-4 * x)), 20);  // the share of two Gaussian weights
    }
    EXPECT_EQ(picture.pixel(GetPixel({2.7f, 0, 0})), KvColorRGBA::c_BLUE.value);
    EXPECT_EQ(picture.pixel(GetPixel({1, 1.3f, 0})), KvColorRGBA::c_WHITE.value) << "an ellipse";
  }
}

}  // namespace
