#pragma once

#include "builder/reactivemfc/Dialog.h"
#include "builder/shell/UpdateData.h"
#include "foundation/base/ApplicationSettings.h"

namespace vns {

/// Shows which versions are newer than the running one, with links to their setups. It downloads nothing by itself.
class CUpdateDialogImpl : public ReactiveMFC::CDialog {
 public:
  /// Asks the installation's web service, for up to 10 seconds, and shows the dialog or says why not.
  static void CheckForUpdates(QWidget* parent);
  /// @param service see `OptionStore::GetServiceAddress`
  static void RunUpdateCheck(QWidget* parent, const ::Settings::SProductInformation&, const QString& service);

  CUpdateDialogImpl(const ::Settings::SProductInformation&, const Dto::SUpdateDataProduct&);
};

}  // namespace vns
