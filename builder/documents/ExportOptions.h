#pragma once

#include <map>

#include "builder/framework/StateClass.h"
#include "builder/framework/Validation.h"

/// What is written when a platform is exported, and where. The export dialog edits one of these; `CVNBDocument` fills
/// it from the settings.
///
/// The validations follow from the values in each update cycle: an error forbids the export, a warning tells that a
/// file will be replaced. What is switched off is valid.
class CExportOptions : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<bool> ExportPlatform{this, true};
  CStateAtom<QString> PlatformPath{this};
  CStateAtom<bool> SplitComponents{this, false};  ///< all but the models gets a file of their own
  CStateAtom<QString> SeparateComponentPath{this};
  CStateAtom<QString> MovedModelsFolderPath{this};
  CStateAtom<bool> GenerateReportCSV{this, false};
  CStateAtom<QString> ReportCSVPath{this};
  CStateAtom<bool> GenerateReportPDF{this, false};
  CStateAtom<QString> ReportPDFPath{this};
  CStateAtom<bool> OpenReportPDF{this, false};
  CStateAtom<bool> SaveDocument{this, false};
  CStateAtom<QString> DocumentPath{this};
  CStateAtom<QString> OpenDocumentPath{this};  ///< the document's own file, which it replaces without a question
  CStateAtom<bool> CloseDocument{this, false};
  CStateAtom<std::map<QString, QString>> PublicMatchings{this};  ///< what placeholders stand for in the reports
  CStateAtom<CStateValidation> PlatformPathValidation{this};
  CStateAtom<CStateValidation> SeparateComponentPathValidation{this};
  CStateAtom<CStateValidation> MovedModelsFolderPathValidation{this};
  CStateAtom<CStateValidation> ReportCSVPathValidation{this};
  CStateAtom<CStateValidation> ReportPDFPathValidation{this};
  CStateAtom<CStateValidation> DocumentPathValidation{this};

  /// Something is to be written, and no path has an error.
  bool IsValid() const;

 protected:
  bool UpdateDerived() override;
};
