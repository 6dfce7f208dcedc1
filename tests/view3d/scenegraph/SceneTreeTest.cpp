#include <gtest/gtest.h>

#include <QBuffer>
#include <sstream>

#include "foundation/base/StreamBinary.h"
#include "foundation/math/Pi.h"
#include "tests/support/Meshes.h"
#include "tests/view3d/Scenes.h"
#include "view3d/effects/EffectPhong.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/LightObject.h"
#include "view3d/scenegraph/PickInfo.h"

namespace {

/// An object with a bounding sphere of radius 1 around its origin.
class CBall : public KvSceneObject {
 public:
  explicit CBall(const QString& name) { SetName(name); }
  void ComputeBoundingSphere() override {
    ++computed;
    setBoundingSphere({{0, 0, 0}, 1});
  }
  int computed = 0;
};

CBall& Append(KvGroupObject& group, const QString& name) { return group.AppendItem(std::make_unique<CBall>(name)); }

KvGroupObject& AppendGroup(KvGroupObject& group, const QString& name) {
  auto& inner = group.AppendItem(std::make_unique<KvGroupObject>());
  inner.SetName(name);
  return inner;
}

std::string Names(const KvSceneObjectList& objects) {
  std::string names;
  for (const KvSceneObject* object : objects) names += object->GetName().toStdString() + " ";
  return names;
}

template <class T>
QByteArray Store(const T& object) {
  QByteArray bytes;
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::WriteOnly);
  CbStreamWriteBinary stream(buffer);
  object.Serialize(stream);
  return bytes;
}

template <class T>
void Restore(T& object, QByteArray bytes) {
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::ReadOnly);
  CbStreamReadBinary stream(buffer);
  object.Serialize(stream);
  EXPECT_TRUE(buffer.atEnd());
}

}  // namespace

TEST(SceneTree, AMoveNotifiesDescendantsAndInvalidatesTheBoundsOfAncestors) {
  KvSceneGraph graph;
  KvGroupObject& outer = AppendGroup(graph.GetSceneObjects(), "outer");
  KvGroupObject& inner = AppendGroup(outer, "inner");
  CBall& ball = Append(inner, "ball");
  ball.SetTranslation({10, 0, 0});
  EXPECT_EQ(graph.GetSceneObjects().GetBoundingSphere().GetCenter(), (CbVector3f{10, 0, 0}));

  CMessages messages(ball);
  outer.SetTranslation({0, 5, 0});
  EXPECT_EQ(messages.Take(), (std::vector{EMessage::Moved}));
  EXPECT_EQ(graph.GetSceneObjects().GetBoundingSphere().GetCenter(), (CbVector3f{10, 5, 0}));
  EXPECT_EQ(ball.GetWorldXform().GetTranslation(), (CbVector3f{10, 5, 0}));
  EXPECT_EQ(ball.computed, 1);  // its own bounds did not change
}

TEST(SceneTree, EmptyObjectsDoNotEnlargeTheBoundsOfOthers) {
  KvSceneGraph graph;
  KvSceneObjectList objects{&AppendGroup(graph.GetSceneObjects(), "empty")};
  EXPECT_FALSE(objects.GetBoundingSphere().IsValid());
  for (const float x : {100.0f, 104.0f}) {
    objects.push_back(&Append(graph.GetSceneObjects(), "ball"));
    objects.back()->SetTranslation({x, 0, 0});
  }
  const KvBoundingSphere sphere = objects.GetBoundingSphere();
  EXPECT_EQ(sphere.GetCenter(), (CbVector3f{102, 0, 0}));
  EXPECT_FLOAT_EQ(sphere.GetRadius(), 3);
}

TEST(SceneTree, WalksAndFindsInDrawingOrder) {
  KvSceneGraph graph;
  KvGroupObject& a = AppendGroup(graph.GetSceneObjects(), "A");
  KvGroupObject& b = AppendGroup(graph.GetSceneObjects(), "B");
  CBall& a1 = Append(a, "a1");
  CBall& a2 = Append(a, "a2");
  CBall& b1 = Append(b, "b1");

  KvSceneObjectList all;
  graph.GetSceneObjects(all);
  EXPECT_EQ(Names(all), "top level group A B b1 a1 a2 ");
  EXPECT_EQ(a.GetNextObject(), &a1);
  EXPECT_EQ(a2.GetNextObject(), &b);
  EXPECT_EQ(b1.GetNextObject(), nullptr);
  EXPECT_EQ(graph.GetObject("b1"), &b1);
  EXPECT_EQ(graph.GetObject(KvGroupObject::RTTI, &a), &b);
  EXPECT_EQ(graph.GetObject("scene controls"), nullptr);
  EXPECT_EQ(a1.GetPath(), "/top level group/A/a1");
  a2.MoveToListHead();
  EXPECT_EQ(Names(a.GetObjectList()), "a2 a1 ");
}

TEST(SceneTree, MoveToFormsNoCycles) {
  KvSceneGraph graph;
  KvGroupObject& a = AppendGroup(graph.GetSceneObjects(), "A");
  KvGroupObject& inner = AppendGroup(a, "inner");
  int moves = 0;
  const CConnection connection = a.Moved.Connect([&](KvSceneObject&, KvGroupObject&, KvGroupObject&) { ++moves; });

  EXPECT_FALSE(a.MoveTo(inner));
  EXPECT_FALSE(a.MoveTo(a));
  EXPECT_FALSE(a.MoveTo(graph.GetSceneObjects()));  // it is there already
  EXPECT_EQ(moves, 0);
  EXPECT_TRUE(a.MoveTo(graph.GetViewObjects()));
  EXPECT_EQ(moves, 1);
  EXPECT_EQ(inner.GetPath(), "/view static group/A/inner");
}

TEST(SceneTree, RemovedObjectsAreHandedBackAndDestroyedOnesUnlinked) {
  KvSceneGraph graph;
  CMessages messages(graph);
  CBall& ball = Append(graph.GetSceneObjects(), "ball");
  ball.Select();
  EXPECT_EQ(messages.Take(), (std::vector{EMessage::Regrouped, EMessage::Selection}));

  std::unique_ptr<KvSceneObject> back = graph.RemoveItem(ball);
  EXPECT_EQ(back.get(), &ball);
  EXPECT_FALSE(ball.IsSelected());
  EXPECT_EQ(ball.GetSceneGraph(), nullptr);
  EXPECT_EQ(graph.RemoveItem(ball), nullptr);

  graph.AppendItem(std::move(back));
  ball.Select();
  messages.Take();
  delete &ball;
  EXPECT_EQ(messages.Take(), (std::vector{EMessage::Selection, EMessage::Regrouped}));
  EXPECT_EQ(graph.GetSelectionsCount(), 0u);
  EXPECT_EQ(graph.GetSceneObjects().GetObjectCount(), 0u);
}

TEST(SceneTree, SelectionChangesTheState) {
  KvSceneGraph graph;
  using enum KvSceneObject::EObjectState;
  const struct {
    KvSceneObject::EObjectState before, selected, after;
  } cases[] = {{eOS_Normal, eOS_Selected, eOS_Normal},
               {eOS_Inactive, eOS_Selected, eOS_Normal},
               {eOS_Marked, eOS_MarkedSelected, eOS_Marked},
               {eOS_MarkedInactive, eOS_MarkedSelected, eOS_Marked}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.before);
    CBall& ball = Append(graph.GetSceneObjects(), "ball");
    ball.SetCurrentState(c.before);
    CMessages messages(ball);
    ball.Unselect();
    ball.Select();
    ball.Select();
    EXPECT_EQ(messages.Take(), (std::vector{EMessage::Selection}));
    EXPECT_EQ(ball.GetCurrentState(), c.selected);
    ball.Unselect();
    EXPECT_EQ(ball.GetCurrentState(), c.after);
  }
  for (KvSceneObject* object : graph.GetSceneObjects().GetObjectList()) object->Select();
  EXPECT_EQ(graph.GetSelectedObject(), nullptr);
  EXPECT_TRUE(graph.ClearSelections());
  EXPECT_FALSE(graph.ClearSelections());
}

TEST(SceneTree, AttributePrioritiesFillTheHighAndLowLists) {
  KvSceneObject::KvAttributes attributes;
  using Absolute = KvSceneObject::KvAttributes::EAbsolutePriority;
  using Relative = KvSceneObject::KvAttributes::ERelativePriority;
  attributes.SetAttributePriority(1, Absolute::HighLast);
  attributes.SetAttributePriority(2, Relative::Before, 1);
  attributes.SetAttributePriority(3, Relative::After, 2);
  attributes.SetAttributePriority(4, Relative::Before, 99);  // in no list: just before the rest
  attributes.SetAttributePriority(5, Relative::After, 99);
  attributes.SetAttributePriority(6, Absolute::LowFirst);
  EXPECT_EQ(attributes.GetHighPriorityAttributeList(), (std::vector<uint32_t>{2, 3, 1, 4}));
  EXPECT_EQ(attributes.GetLowPriorityAttributeList(), (std::vector<uint32_t>{6, 5}));
}

TEST(SceneTree, HiddenObjectsWaitForTheirInitialisation) {
  KvSceneGraph graph;
  KvGroupObject& group = AppendGroup(graph.GetSceneObjects(), "group");
  CBall& ball = Append(group, "ball");
  ball.SetVisible(false);
  Graphics::CDevice device(1, 1);
  EXPECT_EQ(graph.Init(device), 0);
  EXPECT_TRUE(ball.GetForceInit());
  EXPECT_FALSE(graph.GetSceneObjects().GetForceInit());
  ball.SetVisible(true);
  EXPECT_TRUE(graph.GetSceneObjects().GetForceInit());
}

TEST(SceneTree, ASceneIsWrittenAndReadBack) {
  KvSceneGraph graph;
  KvGroupObject& group = AppendGroup(graph.GetSceneObjects(), "group");
  group.SetTranslation({1, 2, 3});
  group.SetVisible(7, false);
  auto& light = group.AppendItem(std::make_unique<KvLightObject>());
  light.GetLight().SetDirection({0, 1, 0});
  light.GetLight().SetTwoSidedLighting(true);
  group.AppendItem(std::make_unique<KvGroupObject>()).Select();
  graph.AppendViewItem(std::make_unique<KvGradientObject>()).SetColorTop(KvColorRGBA::c_GOLD);
  static_cast<KvPropertyPhong&>(*graph.GetDefaultProperty(KvSceneObject::eOS_Normal))
      .SetColorDiffuse(KvColorRGBA::c_PLUM);

  const QByteArray record = Store(graph);
  KvSceneGraph copy;
  Restore(copy, record);
  EXPECT_EQ(Store(copy).size(), record.size());
  auto* copiedGroup = dynamic_cast<KvGroupObject*>(copy.GetObject("group"));
  ASSERT_TRUE(copiedGroup);
  EXPECT_EQ(copiedGroup->GetTranslation(), (CbVector3f{1, 2, 3}));
  EXPECT_FALSE(copiedGroup->IsVisible(7));
  EXPECT_EQ(static_cast<KvLightObject*>(copiedGroup->GetLightObjectList().front())->GetLight(), light.GetLight());
  EXPECT_EQ(copy.GetSelectionsCount(), 1u);
  EXPECT_TRUE(copy.GetDefaultShader());
  EXPECT_TRUE(copy.GetTransparencyManager()->GetTransparencyEffect());
  EXPECT_EQ(copy.GetViewObjects().GetObjectCount(), graph.GetViewObjects().GetObjectCount());

  // Cut short or bent anywhere, a record may be refused, but it is never trusted.
  for (qsizetype i = 0; i < record.size(); i += 7) {
    EXPECT_THROW(Restore(copy, record.left(i)), CbException);
    EXPECT_EQ(copy.GetObject("group"), copiedGroup);
    EXPECT_EQ(copy.GetSelectionsCount(), 1u);
    EXPECT_TRUE(copy.GetDefaultShader());
    KvSceneGraph target;
    QByteArray bent = record;
    bent[i] = static_cast<char>(~bent[i]);
    try {
      QBuffer buffer(&bent);
      buffer.open(QIODevice::ReadOnly);
      CbStreamReadBinary stream(buffer);
      target.Serialize(stream);
    } catch (const CbException&) {
      // refused
    }
  }
}

TEST(SceneTree, ACameraThatWasReadTurnsAboutWhatItLooksAt) {
  KvCameraObject camera, read;
  camera.GetCamera().SetViewParams({50, 0, 20}, {50, 60, 7}, {0, 0, 1});
  Restore(read, Store(camera));
  EXPECT_EQ(read.GetRotationPivot(), (CbVector3f{50, 60, 7}));
}

TEST(SceneTree, CentringMovesThePivotAndNotTheObject) {
  KvTriangulationObject cube(std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeBox({49, -1, -1}, {51, 1, 1})));
  cube.SetRotation(CbMatrix4Rf::CreateRotation({0, 0, 1}, c_pi / 2));
  cube.SetScaling(2);
  const KvTransformation before = cube.GetTransformation();
  cube.Center();
  EXPECT_LT((cube.GetRotationPivot() - CbVector3f{50, 0, 0}).Length(), 0.1f);
  EXPECT_TRUE(cube.GetTransformation().IsEqualTol(before, 1e-4f));
}

TEST(SceneGraph, APickDuringAFrameLeavesThePictureAlone) {
  struct CPicker : KvSceneObject {
    int32_t Draw(Graphics::CDevice&, bool) override {
      KvPickInfoList hits;
      GetSceneGraph()->PickSceneObject(QPoint(40, 40), *GetSceneGraph()->GetActiveCamera(), hits);
      return 0;
    }
  };
  CTestScene scene;
  KvGroupObject& group = AppendGroup(scene.GetSceneGraph().GetSceneObjects(), "moved");
  group.SetTranslation({5, 0, 0});
  scene.Add(TestMeshes::MakeBox({0, 0, 0}, {2, 2, 2}), KvColorRGBA::c_RED).MoveTo(group);
  scene.LookFrom({1, 2, 3});
  const QImage before = scene.Draw();
  group.AppendItem(std::make_unique<CPicker>()).MoveToListHead();
  EXPECT_TRUE(scene.Draw() == before);
}

TEST(SceneTree, DumpNamesWhatIsThere) {
  KvSceneGraph graph;
  KvGroupObject& group = AppendGroup(graph.GetSceneObjects(), "Gruppe");
  CBall& ball = Append(group, "Kugel");
  ball.GetMaterial(KvSceneObject::eOS_Normal).SetShader(3, graph.GetDefaultShader());
  std::ostringstream text;
  group.Dump(text, 1);
  EXPECT_NE(text.str().find("|-- Gruppenname: Gruppe\n| sichtbar: ja\n|\n| |\n| |\n| |--  Objektname: Kugel \n"),
            std::string::npos)
      << text.str();
  EXPECT_NE(text.str().find("Shader 3:\tKvEffectPhong (Keine Property gesetzt!)\n"), std::string::npos) << text.str();
}

TEST(SceneGraph, ResetLeavesANewScene) {
  KvSceneGraph graph;
  Append(graph.GetSceneObjects(), "ball").Select();
  graph.GetTransparencyManager()->SetTransparencyRenderer(KvTransparencyManager::ETransparencyRenderer::None);
  graph.Reset();
  EXPECT_EQ(graph.GetSceneObjects().GetObjectCount(), 0u);
  EXPECT_EQ(graph.GetSelectionsCount(), 0u);
  EXPECT_TRUE(graph.GetDefaultShader());
  EXPECT_EQ(graph.GetTransparencyManager()->GetTransparencyRenderer(),
            KvTransparencyManager::ETransparencyRenderer::None);
}
