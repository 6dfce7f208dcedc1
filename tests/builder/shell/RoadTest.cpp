// The operator's whole road, through the program's own windows.

#include <gtest/gtest.h>

#include <QDeadlineTimer>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/geometry/ModelFile.h"
#include "builder/reactivemfc/CheckBoxCtrl.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/reactivemfc/PropertySheet.h"
#include "builder/shell/Application.h"
#include "builder/shell/MainFrame.h"
#include "builder/state/ApplicationSettings.h"
#include "builder/state/DataDirectory.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Text.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/support/Answers.h"
#include "tests/support/FakeSpaceball.h"
#include "tests/support/Grids.h"
#include "tests/support/ItemLists.h"
#include "tests/support/Meshes.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;
using namespace TestGrids;
using namespace TestItemLists;
using Geometry::CTriangulation;

namespace {

template <class T>
T& Find(QWidget& window, const QString& name) {
  for (T* const control : FindAll<T>(window)) {
    const auto* const button = qobject_cast<QAbstractButton*>(control);
    if (control->accessibleName() == name || (button && button->text().remove('&') == name)) return *control;
  }
  throw std::runtime_error(("no " + name).toStdString());
}

/// Keys belong to the active window.
void PressKey(QWidget& window, Qt::Key key) {
  window.activateWindow();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
  QTest::keyClick(&window, key, Qt::ControlModifier);
}

void Give(CMainFrame& window, ECommand command) {
  window.OnIdle();
  EXPECT_TRUE(window.GetCommands()[command].isEnabled());
  window.GetCommands()[command].trigger();
}

void DoubleClick(CListCtrl& list, const QString& text) {
  const QModelIndexList found =
      list.model()->match(list.model()->index(0, 0), Qt::DisplayRole, text, 1, Qt::MatchExactly | Qt::MatchRecursive);
  ASSERT_FALSE(found.isEmpty()) << text.toStdString();
  list.scrollTo(found.front());
  const QPoint place = list.visualRect(found.front()).center();
  QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, place);
  QTest::mouseDClick(list.viewport(), Qt::LeftButton, {}, place);
}

CTriangulation Load(const QString& path) {
  CTriangulation mesh;
  EXPECT_TRUE(LoadModelFileDefault(path, mesh).success) << path.toStdString();
  return mesh;
}

/// Whether one of the solids is the model, moved and turned but not mirrored.
bool HoldsUnmirrored(const CTriangulation& print, const CTriangulation& model) {
  const auto isSame = [&](uint32_t first, uint32_t corner) {
    // In a mirror image every tetrahedron has its volume with the other sign.
    const auto measure = [&](std::span<const CbVector3f> points) {
      const CbVector3f origin = points[corner];
      return Dot(points[corner + 100] - origin, Cross(points[corner + 300] - origin, points[corner + 500] - origin));
    };
    const float wanted = measure(model.GetPositions());
    return std::abs(measure(print.GetPositions().subspan(first)) - wanted) < 0.01f * std::abs(wanted) + 0.01f;
  };
  for (uint32_t first = 0; first + model.GetVertexCount() <= print.GetVertexCount(); ++first) {
    uint32_t corner = 0;
    while (corner < 100 && isSame(first, corner)) ++corner;
    if (corner == 100) return true;
  }
  return false;
}

/// The program on a computer where it never ran.
class RoadTest : public WidgetTest {
 protected:
  RoadTest() {
    for (const char* const name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME"}) {
      variables_[name] = qgetenv(name);
      qputenv(name, home.path().toUtf8());
    }
    ForgetState();
  }
  ~RoadTest() override {
    for (const auto& [name, value] : variables_) qputenv(name, value);
  }

  /// The state outlives a run of the program here.
  static void ForgetState() {
    State().Modify([](CVNBState& state) {
      state.Registry = CRegistry();
      state.Registry.LocalSettings.Modify().Set(VNB::LocalSettings::InputSupport::SpaceballEnabled,
                                                false);  // no advice

      state.Preferences = CPreferences();
    });
  }
  /// Lets the event loop come to its idle work, which QTest::qWaitFor does not.
  static bool Wait(const std::function<bool()>& isDone) {
    const QDeadlineTimer deadline(30000);
    while (!isDone() && !deadline.hasExpired()) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return isDone();
  }
  static size_t CountModels() {
    const CPlatform* const platform = State()->GetActivePlatform();
    return platform ? platform->Models.size() : 0;
  }

  const QTemporaryDir home;
  const QString system = home.filePath("Vantrel System");
  CAnswers answers;

 private:
  std::map<const char*, QByteArray> variables_;
};

}  // namespace

TEST_F(RoadTest, FromTheFirstStartToTheExportedFiles) {
  const QString documentFile = system + "/Production/Platforming Documents/1.vnb";
  const QString output = system + "/Production/Platforming Output/1";
  {
    CVNBApplication program;  // broken off, and taken up again
    answers.Expect("Welcome to Vantrel Builder!", [](QWidget& sheet) { Press(sheet, "OK"); });
    answers.Expect("Create a new printer", [](QWidget& sheet) { Press(sheet, "Cancel"); });
    ASSERT_EQ(program.Start({}), -1);
  }
  {
    CVNBApplication program;
    answers.Expect("Create a new printer", [](QWidget& sheet) {
      DoubleClick(*FindAll<CListCtrl>(sheet).at(0), "MAX");
      Press(sheet, "Create");
    });
    ASSERT_EQ(program.Start({}), std::nullopt);
    CMainFrame& window = program.GetMainFrame();
    EXPECT_EQ(window.windowTitle(), "Vantrel Builder");

    answers.Expect("New platform", [](QWidget& sheet) {
      QTest::keyClicks(&Find<CEditCtrl>(sheet, "Specify the lot number"), "LOT 7");
      Press(sheet, "Create");
    });
    PressKey(window, Qt::Key_N);
    ASSERT_TRUE(Wait([] { return State()->GetActivePlatform() != nullptr; }));
    EXPECT_EQ(State()->GetActivePlatform()->Material.LotNumber, "LOT 7");

    // One by a double click, the others from the filtered list.
    auto& files = Find<CListCtrl>(window, "Available Models");
    ASSERT_TRUE(Wait([&] { return files.model()->rowCount() > 0; }));
    DoubleClick(files, "Example_Cast100L");
    ASSERT_TRUE(Wait([] { return CountModels() == 1; }));
    auto& filter = Find<CEditCtrl>(window, "Filter");
    QTest::keyClicks(&filter, "monitoring");
    ASSERT_TRUE(Wait([] { return State()->AvailableModels.Items->size() == 4; }));
    QTest::keyClick(&filter, Qt::Key_Down);
    QTest::keyClick(&files, Qt::Key_A, Qt::ControlModifier);
    ASSERT_TRUE(Wait([] { return State()->AvailableModels.FilePathsOfSelectedItems->size() == 4; }));
    Give(window, ECommand::AddModels);
    ASSERT_TRUE(Wait([] { return CountModels() == 5; }));
    EXPECT_TRUE(State()->GetActivePlatform()->TemporaryLayer.ModelUUIDs->empty()) << "all have a place";

    EXPECT_EQ(window.windowTitle(), "1*  -  Vantrel Builder");
    PressKey(window, Qt::Key_S);
    ASSERT_TRUE(Wait([&] { return window.windowTitle() == "1  -  Vantrel Builder"; }));
    PressKey(window, Qt::Key_F4);
    ASSERT_TRUE(Wait([] { return State()->Platforms.empty(); }));
    EXPECT_TRUE(window.close());
  }

  // The next day nobody is asked for anything.
  CVNBApplication program;
  ASSERT_EQ(program.Start({documentFile}), std::nullopt);
  CMainFrame& window = program.GetMainFrame();
  ASSERT_TRUE(Wait([] { return CountModels() == 5; }));
  answers.Expect("Export, Save and Close Document", [](QWidget& dialog) {
    for (const char* const choice : {"Report CSV", "Report PDF", "Close document"}) {
      QTest::keyClick(&Find<CCheckBoxCtrl>(dialog, choice), Qt::Key_Space);
    }
    Press(dialog, "Export");
  });
  const float volume = State()->GetActivePlatform()->GetTotalVolume();
  const QString modelFile = State()->GetActivePlatform()->Models[0].FilePath;
  Give(window, ECommand::ExportPlatform);
  ASSERT_TRUE(Wait([] { return State()->Platforms.empty(); }));

  const CTriangulation print = Load(output + ".stl"), model = Load(modelFile);
  EXPECT_NEAR(ComputeMassProperties(print)->volume, volume, volume * 0.01f);
  EXPECT_TRUE(HoldsUnmirrored(print, model)) << "a left ear must not be printed as a right one";
  QFile csv(output + ".csv");
  ASSERT_TRUE(csv.open(QIODevice::ReadOnly));
  const QByteArray report = csv.readAll();
  for (const char* const model : {"Example_Cast100L", "Example_InEarMonitoring102L", "Example_InEarMonitoring103R"}) {
    EXPECT_TRUE(report.contains(model)) << model;
  }
  QFile pdf(output + ".pdf");
  ASSERT_TRUE(pdf.open(QIODevice::ReadOnly));
  EXPECT_TRUE(pdf.read(5) == "%PDF-");
}

// The ERP system that starts the program learns nothing but its exit code.
// As in the process that reports a crash.
TEST_F(RoadTest, TheHelpLanguageIsKnownBeforeTheStart) {
  CRegistry stored;
  stored.LocalSettings.Modify().Set(VNB::LocalSettings::Help::Language,
                                    VNB::LocalSettings::Help::LanguageOptions::Deutsch);
  stored.Save();
  EXPECT_EQ(CApplicationSettings().GetHelpLanguage(), "de");
}

TEST_F(RoadTest, AStartThatFailsSaysWhyOnceAndEndsWithItsCode) {
  const auto start = [&](const QStringList& arguments, const QString& message = {}) {
    if (!message.isEmpty()) answers.Expect(message, [](QWidget& box) { box.close(); });
    ForgetState();
    return CVNBApplication().Start(arguments);
  };
  const auto agree = [](QWidget& sheet) { Press(sheet, "OK"); };
  EXPECT_EQ(start({}, "Welcome to Vantrel Builder!"), -1);
  EXPECT_FALSE(QFile::exists(system));

  ASSERT_TRUE(QDir().mkpath(system) && QFile(system + "/System").open(QIODevice::WriteOnly));  // in the way
  answers.Expect("Welcome to Vantrel Builder!", agree);
  answers.Expect("VNBuilder", [&](QWidget& box) {
    EXPECT_TRUE(box.accessibleDescription().contains("could not be saved"));
    QFile::remove(system + "/System");
    box.close();
  });
  answers.Expect("Welcome to Vantrel Builder!", agree);
  answers.Expect("Create a new printer", [](QWidget& sheet) { DoubleClick(*FindAll<CListCtrl>(sheet).at(0), "MAX"); });
  ASSERT_EQ(start({}), std::nullopt);

  QFile preferences(GetDefaultPreferencesFilePath(system));
  const QDateTime longAgo = QDateTime::fromSecsSinceEpoch(1'000'000'000);
  ASSERT_TRUE(preferences.open(QIODevice::ReadWrite));
  ASSERT_TRUE(preferences.setFileTime(longAgo, QFile::FileModificationTime));
  EXPECT_EQ(start({home.filePath("missing.vnb")}, "VNBuilder"), 1);
  EXPECT_EQ(start({"-execute", home.filePath("missing.xml")}, "Receiving messages from the ERP-Link"), 1);
  EXPECT_EQ(QFileInfo(preferences.fileName()).lastModified(), longAgo) << "other computers may share them";

  // The share is away at one start, and comes back during the next.
  ASSERT_TRUE(QDir().rename(system, system + " away"));
  answers.Expect("VNBuilder", [&](QWidget& box) {
    EXPECT_TRUE(box.accessibleDescription().contains(system));
    box.close();
  });
  answers.Expect("Welcome to Vantrel Builder!", [](QWidget& sheet) {
    EXPECT_TRUE(Find<QAbstractButton>(sheet, "Use an existing configuration").isChecked());
    sheet.close();
  });
  EXPECT_EQ(start({}), -1);
  answers.Expect("VNBuilder", [&](QWidget& box) {
    EXPECT_TRUE(QDir().rename(system + " away", system));
    box.close();
  });
  EXPECT_EQ(start({}), std::nullopt);

  ASSERT_TRUE(preferences.resize(40));
  EXPECT_EQ(start({}, "Critical error"), -1);
  EXPECT_EQ(QFileInfo(preferences.fileName()).size(), 40) << "what is left of them is not replaced";
}

TEST_F(RoadTest, TheAdviceComesEachTimeAMissing3DMouseIsSwitchedOn) {
  CFakeSpaceball spaceball;
  CVNBApplication program;
  answers.Expect("Welcome to Vantrel Builder!", [](QWidget& sheet) { Press(sheet, "OK"); });
  answers.Expect("Create a new printer", [](QWidget& sheet) { DoubleClick(*FindAll<CListCtrl>(sheet).at(0), "MAX"); });
  ASSERT_EQ(program.Start({}), std::nullopt);
  const auto switchTo = [](bool on) {
    State().Modify([&](CVNBState& state) {
      state.Registry.LocalSettings.Modify().Set(VNB::LocalSettings::InputSupport::SpaceballEnabled, on);
    });
    State().Update();
  };

  spaceball.isPresent = false;
  for (int round = 0; round < 2; ++round) {
    bool wasShown = false;
    answers.Expect("Vantrel Builder", [&](QWidget& advice) {
      wasShown = true;
      EXPECT_FALSE(State().IsUpdating());
      Press(advice, "OK");
    });
    switchTo(true);
    EXPECT_TRUE(Wait([&] { return wasShown; }));
    switchTo(false);
  }
}

TEST_F(RoadTest, ALaboratoryIsSetUpByTheWindowsAloneAndItsTaskFillsAPlatform) {
  constexpr int c_orders = 20;
  const QString orders = home.filePath("Orders"), output = home.filePath("Prints");
  ASSERT_TRUE(QDir().mkpath(orders));
  for (int i = 0; i < 2 * c_orders; ++i) {
    const QString path = Text("%s/order-%d_%s.stl", orders, 7000 + i / 2, i % 2 ? "R" : "L");
    SaveModelFileSTL(path, TestMeshes::MakeBox({0, 0, 0}, {8, 6, 4}));
    QFile file(path);  // a task leaves alone what may still be written
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    file.setFileTime(QDateTime::currentDateTime().addSecs(-100), QFile::FileModificationTime);
  }

  const auto type = [](QWidget& sheet, const char* field, const QString& text) {
    Retype(&Find<CEditCtrl>(sheet, field), text);
  };
  const auto turn = [](QWidget& sheet, int page) {
    static_cast<CPropertySheet&>(sheet).SetActivePage(page);
    sheet.activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&sheet));
  };
  const auto fillIn = [&](const char* title, std::function<void(QWidget&)> entries) {
    answers.Expect(title, [=](QWidget& sheet) {
      turn(sheet, 0);
      entries(sheet);
      static_cast<QDialog&>(sheet).accept();
    });
  };
  const auto pickFromCatalogue = [](QWidget& sheet) { DoubleClick(*FindAll<CListCtrl>(sheet).at(0), "MAX"); };
  answers.Expect("Welcome to Vantrel Builder!", [](QWidget& sheet) { Press(sheet, "OK"); });
  answers.Expect("Create a new printer", pickFromCatalogue);

  fillIn("Preferences", [&](QWidget& sheet) {
    turn(sheet, 5);
    GetButton(sheet, "Materials", "New...").click();
    GetButton(sheet, "Printers", "New...").click();
    turn(sheet, 2);
    type(sheet, "Platform Name Pattern", "Lab-{{id}}");
    for (const char* const kind : {"csv", "pdf"}) {
      Find<CCheckBoxCtrl>(sheet, Text("Generate a report (.%s) about processed model files", kind)).click();
    }
    turn(sheet, 3);
    Enter(sheet, VNB::FileAndDirectorySettings::Platforms::Location, output);
    GetButton(sheet, "Model Directories", "New...").click();
    turn(sheet, 4);
    GetButton(sheet, "Build Templates", "New...").click();
  });
  fillIn("Material", [&](QWidget& sheet) {
    type(sheet, "Name", "Shell Rose");
    type(sheet, "Default Lot Number", "LOT 42");
  });
  answers.Expect("Create a new printer", pickFromCatalogue);
  fillIn("Printer", [&](QWidget& sheet) {
    type(sheet, "Name", "Our Printer");
    Pick(Find<QComboBox>(sheet, "Default Material"), "Shell Rose");
    Enter(sheet, VNB::PrinterProperties::BuildVolume::Width, "90");
    Enter(sheet, VNB::PrinterProperties::BuildVolume::Depth, "60");
    Pick(sheet, VNB::PrinterProperties::Export::PositionOfOrigin, "Center");
    turn(sheet, 1);
    Enter(sheet, VNB::LayerProperties::Baseplate::Thickness, "1");
    turn(sheet, 4);
    GetButton(sheet, "Model Presets", "New...").click();
  });
  fillIn("Model Preset", [&](QWidget& sheet) {
    type(sheet, "Name", "High");
    Type(sheet, VNB::ModelProperties::Orientation::VerticalOffset, "7");
  });
  fillIn("Model Directory", [&](QWidget& sheet) {
    type(sheet, "Location", orders);
    type(sheet, "File Pattern (without extension)", "order-{{id}}_{{side}}");
    type(sheet, "Model Preset", "High");
    type(sheet, "Model Tags", "ours");
  });
  fillIn("Build Template", [&](QWidget& sheet) {
    type(sheet, "Name", "Ours");
    Pick(Find<QComboBox>(sheet, "Default Printer"), "Our Printer");
    type(sheet, "Model Tags", "ours");
  });
  {
    CVNBApplication program;
    ASSERT_EQ(program.Start({}), std::nullopt);
    Give(program.GetMainFrame(), ECommand::Preferences);
    ASSERT_TRUE(Wait([] { return State()->Preferences.FindBuildTemplate("Ours") != nullptr; }));
  }

  ForgetState();  // the next start finds it all in the files
  CVNBApplication program;
  ASSERT_EQ(program.Start({}), std::nullopt);
  CMainFrame& window = program.GetMainFrame();
  auto& templates = Find<CListCtrl>(window, "Build Templates");
  ASSERT_TRUE(Wait([&] { return templates.FindRow("Ours") != nullptr; }));
  DoubleClick(templates, "Ours");
  ASSERT_TRUE(Wait([] { return !State()->BuildFactory.SelectedBuildTemplates->empty(); }));
  Give(window, ECommand::RunTasks);
  ASSERT_TRUE(Wait([] { return CountModels() == 2 * c_orders; }));
  for (const CModel& model : State()->GetActivePlatform()->Models) {
    EXPECT_EQ(model.Side, model.FilePath->endsWith("L.stl") ? EModelSide::Left : EModelSide::Right);
  }
  answers.Expect("Export, Save and Close Document", [](QWidget& dialog) {
    Find<CCheckBoxCtrl>(dialog, "Close document").click();
    Press(dialog, "Export");
  });
  Give(window, ECommand::ExportPlatform);
  ASSERT_TRUE(Wait([] { return State()->Platforms.empty(); }));

  const KvBoundingBox3D print = ComputeBoundingBox(Load(output + "/1.stl"));
  EXPECT_NEAR(print.GetSize().x, 90, 0.01f);
  EXPECT_NEAR(print.GetSize().y, 60, 0.01f);
  EXPECT_NEAR(print.GetSize().z, 1 + 7 + 4, 0.01f) << "baseplate, offset and model";
  EXPECT_NEAR(print.GetCenter().x, 0, 0.01f);
  QFile csv(output + "/1.csv");
  ASSERT_TRUE(csv.open(QIODevice::ReadOnly));
  QProcess pdf;
  pdf.start("pdftotext", {output + "/1.pdf", "-"});
  ASSERT_TRUE(pdf.waitForFinished());
  for (const QByteArray& report : {csv.readAll(), pdf.readAll()}) {
    for (const char* const choice : {"Lab-1", "Our Printer", "Shell Rose", "LOT 42", "High", "7000", "7019"}) {
      EXPECT_TRUE(report.contains(choice)) << choice << " in\n" << report.left(600).toStdString();
    }
  }
}
