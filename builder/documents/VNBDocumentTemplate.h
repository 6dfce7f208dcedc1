#pragma once

#include <memory>
#include <vector>

#include "builder/documents/VNBDocument.h"
#include "foundation/base/Signal.h"

/// Makes, finds and owns the open documents. The main window keeps its tabs by the signals; else nobody listens.
///
///     CVNBDocumentContext context;
///     context.AttachState(State()->Preferences);
///     context.GetJobData().DocumentFile = path;
///     DocumentTemplate().OpenDocument(context);
class CVNBDocumentTemplate {
 public:
  CVNBDocumentTemplate() = default;
  CVNBDocumentTemplate(const CVNBDocumentTemplate&) = delete;

  CbSignalT<CVNBDocument&> Opened;     ///< a new or loaded document
  CbSignalT<CVNBDocument&> Activated;  ///< is to come to the front; after `Opened`, too
  CbSignalT<CVNBDocument&> Closed;     ///< is destroyed after the call; its platform is gone already

  /// A new platform as the context's job data say; what they leave empty comes from the preferences. Null on failure:
  /// the job data then say why, and the operator has been told unless a job asked.
  CVNBDocument* CreateDocument(CVNBDocumentContext&);
  /// Opens the document file that the context names. One that is open already is activated, and goes on as
  /// the job that asks for it, unless it belongs to another job.
  CVNBDocument* OpenDocument(CVNBDocumentContext&);

  /// For the sheet "New platform": the platform as `CreateDocument` would make it, in no state yet. Fills the id, the
  /// name, printer, material and lot number of the context's job data, which the sheet's answers then replace. Null
  /// when the printer or material is unknown; the operator has been told.
  std::unique_ptr<CPlatform> PreparePlatform(CVNBDocumentContext&) const;

  /// In the order in which they were opened.
  std::vector<CVNBDocument*> GetOpenDocuments() const;
  CVNBDocument* FindDocumentOfPlatform(const QUuid&) const;
  CVNBDocument* FindDocumentOfFile(const QString& path) const;
  /// Asks for each modified document; stops and returns false when one has to stay open.
  bool CloseAll();

 private:
  friend class CVNBDocument;
  CVNBDocument& add(const CVNBDocumentContext&, const QUuid& platform, bool hasFile);
  void remove(CVNBDocument&);

  std::vector<std::unique_ptr<CVNBDocument>> documents_;
};

/// The one template of the application, made on first use.
CVNBDocumentTemplate& DocumentTemplate();
