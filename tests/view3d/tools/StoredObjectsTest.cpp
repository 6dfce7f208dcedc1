#include <gtest/gtest.h>

#include "tests/support/GuiApplication.h"
#include "tests/support/Stored.h"
#include "tests/view3d/Scenes.h"
#include "view3d/markers/BackgroundGridObject.h"
#include "view3d/markers/BackgroundTextureObject.h"
#include "view3d/markers/BoxObjectText.h"
#include "view3d/markers/MarkerProperties.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/objects/Text3DObject.h"
#include "view3d/objects/TexturePlaneObject.h"
#include "view3d/render/RenderStates.h"

namespace {

TEST(StoredObjects, ThoseWithAnEffectOfTheirOwnStayInThePictureWhenReadInto) {
  EnsureGuiApplication();
  QImage red(2, 2, QImage::Format_ARGB32);
  red.fill(Qt::red);
  auto plane = std::make_unique<KvTexturePlaneObject>(KvRect{0, 2, 0, 2});
  KvField2D<float> field(2, 2);
  field.GetValues() = {1, 2, 3, 4};
  plane->SetTexture(field);
  plane->GetRenderStates().GetRasterizerState().SetCullMode(Graphics::ECullMode::None);
  std::unique_ptr<KvSceneObject> objects[] = {
      std::make_unique<KvGradientObject>(), std::make_unique<KvBackgroundGridObject>(),
      std::make_unique<KvBackgroundTextureObject>(std::make_unique<KvTexture2DObject>(red)), std::move(plane)};
  for (auto& each : objects) {
    SCOPED_TRACE(each->GetClassName());
    CTestScene scene;
    scene.camera->GetCamera().ChangeProjection(KvCamera::EProjectionMode::Orthographic);
    scene.LookFrom({0, 0, -1});
    scene.LookAt(KvBoundingSphere({1, 1, 0}, 2), 0);
    const QImage empty = scene.Draw();
    KvSceneObject& object = scene.GetSceneGraph().AppendItem(std::move(each));
    const QImage before = scene.Draw();
    EXPECT_FALSE(before == empty);
    EXPECT_TRUE(Load(object, Store(object)));
    EXPECT_TRUE(scene.Draw() == before);
  }
}

TEST(StoredObjects, ATextKeepsItsLettersAlsoBeforeItsFirstPicture) {
  EnsureGuiApplication();
  KvText3DObject text, read;
  text.SetText("L");
  EXPECT_TRUE(Load(read, Store(text)));
  read.SetTextScaling(2);
  read.SetTextDeviation(1);
  EXPECT_EQ(read.GetBoundingBox().GetSize(), text.GetBoundingBox().GetSize());
  read.SetText("LL");
  EXPECT_GT(read.GetBoundingBox().GetWidth(), 2 * text.GetBoundingBox().GetWidth());
}

TEST(StoredObjects, TheTextsOfABoxThatWasReadTakeItsColours) {
  EnsureGuiApplication();
  KvBoxObjectText box;
  EXPECT_TRUE(Load(box, Store(box)));
  EXPECT_NO_THROW(box.GetText(KvBoxObject::ESide::Top));
  box.SetColor(KvBoxObject::ESide::Top, KvColorRGBA::c_RED);
  EXPECT_EQ(GetPhongProperty(*box.GetObject("TopText")).GetColorDiffuse(), KvColorRGBA::c_RED);
}

}  // namespace
