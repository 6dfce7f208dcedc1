#pragma once

#include <functional>

#include "builder/erplink/IssueTracker.h"
#include "builder/erplink/Messages.h"

/// How messages come in and replies go out. Everything blocks: a web service for up to 5 seconds.
///
/// Replies and downloads are files in a folder that only the user can read. They stay there when they could not be
/// delivered.
namespace ERPLink {

/// What a reply would do on this computer. Either may be empty.
struct SLocalDelivery {
  QString command;  ///< the program that is started, with its arguments
  QString file;     ///< that the reply is appended to; the sender chooses a part of the reply's text
};
/// Whether that may be done for a message that anybody between us and the sender could have written.
using CMayDeliver = std::function<bool(const SLocalDelivery&, const QString& sender)>;

bool IsURL(const QString& source);
/// For command lines: a URL stays as it is.
QString MakeAbsoluteSource(const QString& source);

/// Reads the messages of a file or URL.
/// @param path then names the file: the source's own, or a downloaded copy, which the caller removes
bool ReceiveMessages(const QString& source, QString& path, CMessages&, CIssueTracker&);
/// Delivers the messages through everything that the channel names: first the program, then the web service, then the
/// file. The first failure ends it. An empty channel wants nothing, which is no failure.
bool SendMessages(const SResponseChannel&, const CMessages&, const CMayDeliver&, CIssueTracker&);

// --- The single steps ---

/// @param sender is set as in `SMessageContext`
bool DownloadMessages(const QString& url, QString& path, QString& sender, CIssueTracker&);
bool ReadMessageFile(const QString& path, CMessages&, CIssueTracker&);
bool WriteMessageFile(const QString& path, const CMessages&, CIssueTracker&);
/// Named after the current time. The file exists afterwards, empty, so that nobody else gets the same name.
QString MakeReplyFilePath();
/// Starts it without a shell and waits a moment, not for its end.
bool StartApplication(const QString& program, const QStringList& arguments, const QString& folder, CIssueTracker&);
bool PostMessageFile(const QString& path, const QString& url, CIssueTracker&);

}  // namespace ERPLink
