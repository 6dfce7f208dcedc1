#include "builder/configuration/PreferencesSheet.h"

#include <QCheckBox>
#include <QDeadlineTimer>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QThread>
#include <atomic>
#include <optional>

#include "builder/actions/SettingsActions.h"
#include "builder/configuration/BuildTemplateSheet.h"
#include "builder/configuration/ModelDirectorySheet.h"
#include "builder/configuration/ModelPresetSheet.h"
#include "builder/configuration/PlatformCounterSheet.h"
#include "builder/configuration/PrinterSheet.h"
#include "builder/reactivemfc/ProgressDialog.h"
#include "builder/state/DataDirectory.h"
#include "tests/builder/documents/DocumentsFixture.h"
#include "tests/support/Answers.h"
#include "tests/support/Grids.h"
#include "tests/support/ItemLists.h"

using namespace ReactiveMFC;
using namespace TestGrids;
using namespace TestItemLists;

namespace {

enum EPage { Local, System, Workflow, Files, Templates, Printers, Colors, Miscellaneous, PageCount };

/// The open sheet over the printer "P" with the material "Rose", the template "T", and a catalogue of one printer.
class PreferencesSheetTest : private SWidgets, public CDocumentsFixture {
 protected:
  PreferencesSheetTest() {
    State().Modify([](CVNBState& state) {
      CPreferences& preferences = state.Preferences;
      preferences.GetOrAddPredefinedPrinterCompany("Maker").GetOrAddPrinter("One");
      preferences.GetOrAddMaterial("Rose");
      preferences.Printers[0].DefaultMaterial = "Rose";
      preferences.GetOrAddBuildTemplate("T").DefaultPrinter = "P";
    });
    sheet.emplace(State()->Preferences, State()->Registry, [this] { ++restarts; });
    ShowActive(*sheet);
  }
  QWidget& Turn(EPage page) {
    sheet->SetActivePage(page);
    EXPECT_EQ(sheet->GetActivePage(), page);
    QApplication::processEvents();
    return *sheet;
  }
  const CPreferences& Edited() {
    sheet->UpdateNow();
    return sheet->GetEditedPreferences();
  }

  std::optional<CPreferencesSheet> sheet;
  int restarts = 0;
};

/// What is said against the entries of a dialog; its OK button has to agree.
std::string GetError(QWidget& dialog) {
  static_cast<CDialog&>(dialog).UpdateNow();
  const CStateControl* const control = FindInvalidControl(dialog);
  const auto* const ok = Find<QPushButton>(dialog, "OK");
  EXPECT_EQ((ok ? ok : Find<QPushButton>(dialog, "Reset"))->isEnabled(), !control);
  const QString reason = control ? control->GetValidation().Message : QString();
  EXPECT_TRUE(!control || Find<QLabel>(dialog, reason)) << "it can be read";
  return reason.toStdString();
}

}  // namespace

TEST_F(PreferencesSheetTest, EveryPageEditsTheCopiesOnly) {
  const CStateHash before = ReactiveState::Combine(State()->Preferences, State()->Registry);
  Pick(Turn(Local), VNB::LocalSettings::Help::Language, "Deutsch");
  EXPECT_THROW(FindGrid(*sheet, VNB::LocalSettings::LastUsedValues::GroupKey), std::runtime_error);
  Retype(Find<QLineEdit>(Turn(Workflow), "Platform Name Pattern"), "Lab {{id}}");
  Pick(*Find<QComboBox>(*sheet, "Initial View"), "Top");
  EXPECT_FALSE(Find<QCheckBox>(*sheet, "Open the generated report after exporting")->isEnabled());
  Type(Turn(Files), VNB::FileAndDirectorySettings::Documents::Location, "/documents");  // the page is turned over it
  Enter(Turn(Colors), VNB::ColorSettings::Platform::Model, "1, 2, 3");
  Enter(Turn(Miscellaneous), VNB::PlaceholderProperties::Dates::SearchPeriod, "5000");
  Type(*sheet, VNB::ERPLinkSettings::MessageHandling::IncomingMessages::FileTitlePattern, "job{{id}}");
  sheet->accept();  // with that editor open

  EXPECT_EQ(sheet->result(), QDialog::Accepted);
  const CPreferences& edited = sheet->GetEditedPreferences();
  EXPECT_EQ(sheet->GetEditedRegistry().LocalSettings->Get(VNB::LocalSettings::Help::Language),
            VNB::LocalSettings::Help::LanguageOptions::Deutsch);
  EXPECT_EQ(edited.PlatformNamePattern, "Lab {{id}}");
  EXPECT_EQ(edited.InitialView, CPreferences::EInitialView::TopOrthographic);
  EXPECT_EQ(edited.FileAndDirectorySettings->Get(VNB::FileAndDirectorySettings::Documents::Location), "/documents");
  EXPECT_EQ(edited.ColorSettings->Get(VNB::ColorSettings::Platform::Model), 0xFF010203);
  EXPECT_EQ(edited.Placeholders.Properties->Get(VNB::PlaceholderProperties::Dates::SearchPeriod), 1000);
  EXPECT_EQ(edited.ERPLinkSettings->Get(VNB::ERPLinkSettings::MessageHandling::IncomingMessages::FileTitlePattern),
            "job{{id}}");
  EXPECT_EQ(ReactiveState::Combine(State()->Preferences, State()->Registry), before);
}

TEST_F(PreferencesSheetTest, APageWithAnErrorCannotBeLeft) {
  Retype(Find<QLineEdit>(Turn(Workflow), "Platform Name Pattern"), "{{id");
  sheet->SetActivePage(Colors);
  EXPECT_EQ(sheet->GetActivePage(), Workflow);
  EXPECT_EQ(GetError(*sheet), "Platform name pattern is invalid.");
}

TEST_F(PreferencesSheetTest, ReferencesFollowPrintersAndMaterials) {
  CAnswers answers;
  Turn(Printers);
  Select(*sheet, "Printers", "P");
  EXPECT_FALSE(GetButton(*sheet, "Printers", "Delete").isEnabled()) << "the last one";
  for (int i = 0; i < 2; ++i) {
    answers.Expect("Create a new printer", [](QWidget& catalogue) {
      for (const Qt::Key key : {Qt::Key_Home, Qt::Key_Return}) QTest::keyClick(catalogue.focusWidget(), key);
    });
    answers.Expect("Printer", [](QWidget& printer) { Press(printer, "OK"); });
    GetButton(*sheet, "Printers", "New...").click();
    sheet->UpdateNow();
  }
  EXPECT_EQ(GetList(*sheet, "Printers").GetSelectedKey(), "Maker One [2]");

  Select(*sheet, "Printers", "P");
  answers.Expect("Printer", [](QWidget& printer) {
    Retype(Find<QLineEdit>(printer, "Name"), "Maker One");
    EXPECT_EQ(GetError(printer), "Name is already in use.");
    Retype(Find<QLineEdit>(printer, "Name"), "Mine");
    QTest::keyClick(printer.focusWidget(), Qt::Key_Return);
  });
  GetButton(*sheet, "Printers", "Edit...").click();
  EXPECT_EQ(Edited().Printers.GetNames(), (QStringList{"Mine", "Maker One", "Maker One [2]"}));
  EXPECT_EQ(Edited().DefaultPrinter, "Mine");
  EXPECT_EQ(Edited().BuildTemplates[0].DefaultPrinter, "Mine");

  Select(*sheet, "Materials", "<Default>");
  EXPECT_FALSE(GetButton(*sheet, "Materials", "Delete").isEnabled());
  Select(*sheet, "Materials", "Rose");
  answers.Expect("Material", [](QWidget& material) {
    Retype(Find<QLineEdit>(material, "Name"), "Pink");
    Press(material, "OK");
  });
  GetButton(*sheet, "Materials", "Edit...").click();
  EXPECT_EQ(Edited().Printers[0].DefaultMaterial, "Pink");
  GetButton(*sheet, "Materials", "Delete").click();
  EXPECT_EQ(Edited().Printers[0].DefaultMaterial, "<Default>");
  GetButton(*sheet, "Printers", "Delete").click();
  EXPECT_EQ(Edited().DefaultPrinter, "Maker One");
  EXPECT_EQ(Find<QComboBox>(Turn(Workflow), "Default Printer")->currentText(), "Maker One");
}

TEST_F(PreferencesSheetTest, ANewTemplateReplacesOneOfItsName) {
  CAnswers answers;
  answers.Expect("Build Template", [](QWidget& dialog) {
    Retype(Find<QLineEdit>(dialog, "Name"), "T");
    Retype(Find<QLineEdit>(dialog, "Model Tags"), "b, a,,b");
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
  });
  GetButton(Turn(Templates), "Build Templates", "New...").click();
  ASSERT_EQ(Edited().BuildTemplates.size(), 1u);
  EXPECT_EQ(Edited().BuildTemplates[0].ModelTags, (std::set<QString>{"a", "b"}));
}

TEST_F(PreferencesSheetTest, ARenamedTemplateKeepsItsTask) {
  CAnswers answers;
  answers.Expect("Build Template", [](QWidget& dialog) {
    Retype(Find<QLineEdit>(dialog, "Name"), "Shells");
    Press(dialog, "OK");
  });
  Select(Turn(Templates), "Build Templates", "T");
  GetButton(*sheet, "Build Templates", "Edit...").click();
  CBuildFactory factory;
  factory.BuildTasks.Append().BuildTemplate = "T";
  factory.FollowPreferences(Edited());
  EXPECT_TRUE(factory.FindBuildTask("Shells"));
}

TEST_F(PreferencesSheetTest, WhatCouldNotBeUsedIsRefused) {
  const auto check = [](CDialog&& dialog, const char* field,
                        std::initializer_list<std::pair<const char*, const char*>> cases) {
    ShowActive(dialog);
    for (const auto& [text, error] : cases) {
      if (text) Retype(Find<QLineEdit>(dialog, field), text);
      EXPECT_EQ(GetError(dialog), error) << (text ? text : "as it opens");
    }
  };
  check(CBuildTemplateSheet(CBuildTemplate(), Edited(), {"T"}), "Name",
        {{nullptr, "Name is empty."}, {"T", "Name is already in use."}, {"t", ""}});
  check(CModelPresetSheet(CModelPreset(), {"<Default>"}), "Name",
        {{"<Custom>", "Name is empty or invalid."}, {"<Default>", "Name is empty or invalid."}, {"Mine", ""}});
  check(CModelDirectorySheet(CModelDirectory(), Edited()), "Location",
        {{nullptr, "Location is invalid."},
         {"models", "Location is invalid. It must begin with \"/\"."},
         {"/not/there/{{year}}", ""}});
  const char* const noNumber = "Enter a whole number such as 12000.";
  check(CPlatformCounterSheet(CSystemVariables()), "Enter the new value of the platform counter",
        {{"12.000", noNumber},
         {"10O0", noNumber},
         {"", noNumber},
         {"-1", noNumber},
         {"4294967296", noNumber},
         {"12000", ""}});
}

TEST_F(PreferencesSheetTest, ADirectoryIsWarnedOfWhatItWillNotFind) {
  CPreferences preferences;
  preferences.GetOrAddPrinter("P").GetOrAddModelPreset("Casts");
  ASSERT_TRUE(QDir().mkpath(Path(Text("Orders/%d", QDate::currentDate().year()))));
  CModelDirectorySheet dialog(CModelDirectory(), preferences);
  ShowActive(dialog);
  const std::tuple<const char*, QString, bool> cases[] = {{"Location", Path("Orders/{{year}}"), false},
                                                          {"Location", Path("Other/{{year}}"), true},
                                                          {"Model Preset", "Cast", true},
                                                          {"Model Preset", "Casts", false},
                                                          {"Model Preset", "<Default>", false},
                                                          {"Model Preset", "", false}};
  for (const auto& [caption, text, isWarned] : cases) {
    auto* const field = Find<QLineEdit>(dialog, caption);
    Retype(field, text);
    EXPECT_EQ(GetError(dialog), "");
    EXPECT_EQ(!field->toolTip().isEmpty(), isWarned) << text.toStdString();
  }
}

TEST_F(PreferencesSheetTest, SidesAndIdsThatWouldBeMisreadAreMarked) {
  namespace Keys = VNB::PlaceholderProperties::Identification;
  const char* const noPair = "'L' is no pair such as L|R: it counts as a left side.";
  const char* const noId = "The expression for {{id}} is invalid: it fits no file.";
  Turn(Miscellaneous);
  for (const auto& [key, bad, good, warning] :
       {std::tuple{Keys::Sides, "L,R", "L|R", noPair}, {Keys::ID, "[0-9+", "[0-9]+", noId}}) {
    Enter(*sheet, key, bad);
    EXPECT_EQ(GetError(*sheet), "");
    EXPECT_TRUE(Find<QLabel>(*sheet, warning)) << bad;
    Enter(*sheet, key, good);
    EXPECT_EQ(Edited().Placeholders.Validate(), CStateValidation());
  }
}

TEST_F(PreferencesSheetTest, TheCounterIsResetThoughTheSheetIsCancelled) {
  CAnswers answers;
  const QString file = GetPlatformCounterFilePath(folder.path());
  ASSERT_TRUE(QFile(file).open(QIODevice::WriteOnly));  // empty, so damaged
  auto& counter = *Find<QLineEdit>(Turn(Workflow), "Platform Counter");
  EXPECT_THAT(counter.toolTip().toStdString(), testing::HasSubstr("could not be read"));
  answers.Expect("Reset the platform counter", [](QWidget& dialog) {
    Retype(dialog.focusWidget(), "3000000000");
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
  });
  Press(*sheet, "Reset Platform Counter...");
  sheet->UpdateNow();
  EXPECT_EQ(counter.text(), "3000000000");
  sheet->reject();
  EXPECT_EQ(IncrementPlatformCounterFile(file), 3000000001u);
}

TEST_F(PreferencesSheetTest, TheLocationIsNotResetWhileADocumentIsOpen) {
  auto& reset = *Find<QPushButton>(Turn(System), "Reset Location...");
  auto& notice = *Find<QLabel>(*sheet, "Resetting the system location is not allowed while a document is open.");
  EXPECT_TRUE(reset.isEnabled() && notice.isHidden());
  user.answer = EAnswer::Yes;
  State().DispatchFunction([this](CVNBState&) { Create("1"); });  // comes while the operator is asked
  reset.click();
  EXPECT_EQ(user.texts.size(), 1);
  EXPECT_EQ(restarts, 0);
  EXPECT_EQ(State()->Registry.DataPath, folder.path());
  EXPECT_FALSE(reset.isEnabled() || notice.isHidden());
}

TEST_F(PreferencesSheetTest, TheButtonsStayOnTheScreen) {
  const auto check = [](CPropertySheet& dialog, int pageCount) {
    QFont large = dialog.font();
    large.setPixelSize(dialog.screen()->availableSize().height() / 30);  // as on a screen of 30 lines
    dialog.setFont(large);
    ShowActive(dialog);
    for (int page = 0; page < pageCount; ++page) {
      dialog.SetActivePage(page);
      for (int i = 0; i < 4; ++i) QApplication::processEvents();  // layout requests climb one window a round
      EXPECT_LE(dialog.height(), dialog.screen()->availableSize().height()) << page;
      EXPECT_TRUE(dialog.rect().contains(Find<QPushButton>(dialog, "Help")->geometry())) << page;
    }
  };
  check(*sheet, PageCount);
  CPrinterSheet printer(CPrinter(), Edited(), {});
  check(printer, 5);
}

// A modal progress window would take the keys that are meant for the sheet.
TEST_F(PreferencesSheetTest, LongWorkBehindTheSheetLeavesItTheKeyboard) {
  SetOperator(std::make_unique<CWindowOperator>());
  sheet->hide();
  sheet->open();
  std::atomic<bool> hasLooked = false;
  QTimer look;
  QObject::connect(&look, &QTimer::timeout, [&] {
    const auto* const progress = sheet->findChild<QDialog*>();
    if (!progress || !progress->isVisible()) return;
    EXPECT_EQ(QApplication::activeModalWidget(), &*sheet);
    hasLooked = true;
  });
  look.start(10);
  Operator().RunBusy("Add models", [&](CProgress&) {
    for (const QDeadlineTimer deadline(30000); !hasLooked && !deadline.hasExpired();) QThread::msleep(10);
  });
  EXPECT_TRUE(hasLooked);
}

TEST_F(PreferencesSheetTest, PreferencesThatCannotBeSavedStayInUse) {
  Retype(Find<QLineEdit>(Turn(Workflow), "Platform Name Pattern"), "Lab");
  ASSERT_TRUE(QFile(Path("System/Preferences")).open(QIODevice::WriteOnly));  // in the way of their folder
  State().Execute(CSetPreferencesAction(Edited()));
  ASSERT_EQ(user.texts.size(), 1);
  EXPECT_TRUE(user.texts[0].startsWith("The preferences could not be saved"));
  EXPECT_EQ(State()->Preferences.PlatformNamePattern, "Lab");
}
