#include "builder/erplink/Messages.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>
#include <QXmlStreamReader>

#include "builder/erplink/IssueTracker.h"
#include "builder/erplink/ProtocolVersion.h"
#include "builder/erplink/Transport.h"

using namespace ERPLink;

namespace {

/// Reads messages, and writes them, through a file.
class Messages : public testing::Test {
 protected:
  bool Read(const QByteArray& bytes) {
    QFile file(path_);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    file.close();
    messages_.clear();
    return ReadMessageFile(path_, messages_, issues_);
  }
  bool Read(const char* version, const QByteArray& content) {
    return Read("<erp_link version='" + QByteArray(version) + "'><messages>" + content + "</messages></erp_link>");
  }
  template <class T>
  const T& Get() const {
    return dynamic_cast<const T&>(*messages_.at(0));
  }

  /// What stands in the message when it is written: "id(file)" is a file in an id. Empty on failure.
  QString Write(const std::shared_ptr<CMessage>& message) {
    if (!WriteMessageFile(path_, {message}, issues_)) return {};
    QFile file(path_);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    QXmlStreamReader reader(&file);  // strict, unlike our own
    QString outline;
    while (!reader.atEnd()) {
      reader.readNext();
      if (reader.isStartElement()) outline += (outline.endsWith(')') ? " " : "") + reader.name().toString() + '(';
      if (reader.isEndElement()) outline += ')';
    }
    EXPECT_FALSE(reader.hasError()) << reader.errorString().toStdString();
    return outline.replace("()", "").remove("erp_link(messages(").chopped(2);
  }

  QTemporaryDir folder_;
  QString path_ = folder_.filePath("message.xml");
  CMessages messages_;
  CIssueTracker issues_;
};

template <class T>
std::shared_ptr<T> Make(const char* version, EStatusCode status) {
  const auto message = std::make_shared<T>(SMessageContext{"vnb", version, {}, {}});
  message->Status.Code = status;
  return message;
}

TEST_F(Messages, ReadWhatAnEditorLeavesOfThem) {
  ASSERT_TRUE(
      Read("<?xml version='1.0' encoding='ISO-8859-1'?>\n"
           "<!DOCTYPE erp_link [<!ENTITY own 'replaced'>]>\n"
           "<erp_link version='6.0' xmlns:xsi='x' xsi:noNamespaceSchemaLocation='y'><messages><message_start_building>"
           "<id>\r\n  47<!-- split -->11<![CDATA[ ]]]]><![CDATA[>]]> &own; </id>"
           "<printer><name>M\xFCller &amp; Co</name></printer>"
           "<material><name>Clear</name><lot_number>7</lot_number></material>"
           "<platform><file>C:\\a.stl</file></platform>"
           "<response_channel><application><file>%HOME%/a b</file><arguments>-x 1</arguments></application>"
           "<web_service><url>http://erp</url></web_service><file>out.xml</file></response_channel>"
           "<custom_data><order no='1'/>two</custom_data>"
           "</message_start_building></messages></erp_link>"))
      << issues_.GetReport().toStdString();
  const auto& job = Get<CMessageStartBuilding>();
  EXPECT_STREQ(job.GetRTTI().name, "CMessageStartBuilding");
  EXPECT_EQ(job.Context.Folder, folder_.path());
  EXPECT_EQ(job.ID, "4711 ]]> &own;");  // the entity stays a text
  EXPECT_EQ(job.Printer, QString("Müller & Co"));
  EXPECT_EQ(job.Material.LotNumber, "7");
  EXPECT_EQ(job.Platform, "C:\\a.stl");
  EXPECT_EQ(job.ResponseChannel.Application, "%HOME%/a b");
  EXPECT_EQ(job.ResponseChannel.Arguments, "-x 1");
  EXPECT_EQ(job.ResponseChannel.URL, "http://erp");
  EXPECT_EQ(job.ResponseChannel.File, "out.xml");
  EXPECT_EQ(job.CustomData.simplified(), "<order no=\"1\" /> two");
}

TEST_F(Messages, SayWhyTheyCannotBeRead) {
  const auto withCustomData = [](const QByteArray& data) -> QByteArray {
    return "<message_resume_building><id/><custom_data>" + data + "</custom_data></message_resume_building>";
  };
  const QByteArray job = "<message_start_building><id>1</id></message_start_building>";
  const struct {
    const char* version;
    QByteArray content;
    const char* issue;
  } c_cases[] = {
      {"1.0", "", "Obsolete ERP-Link protocol version '1.0' found. [ObsoleteVersion]"},
      {" 6.0", "", "Unsupported ERP-Link protocol version ' 6.0' found. [UnsupportedVersion]"},
      {"6.1", "", "Unsupported ERP-Link protocol version '6.1' found. [UnsupportedVersion]"},
      {"6.0' x='", "", "The attribute 'x' found in node <erp_link> is unknown. [InvalidAttribute]"},
      {"6.0", "text", "The child node <> within node <messages> is unknown. [InvalidNode]"},
      {"6.0", "<message_start_building/>",
       "Mandatory child node <id> is missing within node <message_start_building>. [MissingNode]"},
      {"6.0", "<message_start_building a='1'/>",
       "The attribute 'a' found in node <message_start_building> is unknown. [InvalidAttribute]"},
      {"6.0", "<message_resume_building><id/><id/></message_resume_building>",
       "Multiple child nodes <id> within node <message_resume_building>. [InvalidNode]"},
      {"6.0", "<message_resume_building><id/><printer/></message_resume_building>",
       "The child node <printer> within node <message_resume_building> is unknown. [InvalidNode]"},
      {"6.0", withCustomData(QByteArray("<a>").repeated(1000) + QByteArray("</a>").repeated(1000)),
       "The node <custom_data> has more than 200 levels. [InvalidNode]"},
      {"6.0",
       withCustomData(QByteArray("<a>").repeated(199) + QByteArray("<b/>").repeated(50'000) +
                      QByteArray("</a>").repeated(199)),
       "The node <custom_data> has too many deeply nested nodes. [InvalidNode]"},
      {"6.0", withCustomData("<größe><a b='1' c='' b='2'/></größe>"),
       "The node <custom_data> holds a node with the same attribute twice. [InvalidNode]"},
      {"6.0", withCustomData("<×/>"), "The node <custom_data> holds a node whose name is invalid. [InvalidNode]"},
      {"6.0", withCustomData("<a b\xFF='1'/>"),
       "The node <custom_data> holds an attribute whose name is invalid. [InvalidNode]"},
      {"5.0", job, "Mandatory child node <file> is missing within node <message_start_building>. [MissingNode]"},
      {"6.0", "<message_building_updated><id/><status><code>Finished</code></status></message_building_updated>",
       "The status code 'Finished' is unknown. [InvalidValue]"},
      {"6.0", "<message_start_scanning><id/></message_start_scanning>",
       "Neither child node 'left_ear' nor 'right_ear' exists within node 'message_start_scanning'. [MissingNode]"},
      {"5.0", "<message_start_modelling/>",
       "The child node <message_start_modelling> within node <messages> is unknown. [InvalidNode]"},
      {"5.0",
       "<message_resume_designing><id/><left_ear><faceplate><file/></faceplate></left_ear></message_resume_designing>",
       "The child node <faceplate> within node <left_ear> is unknown. [InvalidNode]"},
      {"2.0",
       "<message_resume_modelling><id/><file/><left_ear><faceplate><file/></faceplate></left_ear>"
       "</message_resume_modelling>",
       "Mandatory child node <model> is missing within node <left_ear>. [MissingNode]"},
  };
  for (const auto& [version, content, issue] : c_cases) {
    EXPECT_FALSE(Read(version, content)) << issue;
    EXPECT_EQ(issues_.GetErrors().value(0), issue);
    EXPECT_EQ(issues_.GetErrors().value(1), "The file '" + path_ + "' could not be parsed. [InvalidMessages]");
    EXPECT_TRUE(messages_.empty());
  }
  EXPECT_TRUE(Read("5.1", job));
  EXPECT_TRUE(Read("6.0", ""));

  EXPECT_FALSE(Read("<ERP_link/>"));
  EXPECT_EQ(issues_.GetErrors().value(0),
            "The file '" + path_ + "' could not be parsed. The node <erp_link> does not exist. [NoERPLinkNode]");
  EXPECT_FALSE(Read(QByteArray((64 << 20) + 1, ' ')));
  EXPECT_EQ(issues_.GetErrors().value(0),
            "The file '" + path_ + "' could not be read (It is larger than 64 MB). [NoXMLFile]");
}

TEST_F(Messages, HoldWhatTheStatusAndVersionAskFor) {
  const auto building = [](const char* version, EStatusCode status) {
    const auto message = Make<CMessageBuildingUpdated>(version, status);
    message->Models = {"a", "b"};
    message->SeparateComponent = message->ReportCSV = message->ReportPDF = "f";
    return message;
  };
  const auto designing = [](const char* version, EStatusCode status) {
    const auto message = Make<CMessageDesigningUpdated>(version, status);
    SDesigningUpdatedEar& ear = message->RightEar.emplace();
    ear.Properties["p"] = {EPropertyType::Custom, "p", "1"};
    ear.Properties["q"] = {EPropertyType::System, "q", {}};
    ear.SeparateComponent = ear.CanalCenterLine = "f";
    message->Pdf3DFile = "f";
    message->CustomData = "text";
    return message;
  };
  const auto scanning = Make<CMessageScanningUpdated>("6.0", EStatusCode::Finished);
  scanning->LeftEar.emplace();
  const struct {
    std::shared_ptr<CMessage> message;
    const char* outline;
  } c_cases[] = {
      {building("6.0", EStatusCode::Opened), "message_building_updated(id status(code))"},
      {building("6.0", EStatusCode::Saved), "message_building_updated(id file status(code))"},
      {building("5.3", EStatusCode::Finished),
       "message_building_updated(id printer(name) file models(model(file) model(file)) platform(file) "
       "separate_component(file) status(code))"},
      {building("6.0", EStatusCode::Finished),
       "message_building_updated(id printer(name) material(name lot_number) file models(model(file) model(file)) "
       "platform(file) separate_component(file) report_csv(file) report_pdf(file) status(code))"},
      {building("6.0", EStatusCode::Unknown), ""},
      {designing("6.0", EStatusCode::Closed), "message_designing_updated(id status(code) custom_data)"},
      {designing("6.0", EStatusCode::Finished),
       "message_designing_updated(id file comment(content) right_ear(template(type file) properties(property(type name "
       "value) property(type name)) model(file) separate_component(file) canal_center_line(file)) pdf_3d(file) "
       "status(code) custom_data)"},
      {designing("2.0", EStatusCode::Finished),
       "message_modelling_updated(id file comment(content) right_ear(template(type file) properties(property(type name "
       "value) property(type name)) model(file) faceplate(file)) status(code) custom_data)"},
      {scanning, "message_scanning_updated(id scanner(name) left_ear(scan(file)) status(code))"},
      {Make<CMessageViewingUpdated>("6.0", EStatusCode::Saved), "message_viewing_updated(id file status(code))"},
  };
  for (const auto& [message, outline] : c_cases) EXPECT_EQ(Write(message), outline);

  // Who reads a message without a comment keeps the one there is.
  ASSERT_TRUE(
      Read("6.0", "<message_designing_updated><id/><status><code>saved</code></status></message_designing_updated>"));
  EXPECT_EQ(Write(messages_[0]), "message_designing_updated(id file status(code))");
}

TEST_F(Messages, ComeBackAsTheyWereWritten) {
  const auto message = Make<CMessageBuildingUpdated>("6.0", EStatusCode::Failed);
  message->ID = "<4711> & \"ä\"";
  message->Status.Errors = {"one\r\ntwo ]]> three", QString("no") + QChar(1) + "thing"};
  message->Status.Warnings = {" w "};
  message->CustomData = "<a><b>1 &amp; 2</b></a>";
  ASSERT_NE(Write(message), "");
  ASSERT_TRUE(ReadMessageFile(path_, messages_, issues_));
  const auto& read = Get<CMessageBuildingUpdated>();
  EXPECT_EQ(read.ID, message->ID);
  EXPECT_EQ(read.Status.Code, EStatusCode::Failed);
  EXPECT_EQ(read.Status.Errors, QStringList({"one\r\ntwo ]]> three", "nothing"}));
  EXPECT_EQ(read.Status.Warnings, message->Status.Warnings);
  EXPECT_EQ(read.CustomData.simplified(), "<a> <b>1 &amp; 2</b> </a>");

  message->CustomData = "order 1 &amp; 2";
  ASSERT_NE(Write(message), "");
  messages_.clear();
  ASSERT_TRUE(ReadMessageFile(path_, messages_, issues_));
  EXPECT_EQ(Get<CMessageBuildingUpdated>().CustomData, message->CustomData);

  message->CustomData = "<a>";
  EXPECT_EQ(Write(message), "");
  EXPECT_EQ(Write(std::make_shared<CMessageStartViewing>(message->Context)), "");
  EXPECT_EQ(issues_.GetErrors().value(0), "Not implemented [CMessageStartViewing::Write]. [InternalError]");
  EXPECT_FALSE(WriteMessageFile(path_, {message, Make<CMessageBuildingUpdated>("5.2", EStatusCode::Opened)}, issues_));
  EXPECT_EQ(issues_.GetErrors().value(0), "Inconsistent version information. [InternalError]");
}

TEST(ProtocolVersion, IsComparedByName) {
  const struct {
    const char *version, *other;
    bool isAtLeast;
  } c_cases[] = {{"5.0", "5.0", true},  {"5.0.1", "5.0", true}, {"2.0", "5.0", false}, {"6.0", "1.0", true},
                 {"1.1", "2.0", false}, {"7.0", "5.0", false},  {"5.0", "7.0", false}};
  for (const auto& [version, other, isAtLeast] : c_cases) EXPECT_EQ(IsVersionAtLeast(version, other), isAtLeast);
}

TEST(IssueTracker, Reports) {
  CIssueTracker issues;
  issues.AddWarning(EIssueKind::InvalidMessages, "odd");
  EXPECT_FALSE(issues.HasErrors());
  issues.AddIssue(EIssueKind::MissingValue, "none");
  issues.AddIssues(EIssueKind::ForwardedError, {"done [MissingValue]"});
  EXPECT_EQ(issues.GetReport(),
            "Here are the error details:\n- none [MissingValue]\n- done [MissingValue]\n"
            "\nHere are the warnings:\n- odd [InvalidMessages]\n");
  EXPECT_EQ(IssueKindToText(EIssueKind::ResponseChannelFailed), "ResponseChannelFailed");
  for (const int kind : {23, 100, -1}) EXPECT_EQ(IssueKindToText(EIssueKind(kind)), "Unknown");
}

}  // namespace
