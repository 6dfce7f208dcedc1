// Texts in front of the scene, and the views of it that have a name.

#include "builder/schemas/PrinterPropertiesSchema.h"
#include "builder/state/Platform.h"
#include "builder/state/PlatformTriangulator.h"
#include "builder/views/Platform3DScene.h"
#include "foundation/base/Text.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/controls/SceneControlStatic.h"
#include "view3d/scenegraph/SceneControlGroup.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

namespace {

struct SInfoText {
  const char* name;
  int top;  // 0: at the bottom
};
constexpr SInfoText c_infoTexts[] = {{"text_dimension", 10},
                                     {"text_volume", 35},
                                     {"text_height", 60},
                                     {"text_models", 85},
                                     {"text_simulation_status", 0}};

}  // namespace

void CPlatform3DScene::CreateInfoOverlay() {
  controls_ = &GetSceneGraph().AppendControl(std::make_unique<KvSceneControlGroup>());
  controls_->SetName("controls");
  auto& texts = controls_->AddControl(std::make_unique<KvSceneControlGroup>());
  texts.SetName("texts");
  for (const SInfoText& info : c_infoTexts) {
    auto& text = texts.AddControl(std::make_unique<KvSceneControlStatic>());
    text.SetName(info.name);
    text.SetTextColor(KvColorRGBA::c_DARKBLUE);
    text.SetAutoSizeToTextSize(true);
    text.SetText("...");
    text.SetPickable(false);  // the mouse goes to what lies behind
  }
  placeInfoOverlay();
}

void CPlatform3DScene::placeInfoOverlay() {
  for (const SInfoText& info : c_infoTexts) {
    KvSceneControlStatic* text = findInfoText(info.name);
    if (!text) continue;
    text->SetTextFormat({"Arial", 12 * pixelRatio});
    text->SizeToText();
    const int margin = qRound(10 * pixelRatio);
    const int bottom = static_cast<int>(GetHeight()) - text->GetSize().height() - margin;
    text->SetPosition({margin, info.top > 0 ? qRound(static_cast<float>(info.top) * pixelRatio) : bottom});
  }
}

KvSceneControlStatic* CPlatform3DScene::findInfoText(const QString& name) const {
  if (!controls_) return nullptr;
  for (KvSceneControl* group : controls_->GetChildList()) {
    for (KvSceneControl* text : static_cast<KvSceneControlGroup*>(group)->GetChildList()) {
      if (text->GetName() == name) return static_cast<KvSceneControlStatic*>(text);
    }
  }
  return nullptr;
}

void CPlatform3DScene::UpdateInfoOverlay(const CPlatform& platform) {
  namespace Keys = VNB::PrinterProperties::BuildVolume;
  const vns::KvPropletData& printer = platform.Printer.Properties;
  const size_t count = platform.Models.size(), uncompleted = platform.GetUncompletedModelUUIDs().size();
  const CSimulation::SStatus& simulation = platform.Simulation.Status;
  const auto show = [this](const char* name, const QString& text, bool visible = true) {
    if (KvSceneControlStatic* control = findInfoText(name)) {
      control->SetText(text);
      control->SetVisible(visible);
    }
  };
  show("text_dimension", Text("Dimension: %.1f x %.1f x %.1f mm", printer.Get(Keys::Width), printer.Get(Keys::Depth),
                              printer.Get(Keys::Height)));
  show("text_volume", Text("Total volume: ~%.1f cm³", platform.GetTotalVolume() / 1000));
  show("text_height", Text("Total height: %.1f mm", CPlatformTriangulator(platform).GetTotalHeight()));
  show("text_models", Text("Completed models: %d of %d", count - uncompleted, count));
  show("text_simulation_status",
       Text("Simulation is %s and %s collisions", simulation.sleeping ? "sleeping" : "running",
            simulation.collisionDetection ? "detects" : "ignores"),
       false);
}

void CPlatform3DScene::ApplyCameraPreset(ECameraPreset preset) {
  KvCameraObject* camera = GetSceneGraph().GetActiveCameraObject();
  if (!camera) return;
  SetCameraPreset(camera->GetCamera(), preset);
  showEntirely();
  InitiateRendering();
}
