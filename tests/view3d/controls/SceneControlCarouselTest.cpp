#include "view3d/controls/SceneControlCarousel.h"

#include <gtest/gtest.h>

#include "tests/support/AnimationClock.h"
#include "tests/view3d/Scenes.h"
#include "tests/view3d/controls/Controls.h"
#include "view3d/controls/SceneControlMultiTextured.h"
#include "view3d/tools/AnimationDriver.h"

namespace {

using EAppearance = KvSceneControlCarousel::EAppearance;

struct Carousel : testing::Test {
  Carousel() {
    driver.SetScene(scene);
    carousel.SetPosition({10, 5});
    carousel.SetSize(300, 150);
    for (uint32_t i = 0; i < 6; ++i) {
      auto& card = carousel.AddControl(std::make_unique<KvSceneControlMultiTextured>());
      card.AddTexture(0, AddPlainTexture(scene.GetSceneGraph(), GetColor(i)));
      cards.push_back(&card);
    }
  }
  static KvColorRGBA GetColor(uint32_t card) { return {0xFF000000 + 40 * card}; }
  QRect GetPlace(size_t card) const {
    return cards[card]->IsVisible() ? QRect(cards[card]->GetPosition(), cards[card]->GetSize()) : QRect();
  }

  CTestClock clock;
  CTestScene scene{{320, 160}};
  KvAnimationDriver driver;
  KvSceneControlCarousel& carousel = scene.GetSceneGraph().AppendControl(std::make_unique<KvSceneControlCarousel>());
  std::vector<KvSceneControl*> cards;
};

}  // namespace

TEST_F(Carousel, CardsStandOnAnArcAndTheFrontOneIsOnTop) {
  // At 45 degrees: 20 + 50 sin^3 = 37.7 wide, centred on 10 + 140 (1 -+ cos) = 51 and 249.
  const QRect front(115, 35, 70, 115), left(33, 89, 37, 61), right(231, 89, 37, 61), leftEnd(0, 118, 20, 32);
  EXPECT_EQ((std::vector{GetPlace(0), GetPlace(1), GetPlace(2), GetPlace(3)}),
            (std::vector{front, left, leftEnd, QRect()}));
  carousel.TurnRight(1);
  EXPECT_EQ((std::vector{GetPlace(0), GetPlace(1), GetPlace(2)}), (std::vector{right, front, left}));
  EXPECT_TRUE(!carousel.IsControlVisible(*cards[0]) && carousel.IsControlVisible(*cards[5]));

  carousel.SetAngleBetweenObjects(0.2f);  // now they overlap
  carousel.UpdateLayout();
  EXPECT_EQ(FindColor(scene.Draw(), GetColor(1)), front.translated(10, 5));
  EXPECT_EQ(scene.GetSceneGraph().IsOverControl({126, 150}), cards[1]);
  EXPECT_EQ(scene.GetSceneGraph().IsOverControl({124, 150}), cards[2]);
}

TEST_F(Carousel, TurnsStopAtTheEndsAndGapsClose) {
  carousel.TurnRight(0xFFFFFFFF);
  EXPECT_FALSE(carousel.CanTurnRight());
  const QRect front = GetPlace(5);
  delete cards[5];
  EXPECT_EQ(GetPlace(4), front);
  carousel.TurnLeft(0xFFFFFFFF);
  EXPECT_FALSE(carousel.CanTurnLeft());
  const auto removed = carousel.RemoveControl(*cards[0]);
  EXPECT_EQ(GetPlace(1), front);
  EXPECT_FALSE(removed->GetParent() || carousel.Exists(*removed) || carousel.RemoveControl(*removed));
}

TEST_F(Carousel, AFlatStripFadesAtItsEndsWhileItTurns) {
  carousel.SetAppearance(EAppearance::Flat);
  ASSERT_TRUE(carousel.TurnRight(1));
  driver.AddAnimation(carousel);
  driver.Continue();
  const auto slot = [](int x) { return QRect(x, 35, 70, 115); };
  EXPECT_EQ((std::vector{GetPlace(0), GetPlace(1), GetPlace(2), GetPlace(3)}),
            (std::vector{slot(0), slot(90), slot(180), QRect()}));

  clock.Advance(100);  // a third of the time is half of the way: sin(30 degrees)
  driver.Continue();
  EXPECT_EQ((std::vector{GetPlace(0), GetPlace(1), GetPlace(3)}),
            (std::vector{QRect(17, 65, 35, 57), slot(45), QRect(197, 65, 35, 57)}));
  EXPECT_NEAR(cards[3]->GetRelOpacity(), 0.5f, 1e-5f);

  carousel.TurnRight(9);  // goes on from where the cards are
  driver.AddAnimation(carousel);
  driver.Continue();
  EXPECT_EQ(GetPlace(1), slot(45));
  clock.Advance(300);
  EXPECT_FALSE(driver.Continue());
  EXPECT_EQ((std::vector{GetPlace(2), GetPlace(3), GetPlace(5)}), (std::vector{QRect(), slot(0), slot(180)}));

  carousel.SetSize(30, 150);  // narrower than a card
  EXPECT_TRUE(carousel.CanTurnRight());
  EXPECT_FALSE(carousel.IsControlVisible(*cards[5]));
}
