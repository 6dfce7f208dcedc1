#include "view3d/controls/ColorScaleLegend.h"

#include <gtest/gtest.h>

#include "tests/support/GuiApplication.h"
#include "tests/view3d/Scenes.h"

namespace {

/// The texts by their positions.
std::map<std::pair<int, int>, QString> FindTexts(KvSceneGraph& graph) {
  std::map<std::pair<int, int>, QString> texts;
  for (const KvSceneControl* control : graph.GetSceneControlObjects().GetChildList()) {
    if (!control->Is(KvSceneControlStatic::RTTI)) continue;
    texts[{control->GetPosition().x(), control->GetPosition().y()}] =
        static_cast<const KvSceneControlStatic*>(control)->GetText();
  }
  return texts;
}

TEST(ColorScaleLegend, ShowsColoursAndValuesInEitherOrder) {
  EnsureGuiApplication();
  CTestScene scene({200, 130});
  KvSceneGraph& graph = scene.GetSceneGraph();
  auto& legend = graph.AppendControl(std::make_unique<KvColorScaleLegend>());
  legend.SetPosition({110, 10});
  legend.SetSize(10, 100);
  legend.AddColor(2, KvColorRGBA::c_RED);
  EXPECT_FALSE(legend.CreateScale());
  legend.AddColor(0, KvColorRGBA::c_BLUE);
  legend.AddColor(1, KvColorRGBA::c_LIME);
  legend.SetTextAtPos(0.5f, "old", KvColorScaleLegend::ETextSide::Left);
  legend.SetTextAtPos(0.5f, "new", KvColorScaleLegend::ETextSide::Left);
  ASSERT_TRUE(legend.CreateScale());
  using Texts = decltype(FindTexts(graph));
  EXPECT_EQ(FindTexts(graph),
            (Texts{{{124, 10}, "0.00 mm"}, {{124, 60}, "1.00 mm"}, {{124, 110}, "2.00 mm"}, {{6, 35}, "new"}}));
  EXPECT_EQ(scene.Draw().pixel(115, 10), KvColorRGBA::c_BLUE.value);
  EXPECT_EQ(scene.GetPicture().pixel(115, 85), KvColorRGBA::c_YELLOW.value);

  legend.SetSortAscending(false);
  legend.SetLegendFormat("%.0f");
  legend.CreateScale();
  EXPECT_EQ(FindTexts(graph), (Texts{{{124, 10}, "2"}, {{124, 60}, "1"}, {{124, 110}, "0"}, {{6, 85}, "new"}}));
  EXPECT_EQ(scene.Draw().pixel(115, 109), KvColorRGBA::c_BLUE.value);

  graph.RemoveControl(legend);
  EXPECT_TRUE(FindTexts(graph).empty());
  EXPECT_EQ(graph.GetObject(KvTexture2DObject::RTTI), nullptr);
}

TEST(ColorScaleLegend, PutsAnEmptyRangeAtTheStart) {
  CTestScene scene;
  auto& legend = scene.GetSceneGraph().AppendControl(std::make_unique<KvColorScaleLegend>());
  legend.AddColor(3, KvColorRGBA::c_RED);
  legend.AddColor(3, KvColorRGBA::c_BLUE);
  legend.CreateScale();
  EXPECT_EQ(FindTexts(scene.GetSceneGraph()).at({54, 0}), "3.00 mm");
}

}  // namespace
