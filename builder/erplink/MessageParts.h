#pragma once

#include <QString>
#include <cstdint>

namespace ERPLink {

/// How far a building job is. The texts of the protocol are the names in lower case.
enum class EStatusCode : uint32_t { Unknown, Opened, Saved, Finished, Closed, Failed };

/// Where a message comes from: each one carries it.
struct SMessageContext {
  QString ApplicationId;  ///< "vns" in documents that were read, "vnb" in those written here
  QString Version;        ///< of the protocol
  QString Folder;         ///< of the file; empty for a message made in memory
};

/// How the sender of a job wants to hear of it. All empty: not at all.
struct SResponseChannel {
  QString Application, Arguments;  ///< a program to start, with its command line
  QString URL;                     ///< a web service
  QString File;                    ///< a file to append to
};

}  // namespace ERPLink
