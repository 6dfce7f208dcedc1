#include "builder/documents/VNBDocumentContext.h"

#include <QDateTime>
#include <QThread>
#include <QUrl>

#include "builder/erplink/Transport.h"
#include "builder/framework/Operator.h"
#include "builder/framework/PlaceholderPattern.h"
#include "builder/state/DataDirectory.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Exception.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Text.h"

namespace Settings = VNB::FileAndDirectorySettings;
namespace Messages = VNB::ERPLinkSettings::MessageHandling::IncomingMessages;

namespace {

using EFile = CVNBDocumentContext::EFile;
using Texts = std::map<QString, QString>;

/// Where the settings tell about a kind of file.
struct SFileKind {
  const char* extension;
  const vns::CPropletKey<QString>& pattern;
  const vns::CPropletKey<QString>& location;
  const vns::CPropletKey<bool>* usesLocationOfPlatforms = nullptr;
};

const SFileKind& GetKind(EFile file) {
  static const SFileKind c_kinds[] = {
      {"vnb", Settings::Documents::FileTitlePattern, Settings::Documents::Location},
      {"stl", Settings::Platforms::FileTitlePattern, Settings::Platforms::Location},
      {"stl", Settings::SeparateComponents::FileTitlePattern, Settings::SeparateComponents::Location,
       &Settings::SeparateComponents::UseLocationOfPlatforms},
      {"csv", Settings::ReportCSVs::FileTitlePattern, Settings::ReportCSVs::Location,
       &Settings::ReportCSVs::UseLocationOfPlatforms},
      {"pdf", Settings::ReportPDFs::FileTitlePattern, Settings::ReportPDFs::Location,
       &Settings::ReportPDFs::UseLocationOfPlatforms},
      {"xml", Messages::FileTitlePattern, Messages::Location}};
  return c_kinds[static_cast<size_t>(file)];
}

const vns::KvPropletData& GetSettings(const CPreferences& preferences, EFile file) {
  if (file == EFile::Message) return preferences.ERPLinkSettings;
  return preferences.FileAndDirectorySettings;
}

/// With its final "/". Without a setting files go to the user's documents.
QString MakeFolder(const QString& location) {
  if (location.isEmpty()) return KvFileSystem::GetSpecialFolder(KvFileSystem::ESpecialFolder::Documents);
  const QString folder = ERPLink::IsURL(location) ? location : KvFileSystem::FromForeign(location);
  return folder.endsWith('/') ? folder : folder + '/';
}

/// A value as a part of a file name: it names neither another folder nor what cannot be typed.
QString MakeFileProof(QString value) {
  for (QChar& c : value) {
    if (c == '/' || c == '\\' || c.category() == QChar::Other_Control) c = '_';
  }
  value.replace("..", "__");
  return value.startsWith('.') ? '_' + value.mid(1) : value;
}

/// False when the pattern is not valid or names what has no value.
bool Expand(const CPreferences& preferences, const QString& pattern, const Texts& values, QString& text) {
  vns::CPlaceholderPattern compiled;
  return compiled.Compile(pattern, preferences.Placeholders.GetMatchPatterns()) && compiled.Expand(values, text);
}

/// Empty when the text is not of that pattern, or the pattern lacks that placeholder.
QString Match(const char* placeholder, const QString& pattern, const Texts& matchPatterns, const QString& text) {
  vns::CPlaceholderPattern compiled;
  Texts values;
  return compiled.Compile(pattern, matchPatterns) && compiled.Match(text, values) ? values[placeholder] : QString();
}

}  // namespace

void CVNBDocumentContext::AttachState(const CPreferences& preferences) {
  preferences_ = &preferences;
  dates_ = preferences.Placeholders.GetDateValues();
}

const CPlatform* CVNBDocumentContext::GetPlatform() const { return State()->FindPlatform(platform_); }

// --- Placeholders ---

void CVNBDocumentContext::EnsureID() {
  if (!jobData_.ID.isEmpty()) return;
  const QString path = GetPlatformCounterFilePath(State()->Registry.DataPath);
  try {
    jobData_.ID = QString::number(IncrementPlatformCounterFile(path));
  } catch (const CbException& failure) {
    jobData_.ID = QDateTime::currentDateTime().toString("yyyyMMdd-HHmmss-zzz");
    QThread::msleep(1);  // the next platform gets another time
    Operator().Ask(
        EIcon::Warning, "VNBuilder",
        Text("The platform counter could not be advanced in:\n\n%s\n\n%s\n\nSo that no id is given twice, this "
             "platform gets the id '%s'. The counter can be set in the preferences.",
             path, failure.GetText(), jobData_.ID));
  }
}

bool CVNBDocumentContext::GetPlaceholderText(EPlaceholder placeholder, QString& text) const {
  if (placeholder != EPlaceholder::ID || jobData_.ID.isEmpty()) return false;
  text = jobData_.ID;
  return true;
}

CVNBDocumentContext::Texts CVNBDocumentContext::getValues(const CPrinter* printer, const CMaterial* material) const {
  Texts values = dates_;
  values["id"] = jobData_.ID;
  if (printer) values["printer"] = printer->ID;
  if (material) values["material"] = material->ID;
  return values;
}

bool CVNBDocumentContext::MakePlatformName(const CPrinter& printer, const CMaterial& material, QString& name) const {
  return Expand(*preferences_, preferences_->PlatformNamePattern, getValues(&printer, &material), name) &&
         !name.isEmpty();
}

QString CVNBDocumentContext::GetPlatformNameForFile(const QString& documentPath) const {
  const CPlatform& platform = *GetPlatform();
  const auto makeName = [&](const CVNBDocumentContext& context) {
    QString name;
    return context.MakePlatformName(platform.Printer, platform.Material, name) ? name : context.GetID();
  };
  CVNBDocumentContext moved = *this;
  if (documentPath != GetFilePath(EFile::Document)) moved.SetFilePath(EFile::Document, documentPath);
  if (moved.GetID() == GetID()) return platform.Name;
  // A name with the date of another day is only told by matching.
  const Texts matchPatterns = preferences_->Placeholders.GetMatchPatterns();
  const bool isFromPattern = platform.Name == makeName(*this) ||
                             Match("id", preferences_->PlatformNamePattern, matchPatterns, platform.Name) == GetID();
  return isFromPattern ? makeName(moved) : platform.Name.Get();
}

std::map<QString, QString> CVNBDocumentContext::GetPublicMatchings() const {
  const CPlatform* platform = GetPlatform();
  Texts values = platform ? getValues(&platform->Printer, &platform->Material) : getValues(nullptr, nullptr);
  values["name"] = platform ? platform->Name.Get() : jobData_.Name;
  return values;
}

// --- Files ---

QString CVNBDocumentContext::getGivenPath(EFile file) const {
  const QString* const c_paths[] = {&jobData_.DocumentFile,  &jobData_.PlatformFile,  &jobData_.SeparateComponentFile,
                                    &jobData_.ReportCSVFile, &jobData_.ReportPDFFile, &messageFile_};
  const QString& path = *c_paths[static_cast<size_t>(file)];
  return path.isEmpty() || ERPLink::IsURL(path) ? path : KvFileSystem::FromForeign(path);
}

void CVNBDocumentContext::SetFilePath(EFile file, const QString& path) {
  QString* const c_paths[] = {&jobData_.DocumentFile,  &jobData_.PlatformFile,  &jobData_.SeparateComponentFile,
                              &jobData_.ReportCSVFile, &jobData_.ReportPDFFile, &messageFile_};
  *c_paths[static_cast<size_t>(file)] = path;
  // A job keeps the id by which the ERP system knows it.
  if (path.isEmpty() || (origin_ == EOrigin::ERPLinkJob && !jobData_.ID.isEmpty())) return;

  const QString title = GetFileTitle(file), pattern = GetSettings(*preferences_, file).Get(GetKind(file).pattern);
  const Texts general = preferences_->Placeholders.GetMatchPatterns();
  // Only who knows the printer can tell where the id begins in "{{printer}}{{id}}".
  Texts known = general;
  for (const auto& [name, value] : GetPublicMatchings()) {
    known.try_emplace(name, QRegularExpression::escape(MakeFileProof(value)));
  }
  const auto match = [&](const char* placeholder, const QString& textPattern, const QString& text) {
    const QString value = Match(placeholder, textPattern, known, text);
    return value.isEmpty() ? Match(placeholder, textPattern, general, text) : value;
  };
  QString id = match("id", pattern, title);
  // The title may hold the id only as a part of the platform's name.
  if (id.isEmpty()) id = match("id", preferences_->PlatformNamePattern, match("name", pattern, title));
  jobData_.ID = id.isEmpty() ? title : id;
}

QString CVNBDocumentContext::GetFileFolder(EFile file) const {
  const QString given = getGivenPath(file);
  if (!given.isEmpty()) return KvFileSystem::SplitPath(given).folder;
  const SFileKind& kind = GetKind(file);
  const vns::KvPropletData& settings = GetSettings(*preferences_, file);
  if (kind.usesLocationOfPlatforms && settings.Get(*kind.usesLocationOfPlatforms))
    return GetFileFolder(EFile::Platform);
  return MakeFolder(settings.Get(kind.location));
}

QString CVNBDocumentContext::GetFileTitle(EFile file) const {
  const QString given = getGivenPath(file);
  if (!given.isEmpty()) return KvFileSystem::SplitPath(given).title;
  Texts values = GetPublicMatchings();
  for (auto& [name, value] : values) value = MakeFileProof(value);
  QString title;
  // A pattern that says nothing would give all documents one name.
  const bool isExpanded =
      Expand(*preferences_, GetSettings(*preferences_, file).Get(GetKind(file).pattern), values, title);
  return isExpanded && !title.isEmpty() ? title : values["id"];
}

QString CVNBDocumentContext::GetFilePath(EFile file) const {
  const QString given = getGivenPath(file);
  if (!given.isEmpty()) return given;
  const QString folder = GetFileFolder(file), title = GetFileTitle(file);
  return folder + (ERPLink::IsURL(folder) ? QString(QUrl::toPercentEncoding(title)) : title) + '.' +
         GetKind(file).extension;
}

QString CVNBDocumentContext::GetMovedModelsFolder() const {
  const vns::KvPropletData& settings = preferences_->FileAndDirectorySettings;
  const bool usesPlatforms = settings.Get(Settings::MovedModels::UseFolderAtLocationOfPlatforms);
  return (usesPlatforms ? GetFileFolder(EFile::Platform) : MakeFolder(settings.Get(Settings::MovedModels::Location))) +
         GetFileTitle(EFile::Platform);
}
