#include "builder/erplink/IssueTracker.h"

#include <iterator>

namespace ERPLink {

QString IssueKindToText(EIssueKind kind) {
  static constexpr const char* c_names[] = {"None",
                                            "ForwardedError",
                                            "InternalError",
                                            "ExternalError",
                                            "InvalidMessages",
                                            "NoXMLFile",
                                            "NoERPLinkNode",
                                            "ObsoleteVersion",
                                            "UnsupportedVersion",
                                            "InvalidName",
                                            "InvalidType",
                                            "InvalidValue",
                                            "InvalidNode",
                                            "InvalidAttribute",
                                            "InvalidPath",
                                            "InvalidShape",
                                            "InvalidScanner",
                                            "InvalidPrinter",
                                            "MissingValue",
                                            "MissingNode",
                                            "MissingAttribute",
                                            "ExecutionFailed",
                                            "ResponseChannelFailed"};
  const auto index = static_cast<uint32_t>(kind);
  return index < std::size(c_names) ? c_names[index] : "Unknown";
}

bool CIssueTracker::AddIssue(EIssueKind kind, const QString& text) {
  errors_.push_back({kind, text});
  return false;
}

void CIssueTracker::AddWarning(EIssueKind kind, const QString& text) { warnings_.push_back({kind, text}); }

void CIssueTracker::AddIssues(EIssueKind kind, const QStringList& texts) {
  for (const QString& text : texts) AddIssue(kind, text);
}

void CIssueTracker::AddWarnings(EIssueKind kind, const QStringList& texts) {
  for (const QString& text : texts) AddWarning(kind, text);
}

void CIssueTracker::Clear() {
  errors_.clear();
  warnings_.clear();
}

QStringList CIssueTracker::Format(const std::vector<SIssue>& issues) {
  QStringList texts;
  for (const auto& [kind, text] : issues) {
    const bool isFormatted = kind == EIssueKind::ForwardedError;
    texts.append(isFormatted ? text : text + " [" + IssueKindToText(kind) + ']');
  }
  return texts;
}

QStringList CIssueTracker::GetErrors() const { return Format(errors_); }
QStringList CIssueTracker::GetWarnings() const { return Format(warnings_); }

QString CIssueTracker::GetReport() const {
  QString report;
  const auto append = [&report](const char* heading, const QStringList& texts) {
    if (!texts.isEmpty()) report += heading;
    for (const QString& text : texts) report += "- " + text + '\n';
  };
  append("Here are the error details:\n", GetErrors());
  append("\nHere are the warnings:\n", GetWarnings());
  return report;
}

}  // namespace ERPLink
