#include "builder/erplink/Transport.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QThread>
#include <set>

#include "builder/erplink/Checks.h"
#include "tests/support/HttpServer.h"

using namespace ERPLink;

namespace {

const char c_job[] =
    "<erp_link version='6.0'><messages><message_resume_building><id>1</id></message_resume_building></messages>"
    "</erp_link>";

QString ReadFile(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

/// With a user folder of its own, which has a blank in its name.
class Transport : public testing::Test {
 protected:
  Transport() { qputenv("XDG_DATA_HOME", folder_.filePath("the data").toUtf8()); }
  ~Transport() override { qputenv("XDG_DATA_HOME", oldFolder_); }

  bool Send(const SResponseChannel& channel, const QString& sender = {}, bool mayDeliver = false) {
    const auto message = std::make_shared<CMessageBuildingUpdated>(SMessageContext{"vnb", "6.0", {}, sender});
    message->ID = "4711";
    message->Status.Code = EStatusCode::Opened;
    issues_.Clear();
    return SendMessages(
        channel, {message},
        [&](const SLocalDelivery& local, const QString& computer) {
          asked_ = local.command + local.file + " for " + computer;
          return mayDeliver;
        },
        issues_);
  }
  QStringList GetReplies() const {
    return QDir(folder_.filePath("the data/Quelb/VNBuilder/vns_erp_link")).entryList(QDir::Files);
  }

  const QByteArray oldFolder_ = qgetenv("XDG_DATA_HOME");
  QTemporaryDir folder_;
  CIssueTracker issues_;
  QString asked_;
};

TEST_F(Transport, GivesEachReplyAFileOfItsOwn) {
  std::set<QString> paths;
  for (int i = 0; i < 50; ++i) paths.insert(MakeReplyFilePath());
  EXPECT_EQ(paths.size(), 50);
  EXPECT_TRUE(QRegularExpression("/messages_\\d{4}_\\d\\d_\\d\\d_\\d{10}\\.xml$").match(*paths.begin()).hasMatch());
  EXPECT_EQ(QFile::permissions(QFileInfo(*paths.begin()).path()) & (QFile::ReadGroup | QFile::ReadOther), 0);
}

TEST_F(Transport, StartsProgramsWithoutAShell) {
  const QString script = folder_.filePath("a script;.sh"), output = folder_.filePath("output");
  QFile file(script);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write(
      "#!/bin/sh\nfor a; do echo \"[$a]\"; done > \"$1.part\"; cat \"$4\" >> \"$1.part\"; mv \"$1.part\" \"$1\"");
  file.close();
  file.setPermissions(QFile::ReadOwner | QFile::ExeOwner);

  const QString arguments = output + " \"two words\" ;$(touch)";
  ASSERT_TRUE(Send({script, arguments, {}, folder_.filePath("copy")})) << issues_.GetReport().toStdString();
  for (int i = 0; i < 500 && !QFile::exists(output); ++i) QThread::msleep(10);
  ASSERT_EQ(GetReplies().size(), 1);  // the program may not have read it yet
  const QString reply = folder_.filePath("the data/Quelb/VNBuilder/vns_erp_link/" + GetReplies()[0]);
  EXPECT_EQ(ReadFile(output), "[" + output + "]\n[two words]\n[;$(touch)]\n[" + reply + "]\n" + ReadFile(reply));
  EXPECT_EQ(ReadFile(folder_.filePath("copy")), ReadFile(reply));

  EXPECT_FALSE(Send({folder_.filePath("none"), {}, {}, folder_.filePath("never")}));
  EXPECT_TRUE(issues_.GetReport().contains("none' could not be started.")) << issues_.GetReport().toStdString();
  EXPECT_FALSE(QFile::exists(folder_.filePath("never")));
}

TEST_F(Transport, AsksBeforeAStrangerStartsAProgramOrWritesAFile) {
  const QString profile = folder_.filePath(".profile");
  EXPECT_FALSE(Send({.File = folder_.filePath("replies/../.profile")}, "erp.lab"));
  EXPECT_EQ(asked_, profile + " for erp.lab");
  EXPECT_FALSE(QFile::exists(profile));
  EXPECT_TRUE(Send({.File = profile}, "erp.lab", true));
  EXPECT_TRUE(QFile::exists(profile));

  EXPECT_FALSE(Send({"/bin/true", "-c x", {}, {}}, "erp.lab"));
  EXPECT_EQ(asked_, "/bin/true -c x for erp.lab");
  EXPECT_TRUE(issues_.HasErrors());
  EXPECT_TRUE(Send({"/bin/true", {}, {}, {}}, "erp.lab", true));
  asked_.clear();
  EXPECT_TRUE(Send({"/bin/true", {}, {}, {}}));
  EXPECT_EQ(asked_, "");

  const CHttpServer server([](const std::string& request) -> std::string {
    if (request.starts_with("GET /moved")) return "HTTP/1.1 302 Found\r\nLocation: /\r\nContent-Length: 0\r\n\r\n";
    return "HTTP/1.1 200 OK\r\n\r\n" + std::string(c_job);
  });
  const auto getSender = [&](const QString& url) {
    QString path;
    CMessages messages;
    EXPECT_TRUE(ReceiveMessages(url, path, messages, issues_)) << issues_.GetReport().toStdString();
    return messages.empty() ? "?" : messages[0]->Context.Sender;
  };
  EXPECT_EQ(getSender(server.GetUrl("moved")), "");
  EXPECT_EQ(getSender(server.GetUrl("").replace("127.0.0.1", "0.0.0.0")), "0.0.0.0");  // by name another computer
}

TEST_F(Transport, KeepsRepliesThatNobodyTook) {
  std::string request;
  const CHttpServer server([&](const std::string& received) -> std::string {
    request = received;
    return received.starts_with("POST /full") ? "HTTP/1.1 500 Disk full\r\n\r\n" : "HTTP/1.1 204 Thanks\r\n\r\n";
  });
  EXPECT_TRUE(Send({{}, "unused", {}, {}}));  // wants no answer
  EXPECT_TRUE(Send({{}, {}, server.GetUrl("jobs"), {}}));
  EXPECT_NE(request.find("Content-Type: application/xml; charset=utf-8\r\n"), std::string::npos);
  EXPECT_NE(request.find("<id>4711</id>"), std::string::npos);
  EXPECT_EQ(GetReplies().size(), 0);

  const struct {
    SResponseChannel channel;
    QString reason;
  } c_failures[] = {
      {{{}, {}, server.GetUrl("full"), folder_.filePath("never")}, "(500) Disk full"},
      {{{}, {}, "http://127.0.0.1:1/", {}}, "could not be sent to 'http://127.0.0.1:1/'. (7)"},
      {{{}, {}, {}, folder_.filePath("none/out.xml")}, "could not be appended to"},
      {{{}, {}, {}, "Q:\\out.xml"}, "'Q:\\out.xml' is on 'Q:'"},
      {{{}, {}, {}, QString("%a").repeated(500'000)}, "%a%a...' is too long."},
      {{"Q:\\erp.exe", {}, {}, {}}, "'Q:\\erp.exe' is on 'Q:'"},
  };
  int count = 0;
  for (const auto& [channel, reason] : c_failures) {
    EXPECT_FALSE(Send(channel));
    EXPECT_TRUE(issues_.GetReport().contains(reason)) << issues_.GetReport().toStdString();
    EXPECT_EQ(GetReplies().size(), ++count);
  }
  EXPECT_FALSE(QFile::exists(folder_.filePath("never")));
}

TEST(Sources, OfCommandLinesBecomeAbsolute) {
  qputenv("ERP_TEST", "/srv/jobs");
  EXPECT_EQ(MakeAbsoluteSource("%ERP_TEST%/1.xml"), "/srv/jobs/1.xml");
  EXPECT_EQ(MakeAbsoluteSource("./1.xml"), QDir::current().filePath("1.xml"));
  EXPECT_EQ(MakeAbsoluteSource("http://erp/%ERP_TEST%"), "http://erp/%ERP_TEST%");
}

TEST(Checks, KnowWindowsPaths) {
  qputenv("ERP_TEST", "D:\\jobs");
  const struct {
    const char *path, *expanded;
    bool isHere;
  } c_cases[] = {{"", "", true},
                 {"/tmp\\a b\\4711.vnb", "/tmp/a b/4711.vnb", true},
                 {"%ERP_TEST%\\1.vnb", "D:/jobs/1.vnb", false},
                 {"\\\\no-server\\share\\1.vnb", "/no-server/share/1.vnb", false},
                 {"\\\\tmp\\no-share\\1.vnb", "/tmp/no-share/1.vnb", false},
                 {"\\\\usr\\share\\new\\1.vnb", "/usr/share/new/1.vnb", true},
                 {"//tmp/1.vnb", "/tmp/1.vnb", true}};
  for (const auto& [path, expanded, isHere] : c_cases) {
    CIssueTracker issues;
    EXPECT_EQ(ExpandEnvironment(path), expanded);
    EXPECT_EQ(CheckPath(path, issues), isHere) << path;
    EXPECT_EQ(issues.HasErrors(), !isHere);
  }
}

}  // namespace
