#include "builder/documents/BuildingJobs.h"

#include <QRegularExpression>
#include <QTextDocumentFragment>
#include "builder/documents/BuildFactoryActions.h"
#include "builder/documents/ExportOptions.h"
#include "tests/builder/documents/DocumentsFixture.h"
#include "tests/support/SourceTree.h"

namespace {

class BuildingJobs : public CDocumentsFixture {
 protected:
  void SetDeleteAfterProcessing(bool deletes) {
    namespace Keys = VNB::ERPLinkSettings::MessageHandling::IncomingMessages;
    State().Modify(
        [&](CVNBState& s) { s.Preferences.ERPLinkSettings.Modify().Set(Keys::DeleteAfterProcessing, deletes); });
  }

  /// A job whose answers come into the folder.
  QByteArray MakeJob(const char* name, const QByteArray& content) const { return MakeJob(name, content, replies_); }
  /// Without a file it has no response channel.
  static QByteArray MakeJob(const char* name, QByteArray content, const QString& replies) {
    const QByteArray element = "message_" + QByteArray(name) + "_building>";
    if (!replies.isEmpty()) content += "<response_channel>" + MakeFile(replies) + "</response_channel>";
    return "<" + element + content + "</" + element;
  }
  static QByteArray MakeFile(const QString& path) { return "<file>" + path.toUtf8() + "</file>"; }
  bool Receive(const char* version, const QByteArray& messages) {
    return Receive("<erp_link version='" + QByteArray(version) + "'><messages>" + messages + "</messages></erp_link>");
  }
  bool Receive(const QByteArray& bytes) {
    QFile file(path_);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    file.close();
    user.texts.clear();
    return ReceiveERPLinkMessages(State()->Preferences, path_);
  }
  /// What was answered since the last call.
  QString TakeReplies() const {
    QFile file(replies_);
    const QString text = file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    file.remove();
    return text;
  }
  /// As "opened saved".
  static std::string GetCodes(const QString& replies) {
    QStringList codes;
    for (const auto& match : QRegularExpression("<code>(\\w+)").globalMatch(replies)) codes << match.captured(1);
    return codes.join(' ').toStdString();
  }

  QString path_ = Path("job.xml"), replies_ = Path("replies.xml");
};

TEST_F(BuildingJobs, AreAnsweredAsTheyGoOn) {
  SetDeleteAfterProcessing(true);
  const QByteArray job = MakeJob("start",
                                 "<id>4711</id><printer><name>P</name></printer><material><name/><lot_number>L7"
                                 "</lot_number></material><custom_data><order no=\"1\"/></custom_data>");
  ASSERT_TRUE(Receive("6.0", job)) << user.texts.join('\n').toStdString();
  EXPECT_FALSE(QFile::exists(path_));
  ASSERT_EQ(DocumentTemplate().GetOpenDocuments().size(), 1);
  CVNBDocument& document = *DocumentTemplate().GetOpenDocuments()[0];
  CVNBDocumentContext& context = document.GetContext();
  const QString opened = TakeReplies();
  EXPECT_TRUE(opened.contains("<id>4711</id>") && opened.contains("<code>opened</code>")) << opened.toStdString();
  EXPECT_TRUE(opened.contains("<order no=\"1\" />") && opened.contains("v6.0/vnb_erp_link.xsd"));

  ASSERT_TRUE(document.SaveAs(Path("4711.vnb")));
  const QString saved = TakeReplies();
  EXPECT_TRUE(saved.contains("<code>saved</code>") && saved.contains("<file>" + Path("4711.vnb")));

  // Models come layer by layer; the temporary layer's are not printed.
  State().Modify([&](CVNBState& state) {
    CPlatform& platform = *state.FindPlatform(context.GetPlatformUUID());
    platform.AddLayer(1);
    const std::pair<const char*, int> models[] = {{"c", 1}, {"a", 0}, {"t", -1}};
    for (const auto& [file, layer] : models) {
      CModel& model = platform.AddModel(std::make_unique<CModel>());
      model.FilePath = file;
      if (layer >= 0) platform.MoveModelToLayer(model.UUID, platform.GetLayerUUID(layer));
    }
  });
  CExportOptions options;
  options.PlatformPath = "p.stl";
  options.SeparateComponentPath = "s.stl";
  options.ReportCSVPath = "r.csv";
  options.GenerateReportPDF = true;
  options.ReportPDFPath = "r.pdf";
  EXPECT_TRUE(SendBuildingUpdated(context, options, ERPLink::EStatusCode::Finished));
  const QString finished = TakeReplies().simplified().remove(' ');
  EXPECT_TRUE(
      finished.contains("<models><model><file>a</file></model><model><file>c</file></model></models>"
                        "<platform><file>p.stl</file></platform><report_pdf><file>r.pdf</file></report_pdf>"))
      << finished.toStdString();
  EXPECT_TRUE(finished.contains("<lot_number>L7</lot_number>") && finished.contains("<name>P</name>"));

  EXPECT_TRUE(SendBuildingFailed(context));
  EXPECT_TRUE(TakeReplies().contains("<code>failed</code>"));
  EXPECT_FALSE(SendBuildingUpdated(context, options, ERPLink::EStatusCode::Closed));
  EXPECT_EQ(TakeReplies(), "");

  // The ERP system asks again for an open document.
  SetDeleteAfterProcessing(false);
  EXPECT_TRUE(Receive("5.3", MakeJob("resume", "<id>4711</id><file>" + Path("4711.vnb").toUtf8() + "</file>")));
  EXPECT_TRUE(QFile::exists(path_));
  EXPECT_EQ(DocumentTemplate().GetOpenDocuments().size(), 1);
  EXPECT_TRUE(TakeReplies().contains("<code>opened</code>"));
  document.Close();
  EXPECT_TRUE(TakeReplies().contains("<code>closed</code>"));
  EXPECT_TRUE(user.texts.empty());
}

TEST_F(BuildingJobs, StartAndAreAnsweredAsTheHelpShows) {
  for (const char* language : {"en", "de"}) {
    SCOPED_TRACE(language);
    const QString page = QString::fromUtf8(Read(InSourceTree(Text("data/Help/VNBuilder (%s)/132138.html", language))));
    QStringList examples;  // the command, its message and the reply
    for (const auto& match : QRegularExpression("<pre>([^<]*)</pre>").globalMatch(page))
      examples.append(QTextDocumentFragment::fromHtml(match.captured()).toPlainText());
    ASSERT_EQ(examples.size(), 3);
    EXPECT_TRUE(Receive(examples[1].replace("/tmp/replies.xml", replies_).toUtf8()))
        << user.texts.join("").toStdString();
    const auto withoutBlanks = [](const QString& text) { return text.simplified().remove(' ').toStdString(); };
    EXPECT_EQ(withoutBlanks(TakeReplies()), withoutBlanks(examples[2]));
  }
}

TEST_F(BuildingJobs, AreRefusedWithAReason) {
  const QByteArray good = MakeJob("start", "<id>1</id>");
  const struct {
    const char* version;
    QByteArray messages;
    QString told;
    QString answered;  // the reason that the ERP system gets
  } c_cases[] = {
      {"6.0", "", "Here are the warnings:\n- No messages received from the ERP-Link. [InvalidMessages]", ""},
      {"6.0", good + good, "This version of ERP-Link does not support multiple messages.", ""},
      {"6.0", "<message_start_viewing><id/></message_start_viewing>",
       "Unknown message 'Start Viewing (CMessageStartViewing)' found.", ""},
      {"1.0", good, "Obsolete ERP-Link protocol version '1.0' found.", ""},
      {"6.0", "<message_start_printing/>", "The child node <message_start_printing> within node <messages> is unknown.",
       ""},
      {"6.0", MakeJob("start", "<id>1</id><printer><name>p</name></printer>"),
       "The printer 'p' is unknown. [InvalidPrinter]\n- The message 'Start Building' could not be processed.",
       "<error><![CDATA[The printer 'p' is unknown. [InvalidPrinter]]]></error>"},
      {"5.0", MakeJob("start", "<id> </id><file/><platform><file> </file></platform>"),
       "- The id is not specified. [MissingValue]\n- The document file is not specified. [MissingValue]\n"
       "- The platform file is not specified. [MissingValue]\n",
       "The platform file is not specified. [MissingValue]"},
      {"6.0", MakeJob("start", "<id>1</id><file>Q:\\jobs\\1.vnb</file>"), "The path 'Q:\\jobs\\1.vnb' is on 'Q:'",
       "The path 'Q:\\jobs\\1.vnb' is on 'Q:'"},
      {"6.0", MakeJob("start", "<id>1</id><material><name>Gold</name></material>"),
       "Unknown material 'Gold'. [ExecutionFailed]", "Unknown material 'Gold'."},
      {"6.0", MakeJob("resume", "<id>1</id><file>/none.vnb</file>"), "[ExecutionFailed]", "<error>"},
  };
  SetDeleteAfterProcessing(true);
  for (const auto& [version, messages, told, answered] : c_cases) {
    EXPECT_FALSE(Receive(version, messages)) << told.toStdString();
    ASSERT_EQ(user.texts.size(), 1);
    EXPECT_TRUE(user.texts[0].contains(told)) << user.texts[0].toStdString();
    const QString replies = TakeReplies();
    EXPECT_EQ(replies.count("<code>failed</code>"), answered.isEmpty() ? 0 : 1) << replies.toStdString();
    EXPECT_TRUE(replies.contains(answered)) << replies.toStdString();
    EXPECT_TRUE(QFile::exists(path_));
  }
  EXPECT_TRUE(DocumentTemplate().GetOpenDocuments().empty());
}

TEST_F(BuildingJobs, AreAnsweredAfterAnUnexpectedException) {
  State().DispatchFunction([](CVNBState&) { throw std::runtime_error("No memory left."); });
  EXPECT_FALSE(Receive("6.0", MakeJob("start", "<id>1</id>")));
  EXPECT_TRUE(user.texts.join("").contains("No memory left. [ExecutionFailed]"));
  const QString replies = TakeReplies();
  EXPECT_TRUE(replies.contains("<code>failed</code>") && replies.contains("No memory left.")) << replies.toStdString();
  EXPECT_TRUE(QFile::exists(path_));
}

TEST_F(BuildingJobs, AskOnceForAStrangersProgramAndFile) {
  CVNBDocumentContext context = MakeContext("4711");
  context.GetMessageContext() = {"vnb", "6.0", {}, "erp.lab"};
  context.GetResponseChannel().Application = "/bin/true";
  context.GetResponseChannel().File = replies_;
  user.answer = EAnswer::No;
  CVNBDocumentContext refused = context;
  EXPECT_FALSE(SendBuildingFailed(refused));
  SendBuildingFailed(refused);
  EXPECT_EQ(TakeReplies(), "");
  ASSERT_EQ(user.texts.size(), 2);  // the question, then what comes of the answer
  EXPECT_TRUE(user.texts[0].contains("'erp.lab'") && user.texts[0].contains("/bin/true") &&
              user.texts[0].contains(replies_));
  user.answer = EAnswer::Yes;
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(SendBuildingFailed(context));
  EXPECT_EQ(user.texts.size(), 3);
}

TEST_F(BuildingJobs, AreFilledByATaskAndExportedAsTheyWereOrdered) {
  State().Modify([this](CVNBState& state) {
    const std::set<QString> tags{"shell"};
    state.Preferences.MoveProcessedModelFiles = true;
    state.Preferences.GetOrAddModelDirectory(Path("Models"), "{{id}}{{side}}", "<Default>").ModelTags = tags;
    state.Preferences.GetOrAddBuildTemplate("Shells").ModelTags = tags;
  });
  for (const char* name : {"Models/1L.stl", "Models/1R.stl"}) {
    QFile file(MakeModel(name));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    file.setFileTime(QDateTime::currentDateTime().addDays(-1), QFileDevice::FileModificationTime);
  }
  ASSERT_TRUE(Receive("6.0", MakeJob("start", "<id>4711</id>" + MakeFile(Path("ERP/order.vnb")) + "<platform>" +
                                                  MakeFile(Path("ERP/print.stl")) + "</platform>")));
  CVNBDocument& document = *DocumentTemplate().GetOpenDocuments().at(0);
  State().Execute(CAttachBuildTemplateAction{"Shells", document.GetContext().GetPlatformUUID()});
  State().Execute(CUpdateBuildFactoryAction{EBuildFactoryState::Executing});
  EXPECT_TRUE(document.Export(*document.MakeExportOptions()));

  const QString replies = TakeReplies();
  EXPECT_EQ(GetCodes(replies), "opened saved finished closed");
  EXPECT_EQ(replies.count("<id>4711</id>"), 4);
  for (const char* name : {"Models/1L.stl", "Models/1R.stl", "ERP/print.stl"}) {
    EXPECT_EQ(replies.count(MakeFile(Path(name))), 1) << name;
  }
  EXPECT_EQ(List("ERP"), "order.vnb print/ print.stl");
  EXPECT_EQ(List("ERP/print"), "1L.stl 1R.stl");
  EXPECT_TRUE(State()->BuildFactory.BuildTasks.empty());
  EXPECT_TRUE(user.texts.isEmpty()) << user.texts.join('|').toStdString();
}

TEST_F(BuildingJobs, AreSavedIntoNoOtherKindOfFile) {
  ASSERT_TRUE(Receive("6.0", MakeJob("start", "<id>1</id>" + MakeFile(Path("home/.bash_profile")))));
  CVNBDocument& document = *DocumentTemplate().GetOpenDocuments().at(0);
  EXPECT_FALSE(document.Save());
  EXPECT_FALSE(document.Export(*document.MakeExportOptions()));
  EXPECT_EQ(user.texts.filter("File extension 'bash_profile'").size(), 2);
  EXPECT_FALSE(QFile::exists(Path("home")));
  EXPECT_TRUE(document.SaveAs(Path("1.VNB")) && document.Save());
  EXPECT_EQ(GetCodes(TakeReplies()), "opened saved saved");
}

TEST_F(BuildingJobs, AreNotSavedWhereverTheProgramWasStarted) {
  for (const char* path : {"orders/1.vnb", "%VNB_NO_SUCH_VARIABLE%/1.vnb"}) {
    SCOPED_TRACE(path);
    ASSERT_TRUE(Receive("6.0", MakeJob("start", "<id>1</id>" + MakeFile(path))));
    CVNBDocument& document = *DocumentTemplate().GetOpenDocuments().at(0);
    EXPECT_FALSE(document.Save());
    EXPECT_EQ(user.texts.filter(Text("Path '%s' is relative", path)).size(), 1);
    EXPECT_TRUE(document.SaveAs(Path("1.vnb")) && document.Save());
    document.Close();
    EXPECT_EQ(GetCodes(TakeReplies()), "opened saved saved closed");
  }
}

TEST_F(BuildingJobs, LearnNothingOfTheEnvironmentFromARefusal) {
  qputenv("JOB_TEST_TOKEN", "s3cret");
  for (const char* path : {"//%JOB_TEST_TOKEN%/share/x.vnb", "/%JOB_TEST_TOKEN%/x.vnb", "%JOB_TEST_TOKEN%"}) {
    EXPECT_FALSE(Receive("6.0", MakeJob("resume", "<id>1</id>" + MakeFile(path))));
    const QString replies = TakeReplies();
    EXPECT_EQ(GetCodes(replies), "failed");
    EXPECT_FALSE(replies.contains("s3cret")) << replies.toStdString();
  }
  qunsetenv("JOB_TEST_TOKEN");
}

TEST_F(BuildingJobs, KeepWhatAResumeDoesNotName) {
  const QByteArray order = "<id>4711</id>" + MakeFile(Path("order.vnb"));
  ASSERT_TRUE(Receive("6.0", MakeJob("start", order + "<platform>" + MakeFile(Path("print.stl")) +
                                                  "</platform><custom_data><first/></custom_data>")));
  CVNBDocument& document = *DocumentTemplate().GetOpenDocuments().at(0);
  ASSERT_TRUE(document.Save());
  TakeReplies();

  EXPECT_TRUE(Receive("6.0", MakeJob("resume", order)));
  EXPECT_TRUE(
      Receive("6.0", MakeJob("resume", order + "<report_csv>" + MakeFile(Path("r.csv")) + "</report_csv>", {})));
  const QString replies = TakeReplies();
  EXPECT_EQ(GetCodes(replies), "opened opened");
  EXPECT_EQ(replies.count("<first />"), 2);

  EXPECT_FALSE(Receive("6.0", MakeJob("resume", "<id>4712</id>" + MakeFile(Path("order.vnb")), Path("other.xml"))));
  EXPECT_EQ(GetCodes(Read(Path("other.xml"))), "failed");

  EXPECT_TRUE(Receive("6.0", MakeJob("resume", order, Path("second.xml"))));
  const CVNBDocumentContext& context = document.GetContext();
  EXPECT_EQ(context.GetID(), "4711");
  EXPECT_EQ(context.GetFilePath(EFile::Platform), Path("print.stl"));
  EXPECT_EQ(context.GetFilePath(EFile::ReportCSV), Path("r.csv"));
  document.Close();
  EXPECT_EQ(GetCodes(TakeReplies()), "closed");
  EXPECT_EQ(GetCodes(Read(Path("second.xml"))), "opened closed");
}

TEST_F(BuildingJobs, TakeOverADocumentThatTheOperatorHasOpen) {
  CVNBDocument& document = *Create("7");
  ASSERT_TRUE(document.Save());
  EXPECT_TRUE(Receive("6.0", MakeJob("resume", "<id>4711</id>" + MakeFile(Path("Documents/7.vnb")))));
  EXPECT_TRUE(document.Save());
  const QString replies = TakeReplies();
  EXPECT_EQ(GetCodes(replies), "opened saved");
  EXPECT_EQ(replies.count("<id>4711</id>"), 2);
  EXPECT_EQ(List("Documents"), "7.vnb");
}

}  // namespace
