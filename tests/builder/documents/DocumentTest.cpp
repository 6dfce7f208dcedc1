#include "builder/actions/PlatformActions.h"
#include "builder/actions/SettingsActions.h"
#include "builder/documents/ExportOptions.h"
#include "foundation/base/FileSystem.h"
#include "tests/builder/documents/DocumentsFixture.h"

namespace {

class Document : public CDocumentsFixture {
 protected:
  void Rename(const CVNBDocument& document, const QString& name) {
    State().Execute(CSetPlatformNameAction{document.GetContext().GetPlatformUUID(), name});
  }
  const CConnection connections[3] = {
      DocumentTemplate().Opened.Connect([this](CVNBDocument&) { signalled += "opened "; }),
      DocumentTemplate().Activated.Connect([this](CVNBDocument&) { signalled += "activated "; }),
      DocumentTemplate().Closed.Connect([this](CVNBDocument&) { signalled += "closed "; })};
  std::string signalled;
};

TEST_F(Document, LivesFromNewToClosed) {
  CVNBDocument* document = Create("7");
  ASSERT_TRUE(document);
  EXPECT_FALSE(document->IsModified());  // nothing to lose yet
  Rename(*document, "Monday");
  EXPECT_TRUE(document->IsModified());
  EXPECT_TRUE(document->Save());
  EXPECT_FALSE(document->IsModified());
  EXPECT_TRUE(document->CanClose());
  document->Close();
  EXPECT_TRUE(State()->Platforms.empty());

  const QString path = Path("Documents/7.vnb");
  document = Open(path);
  ASSERT_TRUE(document);
  EXPECT_EQ(document->GetContext().GetPlatform()->Name, "Monday");
  EXPECT_EQ(document->GetContext().GetID(), "7");
  EXPECT_EQ(Open(Path("Documents/../Documents/7.vnb")), document);
  EXPECT_EQ(signalled, "opened activated closed opened activated activated ");
  EXPECT_TRUE(user.texts.isEmpty());
}

TEST_F(Document, AsksBeforeAnythingIsLost) {
  QDir().mkpath(Path("Documents"));
  QFile other(Path("Documents/7.vnb"));  // the counter was set back
  other.open(QIODevice::WriteOnly);
  other.write("another order");
  other.close();
  CVNBDocument& document = *Create("7");
  Rename(document, "Monday");

  user.answer = EAnswer::No;
  EXPECT_FALSE(document.Save());
  EXPECT_EQ(Read(other.fileName()), "another order");
  user.answer = EAnswer::Cancel;
  EXPECT_FALSE(DocumentTemplate().CloseAll());
  EXPECT_EQ(user.texts.back(), "Save changes to 7.vnb?");
  EXPECT_EQ(DocumentTemplate().GetOpenDocuments().size(), 1u);

  user.answer = EAnswer::Yes;
  EXPECT_TRUE(document.Save());
  EXPECT_TRUE(document.SaveAs(Path("Documents/8.vnb")));
  EXPECT_EQ(document.GetContext().GetFilePath(EFile::Platform), Path("Platforms/8.stl"));
  // Two open documents in one file would overwrite each other.
  EXPECT_FALSE(Create("9")->SaveAs(Path("Documents/8.vnb")));
  EXPECT_TRUE(DocumentTemplate().CloseAll());
}

TEST_F(Document, AsksBeforeItReplacesWhatSomebodyElseHasSaved) {
  const QString path = Path("Documents/7.vnb");
  CVNBDocument* document = Create("7");
  ASSERT_TRUE(document->Save());
  Rename(*document, "8");
  ASSERT_TRUE(State().Execute(CSavePlatformAction{document->GetContext().GetPlatformUUID(), Path("theirs.vnb")}).ok);
  document->Close();
  document = Open(path);
  EXPECT_TRUE(document->Save() && document->Save());
  EXPECT_TRUE(user.texts.isEmpty());

  const QByteArray theirs = Read(Path("theirs.vnb"));
  KvFileSystem::ReplaceFile(path, theirs);
  user.answer = EAnswer::No;
  EXPECT_FALSE(document->Save());
  EXPECT_FALSE(document->Export(*document->MakeExportOptions()));
  EXPECT_EQ(Read(path), theirs);
  user.answer = EAnswer::Yes;
  EXPECT_TRUE(document->Save() && document->Save());
  EXPECT_EQ(user.texts.filter("Somebody else has changed").size(), 3);
}

TEST_F(Document, OfAJobIsSavedAndClosedByTheExport) {
  namespace LastUsed = VNB::LocalSettings::LastUsedValues;
  vns::KvPropletData neither;
  neither.Set(LastUsed::SaveDocumentAfterExport, false);
  neither.Set(LastUsed::CloseDocumentAfterExport, false);
  State().Execute(CSetLocalSettingsAction{neither});
  const auto exportJob = [&](bool isUnticked) {
    CVNBDocumentContext context = MakeContext("4711");
    context.SetOrigin(EOrigin::ERPLinkJob);
    context.GetMessageContext() = {"vnb", "6.0"};
    context.GetResponseChannel().File = Path("answers.xml");
    CVNBDocument& document = *DocumentTemplate().CreateDocument(context);
    EXPECT_TRUE(document.Save());
    Rename(document, "Monday");
    QFile::remove(Path("answers.xml"));
    const auto options = document.MakeExportOptions();
    if (isUnticked) options->SaveDocument = options->CloseDocument = false;
    EXPECT_TRUE(document.Export(*options));
    return Read(Path("answers.xml")).toStdString();
  };
  EXPECT_THAT(exportJob(false), testing::ContainsRegex("4711.vnb.*saved.*4711.vnb.*finished.*closed"));
  EXPECT_FALSE(State()->Registry.LocalSettings->Get(LastUsed::SaveDocumentAfterExport));
  const std::string unsaved = exportJob(true);
  EXPECT_THAT(unsaved, testing::HasSubstr("finished"));
  EXPECT_THAT(unsaved, testing::Not(testing::HasSubstr("4711.vnb"))) << "that file is not what was exported";
}

TEST_F(Document, IsNotTakenForAnotherWhenItsFileIsGone) {
  ASSERT_TRUE(Create("7")->Save());
  QFile::remove(Path("Documents/7.vnb"));
  EXPECT_TRUE(Create("8")->Save());
  EXPECT_EQ(Open(Path("Documents/9.vnb")), nullptr);
}

TEST_F(Document, KeepsTheNamesOfItsFilesWhenSavedAndOpened) {
  const struct {
    const char *pattern, *printer;
    bool tellsId;
    const char* namePattern = "{{id}}";
  } cases[] = {{"{{printer}}{{id}}", "MAX", true},
               {"{{id}}{{printer}}", "(A+)", true},
               {"{{printer}}_{{id}}", "", true},
               {"{{name}}", "MAX", true, "Casts {{id}}"},
               {"{{year}} {{name}}", "MAX", true, "{{printer}}{{id}}"},
               {"{{year}}", "MAX", false}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.pattern);
    State().Modify([&](CVNBState& state) {
      state.Preferences.FindPrinter("P")->ID = test.printer;
      state.Preferences.PlatformNamePattern = test.namePattern;
      state.Preferences.FileAndDirectorySettings.Modify().Set(
          VNB::FileAndDirectorySettings::Documents::FileTitlePattern, test.pattern);
    });
    CVNBDocument* document = Create("12");
    ASSERT_TRUE(document->Save());
    EXPECT_EQ(document->GetContext().GetFilePath(EFile::Platform), Path("Platforms/12.stl"));
    const QString path = document->GetContext().GetFilePath(EFile::Document);
    document->Close();
    if (!test.tellsId) continue;
    EXPECT_EQ(Open(path)->GetContext().GetFilePath(EFile::Platform), Path("Platforms/12.stl"));
  }
}

TEST_F(Document, SaveAsRenewsANameThatCameFromTheId) {
  State().Modify([](CVNBState& state) { state.Preferences.PlatformNamePattern = QString("Job {{id}}"); });
  CVNBDocument* document = Create("17");
  const CPlatform& platform = *document->GetContext().GetPlatform();
  QDir().mkpath(Path("5.vnb"));  // a folder
  EXPECT_FALSE(document->SaveAs(Path("5.vnb")));
  EXPECT_EQ(platform.Name, "Job 17");

  EXPECT_TRUE(document->SaveAs(Path("200.vnb")));
  EXPECT_EQ(platform.Name, "Job 200");
  EXPECT_FALSE(document->IsModified());

  State().Execute(CSetPlatformNameAction{platform.UUID, "Monday"});
  EXPECT_TRUE(document->SaveAs(Path("300.vnb")));
  EXPECT_EQ(platform.Name, "Monday");
}

TEST_F(Document, SaysOnceWhyThereIsNone) {
  CVNBDocumentContext context = MakeContext();
  context.GetJobData().Printer = "Q";
  EXPECT_EQ(DocumentTemplate().CreateDocument(context), nullptr);
  EXPECT_EQ(context.GetJobData().Errors, QStringList("Unknown printer 'Q'."));
  EXPECT_EQ(user.texts, QStringList("Unknown printer 'Q'."));
  EXPECT_EQ(Open(Path("missing.vnb")), nullptr);
  EXPECT_EQ(user.texts.size(), 2);

  // Who receives a job shows its errors.
  context.SetOrigin(EOrigin::ERPLinkJob);
  EXPECT_EQ(DocumentTemplate().CreateDocument(context), nullptr);
  EXPECT_EQ(user.texts.size(), 2);
  EXPECT_TRUE(signalled.empty());
}

TEST_F(Document, TellsTheERPSystem) {
  CVNBDocumentContext context = MakeContext("4711");
  context.SetOrigin(EOrigin::ERPLinkJob);
  context.GetMessageContext().Version = "6.0";
  context.GetMessageContext().ApplicationId = "vnb";
  context.GetResponseChannel().File = Path("answers.xml");
  const auto takeAnswer = [&] {
    const QString text = QString::fromUtf8(Read(Path("answers.xml")));
    QFile::remove(Path("answers.xml"));
    return text.section("<code>", 1).section("</code>", 0, 0).trimmed().toStdString();
  };
  CVNBDocument* document = DocumentTemplate().CreateDocument(context);
  ASSERT_TRUE(document);
  EXPECT_EQ(takeAnswer(), "opened");
  EXPECT_TRUE(document->Save());
  EXPECT_EQ(takeAnswer(), "saved");
  const auto options = document->MakeExportOptions();
  options->SaveDocument = options->CloseDocument = false;
  EXPECT_TRUE(document->Export(*options));
  EXPECT_EQ(takeAnswer(), "finished");
  document->Close();
  EXPECT_EQ(takeAnswer(), "closed");

  context.GetJobData().Material = "gold";
  EXPECT_EQ(DocumentTemplate().CreateDocument(context), nullptr);
  EXPECT_EQ(takeAnswer(), "failed");
}

}  // namespace
