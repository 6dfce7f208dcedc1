#include "view3d/scenegraph/VisualTransforms.h"

#include <gtest/gtest.h>

#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/SceneGraphHelper.h"

namespace {

/// The father is turned by a quarter about z, so the order of the transformations shows in where a point ends up.
class VisualTransformsTest : public testing::Test {
 protected:
  VisualTransformsTest() {
    root.SetTranslation({0, 0, 100});
    father.SetRotation(CbMatrix4Rf::CreateFromRows({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}));
    father.SetTranslation({10, 0, 0});
    object.SetTranslation({1, 0, 0});
    uncle.SetTranslation({0, 5, 0});
  }

  KvGroupObject root;
  KvGroupObject& father = root.AppendItem(std::make_unique<KvGroupObject>());
  KvSceneObject& uncle = root.AppendItem(std::make_unique<KvSceneObject>());
  KvSceneObject& object = father.AppendItem(std::make_unique<KvSceneObject>());
};

TEST_F(VisualTransformsTest, TheHelperTransformsIntoAnyOtherObject) {
  const struct {
    const KvSceneObject* other;
    CbVector3f origin;
    bool isElsewhere;
  } cases[] = {{&object, {0, 0, 0}, false},
               {&father, {1, 0, 0}, false},
               {nullptr, {10, 1, 100}, false},
               {&uncle, {10, -4, 0}, true}};
  for (const auto& [other, origin, isElsewhere] : cases) {
    const auto [matrix, flag] = KvSceneGraphHelper::ComputeCoordTransformLocalToOther(&object, other);
    EXPECT_EQ(matrix.GetTranslation(), origin);
    EXPECT_EQ(flag, isElsewhere);
  }
  uncle.SetScaling(0);
  EXPECT_EQ(KvSceneGraphHelper::LocalToOtherMatrix(&object, &uncle), object.GetWorldXform());
  EXPECT_EQ(KvSceneGraphHelper::GetParentFrom(&object, 1), &object);
  EXPECT_EQ(KvSceneGraphHelper::GetParentFrom(&object, 2), &father);
  EXPECT_EQ(KvSceneGraphHelper::GetParentFrom(&object, 9), &root);
}

TEST_F(VisualTransformsTest, OnlyMovesBelowTheFrozenLevelCount) {
  const std::pair<uint32_t, CbVector3f> cases[] = {
      {0, {10, 1, 100}}, {1, {10, 2, 100}}, {2, {20, 2, 100}}, {3, {20, 2, 200}}, {0xFFFFFFFF, {20, 2, 200}}};
  std::vector<KvVisualTransforms> frozen;
  for (const auto& [levels, origin] : cases) frozen.emplace_back(KvVisualTransforms::LevelMap{{&object, levels}});
  object.SetTranslation({2, 0, 0});
  father.SetTranslation({20, 0, 0});
  root.SetTranslation({0, 0, 200});
  for (size_t i = 0; i < frozen.size(); ++i) {
    frozen[i].Update(&object, 0);  // it has an entry already
    EXPECT_EQ(frozen[i].ComputeCoordTransformLocalToWorld(object).GetTranslation(), cases[i].second) << i;
  }
  frozen[2].Update(frozen[0]);
  EXPECT_EQ(frozen[2].ComputeCoordTransformLocalToWorld(object).GetTranslation(), cases[0].second);
}

TEST_F(VisualTransformsTest, AReferenceMayStandElsewhereAndLendItsEntry) {
  KvVisualTransforms transforms(KvVisualTransforms::ReferenceMap{{&father, &uncle}});
  uncle.SetTranslation({0, 8, 0});
  const auto getOrigin = [&](const KvVisualTransforms* used, bool full, const KvSceneObject* other) {
    return KvVisualTransforms::ComputeCoordTransformLocalToWorld(object, used, full, other).GetTranslation();
  };
  EXPECT_EQ(getOrigin(&transforms, false, &father), (CbVector3f{10, -2, 100}));
  EXPECT_EQ(getOrigin(&transforms, true, nullptr), (CbVector3f{10, 1, 100}));
  EXPECT_EQ(getOrigin(nullptr, true, nullptr), CbVector3f{});
  root.RemoveItem(uncle);
  EXPECT_EQ(getOrigin(&transforms, false, &father), (CbVector3f{10, 6, 200}));
}

}  // namespace
