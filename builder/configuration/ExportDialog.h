#pragma once

#include "builder/documents/ExportOptions.h"
#include "builder/reactivemfc/Dialog.h"

/// What is written when a platform is exported, and where.
///
///     CExportDialog dialog(*document.MakeExportOptions());
///     if (dialog.DoModal()) document.Export(dialog.GetEditedState());
class CExportDialog : public CDialog {
 public:
  explicit CExportDialog(const CExportOptions&);

  const CExportOptions& GetEditedState() const { return options_.GetRootState(); }
  bool IsValid() const override;

 private:
  CStateManager<CExportOptions>& options_;
};
