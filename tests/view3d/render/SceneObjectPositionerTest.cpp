#include "view3d/render/SceneObjectPositioner.h"

#include <gtest/gtest.h>

#include "tests/view3d/Scenes.h"

TEST(SceneObjectPositioner, HearsOfTheSizeOfOneSceneAtATime) {
  struct SPositioner : KvSceneObjectPositioner {
    std::vector<QSize> sizes;
    void Reposition(uint32_t width, uint32_t height) override {
      sizes.emplace_back(width, height);
      if (width == 30) ReleaseFromScene();
    }
  };
  const auto positioner = std::make_shared<SPositioner>();
  CTestScene first;
  {
    CTestScene second;
    first.AddPositioner(positioner);
    first.AddPositioner(positioner);
    first.OnSize(10, 11);
    second.AddPositioner(positioner);
    EXPECT_FALSE(first.HasPositioner(*positioner));
    first.OnSize(12, 13);
    second.OnSize(20, 21);
  }
  EXPECT_EQ(positioner->GetScene(), nullptr);
  first.AddPositioner(positioner);
  first.OnSize(30, 31);
  first.OnSize(32, 33);
  EXPECT_EQ(positioner->sizes, (std::vector<QSize>{{10, 11}, {20, 21}, {30, 31}}));
}
