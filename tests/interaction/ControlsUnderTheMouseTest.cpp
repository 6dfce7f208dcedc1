#include <gtest/gtest.h>

#include <QApplication>
#include <QMouseEvent>
#include <QTransform>
#include <cmath>

#include "interaction/D3DSceneInteractive.h"
#include "interaction/SceneWidget.h"
#include "tests/support/GuiApplication.h"
#include "tests/view3d/controls/Controls.h"
#include "view3d/controls/SceneControlSlider.h"

namespace {

using EState = KvSceneControlButton::EState;

/// Controls in a moved group, in a window that gets mouse events.
struct ControlsUnderTheMouse : testing::Test {
  static void SetUpTestSuite() { EnsureApplication<QApplication>(); }
  ControlsUnderTheMouse() {
    widget.resize(140, 140);
    widget.show();
    group.SetPosition({12, 7});
  }

  /// It shows the texture in every state.
  template <class T>
  static std::unique_ptr<T> Make(const QRect& place, KvTexture2DObject* texture) {
    auto button = std::make_unique<T>();
    for (uint32_t state = 0; state <= static_cast<uint32_t>(EState::SelectedChecked); ++state)
      button->AddTexture(state, texture);
    button->SetPosition(place.topLeft());
    button->SetSize(place.size());
    return button;
  }
  void Send(QEvent::Type type, QPoint point) {
    if (type != QEvent::MouseMove) held = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
    QMouseEvent event(type, point, point, type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, held, {});
    QApplication::sendEvent(&widget, &event);
  }
  void Move(QPoint point) { Send(QEvent::MouseMove, point); }
  void Press(QPoint point) { Send(QEvent::MouseButtonPress, point); }
  void Release(QPoint point) { Send(QEvent::MouseButtonRelease, point); }
  void Click(QPoint point) {
    Press(point);
    Release(point);
  }
  QImage Draw() {
    EXPECT_TRUE(scene.Render());
    return scene.GetPicture();
  }

  KvD3DSceneInteractive scene{std::make_unique<IMessageDisplayer>(), "Test"};
  KvSceneWidget widget{scene};
  KvSceneGraph& graph = scene.GetSceneGraph();
  KvSceneControlGroup& group = graph.AppendControl(std::make_unique<KvSceneControlGroup>());
  KvTexture2DObject* const red = AddPlainTexture(graph, KvColorRGBA::c_RED);
  Qt::MouseButtons held;
};

}  // namespace

TEST_F(ControlsUnderTheMouse, ATurnedRoundButtonIsHitWhereItIsDrawn) {
  QImage disc(256, 256, QImage::Format_ARGB32);  // off the centre, so that a mirrored test would show
  for (int y = 0; y < disc.height(); ++y) {
    for (int x = 0; x < disc.width(); ++x)
      disc.setPixel(x, y, std::hypot(x - 100, y - 140) < 95 ? 0xFFFF0000 : 0x00FF0000);
  }
  auto& texture = graph.AppendViewItem(std::make_unique<KvTexture2DObject>(disc));
  auto& button = group.AddControl(Make<KvSceneControlButton>({20, 30, 90, 50}, &texture));
  button.SetRotationCenter({0.3f, 0.6f});
  button.SetRotation(0.7f);
  const QImage picture = Draw();
  const auto isDrawn = [&](QPoint pixel) { return qGreen(picture.pixel(pixel)) < 128; };

  int hits = 0;
  for (int y = 1; y < picture.height() - 1; ++y) {
    for (int x = 1; x < picture.width() - 1; ++x) {
      Move({x, y});
      const bool isHit = button.GetCurrentTexture() == static_cast<uint32_t>(EState::MouseOver);
      bool agrees = false;
      for (int i = 0; i < 9; ++i) agrees |= isDrawn({x + i % 3 - 1, y + i / 3 - 1}) == isHit;
      ASSERT_TRUE(agrees) << x << ", " << y;
      hits += isHit;
    }
  }
  EXPECT_NEAR(hits, std::acos(-1) * 95 * 95 * 90 * 50 / (256 * 256), 30);
}

TEST_F(ControlsUnderTheMouse, ACheckBoxTogglesOnlyWhenReleasedOverIt) {
  auto& box = group.AddControl(Make<KvSceneControlCheckBoxButton>({0, 0, 80, 20}, red));
  box.ConfigureSizingForCheckboxRightButton();
  EXPECT_EQ(FindColor(Draw(), KvColorRGBA::c_RED), QRect(72, 7, 20, 20));
  const QPoint over(20, 15), beside(120, 100);
  std::vector<uint32_t> shown;
  for (const auto& [type, point] : {std::pair(QEvent::MouseMove, over),
                                    {QEvent::MouseButtonPress, over},
                                    {QEvent::MouseButtonRelease, over},
                                    {QEvent::MouseButtonPress, over},
                                    {QEvent::MouseButtonRelease, beside}}) {
    Send(type, point);
    shown.push_back(box.GetCurrentTexture());
  }
  EXPECT_EQ(shown, (std::vector<uint32_t>{2, 3, 5, 6, 4}));

  box.SetDisabled(true);
  Click(over);
  EXPECT_TRUE(box.IsDisabled());
  box.SetDisabled(false);
  EXPECT_FALSE(box.IsChecked());
}

TEST_F(ControlsUnderTheMouse, ADisabledButtonDoesNotAct) {
  struct CCountingButton : KvSceneControlButton {
    void OnLeftClick(int clicks) override { count += clicks; }
    int count = 0;
  };
  auto& button = group.AddControl(Make<CCountingButton>({0, 0, 80, 20}, red));
  for (const bool isDisabled : {false, true}) {
    button.SetDisabled(isDisabled);
    Click({20, 15});
    EXPECT_EQ(button.count, 1);
  }
}

TEST_F(ControlsUnderTheMouse, OneRadioButtonOfAGroupIsChecked) {
  std::vector<KvSceneControlRadioButton*> buttons;
  for (int i = 0; i < 3; ++i)
    buttons.push_back(&group.AddControl(Make<KvSceneControlRadioButton>({0, 20 * i, 20, 20}, red)));
  auto& box = group.AddControl(Make<KvSceneControlCheckBoxButton>({50, 0, 20, 20}, red));
  box.SetCheck(true);
  EXPECT_EQ(buttons[0]->GetSelectedInParentGroup(), nullptr);
  for (const int clicked : {1, 2, 2, 0}) {
    Click({20, 15 + 20 * clicked});
    for (int i = 0; i < 3; ++i) EXPECT_EQ(buttons[i]->IsChecked(), i == clicked);
    EXPECT_EQ(buttons[1]->GetSelectedInParentGroup(), buttons[clicked]);
  }
  EXPECT_TRUE(box.IsChecked());
}

TEST_F(ControlsUnderTheMouse, ADraggedHandleStaysUnderTheCursor) {
  auto& slider = group.AddControl(std::make_unique<KvSceneControlSlider>());
  slider.SetSliderTexture(AddPlainTexture(graph, KvColorRGBA::c_BLUE));
  slider.SetSliderHandle(Make<KvSceneControlButton>({0, 0, 16, 16}, red));
  slider.SetPosition({20, 20});
  const struct {
    QSize size;
    float rotation;
    QPoint move;
  } cases[] = {{{100, 16}, 0, {50, 0}}, {{16, 100}, 0, {0, 50}}, {{100, 16}, std::atan2(3.0f, 4.0f), {40, 30}}};
  for (const auto& [size, rotation, move] : cases) {
    slider.SetSize(size);
    slider.SetRotation(rotation);
    slider.SetSliderPosition(0.0f);
    const QPoint start = FindColor(Draw(), KvColorRGBA::c_RED).center(), grip = start + QPoint(3, 3);
    Press(grip);
    Move(grip + move + move.transposed() * QTransform::fromScale(1, -1));  // far beside the track
    EXPECT_TRUE(scene.IsRenderingInitiated());
    EXPECT_LE((FindColor(Draw(), KvColorRGBA::c_RED).center() - start - move).manhattanLength(), 2);
    EXPECT_EQ(slider.GetSliderHandle()->GetCurrentTexture(), static_cast<uint32_t>(EState::Selected));
    Move(grip + 9 * move);
    Release(grip + 9 * move);
    Move(grip);
    EXPECT_EQ(slider.GetSliderPosition(), 1);
  }
}
