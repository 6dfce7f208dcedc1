#pragma once

#include <QStringList>
#include <QUuid>
#include <map>

#include "builder/erplink/MessageParts.h"

class CMaterial;
class CPlatform;
class CPreferences;
class CPrinter;

/// What a document knows beside its platform: who asked for it, what a job wants, and how its files are called.
///
/// The settings name a folder and a pattern for each kind of file. What fills the pattern comes from file names, jobs
/// and the operator; it never leads out of that folder.
///
///     CVNBDocumentContext context;
///     context.AttachState(State()->Preferences);
///     context.SetID("4711");
///     context.GetFilePath(CVNBDocumentContext::EFile::Platform);  // ".../Platforms/4711.stl"
class CVNBDocumentContext {
 public:
  enum class EOrigin : uint32_t { Operator, BuildTask, ERPLinkJob };
  enum class EFile : uint32_t { Document, Platform, SeparateComponent, ReportCSV, ReportPDF, Message };
  enum class EPlaceholder : uint32_t { ID };

  /// What a job asks for. Empty texts leave the choice to the settings; the operator's and a build task's answers stand
  /// here, too.
  struct SJobData {
    QString ID, Name, Printer, Material, LotNumber;
    QString DocumentFile, PlatformFile, SeparateComponentFile, ReportCSVFile, ReportPDFFile;
    QByteArray CustomData;
    QStringList Errors, Warnings;  ///< why no document came of it is said here
    bool HasNoLotNumber = false;   ///< the operator has deleted the material's
  };

  /// To be called first: the settings that all names follow. They are kept by reference, the date is today's from now
  /// on.
  void AttachState(const CPreferences&);
  const CPreferences& GetRootState() const { return *preferences_; }

  EOrigin GetOrigin() const { return origin_; }
  void SetOrigin(EOrigin origin) { origin_ = origin; }
  SJobData& GetJobData() { return jobData_; }
  const SJobData& GetJobData() const { return jobData_; }
  ERPLink::EStatusCode& GetERPLinkStatus() { return status_; }
  ERPLink::SMessageContext& GetMessageContext() { return messageContext_; }
  ERPLink::SResponseChannel& GetResponseChannel() { return responseChannel_; }

  /// Null before the document has a platform, and after that is closed.
  const CPlatform* GetPlatform() const;
  const QUuid& GetPlatformUUID() const { return platform_; }
  void SetPlatformUUID(const QUuid& platform) { platform_ = platform; }

  /// The id of the platform, which all its files have in their names. A job's id goes before a numbered one.
  const QString& GetID() const { return jobData_.ID; }
  void SetID(const QString& id) { jobData_.ID = id; }
  /// Takes the next number of the platform counter unless there is an id. When the counter fails, the operator is told,
  /// and the id is the time.
  void EnsureID();
  /// False while it has no value.
  bool GetPlaceholderText(EPlaceholder, QString& text) const;

  /// Where a file of the document is, or will be written. The extension follows from the kind.
  QString GetFilePath(EFile) const;
  QString GetFileFolder(EFile) const;  ///< with its final "/"
  QString GetFileTitle(EFile) const;
  /// The folder for the models that were printed.
  QString GetMovedModelsFolder() const;
  /// The file is this one, whatever the settings say; its title tells the id.
  void SetFilePath(EFile, const QString& path);

  /// Fills the pattern of the preferences. False when no name results.
  bool MakePlatformName(const CPrinter&, const CMaterial&, QString& name) const;
  /// The platform's name when its document becomes that file: renewed if it is what the pattern gave for the present id
  /// and the file tells another one. There must be a platform.
  QString GetPlatformNameForFile(const QString& documentPath) const;
  /// What placeholders stand for in the exported reports.
  std::map<QString, QString> GetPublicMatchings() const;

 private:
  using Texts = std::map<QString, QString>;

  Texts getValues(const CPrinter*, const CMaterial*) const;
  QString getGivenPath(EFile) const;

  const CPreferences* preferences_ = nullptr;
  QUuid platform_;
  EOrigin origin_ = EOrigin::Operator;
  ERPLink::EStatusCode status_ = ERPLink::EStatusCode::Unknown;
  SJobData jobData_;
  ERPLink::SMessageContext messageContext_;
  ERPLink::SResponseChannel responseChannel_;
  QString messageFile_;
  Texts dates_;
};
