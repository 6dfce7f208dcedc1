#include "view3d/objects/GlyphObject.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>
#include <sstream>

#include "tests/support/Stored.h"
#include "tests/view3d/Placed.h"
#include "view3d/analysis/EffectPhongPenetration.h"
#include "view3d/objects/OctreeObject.h"
#include "view3d/objects/OrientedSurfaceCursorObject.h"

namespace {

using Geometry::EPrimitiveType;

class Glyphs : public CPlacedObjectsTest {
 protected:
  /// Cubes of three attributes, stretched, turned and some mirrored.
  KvGlyphObject& AddFifty() {
    KvGlyphObject& object = Add<KvGlyphObject>(EPrimitiveType::Cube);
    std::mt19937 random;
    const auto next = [&] { return static_cast<float>(random() % 1000) / 100 - 5; };
    for (uint32_t i = 0; i < 50; ++i) {
      const CbMatrix4Rf placement = CbMatrix4Rf::CreateScaling({i % 7 ? 1.0f : -1.0f, 2, 0.7f}) *
                                    CbMatrix4Rf::CreateRotation({next(), 1, next()}, next()) *
                                    CbMatrix4Rf::CreateTranslation({next(), next(), next()});
      glyphs_.push_back(&object.AddGlyphInstance({placement, 3 + i % 3}));
      SetColor(object, 3 + i % 3, c_colors[i % 3]);
    }
    Frame(9);
    return object;
  }
  RayCheck::CWorld MakeWorld() const {
    RayCheck::CWorld world;
    for (const KvGlyph* glyph : glyphs_) {
      world.Add(Geometry::MakePrimitive(EPrimitiveType::Cube), glyph->GetTransformationMatrix() * world_,
                c_colors[glyph->GetAttribute() % 3]);
    }
    return world;
  }

  static constexpr KvColorRGBA c_colors[] = {KvColorRGBA::c_RED, KvColorRGBA::c_LIME, KvColorRGBA::c_BLUE};
  std::vector<KvGlyph*> glyphs_;
};
IN_BOTH_PROJECTIONS(Glyphs);

TEST_P(Glyphs, AreDrawnLikeSeparateObjects) {
  KvGlyphObject& object = AddFifty();
  EXPECT_TRUE(RayCheck::Matches(scene_.Draw(), MakeWorld().Paint(GetView())));
  EXPECT_THAT(object.GetAttributes().GetAttributeList(), testing::ElementsAre(3, 4, 5));

  glyphs_[0]->SetTranslation({6, 0, 0});
  glyphs_[1]->SetAttribute(8);
  SetColor(object, 8, c_colors[2]);
  glyphs_.back()->SetVisible(false);
  glyphs_.pop_back();
  EXPECT_TRUE(RayCheck::Matches(scene_.Draw(), MakeWorld().Paint(GetView())));
}

TEST_P(Glyphs, ArePickedLikeSeparateObjects) {
  KvGlyphObject& object = AddFifty();
  scene_.Draw();
  const RayCheck::CWorld world = MakeWorld();
  int hitCount = 0;
  for (int i = 0; i < 160 * 120; i += 97) {
    const RayCheck::SRay ray = GetView().GetRay(QPointF(i % 160, i / 160));
    const std::vector<RayCheck::SHit> expected = world.Cast(ray);
    const KvPickInfoList hits = Pick(ray);
    ASSERT_EQ(hits.GetCount(), expected.size());
    if (expected.empty()) continue;
    ++hitCount;
    const auto& hit = dynamic_cast<const KvPickInfoGlyph&>(hits[0]);
    EXPECT_EQ(hit.GetGlyph(), glyphs_[expected[0].body]);
    EXPECT_EQ(hit.GetAttribute(), hit.GetGlyph()->GetAttribute());
    EXPECT_NEAR(hit.GetDistance(), expected[0].distance, 1e-3f);
    CbVector3f point, normal;
    ASSERT_TRUE(object.GetPickCoordinateAndNormal(point, normal, hit));
    EXPECT_LT((world_.TransformPoint(point) - expected[0].point).Length(), 1e-3f);
    EXPECT_NEAR(std::abs(Dot(world_.TransformDirection(normal), expected[0].normal)), 1, 1e-3f);
    EXPECT_LT(Dot(world_.TransformDirection(normal), ray.direction), 0);
  }
  EXPECT_GT(hitCount, 20);
}

TEST_P(Glyphs, CountInPicksByTheirFlags) {
  KvGlyphObject& object = Add<KvGlyphObject>(EPrimitiveType::Sphere);
  object.AddGlyphInstance(CbMatrix4Rf::CreateScaling({1, 0, 1}));  // flat: never hit
  KvGlyph& glyph = object.AddGlyphInstance({{}, 2});
  Frame(1);
  scene_.Draw();
  const RayCheck::SRay ray = GetView().GetRay({83, 61});
  const KvPickInfoList hits = Pick(ray);
  ASSERT_EQ(hits.GetCount(), 2u);
  glyph.SetPickable(false);
  EXPECT_TRUE(Pick(ray).IsEmpty());
  EXPECT_EQ(Pick(ray, {.ignorePickability = true}).GetCount(), 2u);
  glyph = {{}, 2};
  glyph.SetVisible(false);
  EXPECT_TRUE(Pick(ray).IsEmpty());
  EXPECT_EQ(Pick(ray, {.ignoreVisibility = true}).GetCount(), 2u);
  glyph.SetVisible(true);
  object.SetVisible(2, false);
  EXPECT_TRUE(Pick(ray).IsEmpty());

  // The small one is nearer, although the ray reaches it in more of its own units.
  KvGlyph& nearer = object.AddGlyphInstance(CbMatrix4Rf::CreateScaling({0.1f, 0.1f, 0.1f}) *
                                            CbMatrix4Rf::CreateTranslation({0, 0, 2}));
  KvPickInfoGlyph pure;
  ASSERT_TRUE(object.PurePick({{0.001f, 0.002f, 5}, {0, 0, -1}}, pure));
  EXPECT_EQ(pure.GetGlyph(), &nearer);
  object.RemoveAllGlyphInstances();
  EXPECT_EQ(dynamic_cast<const KvPickInfoGlyph&>(hits[0]).GetGlyph(), nullptr);
}

TEST_P(Glyphs, AreNotHitWhenTheyAreFlat) {
  KvGlyphObject& object = Add<KvGlyphObject>(EPrimitiveType::Sphere);
  for (int i = 1; i <= 20; ++i) {
    const CbMatrix4Rf turn = CbMatrix4Rf::CreateRotation({1, 2, 0}, 0.1f * float(i));
    object.AddGlyphInstance(turn * CbMatrix4Rf::CreateScaling({1, 1, 0}) * turn);
  }
  Frame(1);
  scene_.Draw();
  int hitCount = 0;
  for (int i = 0; i < 160 * 120; i += 7) hitCount += !Pick(GetView().GetRay(QPointF(i % 160, i / 160))).IsEmpty();
  EXPECT_EQ(hitCount, 0);
}

TEST_P(Glyphs, KeepTheirSizeOnTheScreen) {
  KvGlyphObject& object = Add<KvGlyphObject>(EPrimitiveType::Sphere);
  SetColor(object, 0, KvColorRGBA::c_RED);
  KvGlyph& glyph = object.AddGlyphInstance(CbMatrix4Rf());
  object.EnableAutoSize(true);
  object.SetAutoSize(20, 40);
  const auto measureWidth = [&] { return 2 * std::sqrt(CountPixels(scene_.Draw(), KvColorRGBA::c_RED) / c_pi); };
  for (const float radius : {0.2f, 10.0f, 500.0f}) {
    Frame(radius);
    EXPECT_NEAR(measureWidth(), 20, 1) << radius;
    EXPECT_NEAR(father_.GetBoundingSphere().GetRadius() / GetCamera().GetPixelSize(), 10, 0.1f);
  }
  glyph.SetSelected(true);
  EXPECT_NEAR(measureWidth(), 40, 1);
  object.SetAutoSizeMaxScale(1, 30 * GetCamera().GetPixelSize());
  EXPECT_NEAR(measureWidth(), 30, 1);
}

TEST_P(Glyphs, AreMarkedWhereTheyPenetrateOtherGlyphs) {
  KvGlyphObject& volume = Add<KvGlyphObject>(EPrimitiveType::Cube);
  volume.AddGlyphInstance(CbMatrix4Rf::CreateScaling({2, 2, 2}) * CbMatrix4Rf::CreateTranslation({2, 0, 0}));
  volume.SetVisible(false);
  KvGlyphObject& balls = Add<KvGlyphObject>(EPrimitiveType::Sphere);
  for (const float x : {0.0f, 2.0f}) balls.AddGlyphInstance(CbMatrix4Rf::CreateTranslation({x, 0, 0}));
  auto& marking = scene_.GetSceneGraph().AppendViewItem(std::make_unique<KvEffectPhongPenetration>());
  marking.SetPenetrationColor(KvColorRGBA::c_RED);
  marking.SetPenetrationMode(KvEffectPhongPenetration::EPenetrationMode::Inside);
  marking.AddPenetratingObject(volume);
  SetColor(balls, 0, KvColorRGBA::c_BLUE);
  balls.GetCurrentMaterial().SetShader(0, &marking);
  Frame(4, {0, 1, 0});
  const QImage picture = scene_.Draw();
  EXPECT_EQ(picture.pixel(GetPixel({0, 0, 0})), KvColorRGBA::c_BLUE.value);
  EXPECT_GT(qRed(picture.pixel(GetPixel({2, 0, 0}))), 200);
  EXPECT_LT(qBlue(picture.pixel(GetPixel({2, 0, 0}))), 50);
}

TEST(GlyphObject, BoundsFollowItsGlyphs) {
  KvGroupObject father;
  KvGlyphObject& object = father.AppendItem(std::make_unique<KvGlyphObject>(EPrimitiveType::Cube));
  EXPECT_FALSE(father.GetBoundingBox().IsValid());
  KvGlyph& glyph = object.AddGlyphInstance(CbMatrix4Rf());
  EXPECT_EQ(father.GetBoundingBox().GetMax().x, 0.5f);
  glyph.SetTranslation({4, 0, 0});
  EXPECT_EQ(father.GetBoundingBox().GetMax().x, 4.5f);
  object.GetGlyphList().emplace_back();
  EXPECT_EQ(father.GetBoundingBox().GetMin().x, -0.5f);
}

TEST(GlyphObject, ArrowsRunFromStartToEnd) {
  for (const CbVector3f& end : {CbVector3f{4, -2, 7}, {1, 2, -5}}) {
    const CbMatrix4Rf matrix = KvGlyphObject::CreateArrowMatrix({1, 2, 3}, end, 5, {.headLength = 1, .shaftLength = 3});
    EXPECT_LT((matrix.TransformPoint({0, 0, 4}) - end).Length(), 1e-4f);
    EXPECT_EQ(matrix.GetTranslation(), (CbVector3f{1, 2, 3}));
    EXPECT_NEAR(matrix.GetRow(0).Length(), 5, 1e-5f);
  }
}

TEST(GlyphObject, IsStored) {
  KvGlyphObject object(EPrimitiveType::Octahedron), read;
  KvGlyph glyph(CbMatrix4Rf::CreateTranslation({1, 2, 3}), 7);
  glyph.SetSelected(true);
  EXPECT_FALSE(KvGlyph(glyph).IsSelected());
  object.AddGlyphInstance(glyph);
  object.SetAutoSize(3, 4);
  object.EnableAutoSize(true);
  ExpectSoundStoredForm(object);

  // The older form ends with one size and the switch.
  constexpr int c_newerBytes = 5 * sizeof(float) + 2;
  QByteArray older = Store(object);
  older.remove(older.size() - 1 - c_newerBytes, c_newerBytes)[0] = 0;
  ASSERT_TRUE(Load(read, older));
  EXPECT_TRUE(read.IsAutoSizeEnabled());
  EXPECT_EQ(read.GetGlyphList().front(), glyph);
  EXPECT_TRUE(read.GetGlyphList().front().IsSelected());
  std::ostringstream dump;
  read.Dump(dump, 0);
  EXPECT_THAT(dump.str(), testing::EndsWith("    Type:     Octahedron\n    Count:    1\n"));
}

TEST(OctreeObject, HasABoxForEachCell) {
  const auto octree = std::make_shared<KvOctree>(KvBoundingBox3D({0, 0, 0}, {4, 8, 12}), 2);
  for (const CbVector3f& point : {CbVector3f{0.5f, 1, 1}, {1.5f, 1, 1}, {3.5f, 1, 11}})
    EXPECT_TRUE(octree->Insert(point));
  EXPECT_FALSE(octree->Insert({5, 0, 0}));
  KvOctreeObject object(octree);
  EXPECT_TRUE(object.Visualize());
  ASSERT_EQ(object.GetGlyphList().size(), 1u + 2 + 3);
  EXPECT_EQ(object.GetGlyphList().back().GetTransformationMatrix(),
            KvBoundingBox3D({3, 0, 9}, {4, 2, 12}).GetGlyphTransformation());
  EXPECT_EQ(object.GetBoundingSphere().GetCenter(), (CbVector3f{2, 4, 6}));

  object.SetOctree(std::make_shared<KvOctree>(octree->GetBoundingBox(), 0));
  EXPECT_FALSE(object.Visualize());
  EXPECT_EQ(object.GetGlyphList().size(), 7u);
}

TEST(OrientedSurfaceCursor, TurnsItsAxisIntoTheDirection) {
  KvOrientedSurfaceCursorObject cursor(EPrimitiveType::Cone);
  for (const CbVector3f& direction : {CbVector3f{0, 0, 1}, {0, 0, -1}, {0.6f, 0, 0.8f}}) {
    cursor.SetOrientation(direction);
    EXPECT_EQ(cursor.GetLocalXform().TransformPoint({0, 0, 1}), direction);
    EXPECT_NEAR(cursor.GetLocalXform().GetDeterminant(), 1, 1e-6f);
  }
}

}  // namespace
