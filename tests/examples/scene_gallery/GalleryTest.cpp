// What holds for every scene, tried on all that the gallery has.

#include "examples/scene_gallery/Gallery.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "foundation/graphics/Exception.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/RayCheck.h"
#include "tests/support/Stored.h"
#include "view3d/render/EffectTransparency.h"
#include "view3d/render/TransparencyManager.h"

namespace {

constexpr QSize c_size{200, 150}, c_otherSize{120, 180};

/// Scenes that can be read back, but whose stored forms leave out something that they show.
const std::set<QString> c_storedInPart{
    // Links: which objects mark, cut, cast shadows or are measured, and which texture an effect or a picture shows
    "area_sphere", "background_texture", "billboard", "boxes", "clip_patch_and_lines", "clip_plane",
    "color_map_texture", "effect_distance", "effect_intersection_line", "effect_normal_map",
    "effect_normal_map_tangent_space", "effect_texture_2d", "effect_texture_3d", "effect_texture_projected",
    "effect_undercut", "effect_undercut_precalculated", "mesh_unfolded_texture", "penetration", "shadows_classic",
    "shadows_pcf", "shadows_variance",
    // Settings of effects, markers, lines and controls
    "animation_tweening", "background_grid", "bounded_plane", "controls", "controls_carousels",
    "coordinate_systems_on_a_disk", "cursors", "effect_tweening", "flat_arrow_and_labels", "measuring",
    "pie_chart_and_legend", "post_anti_aliasing", "post_zoom", "spline", "tubes",
    // Points, surfels, and the triangles of a region
    "point_cloud", "region_object", "region_selection", "splats", "surfels"};

/// Scenes that cannot be written, with the class that is to blame.
const std::map<QString, QString> c_notStored{
    {"magnifier", "KvSceneGraphZoomObject"},
    {"render_to_texture", "KvRenderSceneObjectToTexture"},
    {"texture_plane", "KvTexturePlaneObject"},
};

class Gallery : public testing::TestWithParam<std::string> {
 protected:
  Gallery() {
    EnsureGuiApplication();
    stage_ = MakeStage(c_size);
    GalleryScenes().at(GetName())(*stage_);
  }

  static QString GetName() { return QString::fromStdString(GetParam()); }
  static std::unique_ptr<CStage> MakeStage(QSize size) {
    auto stage = std::make_unique<CStage>(size);
    stage->SetWindowVisibilityIgnored(true);
    return stage;
  }
  static QImage Draw(CStage& stage) {
    EXPECT_TRUE(stage.Render());
    return stage.GetPicture();
  }
  /// Two empty pictures are alike whatever happened between them.
  QImage DrawScene() {
    const QImage picture = Draw(*stage_);
    EXPECT_FALSE(IsEmptyPicture(picture));
    return picture;
  }
  void Resize(QSize size) { stage_->OnSize(static_cast<uint32_t>(size.width()), static_cast<uint32_t>(size.height())); }

  std::unique_ptr<CStage> stage_;
};

TEST_P(Gallery, SurvivesAResize) {
  const QImage before = DrawScene();
  const KvCamera camera = stage_->GetCamera();
  Resize(c_otherSize);
  EXPECT_EQ(Draw(*stage_).size(), c_otherSize);
  Resize(c_size);
  stage_->GetCamera() = camera;  // an orthographic one has followed the shorter side
  EXPECT_TRUE(RayCheck::Matches(Draw(*stage_), before));
}

TEST_P(Gallery, SurvivesALostDevice) {
  struct CLosesDevice : KvSceneObject {
    int32_t Draw(Graphics::CDevice&, bool) override {
      throw Graphics::CException(Graphics::CException::DeviceLost, "The test has taken the device away.");
    }
  };
  const QImage before = DrawScene();
  auto& saboteur = stage_->AddToView<CLosesDevice>();
  EXPECT_FALSE(stage_->Render());
  ASSERT_FALSE(stage_->GetDevice());
  delete &saboteur;
  EXPECT_TRUE(RayCheck::Matches(Draw(*stage_), before));
}

/// The view items that a material may name, in an order that reading keeps.
std::vector<KvShader*> GetShaders(KvSceneGraph& graph) {
  std::vector<KvShader*> shaders;
  for (KvSceneObject* item : graph.GetViewObjects().GetObjectList()) {
    const bool isManaged = dynamic_cast<KvEffectTransparency*>(item) != nullptr;
    if (auto* shader = dynamic_cast<KvShader*>(item); shader && !isManaged) shaders.push_back(shader);
  }
  return shaders;
}

/// Shaders and properties are not stored with an object: the owner of a scene sets them again.
void SetMaterialsAgain(KvSceneObject& original, KvSceneObject& read) {
  const std::vector<KvShader*> originalShaders = GetShaders(*original.GetSceneGraph());
  const std::vector<KvShader*> readShaders = GetShaders(*read.GetSceneGraph());
  for (const auto& [attribute, property] : original.GetCurrentMaterial().GetPropertyMap()) {
    read.GetCurrentMaterial().SetProperty(attribute, property);
  }
  for (const auto& [attribute, shader] : original.GetCurrentMaterial().GetShaderMap()) {
    const auto place = static_cast<size_t>(std::ranges::find(originalShaders, shader) - originalShaders.begin());
    if (place < readShaders.size()) read.GetCurrentMaterial().SetShader(attribute, readShaders[place]);
  }
  auto *const originalGroup = dynamic_cast<KvGroupObject*>(&original), *const readGroup =
                                                                           dynamic_cast<KvGroupObject*>(&read);
  // Some markers make their members anew, from settings that are not stored.
  if (!originalGroup || originalGroup->GetObjectCount() != readGroup->GetObjectCount()) return;
  for (uint32_t i = 0; i < originalGroup->GetObjectCount(); ++i) {
    SetMaterialsAgain(*originalGroup->GetObject(i), *readGroup->GetObject(i));
  }
}

TEST_P(Gallery, IsReadBackOrNotWritten) {
  const QImage before = DrawScene();
  KvSceneGraph& graph = stage_->GetSceneGraph();
  QByteArray bytes;
  try {
    bytes = Store(graph);
  } catch (const CbException& refusal) {
    ASSERT_TRUE(c_notStored.contains(GetName())) << refusal.what();
    EXPECT_TRUE(refusal.GetText().contains(c_notStored.at(GetName()))) << refusal.what();
    return;
  }
  EXPECT_FALSE(c_notStored.contains(GetName()));

  const std::unique_ptr<CStage> read = MakeStage(c_size);
  read->GetSceneGraph().GetTransparencyManager()->SetTransparencyRenderer(
      graph.GetTransparencyManager()->GetTransparencyRenderer());
  ASSERT_TRUE(Load(read->GetSceneGraph(), bytes));
  EXPECT_EQ(read->GetSceneGraph().GetSceneObjects().GetObjectCount(), graph.GetSceneObjects().GetObjectCount());
  ASSERT_TRUE(read->SetActiveCamera("camera", nullptr, false));
  Draw(*read);  // also without the materials
  SetMaterialsAgain(graph.GetSceneObjects(), read->GetSceneGraph().GetSceneObjects());
  EXPECT_EQ(bool(RayCheck::Matches(Draw(*read), before)), !c_storedInPart.contains(GetName()));
}

TEST_P(Gallery, IsRefusedOrDrawnWhenDamaged) {
  if (c_notStored.contains(GetName())) return;
  Draw(*stage_);
  const QByteArray bytes = Store(stage_->GetSceneGraph());
  const std::unique_ptr<CStage> damaged = MakeStage({32, 32});
  KvSceneGraph& graph = damaged->GetSceneGraph();
  const int rounds = qEnvironmentVariableIsSet("VNB_MUTATIONS") ? qEnvironmentVariableIntValue("VNB_MUTATIONS") : 20;
  std::mt19937 random;
  for (int i = 0; i < rounds; ++i) {
    const QByteArray before = Store(graph);
    const KvCameraObject* const camera = graph.GetActiveCameraObject();
    try {
      Load(graph, Mutate(bytes, random));
    } catch (const CbException&) {
      EXPECT_TRUE(Store(graph) == before) << "a refused stream changes nothing";
      EXPECT_EQ(graph.GetActiveCameraObject(), camera);
      continue;
    }
    damaged->SetActiveCamera("camera", nullptr, false);
    damaged->Render();
  }
}

TEST(GalleryPictures, AnEmptyOneIsNoticed) {
  EnsureGuiApplication();
  CStage stage(c_size);
  stage.SetWindowVisibilityIgnored(true);
  const auto isEmpty = [&] { return stage.Render() && IsEmptyPicture(stage.GetPicture()); };
  KvSceneObject& ball = stage.AddMesh(MakeShape(Geometry::EPrimitiveType::Sphere, {1, 1, 1}), KvColorRGBA::c_RED);
  stage.LookFrom();
  EXPECT_FALSE(isEmpty());
  ball.SetVisible(false);
  EXPECT_TRUE(isEmpty());
  stage.GetSceneGraph().GetObject("background")->SetVisible(false);
  EXPECT_TRUE(isEmpty());
}

std::vector<std::string> GetSceneNames() {
  std::vector<std::string> names;
  for (const auto& [name, build] : GalleryScenes()) names.push_back(name.toStdString());
  return names;
}

INSTANTIATE_TEST_SUITE_P(, Gallery, testing::ValuesIn(GetSceneNames()), [](const auto& info) { return info.param; });

}  // namespace
