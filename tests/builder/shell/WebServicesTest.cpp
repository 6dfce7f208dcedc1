// The update check and the error reports, against a service on this computer.

#include <gmock/gmock.h>

#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLabel>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTextBrowser>
#include <QTimer>
#include <functional>
#include <mutex>

#include "builder/reactivemfc/ErrorReporting.h"
#include "builder/reactivemfc/ProductVersion.h"
#include "builder/shell/UpdateDialogImpl.h"
#include "builder/state/ApplicationSettings.h"
#include "foundation/base/Exception.h"
#include "foundation/base/FileSystem.h"
#include "tests/support/HttpServer.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;
using testing::HasSubstr;
using testing::Not;

namespace {

class WebServices : public WidgetTest {
 protected:
  WebServices() {
    Settings::SetApplicationSettings(std::make_shared<CApplicationSettings>());
    qputenv("XDG_DATA_HOME", folder_.path().toUtf8());
  }
  ~WebServices() override { qputenv("XDG_DATA_HOME", oldFolder_); }

  /// All that the dialogs of the work say. Each is left by this button, or else by "OK".
  static std::string Watch(const std::function<void()>& work, const QString& button = {}) {
    QString said;
    QTimer timer;
    timer.callOnTimeout([&] {
      const QWidget* const dialog = QApplication::activeModalWidget();
      if (!dialog) return;
      said += dialog->windowTitle() + '|';
      for (const QLabel* const label : dialog->findChildren<QLabel*>()) said += label->text() + '|';
      for (const QTextBrowser* const text : dialog->findChildren<QTextBrowser*>()) said += text->toPlainText() + '|';
      for (const QString& text : {button, QString("OK"), QString("&OK")}) {
        if (auto* const found = text.isEmpty() ? nullptr : Find<QPushButton>(*dialog, text)) return found->click();
      }
      ADD_FAILURE() << "no such button: " << said.toStdString();
      QApplication::activeModalWidget()->close();
    });
    timer.start(1);
    work();
    return said.toStdString();
  }
  void SetReply(const std::string& status, const std::string& body = {}) {
    const std::lock_guard lock(mutex_);
    reply_ = "HTTP/1.1 " + status + "\r\n\r\n" + body;
  }
  std::string TakeRequest() {
    const std::lock_guard lock(mutex_);
    return std::exchange(request_, {});
  }
  QString GetService() const { return server_.GetUrl(""); }

  static QString LeaveDump(const QString& name) {
    const QString path = QFileInfo(GetCrashDumpPaths().Mini).dir().filePath(name);
    KvFileSystem::ReplaceFile(path, "content of " + name.toUtf8());
    return path;
  }
  static std::string ListDumps() {
    return QFileInfo(GetCrashDumpPaths().Mini).dir().entryList(QDir::Files).join(' ').toStdString();
  }

 private:
  const QByteArray oldFolder_ = qgetenv("XDG_DATA_HOME");
  const QTemporaryDir folder_{QDir::tempPath() + "/a \"quoted\\ name"};
  std::mutex mutex_;
  std::string request_, reply_;
  const CHttpServer server_{[this](const std::string& request) {
    const std::lock_guard lock(mutex_);
    request_ = request;
    return reply_;
  }};
};

}  // namespace

TEST_F(WebServices, OfferWhatIsNewer) {
  const char c_unreachable[] = "No connection to server";
  const struct {
    const char *status, *body;
    std::vector<const char*> shown, hidden;
  } cases[] = {
      {"200 OK",
       R"({"versions": [{"version": "6.0", "newest": "6.0.5", "download": "https://a/5"}, {"version": "6.1",
           "newest": "6.1.2", "download": "https://a/2", "bundle": "https://a/b", "changelog": "https://a/c"}]})",
       {"Available update:|Vantrel Builder 6.0.5|", "a/5\">Download product setup",
        "Newest available version:|Vantrel Builder 6.1.2|", "a/b\">Download bundle setup", "a/c\">Download changelog"},
       {"a/2", "latest version"}},
      {"200 OK",
       R"({"versions": [{"version": "7.0", "newest": "7.0.9"}, {"version": "10.0", "newest": "10.0.1"},
           {"version": "5.3", "newest": "5.3.9"}]})",
       {"10.0.1"},
       {"7.0.9", "Available update:", "Download"}},
      {"200 OK",
       R"({"versions": [{"version": "6.0", "newest": "6.0.10", "download": "http://a/10", "bundle": "file:///bin/sh",
           "changelog": "mailto:a@b"}]})",
       {"6.0.10", "a/10\">Download product setup"},
       {"file:", "mailto:"}},
      {"200 OK",
       R"({"versions": [{"version": "6.0", "newest": "6.0.4"}]})",
       {"This is the latest version."},
       {"Available update:"}},
      {"200 OK", R"({"versions": []})", {"Vantrel Builder 6.0.4 is the latest version."}, {}},
      {"500 Sorry", R"({"versions": []})", {c_unreachable}, {}},
      {"200 OK", R"({"error": "later"})", {c_unreachable}, {}},
      {"200 OK", "<html>", {c_unreachable}, {}},
  };
  for (const auto& [status, body, shown, hidden] : cases) {
    SetReply(status, body);
    const std::string said =
        Watch([&] { vns::CUpdateDialogImpl::RunUpdateCheck(nullptr, GetProduct(), GetService()); });
    for (const char* text : shown) EXPECT_THAT(said, HasSubstr(text));
    for (const char* text : hidden) EXPECT_THAT(said, Not(HasSubstr(text)));
    EXPECT_THAT(TakeRequest(), testing::StartsWith("GET /api.php?/v1/versions/check/VNB/6.0 "));
  }
  EXPECT_THAT(Watch([] { vns::CUpdateDialogImpl::RunUpdateCheck(nullptr, GetProduct(), {}); }),
              HasSubstr(c_unreachable));
}

TEST(UpdateData, RefusesWhatIsTooDeepOrTooLarge) {
  const auto read = [](const QByteArray& extra) {
    Dto::SUpdateDataProduct::Read(R"({"extra": )" + extra + R"(, "versions": []})");
  };
  const auto nest = [](int depth) -> QByteArray { return QByteArray(depth, '[') + QByteArray(depth, ']'); };
  EXPECT_NO_THROW(read(nest(5)));
  EXPECT_THROW(read(nest(30'000)), CbException);
  EXPECT_THROW(read('"' + QByteArray(100'000, 'a') + '"'), CbException);
}

TEST(UpdateData, IsWrittenAsItIsRead) {
  const QByteArray json =
      R"({"product":"VNB","versions":[{"version":"6.0","newest":"6.0.5","download":"","bundle":"b"}]})";
  EXPECT_EQ(Dto::SUpdateDataProduct::Read(json).Write(), json);
}

TEST_F(WebServices, GetACrashReportOnlyAfterAYes) {
  const auto report = [&](const char* button, const QString& service) {
    return Watch([&] { ShowErrorReportingDialog({.Service = service}, LeaveDump("VNBuilder.exe.1.dmp")); }, button);
  };
  EXPECT_THAT(report("Quit application", GetService()), HasSubstr("An unexpected error occurred..."));
  EXPECT_EQ(TakeRequest(), "");
  EXPECT_EQ(ListDumps(), "VNBuilder_minidump.dmp");

  SetReply("200 OK");
  EXPECT_THAT(report("Send an error report", GetService()), HasSubstr("successfully sent"));
  EXPECT_THAT(TakeRequest(), testing::ContainsRegex("^POST /hearing/submit_report.php .*User-Agent: vantrel_builder.*"
                                                    "name=\"report\".*Unhandled Exception.*"
                                                    "name=\"minidump\".*content of VNBuilder.exe.1.dmp"));
  QFile written(GetCrashDumpPaths().Mini + ".json");
  ASSERT_TRUE(written.open(QIODevice::ReadOnly));
  const QJsonObject json = QJsonDocument::fromJson(written.readAll()).object();
  EXPECT_EQ(json["dump_mini"]["path"].toString(), GetCrashDumpPaths().Mini);
  EXPECT_GT(json["memory information"]["physical memory total (MB)"].toInt(), 0);
  EXPECT_FALSE(json.contains("dump_full"));

  SetReply("500 Sorry");
  EXPECT_THAT(report("Send an error report", GetService()), HasSubstr("could not be sent.\n\nDetails: 500 - Sorry|"));
  for (const char* nowhere : {"http://127.0.0.1:1/", ""}) {
    EXPECT_THAT(report("Send an error report", nowhere), HasSubstr("could not be sent.|"));
  }
}

TEST_F(WebServices, AreOfferedOneLeftOverDumpAtEachStart) {
  const auto start = [&](const char* button) {
    return Watch([&] { ReportPendingCrashDumps({.Service = GetService()}); }, button);
  };
  const auto beingOffered = KvFileSystem::OpenExclusively(LeaveDump("VNBuilder.exe.1.dmp"), QIODevice::ReadWrite);
  LeaveDump("VNBuilder.exe.2.dmp");
  LeaveDump("VNBuilder.exe.3.dmp");
  EXPECT_THAT(start("Ignore"), HasSubstr("did not close correctly last time..."));
  EXPECT_EQ(TakeRequest(), "");
  SetReply("200 OK");
  start("Send an error report");
  EXPECT_THAT(TakeRequest(), testing::ContainsRegex("Unhandled crash .WER.*content of VNBuilder.exe.3.dmp"));
  EXPECT_EQ(start("Ignore"), "");
  EXPECT_EQ(ListDumps(), "VNBuilder.exe.1.dmp VNBuilder.exe.3.dmp.json");
}
