#include "builder/views/Platform3DOverlay.h"

#include "builder/schemas/PrinterPropertiesSchema.h"
#include "builder/state/Platform.h"
#include "builder/state/PlatformTriangulator.h"
#include "foundation/base/Text.h"
#include "interaction/D3DSceneInteractive.h"
#include "view3d/controls/SceneControlStatic.h"
#include "view3d/scenegraph/SceneControlGroup.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

struct SLine {
  const char* name;
  bool isAtBottom = false;
};
constexpr SLine c_lines[] = {{"text_dimension"},
                             {"text_volume"},
                             {"text_height"},
                             {"text_models"},
                             {.name = "text_simulation_status", .isAtBottom = true}};

// In units of the window system.
constexpr float c_fontSize = 12, c_margin = 10, c_lineSpacing = 25;

constexpr float c_cubicMillimetresPerCubicCentimetre = 1000;

}  // namespace

void CPlatform3DOverlay::CreateInfoOverlay() {
  auto& controls = scene_.GetSceneGraph().AppendControl(std::make_unique<KvSceneControlGroup>());
  controls.SetName("controls");
  texts_ = &controls.AddControl(std::make_unique<KvSceneControlGroup>());
  texts_->SetName("texts");
  for (const SLine& line : c_lines) {
    auto& text = texts_->AddControl(std::make_unique<KvSceneControlStatic>());
    text.SetName(line.name);
    text.SetTextColor(KvColorRGBA::c_DARKBLUE);
    text.SetAutoSizeToTextSize(true);
    text.SetText("...");
    text.SetPickable(false);  // the mouse goes to what lies behind
  }
  PlaceInfoOverlay();
}

void CPlatform3DOverlay::PlaceInfoOverlay() {
  const int margin = qRound(c_margin * scene_.pixelRatio);
  float top = c_margin;
  for (const SLine& line : c_lines) {
    KvSceneControlStatic* text = findText(line.name);
    if (!text) continue;
    text->SetTextFormat({"Arial", c_fontSize * scene_.pixelRatio});
    text->SizeToText();
    const int bottom = static_cast<int>(scene_.GetHeight()) - text->GetSize().height() - margin;
    text->SetPosition({margin, line.isAtBottom ? bottom : qRound(top * scene_.pixelRatio)});
    top += c_lineSpacing;
  }
}

KvSceneControlStatic* CPlatform3DOverlay::findText(const char* name) const {
  if (!texts_) return nullptr;
  for (KvSceneControl* text : texts_->GetChildList()) {
    if (text->GetName() == name) return static_cast<KvSceneControlStatic*>(text);
  }
  return nullptr;
}

void CPlatform3DOverlay::UpdateInfoOverlay(const CPlatform& platform) {
  namespace Keys = VNB::PrinterProperties::BuildVolume;
  const vns::KvPropletData& printer = platform.Printer.Properties;
  const size_t count = platform.Models.size(), uncompleted = platform.GetUncompletedModelUUIDs().size();
  const CSimulation::SStatus& simulation = platform.Simulation.Status;
  const auto show = [this](const char* name, const QString& text, bool visible = true) {
    if (KvSceneControlStatic* control = findText(name)) {
      control->SetText(text);
      control->SetVisible(visible);
    }
  };
  show("text_dimension", Text("Dimension: %.1f x %.1f x %.1f mm", printer.Get(Keys::Width), printer.Get(Keys::Depth),
                              printer.Get(Keys::Height)));
  show("text_volume",
       Text("Total volume: ~%.1f cm³", platform.GetTotalVolume() / c_cubicMillimetresPerCubicCentimetre));
  show("text_height", Text("Total height: %.1f mm", CPlatformTriangulator(platform).GetTotalHeight()));
  show("text_models", Text("Completed models: %d of %d", count - uncompleted, count));
  show("text_simulation_status",
       Text("Simulation is %s and %s collisions", simulation.sleeping ? "sleeping" : "running",
            simulation.collisionDetection ? "detects" : "ignores"),
       /*visible=*/false);
}
