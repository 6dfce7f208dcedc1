#pragma once

#include <QByteArray>
#include <QString>
#include <chrono>
#include <map>
#include <string>
#include <vector>

#include "foundation/base/Exception.h"

namespace Network::Http {

using Headers = std::map<std::string, std::string>;  // names of replies in lower case

/// One field of a form; with a file name it is sent as a file.
struct SFormData {
  std::string name, fileName, contentType;
  QByteArray bytes;
};

struct SReply {
  int status = 0;
  Headers headers;
  QByteArray body;
  QString url;  // after redirects
};

/// Code below 100: libcurl's, no reply came. Else the HTTP status, with its reason as text.
struct CException : CbException {
  CException(const QString& text, int errorCode) : CbException(text), code(errorCode) {}
  bool IsStatus() const { return code >= 100; }

  int code;
};

/// Whether the address names this computer, so that plain http passes no network.
bool IsLoopback(const QString& url);

// Blocking, from any thread. The time-out covers the whole request. Every status outside 2xx throws, so that an error
// page is never taken for content. Certificates are verified; at most 5 redirects, never from https to http; replies
// above 64 MB are refused.
SReply Get(const QString& url, const Headers& headers, std::chrono::milliseconds timeout);
SReply Post(const QString& url, const QByteArray& body, const Headers& headers, std::chrono::milliseconds timeout);
SReply Post(const QString& url, const std::vector<SFormData>& form, const Headers& headers,
            std::chrono::milliseconds timeout);

}  // namespace Network::Http
