#include "builder/configuration/ConfigurationSheet.h"

#include <QDir>
#include <QFile>
#include <QPushButton>
#include <QRadioButton>
#include <QTemporaryDir>

#include "builder/reactivemfc/BrowseCtrl.h"
#include "builder/state/DataDirectory.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;
using EOption = CConfigurationOptions::EOption;

namespace {

/// A folder "new" that holds nothing, and a folder "used" with a data directory that has preferences.
class ConfigurationTest : public WidgetTest {
 protected:
  ConfigurationTest() {
    QDir().mkpath(Path("new"));
    const QString preferences = GetDefaultPreferencesFilePath(Path("used/Vantrel System"));
    QDir().mkpath(QFileInfo(preferences).path());
    EXPECT_TRUE(QFile(preferences).open(QIODevice::WriteOnly));
  }
  QString Path(const QString& name) const { return folder_.filePath(name); }

 private:
  QTemporaryDir folder_;
};

/// The sheet, shown with the folder "new" as the place of a new configuration.
class ConfigurationSheetTest : public ConfigurationTest {
 protected:
  ConfigurationSheetTest() {
    ShowActive(sheet);
    location = Find<CBrowseCtrl>(sheet, "Choose the location where a new Vantrel System directory will be created");
  }
  const CConfigurationOptions& Preset() {
    options.SetDataPath(Path("new"));
    return options;
  }

  CConfigurationOptions options;
  CConfigurationSheet sheet{Preset()};
  CBrowseCtrl* location = nullptr;
};

}  // namespace

TEST_F(ConfigurationTest, ChecksTheFolder) {
  const struct {
    QString typed;
    bool isFitForNew, isUsable;
    QString location;
  } c_cases[] = {
      {Path("new"), true, false, Path("new")},
      {Path("new/"), true, false, Path("new")},
      {Path("new/Vantrel System//"), true, false, Path("new")},
      {Path("new\\Vantrel System\\"), true, false, Path("new")},
      {Path("used"), false, true, Path("used")},
      {Path("used/Vantrel System"), false, true, Path("used")},
      {Path("used/vantrel system"), false, false, {}},
      {Path("missing"), false, false, {}},
      {"new", false, false, {}},
      {"/", false, false, {}},
      {"", false, false, {}},
  };
  for (const auto& c : c_cases) {
    SCOPED_TRACE(c.typed.toStdString());
    CConfigurationOptions options;
    EXPECT_EQ(options.SetCreateDataPath(c.typed), c.isFitForNew);
    EXPECT_EQ(options.SetUseDataPath(c.typed), c.isUsable);
    EXPECT_EQ(options.GetCreateDataPath(), c.isFitForNew ? c.location : QString());
    EXPECT_EQ(options.GetUseDataPath(), c.isUsable ? c.location : QString());
    EXPECT_EQ(options.CreateDataPathValidation->Message, c.isFitForNew ? "" : "Create data path is invalid.");
    EXPECT_EQ(options.UseDataPathValidation->Message, c.isUsable ? "" : "Use data path is invalid.");

    options.SetDataPath(c.typed);
    EXPECT_EQ(options.SelectedOption, c.isFitForNew ? EOption::CreateNew : EOption::UseExisting);
    if (c.isFitForNew || c.isUsable) {
      EXPECT_EQ(options.GetDataPath(), c.location + "/Vantrel System");
    }
  }
}

TEST_F(ConfigurationSheetTest, EnterAfterTypingAnUnfitFolderIsRefusedAndAfterAFitOneAccepted) {
  EXPECT_EQ(location->text(), Path("new"));
  Retype(location, Path("used"));
  QTest::keyClick(location, Qt::Key_Return);
  EXPECT_TRUE(sheet.isVisible());
  EXPECT_FALSE(Find<QPushButton>(sheet, "OK")->isEnabled());
  QDir().mkpath(Path("other"));
  Retype(location, Path("other"));
  QTest::keyClick(location, Qt::Key_Return);
  EXPECT_FALSE(sheet.isVisible());
  EXPECT_EQ(sheet.result(), QDialog::Accepted);
  EXPECT_EQ(sheet.GetEditedState().GetDataPath(), Path("other/Vantrel System"));
}

TEST_F(ConfigurationSheetTest, OnlyTheSelectedOptionCounts) {
  auto* const use = Find<CBrowseCtrl>(sheet, "Enter the location of an existing Vantrel System directory");
  auto* const ok = Find<QPushButton>(sheet, "OK");
  const auto choose = [&](const char* option) {
    QTest::mouseClick(Find<QRadioButton>(sheet, option), Qt::LeftButton);
    sheet.UpdateNow();
  };
  EXPECT_FALSE(use->isEnabled());
  Retype(location, "nowhere");
  sheet.UpdateNow();
  EXPECT_FALSE(ok->isEnabled());

  choose("Use an existing configuration");
  EXPECT_FALSE(location->isEnabled());
  EXPECT_EQ(location->text(), "");
  EXPECT_EQ(location->GetValidation(), CStateValidation());
  EXPECT_FALSE(ok->isEnabled()) << "no folder yet";
  Retype(use, Path("used"));
  sheet.UpdateNow();
  EXPECT_TRUE(ok->isEnabled());

  choose("Create a new configuration");
  EXPECT_EQ(location->text(), Path("new")) << "what was refused is gone";
  EXPECT_TRUE(ok->isEnabled());
}

TEST_F(ConfigurationSheetTest, WhatIsBeingTypedStaysAsItIs) {
  for (const char* const typed : {"", "missing", "new/"}) {
    Retype(location, Path(typed) + "/");
    sheet.UpdateNow();
    EXPECT_EQ(location->text(), Path(typed) + "/");
  }
  EXPECT_EQ(sheet.GetEditedState().GetDataPath(), Path("new/Vantrel System"));
}
