#pragma once

#include <QString>
#include <functional>
#include <optional>

#include "builder/reactivemfc/Dialog.h"
#include "foundation/base/Help.h"

namespace ReactiveMFC {

struct SErrorReportingOptions {
  enum class EMode { ThisRun = 0, EarlierRun = 1 };

  EMode Mode = EMode::ThisRun;  // when the crash happened
  bool QuitApplication = true;  // the program does not go on after the report
  QString ProductName, Version;
  std::optional<EHelpTopic> HelpContextId;
  std::function<QString()> HelpFilePath;  // empty while no manual is installed
  QString Service;                        // see `OptionStore::GetServiceAddress`
};

/// Asks whether a crash is to be reported. `DoModal` is true for "Send an error report".
class CErrorReportingDialog : public CDialog {
 public:
  explicit CErrorReportingDialog(const SErrorReportingOptions& options);
};

}  // namespace ReactiveMFC
