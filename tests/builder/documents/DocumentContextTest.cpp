#include "tests/builder/documents/DocumentsFixture.h"

namespace {

namespace Files = VNB::FileAndDirectorySettings;
class DocumentContext : public CDocumentsFixture {};

TEST_F(DocumentContext, NamesNeverLeaveTheirFolder) {
  const struct {
    const char* id;
    const char* title;
  } cases[] = {
      {"4711", "4711"},
      {"Müller 3", "Müller 3"},
      {"../../etc/passwd", "______etc_passwd"},
      {"a/b\\c", "a_b_c"},
      {"line\nbreak", "line_break"},
      {".", "_"},
      {"..", "__"},
      {"1.5", "1.5"},
  };
  for (const auto& [id, title] : cases) {
    const CVNBDocumentContext context = MakeContext(id);
    EXPECT_EQ(context.GetFilePath(EFile::Document), Path("Documents/") + title + ".vnb") << id;
    EXPECT_EQ(context.GetMovedModelsFolder(), Path("Platforms/") + title) << id;
  }
}

TEST_F(DocumentContext, EveryFileFollowsItsSettings) {
  State().Modify([this](CVNBState& state) {
    vns::KvPropletData& files = state.Preferences.FileAndDirectorySettings.Modify();
    files.Set(Files::Documents::FileTitlePattern, "{{year}} {{id}}");
    files.Set(Files::ReportCSVs::FileTitlePattern, "{{unknown}}");
    files.Set(Files::ReportPDFs::UseLocationOfPlatforms, false);
    files.Set(Files::ReportPDFs::Location, "\\\\server\\reports\\");
    state.Preferences.ERPLinkSettings.Modify().Set(VNB::ERPLinkSettings::MessageHandling::IncomingMessages::Location,
                                                   "https://erp/jobs");
  });
  CVNBDocumentContext context = MakeContext("7 a");
  const QString year = QString::number(QDate::currentDate().year());
  EXPECT_EQ(context.GetFilePath(EFile::Document), Path("Documents/") + year + " 7 a.vnb");
  EXPECT_EQ(context.GetFilePath(EFile::Platform), Path("Platforms/7 a.stl"));
  EXPECT_EQ(context.GetFilePath(EFile::SeparateComponent), Path("Platforms/7 aSeparateComponent.stl"));
  EXPECT_EQ(context.GetFilePath(EFile::ReportCSV), Path("Platforms/7 a.csv"));  // a pattern that says nothing
  EXPECT_TRUE(context.GetFilePath(EFile::ReportPDF).endsWith("/server/reports/7 a.pdf"));
  EXPECT_EQ(context.GetFilePath(EFile::Message), "https://erp/jobs/7%20a.xml");

  // What a job names goes before the settings, also for the files beside it.
  context.GetJobData().PlatformFile = "/out/job.stl";
  EXPECT_EQ(context.GetFilePath(EFile::Platform), "/out/job.stl");
  EXPECT_EQ(context.GetFilePath(EFile::SeparateComponent), "/out/7 aSeparateComponent.stl");
  EXPECT_EQ(context.GetMovedModelsFolder(), "/out/job");
}

TEST_F(DocumentContext, TheFileTitleTellsTheId) {
  State().Modify([](CVNBState& state) {
    state.Preferences.FileAndDirectorySettings.Modify().Set(Files::Documents::FileTitlePattern, "P_{{id}}");
  });
  CVNBDocumentContext context = MakeContext();
  context.SetFilePath(EFile::Document, "/a/P_12.vnb");
  EXPECT_EQ(context.GetID(), "12");
  EXPECT_EQ(context.GetFilePath(EFile::Platform), Path("Platforms/12.stl"));
  context.SetFilePath(EFile::Document, "/a/other.vnb");
  EXPECT_EQ(context.GetID(), "other");
  context.SetOrigin(EOrigin::ERPLinkJob);  // the ERP system knows it by its own
  context.SetFilePath(EFile::Document, "/a/P_13.vnb");
  EXPECT_EQ(context.GetID(), "other");
}

TEST_F(DocumentContext, PlatformsAreNumberedAndNamed) {
  State().Modify([](CVNBState& state) {
    state.Preferences.PlatformNamePattern = "{{printer}}-{{id}}";
    state.Preferences.FindPrinter("P")->ID = "A";
  });
  for (const char* number : {"1", "2"}) {
    CVNBDocumentContext context = MakeContext();
    const auto platform = DocumentTemplate().PreparePlatform(context);
    ASSERT_TRUE(platform);
    QString id;
    EXPECT_TRUE(context.GetPlaceholderText(CVNBDocumentContext::EPlaceholder::ID, id));
    EXPECT_EQ(id, number);
    EXPECT_EQ(platform->Name, QString("A-") + number);
  }
  // Without a counter there are ids all the same, and no two alike.
  QDir(Path("System")).removeRecursively();
  CVNBDocumentContext first = MakeContext(), second = MakeContext();
  first.EnsureID();
  second.EnsureID();
  EXPECT_FALSE(first.GetID().isEmpty());
  EXPECT_NE(first.GetID(), second.GetID());
  ASSERT_EQ(user.texts.size(), 2);
  EXPECT_TRUE(user.texts[0].contains("No such file or directory") && user.texts[0].contains(first.GetID()));
}

}  // namespace
