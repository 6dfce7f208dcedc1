#include "builder/shell/MainFrame.h"

#include <gtest/gtest.h>

#include <QDialog>
#include <QDropEvent>
#include <QMimeData>
#include <QTabWidget>
#include <QTimer>
#include <QUrl>

#include "builder/actions/LayerActions.h"
#include "builder/actions/ModelActions.h"
#include "builder/documents/BuildFactoryActions.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/shell/AvailableModelsPane.h"
#include "builder/shell/ChildView.h"
#include "builder/shell/DocumentCommands.h"
#include "builder/shell/DropTarget.h"
#include "builder/shell/PaneQueries.h"
#include "interaction/SceneWidget.h"
#include "tests/builder/shell/MainFrameFixture.h"
#include "tests/support/Answers.h"
#include "tests/support/FakeSpaceball.h"

using namespace ReactiveMFC;
using enum ECommand;

TEST_F(MainFrameTest, CommandsFollowThePlatform) {
  const CCommandList commands = {Save,          CloneModels, LinkModels, RemoveLayer, LayerAbove,     LayerBelow,
                                 TogglePreview, SelectAll,   NestModels, AddLayer,    ExportPlatform, CropBaseplate};
  EXPECT_TRUE(GetEnabled(commands).empty()) << "without a document";

  CVNBDocument& document = *Create("1");
  Settle();
  EXPECT_EQ(GetEnabled(commands), (CCommandList{Save, AddLayer, ExportPlatform}));

  AddModel(document, MakeModel("Models/a.stl"));
  Settle();
  EXPECT_EQ(GetEnabled(commands),
            (CCommandList{Save, CloneModels, SelectAll, NestModels, AddLayer, ExportPlatform, CropBaseplate}));

  Give(CloneModels);
  Give(SelectAll);
  Give(AddLayer);
  EXPECT_EQ(GetEnabled(commands), (CCommandList{Save, CloneModels, LinkModels, LayerAbove, TogglePreview, SelectAll,
                                                NestModels, AddLayer, ExportPlatform}));

  Give(TogglePreview);
  EXPECT_EQ(GetEnabled(commands), (CCommandList{Save, TogglePreview, ExportPlatform})) << "the preview only shows";
  Give(TogglePreview);

  Give(LayerAbove);
  EXPECT_FALSE(window.GetCommands()[LayerAbove].isEnabled());
  Give(RemoveLayer);
  EXPECT_EQ(State()->GetActivePlatform()->Layers.size(), 1u);

  Give(SelectAll);
  Give(ArrangeModels);
  EXPECT_FALSE(window.GetCommands()[ExportPlatform].isEnabled()) << "models beside the platform are not printed";
  EXPECT_TRUE(window.GetCommands()[ExportPlatform].statusTip().contains("next to the platform"));
  Give(NestModels);
  EXPECT_EQ(window.GetCommands()[ExportPlatform].statusTip(), "Export the platform for printing");
}

TEST_F(MainFrameTest, AToolChosenAgainGivesWayToDragging) {
  Create("1");
  Settle();
  const auto isChecked = [&](ECommand command) { return window.GetCommands()[command].isChecked(); };
  EXPECT_TRUE(isChecked(DragModel));
  Give(DragModel);
  EXPECT_TRUE(isChecked(DragModel));
  Give(SimulateCollisions);
  EXPECT_TRUE(isChecked(SimulateCollisions) && !isChecked(DragModel));
  Give(SimulateCollisions);
  EXPECT_TRUE(isChecked(DragModel) && !isChecked(SimulateCollisions));
}

TEST_F(MainFrameTest, TabsFollowTheDocuments) {
  CVNBDocument& first = *Create("1");
  CVNBDocument& second = *Create("2");
  Settle();
  EXPECT_EQ(State()->ActivePlatformUUID, second.GetContext().GetPlatformUUID());
  EXPECT_EQ(window.windowTitle(), "2  -  Vantrel Builder");
  window.findChild<QTabWidget*>()->setCurrentIndex(0);
  Give(AddLayer);
  EXPECT_EQ(State()->ActivePlatformUUID, first.GetContext().GetPlatformUUID());
  EXPECT_EQ(window.windowTitle(), "1*  -  Vantrel Builder");

  user.answer = EAnswer::Cancel;
  EXPECT_FALSE(window.close());
  EXPECT_EQ(State()->Platforms.size(), 2u) << "one has to stay open, so all do";
  user.answer = EAnswer::No;
  EXPECT_TRUE(window.close());
  Settle();
  EXPECT_TRUE(State()->Platforms.empty() && State()->ActivePlatformUUID->isNull());
  EXPECT_EQ(window.windowTitle(), "Vantrel Builder");
}

TEST_F(MainFrameTest, LinkedEarsAreSelectedAddedAndRemovedTogether) {
  ShowActive(window);
  const auto walk = [&](CListCtrl& list) {
    SCOPED_TRACE(list.accessibleName().toStdString());
    Click(list, "1L");
    EXPECT_EQ(GetSelectedNames(list), "1L 1R");
    Click(list, "1R");
    EXPECT_EQ(GetSelectedNames(list), "1L 1R") << "the other ear of the same order";
    Click(list, "2L", Qt::ShiftModifier);
    EXPECT_EQ(GetSelectedNames(list), "1L 1R 2L 2R");
    Click(list, "1R", Qt::ControlModifier);
    EXPECT_EQ(GetSelectedNames(list), "2L 2R");
    Click(list, "1L");
    for (const char* const selected : {"1L 1R", "2L 2R", "2L 2R"}) {
      QTest::keyClick(&list, Qt::Key_Down);
      Settle();
      EXPECT_EQ(GetSelectedNames(list), selected);
    }
  };
  CListCtrl& files = OfferModels();
  walk(files);
  Click(files, "1L", Qt::ControlModifier);
  Give(AddModels);
  const CPlatform& platform = *State()->GetActivePlatform();
  ASSERT_EQ(platform.Models.size(), 4u);
  Give(SelectNone);
  walk(GetList("Models"));

  Click(files, "1R");
  Give(RemoveModels);
  Give(SelectAll);
  EXPECT_EQ(GetSelectedNames(GetList("Models")), "2L 2R") << "those of the selected files are gone";
}

TEST_F(MainFrameTest, DeleteAfterABuildStepSparesTheOrderThatHasArrived) {
  State().Modify([&](CVNBState& state) {
    state.Preferences.GetOrAddModelDirectory(Path("Models"), "{{id}}{{side}}", "<Default>").ModelTags = {"Shells"};
    CBuildTemplate& buildTemplate = state.Preferences.GetOrAddBuildTemplate("T");
    buildTemplate.ModelTags = {"Shells"};
    buildTemplate.DefaultPrinter = "P";
  });
  const auto arrive = [&](const char* name) {
    SetAge(MakeModel(Text("Models/%s.stl", name)), 60);
    State().Execute(CRunBuildTemplatesAction{{"T"}});
    State().Execute(CUpdateBuildFactoryAction{EBuildFactoryState::Executing});
    Settle();
  };
  ShowActive(window);
  arrive("1L");
  CListCtrl& models = GetList("Models");
  Click(models, "1L");
  arrive("2L");
  EXPECT_EQ(GetSelectedNames(models), "1L");
  QTest::keyClick(&models, Qt::Key_Delete);
  Settle();
  Give(SelectAll);
  EXPECT_EQ(GetSelectedNames(models), "2L");
}

TEST_F(MainFrameTest, TheBuildFactoryHoldsWhileAMouseButtonIsDownOrADialogOpen) {
  ShowActive(window);
  Create("1");
  Settle();
  const auto tick = [&] {
    for (QTimer* const timer : window.findChildren<QTimer*>(Qt::FindDirectChildrenOnly)) {
      QTimerEvent timeout(timer->timerId());
      QApplication::sendEvent(timer, &timeout);
    }
    Settle();
    return State()->BuildFactory.State.Get();
  };
  tick();  // notes where the mouse is
  EXPECT_EQ(tick(), EBuildFactoryState::Executing);
  auto* const view = FindAll<KvSceneWidget>(*window.GetActiveView()).at(0);
  QTest::mousePress(view, Qt::LeftButton);
  EXPECT_EQ(tick(), EBuildFactoryState::Halted);
  QTest::mouseRelease(view, Qt::LeftButton);

  QDialog dialog(&window);
  dialog.setModal(true);
  ShowActive(dialog);
  EXPECT_EQ(tick(), EBuildFactoryState::Halted);
  dialog.close();
  EXPECT_EQ(tick(), EBuildFactoryState::Executing);
}

TEST_F(MainFrameTest, AFileOfTwoDirectoriesIsAddedAsItsRowSays) {
  State().Modify([&](CVNBState& state) {
    state.Preferences.Printers[0].GetOrAddModelPreset("Casts");
    state.Preferences.GetOrAddModelDirectory(Path("Models"), "{{*}}", "Plain");
  });
  CListCtrl& files = OfferModels();
  State().Modify([&](CVNBState& state) {
    state.Preferences.GetOrAddModelDirectory(Path("Models"), "{{id}}{{side}}{{*}}", "Casts");
    state.RefreshAvailableModels(false);
  });
  ShowActive(window);
  Settle();
  for (const char* const name : {"1L", "2R"}) {
    const QModelIndex row = FindRows(files, name).value(1);
    ASSERT_EQ(row.parent().data().toString(), "Casts");
    files.scrollTo(row);
    QTest::mouseClick(files.viewport(), Qt::LeftButton, Qt::ControlModifier, files.visualRect(row).center());
    Settle();
  }
  EXPECT_EQ(GetSelectedNames(files), "1L 1R 2L 2R");
  QTest::keyClick(&files, Qt::Key_Return);
  Settle();
  QStringList added;
  for (const CModel& model : State()->GetActivePlatform()->Models) {
    added << Text("%s %s %s", model.Name, GetModelSideText(model.Side), model.Preset);
  }
  EXPECT_EQ(added.join(", ").toStdString(), "1L Left Casts, 1R Right Casts, 2L Left Casts, 2R Right Casts");
  EXPECT_TRUE(user.texts.isEmpty()) << "no clones are offered";
}

TEST_F(MainFrameTest, AScanAfterAClickInTheListGoesToTheFilter) {
  State().Modify([](CVNBState& state) { state.Preferences.EnableBarcodeMode = true; });
  CListCtrl& files = OfferModels();
  ShowActive(window);
  const auto scan = [&](const QString& code) {
    for (const QChar key : code + '\r') QTest::keyClick(window.focusWidget(), key.toLatin1());
    Settle();
  };
  FindAll<CAvailableModelsFilterControl>(window).at(0)->setFocus();
  scan("1");
  Click(files, "1L");
  files.setFocus();
  scan("2");
  EXPECT_EQ(State()->GetActivePlatform()->Models.size(), 4u);
  EXPECT_TRUE(user.texts.isEmpty());
}

TEST_F(MainFrameTest, ALotNumberThatWasDeletedStaysAway) {
  State().Modify([](CVNBState& state) {
    state.Preferences.GetOrAddMaterial(state.Preferences.Printers[0].DefaultMaterial).LotNumber = "Old";
  });
  CAnswers answers;
  answers.Expect("New platform", [](QWidget& sheet) {
    auto* const lotNumber = Find<QLineEdit>(sheet, "Specify the lot number");
    EXPECT_EQ(lotNumber->text(), "Old");
    Retype(lotNumber, "");
    QTest::keyClick(lotNumber, Qt::Key_Return);
  });
  Give(New);
  EXPECT_EQ(State()->GetActivePlatform()->Material.LotNumber, "");
}

TEST_F(MainFrameTest, TheClickAfterShiftAndF1OpensTheHelp) {
  int opened = 0;
  SetHelp([&](EHelpTopic) { ++opened; });
  ShowActive(window);
  Give(ContextHelp);
  QTest::mouseClick(window.centralWidget(), Qt::LeftButton);
  EXPECT_EQ(opened, 1);
  QTest::mouseClick(window.centralWidget(), Qt::LeftButton);
  EXPECT_EQ(opened, 1);
  SetHelp({});
}

TEST_F(MainFrameTest, ChangingTheTabLeavesTheRecentFilesAlone) {
  for (const char* const id : {"1", "2"}) {
    ASSERT_TRUE(Create(id)->Save());
    Settle();
  }
  DocumentTemplate().FindDocumentOfFile(Path("Documents/1.vnb"))->Show();
  Settle();
  EXPECT_EQ(GetRecentFiles().mid(0, 2), (QStringList{Path("Documents/2.vnb"), Path("Documents/1.vnb")}));
}

TEST_F(MainFrameTest, ADocumentThatIsSavedOnItsWayOutIsARecentFile) {
  Create("1");
  Settle();
  Give(AddLayer);
  user.answer = EAnswer::Yes;
  Give(ECommand::Close);
  EXPECT_EQ(GetRecentFiles().value(0), Path("Documents/1.vnb"));
}

TEST_F(MainFrameTest, DroppedDocumentsOpenUnlessTheProgramIsBusy) {
  CVNBDocument& document = *Create("1");
  ASSERT_TRUE(document.Save());
  document.Close();
  const auto drop = [&](QWidget* target) {
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(Path("missing.vnb")), QUrl::fromLocalFile(Path("Documents/1.vnb"))});
    QDragEnterEvent enter({}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
    QDropEvent event({}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
    QApplication::sendEvent(target, &enter);
    QApplication::sendEvent(target, &event);
    RunIdleWork();
    return DocumentTemplate().GetOpenDocuments().size();
  };
  {
    const CIdlePause busy;
    EXPECT_EQ(drop(&window), 0u);
  }
  EXPECT_EQ(drop(&window), 1u);
  EXPECT_EQ(user.texts.size(), 1) << "about the missing one";
  EXPECT_EQ(drop(&window), 1u) << "it is open already";

  DocumentTemplate().GetOpenDocuments().front()->Close();
  Create("2");
  Settle();
  auto* const name = Find<QLineEdit>(window, "Name");
  EXPECT_EQ(drop(name), 2u);
  EXPECT_FALSE(name->text().contains("vnb"));
}

TEST_F(MainFrameTest, OnlyPlatformDocumentsCanBeDropped) {
  QMimeData data;
  data.setUrls({QUrl::fromLocalFile("/a/1.vnb"), QUrl::fromLocalFile("/a/2.VNB"), QUrl::fromLocalFile("/a/3.vnb.bak"),
                QUrl::fromLocalFile("/a/4.stl"), QUrl("https://a/5.vnb")});
  EXPECT_EQ(CDropTarget::GetDroppedFiles(data), (QStringList{"/a/1.vnb", "/a/2.VNB"}));
}

TEST_F(MainFrameTest, ChoosingTheModelsBesideThePlatformGoesToTheFirstLayer) {
  Create("1");
  Settle();
  CListCtrl& layers = GetList("Layers");
  const CPlatform& platform = *State()->GetActivePlatform();
  EXPECT_EQ(layers.GetSelectedKey(), platform.Layers[0].UUID->toString());
  const QModelIndex last = layers.model()->index(1, 0, layers.model()->index(0, 0));
  ASSERT_EQ(last.data().toString(), platform.TemporaryLayer.Name.Get());
  QTest::mouseClick(layers.viewport(), Qt::LeftButton, {}, layers.visualRect(last).center());
  Settle();
  EXPECT_EQ(layers.GetSelectedKey(), platform.Layers[0].UUID->toString());
}

// A scanner types the code and Enter, faster than the idle loop.
TEST_F(MainFrameTest, EveryScannedCodeReplacesTheOneBefore) {
  State().Modify([](CVNBState& state) { state.Preferences.EnableBarcodeMode = true; });
  Create("1");
  Settle();
  auto& filter = *FindAll<CAvailableModelsFilterControl>(window).at(0);
  for (const char* const code : {"4711", "4711", "4712"}) {
    QTest::keyClicks(&filter, code);
    QTest::keyClick(&filter, Qt::Key_Return);
    Settle();
    EXPECT_EQ(State()->AvailableModels.ConfirmedFilter, code);
  }
}

// What a pane does not show does not fill it anew.
TEST_F(MainFrameTest, PaneQueriesTellWhatConcernsThem) {
  CVNBDocument& document = *Create("1");
  AddModel(document, MakeModel("Models/a.stl"));
  Settle();
  const QUuid platform = document.GetContext().GetPlatformUUID();
  State().Execute(CAddLayerAction{platform, 1});
  State().Execute(CAddLayerAction{platform, 2});
  Settle();

  const auto ask = [] {
    const CVNBState& state = State().GetRootState();
    return std::array{CPlatformListControlQuery()(state), CWorkingLayerListControlQuery()(state),
                      CLayerPropertiesPaneQuery()(state)};
  };
  using CChanges = std::array<bool, 3>;
  const auto compare = [&](const std::function<void(CPlatform&)>& change) {
    const auto before = ask();
    State().Modify([&](CVNBState& state) { change(*state.FindPlatform(platform)); });
    Settle();
    const auto after = ask();
    return CChanges{after[0] != before[0], after[1] != before[1], after[2] != before[2]};
  };
  const auto thicken = [](CLayer& layer) {
    layer.Properties.Modify().Set(VNB::LayerProperties::Baseplate::Thickness, 2.5f);
  };
  EXPECT_EQ(compare([](CPlatform& p) { p.Name = "Other"; }), (CChanges{true, false, false}));
  EXPECT_EQ(compare([](CPlatform& p) { p.SelectAllModels(false); }), (CChanges{false, false, false}));
  EXPECT_EQ(compare([](CPlatform& p) { p.Models[0].Name = "Other"; }), (CChanges{false, true, false}));
  EXPECT_EQ(compare([&](CPlatform& p) { thicken(p.Layers[2]); }), (CChanges{false, false, false}));
  EXPECT_EQ(compare([&](CPlatform& p) { thicken(p.Layers[1]); }), (CChanges{false, false, true}));
  EXPECT_EQ(compare([](CPlatform& p) { p.SetWorkingLayer(p.Layers[1].UUID); }), (CChanges{false, true, true}));
}

TEST_F(MainFrameTest, The3DMouseMovesOnlyTheActiveViewOfTheActiveWindow) {
  CFakeSpaceball spaceball;
  ShowActive(window);
  Create("1");
  const CChildView& hidden = *window.GetActiveView();
  Create("2");
  spaceball.next = SSpaceballMotion{.translation = {100, 0, 0}};
  Settle();
  EXPECT_TRUE(window.GetActiveView()->IsInputDeviceInteracting());
  EXPECT_FALSE(hidden.IsInputDeviceInteracting());

  QDialog dialog(&window);
  ShowActive(dialog);
  ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &dialog; }));
  spaceball.next = SSpaceballMotion{.translation = {100, 0, 0}};
  Settle();
  EXPECT_FALSE(window.GetActiveView()->IsInputDeviceInteracting());
}

TEST_F(MainFrameTest, RotateAndAlignNeedAtMostOneSelectedModel) {
  CVNBDocument& document = *Create("1");
  for (const char* const file : {"Models/a.stl", "Models/b.stl"}) AddModel(document, MakeModel(file));
  Settle();
  Give(SelectNone);
  for (const auto& [command, mode] : {std::pair{RotateModel, "Rotate"}, {AlignModel, "Align"}, {AlignModel, "Drag"}}) {
    Give(command);
    EXPECT_EQ(State()->GetActivePlatform()->GUI.Settings->Get(VNB::GUISettings::Tools::Mode), mode);
  }
  Give(SelectAll);
  EXPECT_EQ(GetEnabled({DragModel, RotateModel, AlignModel}), CCommandList{DragModel});
}
