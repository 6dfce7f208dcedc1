#include <gtest/gtest.h>

#include <cmath>

#include "foundation/math/Pi.h"
#include "foundation/shapes/Ray.h"
#include "tests/support/Meshes.h"
#include "tests/support/Stored.h"
#include "tests/view3d/Placed.h"
#include "view3d/csg/CSGProduct.h"
#include "view3d/csg/ClipLinesObject.h"
#include "view3d/csg/ClipPatchObject.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/scenegraph/ClipPlaneObject.h"
#include "view3d/scenegraph/LightObject.h"
#include "view3d/scenegraph/PickInfo.h"

namespace {

using RayCheck::SHit;

constexpr KvColorRGBA c_halfRed{0x80FF0000};

KvClipPlaneObject& Cut(CPlacedScene& scene, const KvPlane& plane) {
  auto& object = scene.AddToView<KvClipPlaneObject>(plane);
  scene.object.GetClipPlaneAttributes().AddClipPlane(object);
  object.AddClippedObject(&scene.object);
  return object;
}

// A translucent sphere shows by its colour how many of its sides are left.
TEST(ClipPlane, CutsThePictureAndThePicksAlike) {
  constexpr float c_offset = 0.25f;
  for (const auto projection : c_projections) {
    for (const bool isWorldSpace : {true, false}) {
      SCOPED_TRACE(isWorldSpace ? "world space" : "view space");
      CPlacedScene scene(projection, TestMeshes::MakeBall(1));
      scene.object.GetCurrentMaterial().SetProperty(0, MakeUnlitProperty(c_halfRed));
      const KvCamera& camera = scene.camera->GetCamera();
      const KvPlane plane({1, 0.2f, -1}, scene.world.TransformPoint({0, 0, 0}));
      KvClipPlaneObject& first = Cut(scene, {});
      KvClipPlaneObject& cut = Cut(scene, isWorldSpace ? plane : plane.Transform(camera.GetViewMatrix()));
      cut.SetWorldSpace(isWorldSpace);
      scene.object.GetClipPlaneAttributes().SetClipOffset(c_offset);
      scene.GetSceneGraph().RemoveViewItem(first);  // leaves only the second slot

      const auto getKept = [&](std::span<const SHit> hits) {
        std::vector<SHit> kept;
        for (SHit hit : hits) {
          hit.color = c_halfRed;
          if (plane.GetDistance(hit.point) >= -c_offset) kept.push_back(hit);
        }
        return kept;
      };
      const QImage picture = scene.Draw();
      int wrongPicks = 0, clippedOff = 0;
      const QImage expected = scene.Paint([&](const RayCheck::SRay& ray, std::span<const SHit> hits) {
        KvPickInfoList picked;
        scene.GetSceneGraph().PickSceneObject(KvRay{ray.origin, ray.direction}, camera, picked);
        wrongPicks += size_t(std::ranges::count_if(picked, &KvPickInfo::GetHit)) != getKept(hits).size();
        clippedOff += int(std::ranges::count_if(picked, &KvPickInfo::GetClippedOff));
        return RayCheck::Blend(getKept(hits));
      });
      EXPECT_TRUE(RayCheck::Matches(picture, expected));
      EXPECT_LE(wrongPicks, 2);
      EXPECT_GT(clippedOff, 500);
      EXPECT_NEAR(cut.GetPlane(camera.GetViewMatrix(), true).GetD(), plane.GetD(), 1e-4f);
    }
  }
}

TEST(ClipPlane, CanBeSwitchedOffForThePictureAndForPicks) {
  CPlacedScene scene(KvCamera::EProjectionMode::Perspective, TestMeshes::MakeBall(1));
  const QImage whole = scene.Draw();
  KvClipPlaneObject& plane = Cut(scene, KvPlane({0, 0, 1}, 100));
  KvPickInfoList hits;
  const auto pick = [&] {
    return scene.GetSceneGraph().PickSceneObject(QPoint(48, 40), scene.camera->GetCamera(), hits);
  };
  EXPECT_NE(scene.Draw(), whole);
  EXPECT_FALSE(pick());
  scene.GetSceneGraph().SetClippingAllowed(false);
  plane.SetConsiderPicking(false);
  EXPECT_EQ(scene.Draw(), whole);
  EXPECT_TRUE(pick());
}

TEST(ClipPlane, InViewSpaceTakesAViewOfItsOwn) {
  Graphics::CDevice device(1, 1);
  device.SetTransform(Graphics::ETransform::View, CbMatrix4Rf::CreateTranslation({0, 0, 3}));
  KvClipPlaneObject plane(KvPlane({0, 0, 1}, 2));
  plane.SetWorldSpace(false);
  EXPECT_EQ(plane.GetPlaneTransform(device, 0.5f), (CbVector4f{0, 0, 1, -1.5f}));
  const CbMatrix4Rf view = CbMatrix4Rf::CreateTranslation({0, 0, 10});
  EXPECT_EQ(plane.GetPlaneTransform(device, 0.5f, &view), (CbVector4f{0, 0, 1, 5}));  // z = -8 in the world
}

TEST(ClipPlaneAttributes, HaveTwoSlotsAndStoreOnlyTheOffset) {
  KvSceneObject object, other;
  KvClipPlaneAttributes& slots = object.GetClipPlaneAttributes();
  KvClipPlaneAttributes& copy = other.GetClipPlaneAttributes();
  KvClipPlaneObject a, b, c;
  for (KvClipPlaneObject* const plane : {&a, &a, &b, &c}) slots.AddClipPlane(*plane);
  slots.RemoveClipPlane(a);
  EXPECT_FALSE(slots.HasClipPlane(0));
  slots.AddClipPlane(c);
  copy.AddClipPlane(c);
  copy.AddClipPlane(b);
  EXPECT_TRUE(slots == copy);

  slots.SetClipOffset(1.5f);
  EXPECT_FALSE(slots == copy);
  EXPECT_TRUE(Load(copy, Store(slots)));
  EXPECT_EQ(copy.GetClipOffset(), 1.5f);
  EXPECT_FALSE(copy.HasClipPlanes());
  copy = slots;
  EXPECT_TRUE(slots == copy);
}

/// A ball without its upper half, and the disc that closes it.
struct CHalfBall : CPlacedScene {
  CHalfBall() : CPlacedScene(KvCamera::EProjectionMode::Perspective, TestMeshes::MakeBall(1, c_corners / 2)) {
    Cut(*this, KvPlane({0, 0, -1}, 0).Transform(world));
    disc.AddVertex({0, 0, 0});
    for (uint32_t i = 0; i < c_corners; ++i) {
      disc.AddVertex({std::cos(2 * c_pi * float(i) / c_corners), std::sin(2 * c_pi * float(i) / c_corners), 0});
    }
    for (uint32_t i = 0; i < c_corners; ++i) disc.AddTriangle(0, 1 + i, 1 + (i + 1) % c_corners);
    patch = &father.AppendItem(std::make_unique<KvClipPatchObject>(std::make_shared<Geometry::CTriangulation>(disc)));
    patch->SetTransformation(object.GetTransformation());
    patch->setClippedObject(&object);
  }

  static constexpr uint32_t c_corners = 48;
  Geometry::CTriangulation disc;
  KvClipPatchObject* patch;
};

TEST(ClipPatch, HidesAllBackFacesAndLooksLikeItsObject) {
  CHalfBall scene;
  const auto property = MakeUnlitProperty(KvColorRGBA::c_BLUE);
  property->SetColorDiffuseBackFace(KvColorRGBA::c_LIME);
  property->SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColor);  // which the object has none of
  scene.patch->GetScopedAccessWrite()->GetOrCreate(Geometry::Attributes::Color);
  scene.object.GetMaterial(KvSceneObject::eOS_Marked).SetProperty(0, property);
  scene.object.SetCurrentState(KvSceneObject::eOS_Marked);
  scene.object.SetPickable(false);
  auto& light = dynamic_cast<KvLightObject&>(*scene.GetSceneGraph().GetSceneObjects().GetLightObjectList().front());
  light.GetLight().SetTwoSidedLighting(true);

  scene.patch->SetVisible(false);
  EXPECT_GT(scene.Draw().pixelColor(48, 40).green(), 200) << "the inside of the open ball";
  scene.patch->SetVisible(true);
  const QImage closed = scene.Draw();
  for (int y = 20; y < 60; ++y) {
    for (int x = 28; x < 68; ++x) ASSERT_EQ(closed.pixelColor(x, y), Qt::blue) << x << " " << y;
  }
  EXPECT_FALSE(scene.patch->IsPickable());

  scene.patch->ActivateUserDefinedMaterial(true);
  scene.patch->GetCurrentMaterial().SetProperty(0, MakeUnlitProperty(KvColorRGBA::c_RED));
  EXPECT_EQ(scene.Draw().pixelColor(48, 40), Qt::red);
  ExpectSoundStoredForm(*scene.patch);
}

TEST(ClipPatch, MakesOneSolidWithItsObjectInAProduct) {
  CHalfBall scene;
  auto& product = scene.father.AppendItem(std::make_unique<KvCSGProduct>());
  KvTriangulationObject& dent = scene.AddUnlit(TestMeshes::MakeBall(0.4f), KvColorRGBA::c_BLUE);
  dent.SetTransformation(scene.object.GetTransformation());
  for (KvSceneObject* const member : std::vector<KvSceneObject*>{&scene.object, scene.patch, &dent})
    member->MoveTo(product);
  product.SetComplemented(dent, true);
  product.EnableCSG(true);
  const QImage picture = scene.Draw();

  const std::tuple<CbVector3f, QColor, KvSceneObject*> points[] = {{{0.02f, 0.03f, 0}, Qt::blue, &dent},
                                                                   {{0.7f, 0.03f, 0}, Qt::red, scene.patch}};
  for (const auto& [point, color, object] : points) {
    const QPoint pixel = scene.GetView().Project(scene.world.TransformPoint(point)).toPoint();
    EXPECT_EQ(picture.pixelColor(pixel), color);
    KvPickInfoList hits;
    ASSERT_TRUE(scene.GetSceneGraph().PickSceneObject(pixel, scene.camera->GetCamera(), hits));
    EXPECT_EQ(hits[0].GetSceneObject(), object);
    EXPECT_EQ(hits.GetCount(), 2u);
  }
}

TEST(ClipLines, FollowTheGroupOfTheirObjectInTheFirstPicture) {
  CPlacedScene scene(KvCamera::EProjectionMode::Perspective, TestMeshes::MakeBall(1));
  auto& lines = scene.GetSceneGraph().AppendItem(std::make_unique<KvClipLinesObject>());
  KvPolyline3D line;
  line.AppendVertexTail({-0.5f, 0, 0});
  line.AppendVertexTail({0.5f, 0, 0});
  const CbMatrix4Rf own = scene.object.GetLocalXform();
  lines.SetColor(KvColorRGBA::c_BLUE);
  lines.SetZShift(-1.05f);
  lines.AssertPolylines({&line, 1}, own, own.TransformDirection({0, 0, -1}));
  const QPoint middle = scene.GetView().Project(scene.world.TransformPoint({0, 0, 1.05f})).toPoint();
  EXPECT_EQ(scene.Draw().pixelColor(middle), Qt::red) << "without a clipped object";
  lines.setClippedObject(&scene.object);
  EXPECT_EQ(scene.Draw().pixelColor(middle), Qt::blue);
  scene.object.SetVisible(false);
  EXPECT_EQ(scene.Draw().pixelColor(middle), Qt::white);
  const auto fatherless = scene.father.RemoveItem(scene.object);
  fatherless->SetVisible(true);
  EXPECT_EQ(scene.Draw().pixelColor(middle), Qt::white);
}

TEST(ClipLines, KeepOneContourObjectForEachPolyline) {
  KvClipLinesObject lines;
  const auto getContour = [&](uint32_t i) -> KvPolylineObject& {
    return dynamic_cast<KvPolylineObject&>(*lines.GetObject(i));
  };
  std::vector<KvPolyline3D> polylines(3);
  polylines[0].AppendVertexTail({1, 2, 3});
  lines.AssertPolylines(polylines, {}, {0, 0, 1});
  lines.SetWidth(5);
  ASSERT_EQ(lines.GetObjectCount(), 3u);
  EXPECT_EQ(getContour(2).GetName(), "ContourLine_2");
  EXPECT_FALSE(getContour(2).IsPickable());
  EXPECT_EQ(getContour(2).GetLineWidth(), 5);
  EXPECT_FLOAT_EQ(getContour(0).GetScopedAccessRead()->GetVertices().front().position.z, 2.2f);

  const KvPolylineObject* const first = &getContour(0);
  lines.AssertPolylines({}, {}, {});
  ASSERT_EQ(lines.GetObjectCount(), 1u);
  EXPECT_EQ(&getContour(0), first);
  EXPECT_EQ(first->GetScopedAccessRead()->GetVertexCount(), 0u);
}

}  // namespace
