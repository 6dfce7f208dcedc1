#pragma once

#include <QByteArray>
#include <memory>

#include "builder/documents/VNBDocumentContext.h"

class CExportOptions;
class CVNBDocumentTemplate;

/// One open platform document. Its platform lives in the state, its files are named by its context. For a job of the
/// ERP link it tells the ERP system what becomes of it.
///
/// `CVNBDocumentTemplate` makes and owns the documents. All that can fail tells the operator why and returns false.
class CVNBDocument {
 public:
  CVNBDocument(CVNBDocumentTemplate& owner, CVNBDocumentContext context)
      : owner_(owner), context_(std::move(context)) {}
  CVNBDocument(const CVNBDocument&) = delete;

  CVNBDocumentContext& GetContext() { return context_; }
  const CVNBDocumentContext& GetContext() const { return context_; }

  bool IsModified() const;
  /// Whether it came from a file, or was saved to one. Before that `Save` asks before it replaces a file.
  bool HasFile() const { return hasFile_; }

  /// Saves to the file that the context names. Asks first when somebody else has changed that file meanwhile. A
  /// file that is not its own yet must end in ".vnb".
  bool Save();
  /// From now on the document is this file. It is replaced without a question: the file dialog has asked already.
  /// Its title gives the document a new id, and a platform that was named after the old one is renamed.
  bool SaveAs(const QString& path);

  /// What the settings say about an export, for the export dialog or `Export`.
  std::unique_ptr<CExportOptions> MakeExportOptions() const;
  /// Exports and then, as the options say, saves and closes the document, which no longer exists then. The two choices
  /// are remembered for the next time, except for a job, which has both on at first.
  bool Export(const CExportOptions&);

  /// Asks the operator what becomes of unsaved changes. False: the document has to stay open.
  bool CanClose();
  /// Brings it to the front, and into the panes at once unless an action is running.
  void Show();
  /// Closes without a question. The document no longer exists afterwards.
  void Close();

 private:
  friend class CVNBDocumentTemplate;
  bool isJob() const { return context_.GetOrigin() == CVNBDocumentContext::EOrigin::ERPLinkJob; }
  /// Tells the ERP system, if the document is its job.
  void report(ERPLink::EStatusCode, const CExportOptions&);
  void report(ERPLink::EStatusCode);
  /// Goes on as that job. What the job does not name stays as it is.
  void resume(CVNBDocumentContext& job);
  /// Tells one content of a document file from another, without trusting the clocks of network drives. Empty when there
  /// is no file.
  static QByteArray readFingerprint(const QString& path);
  bool isChangedByOthers() const;
  bool mayReplace(const QString& path) const;
  bool saveTo(const QString& path);

  CVNBDocumentTemplate& owner_;
  CVNBDocumentContext context_;
  bool hasFile_ = false;
  QByteArray fingerprint_;  // of the file as it was loaded or saved
};
