#pragma once

#include <QString>
#include <QStringList>
#include <cstdint>
#include <map>
#include <optional>

/// What messages are made of. Paths and texts stand here as the message gives them.
namespace ERPLink {

/// How far a job is.
enum class EStatusCode : uint32_t { Unknown, Opened, Saved, Finished, Closed, Failed };
enum class EPropertyType : uint32_t { System, Custom };
enum class ETemplateType : uint32_t { Predefined, User };
/// What becomes of the text that is there already.
enum class ETextMode : uint32_t { Replace, Prepend, Append, Keep };

/// Where a message comes from: each one carries it.
struct SMessageContext {
  QString ApplicationId;  ///< "vns" in documents that were read, "vnb" in those written here
  QString Version;        ///< of the protocol
  QString Folder;         ///< of the file; empty for a message made in memory
  /// The computer that sent it when anybody on the way could have changed it. Programs and reply files that such a
  /// message names are started and written only when the operator agrees.
  QString Sender;
};

/// How the sender of a job wants to hear of it.
struct SResponseChannel {
  QString Application, Arguments;  ///< a program to start, and what it gets before the file with the reply
  QString URL;                     ///< a web service
  QString File;                    ///< a file to append to

  bool IsEmpty() const { return Application.isEmpty() && URL.isEmpty() && File.isEmpty(); }
  bool operator==(const SResponseChannel&) const = default;
};

struct SMaterial {
  QString Name, LotNumber;
};

struct SStatus {
  EStatusCode Code = EStatusCode::Unknown;
  QStringList Errors, Warnings;
};

struct STemplate {
  ETemplateType Type = ETemplateType::User;
  QString File;
};

struct STextWithMode {
  ETextMode Mode = ETextMode::Replace;
  QString Content;
};

struct SConfiguration {
  QString Name, Value;
};
using CConfigurations = std::map<QString, SConfiguration>;  ///< by name

struct SProperty {
  EPropertyType Type = EPropertyType::System;
  QString Name;
  std::optional<QString> Value;
};
using CProperties = std::map<QString, SProperty>;  ///< by name

}  // namespace ERPLink
