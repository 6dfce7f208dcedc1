// Controls in front of a scene: buttons and a slider in a layout, a pie timer, and carousels.

#include <QPainter>
#include <functional>
#include <utility>

#include "examples/scene_gallery/Gallery.h"
#include "foundation/math/Pi.h"
#include "view3d/controls/LayoutHandles.h"
#include "view3d/controls/LayoutManager.h"
#include "view3d/controls/SceneControlCarousel.h"
#include "view3d/controls/SceneControlPieTimer.h"
#include "view3d/controls/SceneControlRoundedEdgeRect.h"
#include "view3d/tools/StandardScene.h"

using EState = KvSceneControlButton::EState;
using Geometry::EPrimitiveType;

namespace {

/// A rectangle with round corners; a checked one has a white mark.
KvTexture2DObject* Paint(CStage& stage, QSize size, double radius, QColor color, bool isChecked = false) {
  QImage picture(size, QImage::Format_ARGB32);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(color);
  painter.drawRoundedRect(picture.rect(), radius, radius);
  painter.setBrush(Qt::white);
  if (isChecked) painter.drawRoundedRect(picture.rect().adjusted(6, 6, -6, -6), radius - 6, radius - 6);
  painter.end();
  return &stage.AddToView<KvTexture2DObject>(picture);
}

/// A button of any kind that calls a function after each click.
template <class TButton>
class CClickable : public TButton {
 public:
  CClickable(CStage& stage, const QString& text, QSize picture, double radius, std::function<void(TButton&)> clicked)
      : clicked_(std::move(clicked)) {
    const QColor normal(60, 100, 170), mouseOver = normal.lighter(130), pressed = normal.darker(140);
    const std::pair<EState, QColor> looks[] = {{EState::Disabled, Qt::lightGray}, {EState::Normal, normal},
                                               {EState::MouseOver, mouseOver},    {EState::Selected, pressed},
                                               {EState::NormalChecked, normal},   {EState::MouseOverChecked, mouseOver},
                                               {EState::SelectedChecked, pressed}};
    for (const auto& [state, color] : looks) {
      this->AddTexture(state, Paint(stage, picture, radius, color, state >= EState::NormalChecked));
    }
    this->SetSize(picture);
    this->SetText(text);
    this->SetTextColor(KvColorRGBA::c_WHITE);
    this->SetTextAlignment(Graphics::ETextAlignment::Center);
  }

  void OnLeftClick(int clicks) override {
    TButton::OnLeftClick(clicks);
    if (clicked_ && !this->IsDisabled()) clicked_(*this);
  }

 private:
  std::function<void(TButton&)> clicked_;
};
using CButton = CClickable<KvSceneControlButton>;

template <class TButton>
void AddChoice(CStage& stage, KvLayoutBox& box, const QString& text, double radius, bool isChecked,
               std::function<void(TButton&)> clicked) {
  auto choice = std::make_unique<CClickable<TButton>>(stage, " " + text, QSize(22, 22), radius, std::move(clicked));
  choice->SetSize(150, 22);
  choice->ConfigureSizingForCheckboxLeftButton();
  KvLayoutCheckBoxButtonHandle(box.AddControl(std::move(choice)))
      .Check(isChecked)
      .TextColor(KvColorRGBA::c_BLACK)
      .TextAlignment(Graphics::ETextAlignment::MiddleLeft);
}

/// Turns an object and fills a pie as a slider is dragged.
class CSliderWatcher : public KvObserver {
 public:
  CSliderWatcher(KvSceneControlSlider& slider, KvSceneObject& object, KvSceneControlPieTimer& pie)
      : slider_(slider), object_(object), pie_(pie) {
    Observe(slider, EMessage::Changed);
    follow();
  }
  void Update(KvObservable&, EMessage, void*) override { follow(); }

 private:
  void follow() {
    object_.SetRotation(CbMatrix4Rf::CreateRotation({0, 0, 1}, 2 * c_pi * slider_.GetSliderPosition()));
    pie_.SetPercentage(100 * slider_.GetSliderPosition());
  }

  KvSceneControlSlider& slider_;
  KvSceneObject& object_;
  KvSceneControlPieTimer& pie_;
};

void Controls(CStage& stage) {
  auto& cube = stage.AddMesh(MakeShape(EPrimitiveType::Cube, {10, 10, 10}), KvColorRGBA::c_GOLD);
  stage.LookFrom();
  stage.LookAt(cube, 0.35f);
  auto& pie = stage.GetSceneGraph().AppendControl(std::make_unique<KvSceneControlPieTimer>());
  pie.SetPositionWorld({0, 0, 5});
  pie.SetColorBefore(KvColorRGBA::c_FORESTGREEN);
  pie.SetColorAfter({0x60000000});

  auto& layout = stage.Keep<KvLayoutManager>();
  layout.SetSceneGraph(stage.GetSceneGraph());
  layout.SetPosition({10, 10});
  KvLayoutBox& root = layout.GetRootBox();
  KvLayoutBoxHandle(root).TopToBottom().Grow();

  auto title = std::make_unique<KvSceneControlRoundedEdgeRect>();
  title->SetTextBackgroundTexture(&stage.AddToView<KvTexture2DObject>());
  title->SetAutoSizeToTextSize(false);
  title->SetSize(100, 32);
  title->SetText("The cube");
  KvLayoutStaticHandle(root.AddControl(std::move(title)))
      .GrowWidth()
      .Color(KvColorRGBA::c_DIMGRAY)
      .TextColor(KvColorRGBA::c_WHITE);

  AddChoice<KvSceneControlCheckBoxButton>(stage, root, "Visible", 3, true,
                                          [&](auto& box) { cube.SetVisible(box.IsChecked()); });
  for (const auto& [name, color] : {std::pair("Gold", KvColorRGBA::c_GOLD), std::pair("Plum", KvColorRGBA::c_PLUM)}) {
    AddChoice<KvSceneControlRadioButton>(
        stage, root, name, 11, color == KvColorRGBA::c_GOLD,
        [&cube, color = color](auto&) { cube.GetCurrentMaterial().SetProperty(0, MakePhongProperty(color)); });
  }

  auto slider = std::make_unique<KvSceneControlSlider>();
  slider->SetSliderTexture(Paint(stage, {150, 20}, 10, Qt::gray));
  slider->SetSliderHandle(std::make_unique<CButton>(stage, "", QSize(20, 20), 10, nullptr));
  slider->SetSize(100, 20);
  slider->SetSliderPosition(0.25f);
  stage.Keep<CSliderWatcher>(*slider, cube, pie);
  KvLayoutSliderHandle(root.AddControl(std::move(slider))).GrowWidth().MarginTop(8).MarginBottom(8);

  KvLayoutBox& row = root.AddBox();
  row.AddControl(std::make_unique<CButton>(stage, "Fit", QSize(73, 28), 5, [&](auto&) { stage.LookAt(cube, 0.35f); }));
  KvLayoutButtonHandle(row.AddControl(std::make_unique<CButton>(stage, "Print", QSize(73, 28), 5, nullptr))).Disable();
  layout.Recalculate();
}

void AddCarousel(CStage& stage, KvSceneControlCarousel::EAppearance appearance, int top) {
  KvSceneGraph& graph = stage.GetSceneGraph();
  auto& carousel = graph.AppendControl(std::make_unique<KvSceneControlCarousel>());
  carousel.SetAppearance(appearance);
  carousel.SetAngleBetweenObjects(c_pi / 8);
  carousel.SetPosition({100, top});
  carousel.SetSize(440, 115);
  for (int i = 0; i < 12; ++i) {
    auto& card = carousel.AddControl(std::make_unique<KvSceneControlMultiTextured>());
    card.AddTexture(0, Paint(stage, {70, 115}, 8, QColor::fromHsv(30 * i, 150, 230)));
    card.SetText(QString::number(i + 1));
    card.SetTextColor(KvColorRGBA::c_BLACK);
    card.SetTextAlignment(Graphics::ETextAlignment::Center);
  }
  carousel.TurnRight(4);

  for (const bool isLeft : {true, false}) {
    const auto turn = [&stage, &carousel, isLeft](auto&) {
      if (isLeft ? carousel.TurnLeft(1) : carousel.TurnRight(1)) stage.GetDriver().AddAnimation(carousel);
    };
    graph.AppendControl(std::make_unique<CButton>(stage, isLeft ? "<" : ">", QSize(40, 40), 20, turn))
        .SetPosition({isLeft ? 40 : 560, top + 75});
  }
}

void Carousels(CStage& stage) {
  AddCarousel(stage, KvSceneControlCarousel::EAppearance::Arc, 80);
  AddCarousel(stage, KvSceneControlCarousel::EAppearance::Flat, 280);
}

const SGalleryEntries c_entries{
    {"controls", Controls},
    {"controls_carousels", Carousels},
};

}  // namespace
