#include <gtest/gtest.h>

#include <set>

#include "tests/support/Stored.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/LightObject.h"

namespace {

class CComposite : public KvGroupObject {
 public:
  CComposite() { onMembersRead(); }

  KvGroupObject& GetPart() { return findOrMakeMember(part_, "part"); }
  KvLightObject& GetLight() { return findOrMakeMember(light_, "light"); }
  void InvalidateBounds() override { ++invalidations; }

  std::set<KvSceneObject*> members;
  int invalidations = 0;

 protected:
  void onMemberAdded(KvSceneObject& object) override { members.insert(&object); }
  void onMemberRemoved(KvSceneObject& object) override { members.erase(&object); }
  void onMembersRead() override {
    GetPart().SetPickOffset(2);  // is not stored
    GetLight();
  }

 private:
  KvObservablePointerWeak<KvGroupObject> part_;
  KvObservablePointerWeak<KvLightObject> light_;
};

TEST(Composite, FindsItsMembersAgainAfterReading) {
  CComposite written, read;
  written.GetPart().SetTranslation({1, 2, 3});
  Load(read, Store(written));
  EXPECT_EQ(read.GetObjectCount(), 1u);
  EXPECT_EQ(read.GetLightObjectList().size(), 1u);
  EXPECT_EQ(read.GetPart().GetTranslation(), (CbVector3f{1, 2, 3}));
  EXPECT_EQ(read.GetPart().GetPickOffset(), 2);
  EXPECT_EQ(read.members, (std::set<KvSceneObject*>{&read.GetPart(), &read.GetLight()}));
}

TEST(Composite, HearsOfMembersThatGoAndMakesThemAgain) {
  KvGroupObject other;
  CComposite composite;
  composite.GetPart().MoveTo(other);
  delete &composite.GetLight();
  EXPECT_TRUE(composite.members.empty());
  EXPECT_EQ(composite.GetPart().GetFather(), &composite);
}

TEST(Composite, HearsOfStaleBoundsFromAnyDepth) {
  CComposite composite;
  KvSceneObject& leaf = composite.GetPart().AppendItem(std::make_unique<KvSceneObject>());
  composite.invalidations = 0;
  leaf.InvalidateBounds();
  EXPECT_EQ(composite.invalidations, 1);
}

}  // namespace
