#include "builder/erplink/Transport.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <QUrl>
#include <pugixml.hpp>
#include <sstream>
#include <thread>

#include "builder/erplink/Checks.h"
#include "builder/erplink/MessageDocument.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Http.h"
#include "foundation/base/Text.h"

namespace Http = Network::Http;
using namespace std::chrono_literals;

namespace ERPLink {
namespace {

constexpr qint64 c_largestFile = 64 << 20;
constexpr std::chrono::milliseconds c_timeout = 5s;
/// For a started program. An export reports "saved", "finished" and "closed" in a row, and they should arrive so.
constexpr std::chrono::milliseconds c_headStart = 100ms;
constexpr const char* c_contentType = "application/xml; charset=utf-8";

/// Names the computer that a message came from when nothing protected it on its way.
/// @param finalUrl after redirects
QString GetUnprotectedSender(const QString& url, const QString& finalUrl) {
  if (url.startsWith("https:")) return {};  // its redirects are protected as well
  for (const QString& address : {url, finalUrl}) {
    const QString host = QUrl(address).host();
    if (!Http::IsLoopback(address)) return host.isEmpty() ? address : host;
  }
  return {};
}

}  // namespace

bool IsURL(const QString& source) { return source.startsWith("https:") || source.startsWith("http:"); }

QString MakeAbsoluteSource(const QString& source) {
  if (IsURL(source)) return source;
  // Only its value tells whether a variable at the start is a whole path.
  return QDir::cleanPath(QFileInfo(KvFileSystem::InterpretEnvironment(source)).absoluteFilePath());
}

QString MakeReplyFilePath() {
  const QString folder = KvFileSystem::GetSpecialFolder(KvFileSystem::ESpecialFolder::UserData) + "vns_erp_link/";
  QDir().mkpath(folder);
  QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  for (QDateTime time = QDateTime::currentDateTime();; time = time.addMSecs(1)) {
    const QString path = folder + time.toString("'messages_'yyyy_MM_dd_HHmmss'0'zzz'.xml'");
    // When the folder cannot be written, whoever writes the file says so.
    if (QFile(path).open(QIODevice::WriteOnly | QIODevice::NewOnly) || !QFileInfo::exists(path)) return path;
  }
}

// --- In ---

bool DownloadMessages(const QString& url, QString& path, QString& sender, CIssueTracker& issues) {
  const auto fail = [&](const QString& reason) {
    return issues.AddIssue(EIssueKind::ResponseChannelFailed,
                           Text("The messages could not be fetched from '%s'. %s", url, reason));
  };
  try {
    const Http::SReply reply = Http::Get(url, {{"Accept", c_contentType}}, c_timeout);
    sender = GetUnprotectedSender(url, reply.url);
    path = MakeReplyFilePath();
    KvFileSystem::ReplaceFile(path, reply.body);
    return true;
  } catch (const CbExceptionStream& e) {
    return fail(Text("The temporary file '%s' could not be stored. %s", path, e.GetText()));
  } catch (const Http::CException& e) {
    return fail(Text("(%d) %s", e.code, e.GetText()));
  } catch (const std::exception&) {
    return fail("Unexpected exception raised.");
  }
}

bool ReadMessageFile(const QString& path, CMessages& messages, CIssueTracker& issues) {
  issues.Clear();
  const auto addUnreadable = [&](const QString& reason) {
    return issues.AddIssue(EIssueKind::NoXMLFile, Text("The file '%s' could not be read (%s).", path, reason));
  };
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return addUnreadable(file.errorString());
  const QByteArray bytes = file.read(c_largestFile + 1);
  if (bytes.size() > c_largestFile) return addUnreadable("It is larger than 64 MB");

  pugi::xml_document document;
  const pugi::xml_parse_result result = document.load_buffer(bytes.constData(), size_t(bytes.size()));
  if (!result) return addUnreadable(result.description());
  const pugi::xml_node root = document.child("erp_link");
  if (!root) {
    return issues.AddIssue(EIssueKind::NoERPLinkNode,
                           Text("The file '%s' could not be parsed. The node <erp_link> does not exist.", path));
  }
  CMessages read;
  if (!ReadDocument(root, read, issues)) {
    return issues.AddIssue(EIssueKind::InvalidMessages, Text("The file '%s' could not be parsed.", path));
  }
  for (const auto& message : read) {
    message->Context.Folder = QFileInfo(path).path();
    messages.push_back(message);
  }
  return true;
}

bool ReceiveMessages(const QString& source, QString& path, CMessages& messages, CIssueTracker& issues) {
  QString sender;
  if (!IsURL(source)) {
    path = KvFileSystem::InterpretEnvironment(source);
  } else if (!DownloadMessages(source, path, sender, issues)) {
    return false;
  }
  CMessages received;
  if (!ReadMessageFile(path, received, issues)) return false;
  for (const auto& message : received) {
    message->Context.Sender = sender;
    messages.push_back(message);
  }
  return true;
}

// --- Out ---

bool WriteMessageFile(const QString& path, const CMessages& messages, CIssueTracker& issues) {
  issues.Clear();
  pugi::xml_document document;
  const QString notWritten = Text("The file '%s' could not be written.", path);
  if (!WriteDocument(document.append_child("erp_link"), messages, issues)) {
    return issues.AddIssue(EIssueKind::NoXMLFile, notWritten);
  }
  std::ostringstream stream;
  document.save(stream, "\t");
  try {
    KvFileSystem::ReplaceFile(path, QByteArray::fromStdString(stream.str()));
  } catch (const CbExceptionStream& e) {
    return issues.AddIssue(EIssueKind::NoXMLFile, notWritten + ' ' + e.GetText());
  }
  return true;
}

bool StartApplication(const QString& program, const QStringList& arguments, const QString& folder,
                      CIssueTracker& issues) {
  QProcess process;
  // A name alone is looked for as in a terminal; the new folder changes nothing.
  process.setProgram(program.contains('/') ? QFileInfo(program).absoluteFilePath() : program);
  process.setArguments(arguments);
  process.setWorkingDirectory(folder);
  if (!process.startDetached()) {
    return issues.AddIssue(EIssueKind::ResponseChannelFailed,
                           Text("The application '%s' could not be started. %s", program, process.errorString()));
  }
  std::this_thread::sleep_for(c_headStart);
  return true;
}

bool PostMessageFile(const QString& path, const QString& url, CIssueTracker& issues) {
  const auto fail = [&](const QString& reason) {
    return issues.AddIssue(EIssueKind::ResponseChannelFailed,
                           Text("The messages could not be sent to '%s'. %s", url, reason));
  };
  QFile file(path);
  const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  if (bytes.isEmpty() || bytes.size() != file.size()) {
    return fail(Text("The temporary file '%s' could not be loaded.", path));
  }
  try {
    Http::Post(url, bytes, {{"Content-Type", c_contentType}}, c_timeout);
    return true;
  } catch (const Http::CException& e) {
    return fail(Text("(%d) %s", e.code, e.GetText()));
  } catch (const std::exception&) {
    return fail("Unexpected exception raised.");
  }
}

bool SendMessages(const SResponseChannel& channel, const CMessages& messages, const CMayDeliver& mayDeliver,
                  CIssueTracker& issues) {
  if (channel.IsEmpty()) return true;
  const QString path = MakeReplyFilePath();
  if (!WriteMessageFile(path, messages, issues)) {
    QFile::remove(path);
    return false;
  }
  if (!CheckPath(channel.Application, issues) || !CheckPath(channel.File, issues)) return false;
  const QString program = ExpandEnvironment(channel.Application);
  const QString target = QFileInfo(KvFileSystem::FromForeign(channel.File)).absoluteFilePath();
  const QString sender = messages.empty() ? QString() : messages.front()->Context.Sender;
  // The arguments tell what an interpreter would do.
  const SLocalDelivery local{.command = program.isEmpty() ? QString() : (program + ' ' + channel.Arguments).trimmed(),
                             .file = target};
  if (!sender.isEmpty() && !(program.isEmpty() && target.isEmpty()) && !mayDeliver(local, sender)) {
    return issues.AddIssue(EIssueKind::ResponseChannelFailed,
                           Text("The messages were not delivered, because you did not allow it to '%s'.", sender));
  }

  if (!channel.Application.isEmpty()) {
    const QStringList arguments = QProcess::splitCommand(channel.Arguments) << path;
    if (!StartApplication(program, arguments, QFileInfo(path).path(), issues)) return false;
  }
  if (!channel.URL.isEmpty() && !PostMessageFile(path, channel.URL, issues)) return false;
  if (!channel.File.isEmpty()) {
    try {
      KvFileSystem::AppendFile(path, target);
    } catch (const CbExceptionStream& e) {
      return issues.AddIssue(EIssueKind::ResponseChannelFailed,
                             Text("The messages could not be appended to '%s'. %s", target, e.GetText()));
    }
  }
  // A program may still have to read it.
  if (channel.Application.isEmpty()) QFile::remove(path);
  return true;
}

}  // namespace ERPLink
