#include "view3d/objects/MeshObject.h"

#include <gmock/gmock.h>

#include <QBuffer>
#include <QImage>
#include <QPoint>
#include <algorithm>
#include <functional>
#include <sstream>

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "tests/support/Meshes.h"
#include "tests/view3d/Scenes.h"
#include "view3d/mesh/MeshOperatorNormal.h"

namespace {

using Geometry::CTriangulation;
using EPickability = KvSceneObject::EPickability;
using testing::ElementsAre;
namespace Usage = Graphics::VertexUsage;

/// A scene of one cube, seen from the front.
class MeshObject : public testing::Test {
 protected:
  MeshObject() { camera_.LookAt({{0, 0, 0}, 4}, 0); }

  int countDrawnPixels() {
    const QImage image = scene_.Draw();
    int count = 0;
    for (int y = 0; y < image.height(); ++y) {
      for (int x = 0; x < image.width(); ++x) count += image.pixel(x, y) != image.pixel(0, 0);
    }
    return count;
  }
  KvPickInfoList pick(QPoint pixel, const SPickOptions& options = {}) {
    KvPickInfoList hits;
    scene_.GetSceneGraph().PickSceneObject(pixel, camera_, hits, options);
    hits.Sort();
    return hits;
  }
  static std::vector<bool> getFrontFaces(const KvPickInfoList& hits) {
    std::vector<bool> fronts;
    for (const auto& hit : hits) fronts.push_back(hit->IsFrontFace());
    return fronts;
  }

  CTestScene scene_;
  KvCamera& camera_ = scene_.camera->GetCamera();
  KvTriangulationObject* object_ = &scene_.Add(TestMeshes::MakeBox({-1, -1, -1}, {1, 1, 1}), KvColorRGBA::c_WHITE);
  std::shared_ptr<CTriangulation> mesh_ = object_->GetData();
};

constexpr QPoint c_middle(41, 39);  // beside the diagonals of the cube's sides

TEST_F(MeshObject, DrawsWhatTheTriangulationIsNow) {
  const int small = countDrawnPixels();
  EXPECT_GT(small, 300);
  for (uint32_t i = 0; i < 8; ++i) mesh_->SetPosition(i, mesh_->GetPositions()[i] * 2);
  EXPECT_EQ(countDrawnPixels(), small) << "nobody said that it changed";
  object_->Update();
  const int large = countDrawnPixels();
  EXPECT_GT(large, 3 * small);

  mesh_->Reset();
  object_->Update();
  EXPECT_EQ(countDrawnPixels(), 0);
  EXPECT_TRUE(object_->IsEmpty());
}

// What lies beside the picture is left out, but not what reaches into it with an edge.
TEST_F(MeshObject, DrawsWhatReachesIntoThePicture) {
  for (const auto mode : {KvCamera::EProjectionMode::Perspective, KvCamera::EProjectionMode::Orthographic}) {
    camera_.SetMode(mode, KvCamera::EViewMode::Keep);
    camera_.LookAt({{0, 0, 0}, 4}, 0);
    const float halfPicture = 40 * camera_.GetPixelSize(camera_.GetLookAt());
    const CbVector3f right = camera_.GetBillboardMatrix().GetRow(0), up = camera_.GetBillboardMatrix().GetRow(1);
    for (const CbVector3f& side : {right, -right, up, -up}) {
      object_->SetTranslation(side * (halfPicture + 0.7f));  // the cube reaches 1 to each side
      EXPECT_GT(countDrawnPixels(), 40);
      object_->SetTranslation(side * (halfPicture + 4));
      EXPECT_EQ(countDrawnPixels(), 0);
    }
  }
}

// Changes of single vertices take the quick way, and everything else falls back to a full build.
TEST_F(MeshObject, CachedUpdate) {
  const int small = countDrawnPixels();
  KvMeshVertexBitArray all(8);
  for (uint32_t i = 0; i < 8; ++i) all.Set(i);
  const auto resize = [&](float factor) {
    for (uint32_t i = 0; i < 8; ++i) mesh_->SetPosition(i, mesh_->GetPositions()[i] * factor);
    object_->CachedUpdate(all);
    return countDrawnPixels();
  };
  const int large = resize(2);
  EXPECT_GT(large, 3 * small);
  EXPECT_TRUE(object_->GetMesh().HasDuplicateTable());
  EXPECT_EQ(resize(0.5f), small);
  EXPECT_TRUE(object_->GetMesh().HasDirtyVertexBits()) << "it was an update";

  mesh_->GetOrCreate(Geometry::Attributes::Color);  // other vertices than before
  EXPECT_EQ(resize(2), large);
  EXPECT_TRUE(object_->HasVertexColors());
  mesh_->AddTriangle(0, 1, 2);
  EXPECT_EQ(resize(0.5f), small);
  object_->CachedUpdate(all);
  object_->CachedUpdate(KvMeshVertexBitArray(1000));
  EXPECT_EQ(countDrawnPixels(), small);
}

// However the quick way is asked for, the picture is the one that a full build gives.
TEST_F(MeshObject, CachedUpdateLosesNoChange) {
  const auto makeBits = [](uint32_t count, uint32_t setCount) {
    KvMeshVertexBitArray bits(count);
    for (uint32_t i = 0; i < setCount; ++i) bits.Set(i);
    return bits;
  };
  const auto grow = [&] {
    for (uint32_t i = 0; i < 8; ++i) mesh_->SetPosition(i, mesh_->GetPositions()[i] * 1.2f);
  };
  const std::vector<Graphics::CVertexElementUsage> normals{{Usage::Normal}};
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"more bits than vertices", [&] { grow(), object_->CachedUpdate(makeBits(1000, 8)); }},
      {"all elements, then one",
       [&] { grow(), object_->CachedUpdate(makeBits(8, 8)), object_->CachedUpdate(makeBits(8, 1), &normals); }},
      {"other normals before", [&] { object_->SetFlatNormals(false), object_->CachedUpdate(makeBits(8, 0)); }},
      {"other normals after", [&] { object_->CachedUpdate(makeBits(8, 0)), object_->SetFlatNormals(false); }},
  };
  object_->SetRotation(CbMatrix4Rf::CreateRotation({1, 0, 1}, 0.6f));  // a flat white face would look like the paper
  for (const auto& [name, change] : cases) {
    object_->SetFlatNormals(true);
    for (int i = 0; i < 2; ++i) {  // the second is the first quick one
      object_->CachedUpdate(makeBits(8, 0));
      scene_.Draw();
    }
    change();
    const QImage quick = scene_.Draw();
    object_->Update();
    EXPECT_TRUE(quick == scene_.Draw()) << name;
  }
}

// A stored scene may give any element any format.
TEST_F(MeshObject, PicksReadNoElementThatIsTooSmall) {
  const std::array<std::byte, 4> value{std::byte{63}, std::byte{63}, std::byte{63}, std::byte{63}};
  const KvRay ray{{0.1f, 5, 0.2f}, {0, -1, 0}};
  const auto shrink = [&](uint32_t usage) {
    const Graphics::CVertexElement element{usage, 0, Graphics::VertexFormat::Color};
    object_->UseMeshOperator(std::make_shared<KvMeshOperatorConstant>(element, value));
    object_->Update();
    object_->PrepareInit();
  };
  KvPickInfoTriangulation hit;
  shrink(Usage::Normal);
  ASSERT_TRUE(object_->PurePick(ray, hit));
  EXPECT_EQ(object_->GetPickNormal(hit), CbVector3f{});
  shrink(Usage::Position);
  EXPECT_FALSE(object_->PurePick(ray, hit));
}

TEST_F(MeshObject, TypesHaveMaterials) {
  auto& types = mesh_->GetOrCreate(Geometry::Attributes::TriangleType);
  std::ranges::fill(types, 5);
  types[8] = types[9] = 7;
  scene_.Draw();
  EXPECT_THAT(object_->GetAttributes().GetAttributeList(), ElementsAre(5, 7));
  const int all = countDrawnPixels();
  object_->SetVisible(5, false);
  EXPECT_LT(countDrawnPixels(), all);
}

TEST_F(MeshObject, PicksBothSidesInOrder) {
  object_->SetTranslation({0, 0.5f, 0});
  object_->SetScaling(0.5f);
  scene_.Draw();
  const KvPickInfoList hits = pick(c_middle);
  ASSERT_THAT(getFrontFaces(hits), ElementsAre(true, false));
  const auto& front = dynamic_cast<const KvPickInfoTriangulation&>(hits[0]);
  EXPECT_EQ(front.GetTriangulationObject(), object_);
  EXPECT_EQ(front.GetTriangle(), front.GetTriangleIndex());
  EXPECT_NEAR(front.GetDistance(), camera_.GetEyeDistance() - 1, 0.01) << "in the world, not in the scaled object";
  CbVector3f point, normal;
  ASSERT_TRUE(object_->GetPickCoordinateAndNormal(point, normal, front));
  EXPECT_NEAR(point.y, 1, 1e-4) << "in the object";
  CbVector3f device;
  camera_.GetDeviceCoordinates(object_->GetWorldXform().TransformPoint(point), device);
  EXPECT_NEAR(device.x, c_middle.x(), 0.05);
  EXPECT_NEAR(device.y, c_middle.y(), 0.05);

  EXPECT_TRUE(pick({2, 2}).IsEmpty());
}

TEST_F(MeshObject, PickabilityAndVisibility) {
  mesh_->GetOrCreate(Geometry::Attributes::TriangleType).assign(12, 4);
  scene_.Draw();
  struct SCase {
    const char* name;
    std::function<void()> set;
    std::vector<bool> fronts, frontsIgnoringAll;
  };
  const std::vector<bool> none, both{true, false};
  for (const auto& [name, set, fronts, ignoringAll] :
       {SCase{"front faces", [&] { object_->SetPickability(EPickability::FrontFaces); }, {true}, both},
        {"back faces", [&] { object_->SetPickability(EPickability::BackFaces); }, {false}, both},
        {"type not pickable", [&] { object_->SetPickable(4, false); }, none, both},
        {"type hidden", [&] { object_->SetPickable(4, true), object_->SetVisible(4, false); }, none, both},
        {"not pickable", [&] { object_->SetVisible(4, true), object_->SetPickable(false); }, none, both}}) {
    object_->SetPickability(EPickability::All);
    set();
    EXPECT_EQ(getFrontFaces(pick(c_middle)), fronts) << name;
    EXPECT_EQ(getFrontFaces(pick(c_middle, {.ignorePickability = true, .ignoreVisibility = true})), ignoringAll)
        << name;
  }
}

// Only a closed mesh whose outside is its front side may be drawn without back faces, and only while nothing cuts it.
TEST_F(MeshObject, HiddenBackFaces) {
  const auto areHidden = [&] {
    scene_.Draw();
    Graphics::CDevice& device = *scene_.GetDevice();
    scene_.camera->Restore(device);
    device.SetTransform(Graphics::ETransform::World, object_->GetWorldXform());
    return object_->AreBackFacesHidden(device);
  };
  EXPECT_TRUE(areHidden());
  object_->GetTransformation().SetScaling({1, -1, 1});
  EXPECT_FALSE(areHidden()) << "mirrored";
  object_->SetScaling(1);
  camera_.SetNearPlane(camera_.GetEyeDistance());
  EXPECT_FALSE(areHidden()) << "cut by the near plane";
  camera_.SetNearPlane(1);

  const CTriangulation cube = *mesh_;
  mesh_->FlipTriangles();
  object_->Update();
  EXPECT_FALSE(areHidden()) << "inside out";
  *mesh_ = cube;
  CTriangulation flipped = TestMeshes::MakeBox({3, 3, 3}, {3.1f, 3.1f, 3.1f});
  flipped.FlipTriangles();
  Geometry::Append(*mesh_, flipped);
  object_->Update();
  EXPECT_FALSE(areHidden()) << "a small part inside out";
  *mesh_ = cube;
  std::vector<bool> first(12);
  first[0] = true;
  mesh_->RemoveTriangles(first);
  object_->Update();
  EXPECT_FALSE(areHidden()) << "open";
  *mesh_ = cube;
  object_->Update();
  EXPECT_TRUE(areHidden());

  struct CWindowed : KvTriangulationObject {
    explicit CWindowed(std::shared_ptr<CTriangulation> mesh) : KvTriangulationObject(std::move(mesh)) {
      mesh_.GetAttributes().GetTriangleFlags().assign(12, 0);
      mesh_.GetAttributes().GetTriangleFlags()[0] = KvMeshAttributes::Hidden;
    }
  };
  object_ = &scene_.GetSceneGraph().AppendItem(std::make_unique<CWindowed>(mesh_));
  EXPECT_FALSE(areHidden()) << "open where a triangle is not shown";
}

TEST_F(MeshObject, Operators) {
  const Graphics::CVertexElement color{Usage::Color, 0, Graphics::VertexFormat::Color};
  const std::array<std::byte, 4> white{std::byte{255}, std::byte{255}, std::byte{255}, std::byte{255}};
  const auto constant = std::make_shared<KvMeshOperatorConstant>(color, white);
  object_->UseMeshOperator(constant);
  EXPECT_EQ(object_->GetMeshOperatorList().size(), 4u);
  EXPECT_EQ(object_->FindMeshOperator({Usage::Color}), constant);
  EXPECT_EQ(object_->FindVertexElementFormat({Usage::Color}), color.format);
  scene_.Draw();
  EXPECT_TRUE(object_->HasVertexColors());
  object_->RemoveMeshOperators({Usage::Color});
  EXPECT_FALSE(object_->FindMeshOperator({Usage::Color}));
  EXPECT_TRUE(object_->FindMeshOperator(KvMeshOperatorNormal::RTTI));
}

TEST_F(MeshObject, StoredForm) {
  mesh_->GetOrCreate(Geometry::Attributes::Normal).assign(8, {0, 0, 1});
  object_->SetSmoothNormalsIterations(2);
  object_->SetName("cube");
  QBuffer buffer;
  buffer.open(QIODevice::ReadWrite);
  CbStreamWriteBinary writer(buffer);
  object_->Serialize(writer);
  const auto read = [](QByteArray data) {
    QBuffer source(&data);
    source.open(QIODevice::ReadOnly);
    CbStreamReadBinary reader(source);
    auto object = std::make_unique<KvTriangulationObject>();
    object->Serialize(reader);
    EXPECT_TRUE(source.atEnd());
    return object;
  };
  const auto copy = read(buffer.data());
  EXPECT_EQ(copy->GetName(), "cube");
  EXPECT_EQ(copy->GetSmoothNormalsIterations(), 2u);
  EXPECT_EQ(copy->GetMeshOperatorList().size(), 4u);
  const auto triangulation = copy->GetScopedAccessRead();
  EXPECT_EQ(triangulation->GetTriangleCount(), 12u);
  ASSERT_TRUE(triangulation->Find(Geometry::Attributes::Normal));

  // A file must not make objects of whatever kind it names.
  EXPECT_THROW(read(QByteArray(buffer.data()).replace("KvMeshOperatorPosition", "KvTriangulationObject\0")),
               std::exception);
}

// Results

KvPickInfo& AddHit(KvPickInfoList& list, KvSceneObject& object, float distance) {
  auto& info = list.Append(std::make_unique<KvPickInfoTriangulation>());
  info.SetHit(true);
  info.SetSceneObject(&object);
  info.SetDistance(distance);
  info.SetFrontFace(true);
  return info;
}

TEST(PickInfo, ForgetsDestroyedObjects) {
  KvPickInfoList list;
  auto object = std::make_unique<KvSceneObject>();
  AddHit(list, *object, 5);
  const KvPickInfoList copy(list);
  object.reset();
  for (const KvPickInfoList* each : std::initializer_list<const KvPickInfoList*>{&list, &copy}) {
    EXPECT_FALSE((*each)[0].GetHit());
    EXPECT_EQ((*each)[0].GetSceneObject(), nullptr);
  }
  EXPECT_EQ(list.Sort().GetCount(), 1u);
}

TEST(PickInfo, SortsByDistanceAndOffset) {
  KvSceneObject near, far;
  near.SetPickOffset(-2);
  KvPickInfoList list;
  AddHit(list, far, 4).SetAttribute(0);
  AddHit(list, near, 5).SetAttribute(1);
  AddHit(list, far, 3).SetAttribute(2);
  AddHit(list, near, 5).SetAttribute(3);
  list.Sort();
  std::vector<uint32_t> order;
  for (const auto& info : list) order.push_back(info->GetAttribute());
  EXPECT_THAT(order, ElementsAre(1, 2, 3, 0));
}

TEST(PickInfo, Queries) {
  KvGroupObject group;
  auto& inner = group.AppendItem(std::make_unique<KvGroupObject>());
  auto& member = inner.AppendItem(std::make_unique<KvSceneObject>());
  KvSceneObject other;
  KvPickInfoList list;
  AddHit(list, other, 1);
  AddHit(list, member, 2);

  const auto getFirst = [&](const SPickFilter& filter) {
    KvPickInfo* info;
    return list.SelectOne(KvPickInfoQuery(filter), info) ? info->GetSceneObject() : nullptr;
  };
  EXPECT_EQ(getFirst({}), &other);
  other.SetPickable(false);
  EXPECT_EQ(getFirst({}), &member);
  EXPECT_EQ(getFirst({.ignorePickability = true}), &other);
  other.SetPickable(true);
  other.SetVisible(false);
  EXPECT_EQ(getFirst({}), &member);
  EXPECT_EQ(getFirst({.ignoreVisibility = true}), &other);
  other.SetVisible(true);
  EXPECT_EQ(getFirst({.flags = KvPickInfoQuery::BackFaces}), nullptr);
  EXPECT_EQ(getFirst({.flags = KvPickInfoQuery::FrontFaces}), &other);
  EXPECT_EQ(getFirst({.object = &member}), &member);
  EXPECT_EQ(getFirst({.type = &KvMeshObject::RTTI}), nullptr);
  const KvSceneObjectList objects{&group};
  EXPECT_EQ(getFirst({.objects = &objects}), &member);

  KvPickInfoList selected;
  AddHit(selected, other, 9);
  EXPECT_EQ(list.Select({}, selected), 3u) << "what was there stays";
  EXPECT_EQ(selected[2].GetDistance(), 9);
}

TEST(PickInfo, Dump) {
  KvSceneObject object;
  object.SetName("Schale");
  KvPickInfoList list;
  std::ostringstream text;
  AddHit(list, object, 1.5f).Dump(text);
  EXPECT_THAT(text.str(), testing::AllOf(testing::HasSubstr("\tSzenenobjekt: Schale\n\tDistanz: 1.5\n"),
                                         testing::StartsWith("Pick-Informationen:\n")));
  std::ostringstream nothing;
  KvPickInfo().Dump(nothing);
  EXPECT_EQ(nothing.str(), "");
}

}  // namespace
