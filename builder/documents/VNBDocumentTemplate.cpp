#include "builder/documents/VNBDocumentTemplate.h"

#include <QFileInfo>

#include "builder/actions/Describe.h"
#include "builder/actions/PlatformActions.h"
#include "builder/documents/BuildingJobs.h"
#include "builder/documents/ExportOptions.h"
#include "builder/state/VNBStateManager.h"

using EFile = CVNBDocumentContext::EFile;
using EOrigin = CVNBDocumentContext::EOrigin;

namespace {

/// Says why no document came of the context. Whoever receives a job shows its errors, so the operator reads them once.
std::nullptr_t Fail(CVNBDocumentContext& context, const QString& error, const QString& text) {
  context.GetJobData().Errors.append(error);
  if (context.GetOrigin() == EOrigin::ERPLinkJob) {
    SendBuildingFailed(context);
  } else {
    ShowError(text);
  }
  return nullptr;
}
std::nullptr_t Fail(CVNBDocumentContext& context, const QString& error) { return Fail(context, error, error); }

/// QFileInfo alone takes any two files that do not exist for the same one.
bool IsSameFile(const QString& a, const QString& b) {
  const QFileInfo first(a), second(b);
  return first.exists() ? first == second : first.absoluteFilePath() == second.absoluteFilePath();
}

}  // namespace

CVNBDocumentTemplate& DocumentTemplate() {
  State();  // outlives the documents
  static CVNBDocumentTemplate instance;
  return instance;
}

std::unique_ptr<CPlatform> CVNBDocumentTemplate::PreparePlatform(CVNBDocumentContext& context) const {
  const CPreferences& preferences = context.GetRootState();
  CVNBDocumentContext::SJobData& job = context.GetJobData();
  if (job.Printer.isEmpty()) job.Printer = preferences.DefaultPrinter;
  // The operator sees and may change it before anything is made.
  if (job.Printer.isEmpty() && context.GetOrigin() == EOrigin::Operator && !preferences.Printers.empty()) {
    job.Printer = preferences.Printers[0].Name;
  }
  const CPrinter* printer = preferences.FindPrinter(job.Printer);
  if (!printer) return Fail(context, Text("Unknown printer '%s'.", job.Printer));
  if (job.Material.isEmpty()) job.Material = printer->DefaultMaterial;
  const CMaterial* material = preferences.FindMaterial(job.Material);
  if (!material) return Fail(context, Text("Unknown material '%s'.", job.Material));
  if (job.LotNumber.isEmpty() && !job.HasNoLotNumber) job.LotNumber = material->LotNumber;
  context.EnsureID();
  if (job.Name.isEmpty() && !context.MakePlatformName(*printer, *material, job.Name)) job.Name = job.ID;

  auto platform = std::make_unique<CPlatform>();
  platform->SetName(job.Name);
  platform->SetPrinter(*printer);
  platform->Material = *material;
  platform->Material.LotNumber = job.LotNumber;
  return platform;
}

CVNBDocument* CVNBDocumentTemplate::CreateDocument(CVNBDocumentContext& context) {
  if (!PreparePlatform(context)) return nullptr;
  const CVNBDocumentContext::SJobData& job = context.GetJobData();
  const SPlatformResult created =
      State().Execute(CNewPlatformAction{job.Name, job.Printer, job.Material, job.LotNumber});
  if (!created.ok) return Fail(context, Text("Could not create new platform '%s'.", job.Name));
  // There is nothing to lose yet.
  State().Modify([&](CVNBState& state) {
    CPlatform& platform = *state.FindPlatform(created.platform);
    platform.Material.LotNumber = job.LotNumber;  // also an empty one
    platform.BringUpToDate();
    platform.MarkSaved();
  });
  CVNBDocument& document = add(context, created.platform, false);
  context = document.GetContext();
  return &document;
}

CVNBDocument* CVNBDocumentTemplate::OpenDocument(CVNBDocumentContext& context) {
  const QString path = context.GetFilePath(EFile::Document);
  if (CVNBDocument* document = FindDocumentOfFile(path)) {
    if (context.GetOrigin() == EOrigin::ERPLinkJob) {
      // Its label and its files have that id, and the ERP system waits for it.
      if (const QString& id = document->GetContext().GetID(); document->isJob() && id != context.GetID()) {
        return Fail(context, Text("The document is open for the job '%s'.", id));
      }
      document->resume(context);
    }
    context = document->GetContext();
    Activated.Emit(*document);
    return document;
  }

  const QByteArray fingerprint = CVNBDocument::readFingerprint(path);  // first, so that no change is missed
  const SPlatformResult loaded = State().Execute(CLoadPlatformAction{path, true});
  if (!loaded.ok) {
    return Fail(context, loaded.message,
                Text("The document could not be loaded from:\n\n%s\n\n%s", path, loaded.message));
  }
  context.SetPlatformUUID(loaded.platform);  // its printer and material help to find the id in the title
  context.SetFilePath(EFile::Document, path);
  CVNBDocument& document = add(context, loaded.platform, true);
  document.fingerprint_ = fingerprint;
  context = document.GetContext();
  return &document;
}

CVNBDocument& CVNBDocumentTemplate::add(const CVNBDocumentContext& context, const QUuid& platform, bool hasFile) {
  CVNBDocument& document = *documents_.emplace_back(std::make_unique<CVNBDocument>(*this, context));
  document.context_.SetPlatformUUID(platform);
  document.hasFile_ = hasFile;
  Opened.Emit(document);
  Activated.Emit(document);
  document.report(ERPLink::EStatusCode::Opened);
  return document;
}

void CVNBDocumentTemplate::remove(CVNBDocument& document) {
  const auto place = std::ranges::find(documents_, &document, &std::unique_ptr<CVNBDocument>::get);
  const std::unique_ptr<CVNBDocument> removed = std::move(*place);
  documents_.erase(place);
  Closed.Emit(document);
}

std::vector<CVNBDocument*> CVNBDocumentTemplate::GetOpenDocuments() const {
  std::vector<CVNBDocument*> documents;
  for (const auto& document : documents_) documents.push_back(document.get());
  return documents;
}

CVNBDocument* CVNBDocumentTemplate::FindDocumentOfPlatform(const QUuid& platform) const {
  for (const auto& document : documents_) {
    if (document->GetContext().GetPlatformUUID() == platform) return document.get();
  }
  return nullptr;
}

CVNBDocument* CVNBDocumentTemplate::FindDocumentOfFile(const QString& path) const {
  for (const auto& document : documents_) {
    if (document->HasFile() && IsSameFile(document->GetContext().GetFilePath(EFile::Document), path)) {
      return document.get();
    }
  }
  return nullptr;
}

bool CVNBDocumentTemplate::CloseAll() {
  const std::vector<CVNBDocument*> documents = GetOpenDocuments();
  for (CVNBDocument* document : documents) {
    if (!document->CanClose()) return false;
  }
  for (CVNBDocument* document : documents) document->Close();
  return true;
}
