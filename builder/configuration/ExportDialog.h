#pragma once

#include "builder/documents/ExportOptions.h"
#include "builder/reactivemfc/PropertySheet.h"

/// What is written when a platform is exported, and where.
///
///     CExportDialog dialog(*document.MakeExportOptions());
///     if (dialog.DoModal()) document.Export(dialog.GetEditedState());
class CExportDialog : public ReactiveMFC::CStateSheet<CExportOptions> {
 public:
  explicit CExportDialog(const CExportOptions&);
};
