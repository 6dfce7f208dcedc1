#pragma once

#include "builder/reactivemfc/Dialog.h"
#include "builder/state/Job.h"

/// Asks for a job of the ERP link: the file of its message, or its identifier. Confirmed at once, the reference is
/// empty.
class COpenJobDialog : public ReactiveMFC::CDialog {
 public:
  COpenJobDialog();

  const CJob& GetJob() const { return job_.GetRootState(); }

 private:
  CStateManager<CJob>& job_;
};
