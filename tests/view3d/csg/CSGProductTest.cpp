#include "view3d/csg/CSGProduct.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "foundation/shapes/Primitive.h"
#include "foundation/shapes/Ray.h"
#include "tests/support/Meshes.h"
#include "tests/support/Stored.h"
#include "tests/view3d/Placed.h"
#include "view3d/objects/GlyphObject.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/PickInfo.h"

namespace {

using Geometry::CTriangulation;
using RayCheck::SHit;
using ERenderer = KvTransparencyManager::ETransparencyRenderer;

constexpr KvColorRGBA c_colors[] = {{0xFFFF0000}, {0xFF0000FF}, {0xFF00C000}, {0xFFC0A000}, {0xFF00A0C0}};
constexpr RayCheck::STolerance c_tolerance{.step = 4, .differing = 0.001};

CTriangulation Box() { return TestMeshes::MakeBox({-1, -0.9f, -0.8f}, {1, 0.9f, 0.8f}); }

/// Along z, around the origin.
CTriangulation Bar(float diameter) {
  CTriangulation bar = Geometry::MakePrimitive(Geometry::EPrimitiveType::Cylinder);
  Geometry::Transform(
      bar, CbMatrix4Rf::CreateTranslation({0, 0, -0.5f}) * CbMatrix4Rf::CreateScaling({diameter, diameter, 3}));
  return bar;
}

/// Products in the library's scene, and the same for rays: along each, intervals say which bodies a point is in.
struct CSolids : CTestScene {
  struct SBody {
    KvTriangulationObject* object;
    KvCSGProduct* product;  // null: a plain object
    bool isComplemented;
  };

  explicit CSolids(KvCamera::EProjectionMode projection = KvCamera::EProjectionMode::Perspective, float opacity = 1)
      : CTestScene({120, 100}), opacity(opacity) {
    camera->GetCamera().SetMode(projection, KvCamera::EViewMode::Keep);
    BeginProduct({2, -1, 3});
  }

  void BeginProduct(const CbVector3f& place) {
    product = &GetSceneGraph().AppendItem(std::make_unique<KvCSGProduct>());
    product->EnableCSG(true);
    placement = Place(*product, {1, 1, 3}, 0.4f, place);
  }
  KvTriangulationObject& AddBody(const CTriangulation& mesh, KvCSGProduct* to, bool isComplemented,
                                 const CbVector3f& shift, float angle) {
    KvColorRGBA color = c_colors[bodies.size()];
    if (to) color.value = (color.value & 0xFFFFFF) | uint32_t(KvColorRGBA::ConvertToUInt8(opacity)) << 24;
    KvTriangulationObject& object = AddUnlit(mesh, color);
    const CbMatrix4Rf own = Place(object, {1, 0.1f, 0}, angle, shift);
    rays.Add(mesh, own * placement, color);
    bodies.push_back({&object, to, isComplemented});
    if (to) {
      object.MoveTo(*to);
      to->SetComplemented(object, isComplemented);
    } else {
      auto& group = GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
      group.SetTransformation(product->GetTransformation());
      object.MoveTo(group);
    }
    return object;
  }
  KvTriangulationObject& Intersect(const CTriangulation& mesh, const CbVector3f& shift = {}, float angle = 0) {
    return AddBody(mesh, product, false, shift, angle);
  }
  KvTriangulationObject& Subtract(const CTriangulation& mesh, const CbVector3f& shift = {}, float angle = 0) {
    return AddBody(mesh, product, true, shift, angle);
  }

  bool IsInside(const KvCSGProduct* solid, const std::vector<bool>& isInBody) const {
    bool isInAll = true, isInAny = false;
    for (size_t i = 0; i < bodies.size(); ++i) {
      if (bodies[i].product != solid) continue;
      if (bodies[i].isComplemented && isInBody[i]) return false;
      if (bodies[i].isComplemented) continue;
      isInAll = isInAll && isInBody[i];
      isInAny = isInAny || isInBody[i];
    }
    return isUnion ? isInAny : isInAll;
  }
  std::vector<SHit> GetBoundaries(std::span<const SHit> hits) const {
    std::vector<SHit> boundaries;
    std::vector<bool> isInBody(bodies.size());
    for (const SHit& hit : hits) {
      if (hit.body == ignoredBody) continue;
      const KvCSGProduct* const solid = bodies[hit.body].product;
      const bool wasInside = IsInside(solid, isInBody);
      isInBody[hit.body] = hit.isFrontFace;
      if (!solid || IsInside(solid, isInBody) != wasInside) boundaries.push_back(hit);
    }
    return boundaries;
  }

  /// The picture against the nearest boundaries, blended.
  testing::AssertionResult Matches(size_t layers = 1) {
    if (!std::exchange(isFramed, true)) LookFrom({1, 1.5f, 2.5f});
    return RayCheck::Matches(Draw(), Paint(layers), c_tolerance);
  }
  QImage Paint(size_t layers = 1) const {
    return rays.Paint(GetView(), [&](const RayCheck::SRay&, std::span<const SHit> hits) {
      const std::vector<SHit> boundaries = GetBoundaries(hits);
      std::vector<SHit> seen;
      for (const SHit& hit : boundaries) {
        if (seen.size() < layers || !bodies[hit.body].product) seen.push_back(hit);
      }
      return RayCheck::Blend(seen);
    });
  }
  /// Of a grid of rays, how many have another first point than a pick.
  int CountWrongPicks() {
    int wrong = 0;
    for (int y = 0; y < 100; y += 4) {
      for (int x = 0; x < 120; x += 4) {
        const RayCheck::SRay ray = GetView().GetRay({x + 0.5, y + 0.5});
        const std::vector<SHit> expected = GetBoundaries(rays.Cast(ray));
        KvPickInfoList hits;
        GetSceneGraph().PickSceneObject(KvRay{ray.origin, ray.direction}, camera->GetCamera(), hits);
        wrong += hits.Sort().GetCount() != expected.size() ||
                 (!expected.empty() && (hits[0].GetSceneObject() != bodies[expected[0].body].object ||
                                        std::abs(hits[0].GetDistance() - expected[0].distance) > 1e-3f));
      }
    }
    return wrong;
  }
  RayCheck::SView GetView() const { return RayCheck::ViewOf(camera->GetCamera()); }

  float opacity;
  KvCSGProduct* product = nullptr;
  CbMatrix4Rf placement;
  std::vector<SBody> bodies;
  RayCheck::CWorld rays;
  bool isUnion = false, isFramed = false;
  uint32_t ignoredBody = ~0u;
};

void BoxLessSphere(CSolids& solids) {
  solids.Intersect(Box());
  solids.Subtract(TestMeshes::MakeBall(0.9f, 12), {0.5f, 0.6f, 0.6f});
}

void TwoBoxes(CSolids& solids) {
  solids.Intersect(Box());
  solids.Intersect(Box(), {0.4f, 0.3f, 0.2f}, 0.7f);
}

void BoxLessCrossingCylinders(CSolids& solids) {
  solids.Intersect(Box());
  solids.Subtract(Bar(1.1f));
  solids.Subtract(Bar(0.8f), {0.05f, 0, 0}, 1.5f);
}

void BarThroughHole(CSolids& solids) {
  solids.Intersect(Box());
  solids.Subtract(Bar(1.2f));
  solids.AddBody(Bar(0.4f), nullptr, false, {}, 0.1f);
}

void TwoProducts(CSolids& solids) {
  BoxLessSphere(solids);
  solids.BeginProduct({-2, -0.5f, 4});
  TwoBoxes(solids);
}

void Union(CSolids& solids) {
  TwoBoxes(solids);
  solids.product->GetCSGEffect()->SetFixedNumberOfUncomplementedObjects(true, 1);
  solids.isUnion = true;
}

using Shape = std::pair<const char*, void (*)(CSolids&)>;
constexpr Shape c_shapes[] = {{"box less sphere", BoxLessSphere},
                              {"two boxes", TwoBoxes},
                              {"box less crossing cylinders", BoxLessCrossingCylinders},
                              {"bar through hole", BarThroughHole},
                              {"two products", TwoProducts}};

TEST(CSGProduct, IsDrawnAndPickedWhereRaysEnterIt) {
  for (const auto projection : c_projections) {
    for (const auto& [name, build] : c_shapes) {
      CSolids solids(projection);
      build(solids);
      EXPECT_TRUE(solids.Matches()) << name;
      EXPECT_EQ(solids.CountWrongPicks(), 0) << name;
    }
    CSolids solids(projection);
    Union(solids);
    EXPECT_TRUE(solids.Matches()) << "union";
    EXPECT_EQ(solids.CountWrongPicks(), 0) << "union";
  }
}

TEST(CSGProduct, TranslucentShowsItsNearestFourBoundariesUnderPeeling) {
  for (const auto projection : c_projections) {
    for (const auto& [name, build] : c_shapes) {
      CSolids solids(projection, 0.4f);
      build(solids);
      EXPECT_TRUE(solids.Matches(4)) << name;
    }
  }
}

TEST(CSGProduct, TranslucentShowsItsNearestBoundaryUnderOtherRenderers) {
  CSolids solids(KvCamera::EProjectionMode::Perspective, 0.6f);
  BarThroughHole(solids);
  for (const ERenderer renderer :
       {ERenderer::None, ERenderer::WeightedAverage, ERenderer::DepthPeelingMRT, ERenderer::LinkedLists}) {
    solids.GetSceneGraph().GetTransparencyManager()->SetTransparencyRenderer(renderer);
    EXPECT_TRUE(solids.Matches()) << "renderer " << int(renderer);
  }
}

TEST(CSGProduct, DoesNotShineThroughAnOpaqueObjectWhereFacesCoincide) {
  constexpr KvColorRGBA c_translucentRed{0x80FF0000}, c_translucentBlue{0x800000FF};
  CTestScene scene;
  for (const KvColorRGBA color : {c_translucentRed, c_translucentRed}) scene.AddUnlit(Box(), color);
  scene.AddUnlit(Box(), KvColorRGBA::c_GOLD).SetTranslation({0, 0, -2});
  auto& product = scene.GetSceneGraph().AppendItem(std::make_unique<KvCSGProduct>());
  product.EnableCSG(true);
  scene.AddUnlit(Box(), c_translucentBlue).MoveTo(product);
  product.SetTranslation({0, 0, -4});
  scene.LookFrom({0, 0, 1});
  const QImage picture = scene.Draw();
  product.SetVisible(false);
  EXPECT_EQ(picture, scene.Draw());
}

TEST(CSGProduct, HidesNoneInFrontOfItWhateverStandsBesideThem) {
  const struct {
    CbVector3f place;
    KvColorRGBA color;
  } boxes[] = {{{0, 0, 0}, {0x80FF0000}}, {{4, 0, 0}, {0x80FF0000}}, {{0, 0, -4}, {0x800000FF}}};
  CTestScene scene;
  KvCSGProduct* product = nullptr;
  for (const auto& [place, color] : boxes) {
    product = &scene.GetSceneGraph().AppendItem(std::make_unique<KvCSGProduct>());
    product->EnableCSG(true);
    scene.AddUnlit(Box(), color).MoveTo(*product);
    product->SetTranslation(place);
  }
  scene.AddUnlit(Box(), KvColorRGBA::c_GOLD).SetTranslation({0, 0, -2});
  scene.LookFrom({0, 0, 1});
  const QImage picture = scene.Draw();
  product->SetVisible(false);  // the one behind the golden box
  EXPECT_EQ(picture, scene.Draw());
}

TEST(CSGProduct, FollowsItsMembersInTheFirstPicture) {
  CSolids solids;
  BoxLessCrossingCylinders(solids);
  EXPECT_TRUE(solids.Matches());
  KvTriangulationObject& cylinder = *solids.bodies[2].object;

  solids.product->SetComplemented(cylinder, solids.bodies[2].isComplemented = false);
  EXPECT_TRUE(solids.Matches()) << "intersected";
  EXPECT_EQ(solids.product->IsComplemented(*solids.bodies[1].object), 2);

  solids.bodies[2].isComplemented = true;  // and ignored: it makes no difference then
  solids.ignoredBody = 2;
  cylinder.SetVisible(false);
  EXPECT_TRUE(solids.Matches()) << "hidden";
  EXPECT_EQ(solids.CountWrongPicks(), 0);
  cylinder.SetVisible(true);
  delete &cylinder;
  EXPECT_TRUE(solids.Matches()) << "destroyed";

  solids.OnSize(150, 110);
  EXPECT_TRUE(solids.Matches()) << "resized";
  solids.GetSceneGraph().Release();
  EXPECT_TRUE(solids.Matches()) << "released";
  const CTestScene other;
  solids.bodies[0].object->Init(*other.GetDevice());
  EXPECT_TRUE(solids.Matches()) << "drawn by another scene";
}

TEST(CSGProduct, TakesAMemberBackThatIsShownAgain) {
  for (const size_t body : {0, 1}) {
    CSolids solids;
    BoxLessSphere(solids);
    EXPECT_TRUE(solids.Matches());
    solids.bodies[body].object->SetVisible(false);
    solids.bodies[1 - body].object->Update();
    solids.Draw();
    solids.bodies[body].object->SetVisible(true);
    EXPECT_TRUE(solids.Matches()) << body;
    EXPECT_EQ(solids.CountWrongPicks(), 0) << body;
  }
}

TEST(CSGProduct, IsNeitherDrawnNorPickedWhileItsSolidIsHidden) {
  CSolids solids;
  BoxLessSphere(solids);
  EXPECT_TRUE(solids.Matches());
  solids.bodies[0].object->SetVisible(false);
  solids.ignoredBody = 0;
  EXPECT_TRUE(solids.Matches());
  EXPECT_EQ(solids.CountWrongPicks(), 0);
}

TEST(CSGProduct, HasGlyphsAsPlainMembers) {
  CSolids solids;
  BoxLessSphere(solids);
  EXPECT_TRUE(solids.Matches());
  auto& glyphs = solids.product->AppendItem(std::make_unique<KvGlyphObject>(Geometry::EPrimitiveType::Sphere));
  glyphs.AddGlyphInstance(CbMatrix4Rf::CreateTranslation({20, 0, 0}));
  EXPECT_EQ(solids.product->GetCSGState(glyphs), KvCSGProduct::ECSGState::Plain);
  EXPECT_TRUE(solids.Matches());
}

// Seen straight from above, many rays run exactly through edges between triangles.
TEST(CSGProduct, CountsACrossingOnAnEdgeOnce) {
  for (const auto projection : c_projections) {
    CTestScene scene({240, 200});
    auto& product = scene.GetSceneGraph().AppendItem(std::make_unique<KvCSGProduct>());
    product.EnableCSG(true);
    scene.AddUnlit(TestMeshes::MakeBox({-1, -1, -1}, {1, 1, 1}), c_colors[0]).MoveTo(product);
    KvTriangulationObject& bore = scene.AddUnlit(Bar(1), c_colors[0]);
    bore.MoveTo(product);
    product.SetComplemented(bore, true);
    scene.camera->GetCamera().SetMode(projection, KvCamera::EViewMode::Keep);
    scene.LookFrom({0, 0, 1});
    const QImage picture = scene.Draw();
    int wrong = 0;
    for (int y = 1; y < picture.height(); ++y) {
      for (int x = 1; x < picture.width(); ++x) {
        const int covered = CountPixels(picture.copy(x - 1, y - 1, 2, 2), c_colors[0]);  // around the ray
        KvPickInfoList hits;
        const bool isHit = scene.GetSceneGraph().PickSceneObject(QPoint(x, y), scene.camera->GetCamera(), hits);
        wrong += covered == (isHit ? 0 : 4);
      }
    }
    EXPECT_EQ(wrong, 0) << int(projection);
  }
}

TEST(CSGProduct, IsAPlainGroupUntilItIsEnabled) {
  CSolids solids;
  BoxLessSphere(solids);
  solids.product->EnableCSG(false);
  for (CSolids::SBody& body : solids.bodies) body.product = nullptr;
  EXPECT_TRUE(solids.Matches());
  EXPECT_EQ(solids.CountWrongPicks(), 0);
}

TEST(CSGProduct, IsCutByHiddenMembersOnRequestAndByUnpickableOnes) {
  CSolids solids;
  BoxLessSphere(solids);
  KvTriangulationObject &box = *solids.bodies[0].object, &sphere = *solids.bodies[1].object;
  sphere.SetVisible(false);
  solids.product->SetIgnoreVisibiltyOfAddedObject(true);
  solids.product->GetCSGEffect()->SetAutoAdjustVisibilityOfComplementedObjects(true);
  EXPECT_TRUE(solids.Matches());
  EXPECT_FALSE(sphere.IsVisible());

  // Through the dent: only where the ray leaves the box is there anything to pick.
  const CbVector3f above = solids.placement.TransformPoint({0.4f, 0.5f, 5});
  const KvRay ray{above, solids.placement.TransformDirection({0, 0, -1})};
  const auto expectOnlyTheExit = [&](const SPickOptions& options) {
    KvPickInfoList hits;
    solids.GetSceneGraph().PickSceneObject(ray, solids.camera->GetCamera(), hits, options);
    ASSERT_EQ(hits.GetCount(), 1u);
    EXPECT_NEAR(hits[0].GetDistance(), 5.8f, 1e-4f);
  };
  expectOnlyTheExit({});
  sphere.SetVisible(true);
  expectOnlyTheExit({.restriction = &box});
  sphere.SetPickable(false);
  expectOnlyTheExit({.restriction = solids.product});
}

TEST(CSGProduct, AuxiliaryObjectsCutAndAreShownOnRequest) {
  for (const float opacity : {1.0f, 0.5f}) {
    CSolids solids(KvCamera::EProjectionMode::Perspective, opacity);
    BoxLessSphere(solids);
    KvTriangulationObject& sphere = *solids.bodies[1].object;
    solids.product->SetCSGState(sphere, KvCSGProduct::ECSGState::Plain);
    sphere.SetVisible(false);
    solids.product->GetCSGEffect()->AddAuxiliaryObject(sphere, true, true);
    EXPECT_TRUE(solids.Matches(4)) << opacity;

    // A ray ends at a wall that is not shown.
    solids.product->GetCSGEffect()->AddAuxiliaryObject(sphere, true, false);
    solids.product->Update();
    const QImage withoutWalls =
        solids.rays.Paint(solids.GetView(), [&](const RayCheck::SRay&, std::span<const SHit> hits) {
          const std::vector<SHit> boundaries = solids.GetBoundaries(hits);
          return RayCheck::Blend({boundaries.begin(), std::ranges::find(boundaries, 1u, &SHit::body)});
        });
    EXPECT_TRUE(RayCheck::Matches(solids.Draw(), withoutWalls, c_tolerance)) << opacity;
  }
}

TEST(CSGProduct, ShowsAnOpenMemberWhereNothingSubtractedReachesBehindIt) {
  for (const float opacity : {1.0f, 0.5f}) {
    CSolids solids(KvCamera::EProjectionMode::Perspective, opacity);
    solids.product->GetCSGEffect()->SetAutoDetectOpenUncomplementedObjects(true);
    solids.Intersect({{{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}}, {{0, 1, 2}, {0, 2, 3}}});
    solids.Subtract(TestMeshes::MakeBall(0.5f), {0, 0, 0.2f});
    solids.LookFrom({1, 1.5f, 2.5f});
    const QImage expected = solids.rays.Paint(solids.GetView(), [](const RayCheck::SRay&, std::span<const SHit> hits) {
      return RayCheck::Blend(hits.last(!hits.empty() && hits.back().body == 0));
    });
    EXPECT_TRUE(RayCheck::Matches(solids.Draw(), expected, c_tolerance)) << opacity;
  }
}

TEST(CSGProduct, BringsAllMembersIntoOnePass) {
  for (const bool averages : {false, true}) {
    CSolids solids;
    TwoBoxes(solids);
    KvTriangulationObject& cutter = solids.Subtract(Bar(0.5f));
    cutter.GetCurrentMaterial().SetProperty(0, nullptr);
    const auto getOpacity = [&](size_t body) {
      return solids.bodies[body].object->GetCurrentMaterial().GetProperty(0)->GetOpacity();
    };
    solids.bodies[0].object->GetCurrentMaterial().GetProperty(0)->SetOpacity(0.3f);
    solids.product->GetCSGEffect()->SetAutoAverageMaterialTransparency(averages);
    solids.LookFrom({1, 1, 1});
    solids.Draw();
    EXPECT_EQ(getOpacity(0), 0.3f);
    EXPECT_EQ(getOpacity(1), averages ? 0.3f : 0.99f);
    EXPECT_EQ(getOpacity(2), averages ? 0.3f : 0.99f);
    EXPECT_TRUE(solids.GetSceneGraph().GetDefaultProperty(KvSceneObject::eOS_Normal)->IsOpaque());
  }
}

TEST(CSGProduct, IsReadBackWithItsScene) {
  CSolids solids;
  BoxLessSphere(solids);
  solids.product->AppendItem(std::make_unique<KvGroupObject>());
  solids.product->EnableCSGPicking(false);
  solids.product->GetCSGEffect()->SetFixedNumberOfUncomplementedObjects(true, 1);
  solids.product->GetCSGEffect()->SetAutoDetectOpenUncomplementedObjects(true);
  EXPECT_TRUE(solids.Matches());
  KvSceneGraph graph;
  EXPECT_TRUE(Load(graph, Store(solids.GetSceneGraph())));
  auto& read = dynamic_cast<KvCSGProduct&>(*graph.GetObject(KvCSGProduct::RTTI));
  const KvEffectPhongCSG& effect = *read.GetCSGEffect();
  EXPECT_TRUE(read.IsCSGEnabled());
  EXPECT_FALSE(read.IsCSGPickingEnabled());
  EXPECT_TRUE(effect.IsAdded(*read.GetObjectList().front(), false));
  EXPECT_TRUE(effect.IsAdded(*read.GetObject(1u), true));
  EXPECT_EQ(read.GetCSGState(*read.GetObject(2u)), KvCSGProduct::ECSGState::Plain);
  EXPECT_EQ(effect.GetFixedNumberOfUncomplementedObjects(), 1u);
  EXPECT_TRUE(effect.IsAutoDetectOpenUncomplementedObjectsSet());

  ExpectSoundStoredForm(read);
  constexpr qsizetype c_lastStateFromEnd = 10;
  QByteArray damaged = Store(read);
  damaged[damaged.size() - c_lastStateFromEnd] = 9;
  EXPECT_THROW(Load(read, damaged), CbExceptionStream);
}

}  // namespace
