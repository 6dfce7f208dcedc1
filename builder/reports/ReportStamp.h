#pragma once

#include <QDateTime>

#include "foundation/base/ComputerInformation.h"

/// Who made a report, where and when.
struct SReportStamp {
  QString user = KvComputerInformation::GetCurrentUserDisplayName();
  QString computer = KvComputerInformation::GetName();
  QDateTime time = QDateTime::currentDateTime();

  QString GetTimeText() const { return QLocale::c().toString(time, "dd MMM yyyy HH:mm:ss"); }
};
