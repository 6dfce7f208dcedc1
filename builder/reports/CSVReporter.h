#pragma once

#include "builder/reports/ReportStamp.h"

class CPlatform;

/// Lists the models on a platform's layers, one row each, for spreadsheets and the laboratory's own programs.
class CCSVReporter {
 public:
  explicit CCSVReporter(const CPlatform& platform, SReportStamp stamp = {});

  /// Throws when a layer names a model that the platform lacks, or when the file cannot be written; an old file stays.
  void Write(const QString& path) const;

 private:
  const CPlatform& platform_;
  SReportStamp stamp_;
};
