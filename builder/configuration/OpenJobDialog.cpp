#include "builder/configuration/OpenJobDialog.h"

#include "builder/reactivemfc/BrowseCtrl.h"
#include "builder/reactivemfc/Form.h"

using namespace ReactiveMFC;

COpenJobDialog::COpenJobDialog()
    : CDialog({.Caption = "Open Job",
               .HelpId = EHelpTopic::OpenJob,
               .Size = {240, 0},
               .ResizeMode = EResize::Width,
               .TakesScans = true}),
      job_(EditCopy("VNBuilder.OpenJob", CJob())) {
  CForm form(this, job_);
  form.Add("Select a modeling job to open:",
           new CBrowseCtrl({.Filters = {{"ERP-Link Files", "*.xml"}, {"All Files", "*.*"}}}), &CJob::Reference,
           &CJob::SetReference, &CJob::ReferenceValidation);
  form.AddButtons(MakeButtons("Open"));
}
