#include "builder/shell/DocumentCommands.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QTextBrowser>

#include "builder/reactivemfc/ProductVersion.h"
#include "builder/state/ApplicationSettings.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/OptionStore.h"
#include "tests/builder/shell/MainFrameFixture.h"
#include "tests/support/Answers.h"

using enum ECommand;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class DocumentCommands : public MainFrameTest {
 protected:
  DocumentCommands() { OptionStore::Open()->clear(); }

  /// Types it into the file dialog that comes next.
  void Choose(const QString& title, const QString& text) {
    answers.Expect(title, [text](QWidget& dialog) {
      ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));  // until then it may replace the name by that of a file
      QLineEdit* const name = dialog.findChild<QLineEdit*>("fileNameEdit");
      name->setText(text);
      QTest::keyClick(name, Qt::Key_Return);
    });
  }
  void MakeDocument(const QString& id) {
    Create(id);
    Settle();
    Give(Save);
    Give(Close);
  }
  static QStringList GetOpenFiles() {
    QStringList paths;
    for (const CVNBDocument* const document : DocumentTemplate().GetOpenDocuments()) {
      paths << document->GetContext().GetFilePath(EFile::Document);
    }
    return paths;
  }
  void ChooseRecentFile(const QString& name) {
    for (QMenu* const menu : window.findChildren<QMenu*>()) {
      if (menu->title() != "&File") continue;
      Q_EMIT menu->aboutToShow();
      for (QAction* const action : menu->actions()) {
        if (!action->text().endsWith(name)) continue;
        action->trigger();
        return Settle();
      }
    }
    ADD_FAILURE() << "not in the menu: " << name.toStdString();
  }

  CAnswers answers;
};

}  // namespace

TEST_F(DocumentCommands, OpenBeginsAmongTheDocumentsAndTakesSeveral) {
  for (const char* const id : {"1", "2", "3"}) MakeDocument(id);
  answers.Expect("Open", [](QWidget& dialog) { dialog.close(); });
  Give(ECommand::Open);
  EXPECT_THAT(GetOpenFiles(), IsEmpty());

  Choose("Open", R"("1.vnb" "3.vnb")");
  Give(ECommand::Open);
  EXPECT_THAT(GetOpenFiles(), ElementsAre(Path("Documents/1.vnb"), Path("Documents/3.vnb")));
}

TEST_F(DocumentCommands, SaveAsMakesAnotherFileAndReplacesOneOnlyAfterAYes) {
  MakeDocument("1");
  const QByteArray first = Read(Path("Documents/1.vnb"));
  AddModel(*Create("2"), MakeModel("a.stl"));
  Settle();

  Choose("Save As", "1");
  answers.Expect({}, [](QWidget& question) { Press(question, "No"); });
  Choose("Save As", "Monday 26.12");
  Give(SaveAs);
  EXPECT_EQ(List("Documents"), "1.vnb Monday 26.12.vnb");
  EXPECT_EQ(Read(Path("Documents/1.vnb")), first);
  EXPECT_THAT(GetOpenFiles(), ElementsAre(Path("Documents/Monday 26.12.vnb")));

  Choose("Save As", "1");
  answers.Expect({}, [](QWidget& question) { Press(question, "Yes"); });
  Give(SaveAs);
  Give(Close);
  EXPECT_EQ(Open(Path("Documents/1.vnb"))->GetContext().GetPlatform()->Models.size(), 1u);
}

TEST_F(DocumentCommands, ARecentFileOpensOrLeavesTheList) {
  for (const char* const id : {"1", "2", "3"}) MakeDocument(id);
  ChooseRecentFile("/2.vnb");
  EXPECT_THAT(GetOpenFiles(), ElementsAre(Path("Documents/2.vnb")));

  QFile::remove(Path("Documents/1.vnb"));
  ChooseRecentFile("/1.vnb");
  EXPECT_EQ(user.texts.filter("1.vnb").size(), 1);
  EXPECT_THAT(GetRecentFiles(), ElementsAre(Path("Documents/2.vnb"), Path("Documents/3.vnb")));
}

TEST_F(DocumentCommands, AJobIsOpenedByItsFileOrItsId) {
  State().Modify([&](CVNBState& state) {
    state.Preferences.ERPLinkSettings.Modify().Set(VNB::ERPLinkSettings::MessageHandling::IncomingMessages::Location,
                                                   Path("Jobs"));
  });
  const std::tuple<QString, QString, QString> cases[] = {{"7", Path("elsewhere.xml"), Path("elsewhere.xml")},
                                                         {"8", MakeContext("8").GetFilePath(EFile::Message), "8"}};
  for (const auto& [id, file, typed] : cases) {
    QDir().mkpath(QFileInfo(file).path());
    KvFileSystem::ReplaceFile(file, Text("<erp_link version='6.0'><messages><message_start_building><id>%s</id>"
                                         "<printer><name>P</name></printer><material><name/><lot_number/></material>"
                                         "</message_start_building></messages></erp_link>",
                                         id)
                                        .toUtf8());
    answers.Expect("Open Job", [&](QWidget& dialog) {
      Retype(dialog.findChild<QLineEdit*>(), typed);
      Press(dialog, "Open");
    });
    Give(OpenJob);
    EXPECT_THAT(window.windowTitle().toStdString(), testing::StartsWith(id.toStdString() + " [ERP-Link]"))
        << user.texts.join('\n').toStdString();
  }
}

TEST_F(DocumentCommands, AboutNamesProductAndVersion) {
  Settings::SetApplicationSettings(std::make_shared<CApplicationSettings>());
  QString said;
  answers.Expect("About this Application", [&](QWidget& dialog) {
    said = dialog.findChild<QTextBrowser*>()->toPlainText();
    Press(dialog, "OK");
  });
  Give(About);
  EXPECT_TRUE(said.contains("Vantrel Builder") && said.contains(c_productVersion)) << said.toStdString();
}
