// The operator's whole road, through the program's own windows.

#include <gtest/gtest.h>

#include <QDeadlineTimer>
#include <QDir>
#include <QFile>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTimer>
#include <deque>

#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/geometry/ModelFile.h"
#include "builder/reactivemfc/CheckBoxCtrl.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/reactivemfc/MessageBoxDialog.h"
#include "builder/reactivemfc/PropertySheet.h"
#include "builder/shell/Application.h"
#include "builder/shell/MainFrame.h"
#include "builder/state/DataDirectory.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/support/FakeSpaceball.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;
using Geometry::CTriangulation;

namespace {

template <class T>
T& Find(QWidget& window, const QString& name) {
  for (T* const control : window.findChildren<T*>()) {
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

void Press(QWidget& window, const QString& text) {
  QTest::mouseClick(&Find<QPushButton>(window, text), Qt::LeftButton);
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

/// Answers the program's dialogs, in the order in which they are expected. Any other fails the test.
class CAnswers {
 public:
  CAnswers() {
    QObject::connect(&timer_, &QTimer::timeout, [this] { Look(); });
    timer_.start(10);
  }
  ~CAnswers() {
    for (const auto& [title, answer] : expected_) ADD_FAILURE() << "never asked: " << title.toStdString();
  }

  void Expect(const QString& title, std::function<void(QWidget&)> answer) {
    expected_.emplace_back(title, std::move(answer));
  }

 private:
  void Look() {
    QWidget* const dialog = QApplication::activeModalWidget();
    if (!dialog || !dialog->isVisible()) return;
    if (!expected_.empty() && dialog->windowTitle() == expected_.front().first) {
      const auto answer = std::move(expected_.front().second);
      expected_.pop_front();
      try {
        answer(*dialog);
      } catch (const std::exception& failure) {
        ADD_FAILURE() << failure.what() << " in " << dialog->windowTitle().toStdString();
        dialog->close();
      }
    } else if (const auto* const message = dynamic_cast<KvMessageBoxDialog*>(dialog)) {
      ADD_FAILURE() << message->accessibleDescription().toStdString();
      dialog->close();
    } else if (dynamic_cast<const CPropertySheet*>(dialog)) {
      ADD_FAILURE() << "asked again: " << dialog->windowTitle().toStdString();
      dialog->close();
    }
  }

  QTimer timer_;
  std::deque<std::pair<QString, std::function<void(QWidget&)>>> expected_;
};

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
      DoubleClick(*sheet.findChild<CListCtrl*>(), "MAX");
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
  EXPECT_EQ(start({}, "Critical error"), 1);
  QFile::remove(system + "/System");

  answers.Expect("Welcome to Vantrel Builder!", agree);
  answers.Expect("Create a new printer", [](QWidget& sheet) { DoubleClick(*sheet.findChild<CListCtrl*>(), "MAX"); });
  ASSERT_EQ(start({}), std::nullopt);

  QFile preferences(GetDefaultPreferencesFilePath(system));
  const QDateTime longAgo = QDateTime::fromSecsSinceEpoch(1'000'000'000);
  ASSERT_TRUE(preferences.open(QIODevice::ReadWrite));
  ASSERT_TRUE(preferences.setFileTime(longAgo, QFile::FileModificationTime));
  EXPECT_EQ(start({home.filePath("missing.vnb")}, "VNBuilder"), 1);
  EXPECT_EQ(start({"-execute", home.filePath("missing.xml")}, "Receiving messages from the ERP-Link"), 1);
  EXPECT_EQ(QFileInfo(preferences.fileName()).lastModified(), longAgo) << "other computers may share them";

  ASSERT_TRUE(preferences.resize(40));
  EXPECT_EQ(start({}, "Critical error"), -1);
  EXPECT_EQ(QFileInfo(preferences.fileName()).size(), 40) << "what is left of them is not replaced";
}

TEST_F(RoadTest, TheAdviceComesEachTimeAMissing3DMouseIsSwitchedOn) {
  CFakeSpaceball spaceball;
  CVNBApplication program;
  answers.Expect("Welcome to Vantrel Builder!", [](QWidget& sheet) { Press(sheet, "OK"); });
  answers.Expect("Create a new printer", [](QWidget& sheet) { DoubleClick(*sheet.findChild<CListCtrl*>(), "MAX"); });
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
