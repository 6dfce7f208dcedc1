#pragma once

#include <QString>
#include <QStringList>
#include <cstdint>
#include <vector>

namespace ERPLink {

enum class EIssueKind : int32_t {
  None,
  ForwardedError,  ///< its text was formatted by another tracker
  InternalError,
  ExternalError,
  InvalidMessages,
  NoXMLFile,
  NoERPLinkNode,
  ObsoleteVersion,
  UnsupportedVersion,
  InvalidName,
  InvalidType,
  InvalidValue,
  InvalidNode,
  InvalidAttribute,
  InvalidPath,
  InvalidShape,
  InvalidScanner,
  InvalidPrinter,
  MissingValue,
  MissingNode,
  MissingAttribute,
  ExecutionFailed,
  ResponseChannelFailed
};
/// "Unknown" for other values.
QString IssueKindToText(EIssueKind);

/// Collects what goes wrong while one message is received or sent. Nothing in the ERP link throws: functions return
/// false and leave the reason here.
class CIssueTracker {
 public:
  /// Returns false, for the caller to return it.
  bool AddIssue(EIssueKind, const QString& text);
  void AddWarning(EIssueKind, const QString& text);
  void AddIssues(EIssueKind, const QStringList& texts);
  void AddWarnings(EIssueKind, const QStringList& texts);
  void Clear();

  bool HasErrors() const { return !errors_.empty(); }
  QStringList GetErrors() const;  ///< "text [Kind]"
  QStringList GetWarnings() const;
  QString GetReport() const;  ///< all of them, for the operator

 private:
  struct SIssue {
    EIssueKind kind;
    QString text;
  };
  static QStringList Format(const std::vector<SIssue>&);

  std::vector<SIssue> errors_, warnings_;
};

}  // namespace ERPLink
