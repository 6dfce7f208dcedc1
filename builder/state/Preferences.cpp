#include "builder/state/Preferences.h"

#include "builder/framework/FileSystemHelper.h"
#include "builder/framework/PlaceholderPattern.h"
#include "builder/state/Model.h"
#include "builder/state/NamedElements.h"
#include "foundation/base/FileSystem.h"

namespace {

/// For switches, which are always valid.
bool SetSwitch(CStateAtom<bool>& value, bool isOn, CStateAtom<CStateValidation>& validation) {
  validation = CStateValidation();
  value = isOn;
  return true;
}

/// The name that a reference has after a renaming: the fallback when it names nothing any more.
template <class T>
void UpdateReference(CStateAtom<QString>& reference, const QString& oldName, const QString& newName,
                     const CStateArray<T>& elements, const QString& fallback) {
  QString name = reference == oldName ? newName : reference.Get();
  if (!elements.Find(&T::Name, name)) name = fallback;
  if (reference != name) reference = name;
}

bool IsFileOfDirectory(const CPreferences& preferences, const CModelDirectory& directory, const QString& path) {
  const KvFileSystem::SPathParts parts = KvFileSystem::SplitPath(KvFileSystem::FromForeign(path));
  const QString folder = KvFileSystem::FromForeign(parts.folder);
  const QString location = KvFileSystem::FromForeign(directory.Location);
  // A placeholder stands for one folder only, so files in deeper folders do not belong to this directory.
  return location.count('/') == folder.count('/') && preferences.MatchesPlaceholderPattern(location, folder) &&
         preferences.MatchesPlaceholderPattern(directory.FileTitlePattern, parts.title);
}

}  // namespace

CPreferences::CPreferences(CStateClass* owner) : CStateClass(owner) { GetOrAddMaterial(GetDefaultMaterialName()); }

// --- Finding, adding, removing ---

const CPrinter* CPreferences::FindPrinter(const QString& name) const { return Printers.Find(&CPrinter::Name, name); }
CPrinter* CPreferences::FindPrinter(const QString& name) { return Printers.Find(&CPrinter::Name, name); }

const CMaterial* CPreferences::FindMaterial(const QString& name) const {
  return Materials.Find(&CMaterial::Name, name);
}
CMaterial* CPreferences::FindMaterial(const QString& name) { return Materials.Find(&CMaterial::Name, name); }

const CBuildTemplate* CPreferences::FindBuildTemplate(const QString& name) const {
  return BuildTemplates.Find(&CBuildTemplate::Name, name);
}
CBuildTemplate* CPreferences::FindBuildTemplate(const QString& name) {
  return BuildTemplates.Find(&CBuildTemplate::Name, name);
}

const CPredefinedPrinterCompany* CPreferences::FindPredefinedPrinterCompany(const QString& name) const {
  return PredefinedPrinterCompanies.Find(&CPredefinedPrinterCompany::Name, name);
}
CPredefinedPrinterCompany* CPreferences::FindPredefinedPrinterCompany(const QString& name) {
  return PredefinedPrinterCompanies.Find(&CPredefinedPrinterCompany::Name, name);
}

const CModelDirectory* CPreferences::FindModelDirectory(const QUuid& uuid) const {
  return ModelDirectories.Find(&CModelDirectory::UUID, uuid);
}
CModelDirectory* CPreferences::FindModelDirectory(const QUuid& uuid) {
  return ModelDirectories.Find(&CModelDirectory::UUID, uuid);
}

CPrinter& CPreferences::GetOrAddPrinter(const QString& name) { return GetOrAddNamed(Printers, name); }
CMaterial& CPreferences::GetOrAddMaterial(const QString& name) { return GetOrAddNamed(Materials, name); }
CBuildTemplate& CPreferences::GetOrAddBuildTemplate(const QString& name) { return GetOrAddNamed(BuildTemplates, name); }
CPredefinedPrinterCompany& CPreferences::GetOrAddPredefinedPrinterCompany(const QString& name) {
  return GetOrAddNamed(PredefinedPrinterCompanies, name);
}

CModelDirectory& CPreferences::GetOrAddModelDirectory(const QString& location, const QString& fileTitlePattern,
                                                      const QString& modelPreset) {
  for (CModelDirectory& directory : ModelDirectories) {
    if (directory.Location == location && directory.FileTitlePattern == fileTitlePattern) return directory;
  }
  CModelDirectory& directory = ModelDirectories.Append();
  directory.Location = location;
  directory.FileTitlePattern = fileTitlePattern;
  directory.ModelPreset = modelPreset;
  return directory;
}

void CPreferences::RemovePrinter(const QString& name) { RemoveFirst(Printers, &CPrinter::Name, name); }
void CPreferences::RemoveMaterial(const QString& name) { RemoveFirst(Materials, &CMaterial::Name, name); }
void CPreferences::RemoveBuildTemplate(const QString& name) {
  RemoveFirst(BuildTemplates, &CBuildTemplate::Name, name);
}
void CPreferences::RemoveModelDirectory(const QUuid& uuid) {
  RemoveFirst(ModelDirectories, &CModelDirectory::UUID, uuid);
}

void CPreferences::RenamePrinterReferences(const QString& oldName, const QString& newName) {
  if (oldName == newName) return;
  Renamings.Modify().push_back({SRenaming::EKind::Printer, oldName, newName});
  const QString fallback = Printers.empty() ? QString() : Printers[0].Name;
  UpdateReference(DefaultPrinter, oldName, newName, Printers, fallback);
  for (CBuildTemplate& buildTemplate : BuildTemplates) {
    UpdateReference(buildTemplate.DefaultPrinter, oldName, newName, Printers, fallback);
  }
}

void CPreferences::RenameMaterialReferences(const QString& oldName, const QString& newName) {
  if (oldName == newName) return;
  Renamings.Modify().push_back({SRenaming::EKind::Material, oldName, newName});
  for (CPrinter& printer : Printers) {
    UpdateReference(printer.DefaultMaterial, oldName, newName, Materials, GetDefaultMaterialName());
  }
}

void CPreferences::RenameBuildTemplateReferences(const QString& oldName, const QString& newName) {
  if (oldName != newName) Renamings.Modify().push_back({SRenaming::EKind::BuildTemplate, oldName, newName});
}

// --- Setting ---

bool CPreferences::SetDefaultPrinter(const QString& name) {
  if (!ReactiveState::SetValidation(DefaultPrinterValidation.Modify(), !PrinterExists(name),
                                    "Default printer is invalid."))
    return false;
  DefaultPrinter = name;
  return true;
}

bool CPreferences::ValidatePlatformNamePattern(const QString& pattern, CStateValidation* validation) {
  CStateValidation ignored;
  return ReactiveState::SetValidation(
      validation ? *validation : ignored, !vns::CPlaceholderPattern::IsValidPattern(pattern),
      "Platform name pattern is invalid.", pattern.isEmpty(), "Platform name pattern is empty.");
}

bool CPreferences::SetPlatformNamePattern(const QString& pattern) {
  if (!ValidatePlatformNamePattern(pattern, &PlatformNamePatternValidation.Modify())) return false;
  PlatformNamePattern = pattern;
  return true;
}

bool CPreferences::SetEnableBarcodeMode(bool isOn) {
  return SetSwitch(EnableBarcodeMode, isOn, EnableBarcodeModeValidation);
}
bool CPreferences::SetEnableLinkModelsByDefault(bool isOn) {
  return SetSwitch(EnableLinkModelsByDefault, isOn, EnableLinkModelsByDefaultValidation);
}
bool CPreferences::SetPlaceModelsOntoPlatform(bool isOn) {
  return SetSwitch(PlaceModelsOntoPlatform, isOn, PlaceModelsOntoPlatformValidation);
}
bool CPreferences::SetMoveProcessedModelFiles(bool isOn) {
  return SetSwitch(MoveProcessedModelFiles, isOn, MoveProcessedModelFilesValidation);
}
bool CPreferences::SetGeneratePlatformReportCSV(bool isOn) {
  return SetSwitch(GeneratePlatformReportCSV, isOn, GeneratePlatformReportCSVValidation);
}
bool CPreferences::SetGeneratePlatformReportPDF(bool isOn) {
  return SetSwitch(GeneratePlatformReportPDF, isOn, GeneratePlatformReportPDFValidation);
}
bool CPreferences::SetOpenPlatformReportPDF(bool isOn) {
  return SetSwitch(OpenPlatformReportPDF, isOn, OpenPlatformReportPDFValidation);
}

// --- Model files ---

const CModelDirectory* CPreferences::FindModelDirectoryOfFile(const QString& path) const {
  for (const CModelDirectory& directory : ModelDirectories) {
    if (IsFileOfDirectory(*this, directory, path)) return &directory;
  }
  return nullptr;
}

const CModelDirectory* CPreferences::FindModelDirectoryOfModel(const CModel& model) const {
  const QString title = KvFileSystem::SplitPath(KvFileSystem::FromForeign(model.FilePath)).title;
  for (const CModelDirectory& directory : ModelDirectories) {
    std::map<QString, QString> values;
    if (IsFileOfDirectory(*this, directory, model.FilePath) &&
        Placeholders.MatchFileTitle(directory.FileTitlePattern, title, values) && model.ExternalID == values["id"] &&
        model.Side == GetModelSideOfTitle(values["side"])) {
      return &directory;
    }
  }
  return FindModelDirectoryOfFile(model.FilePath);
}

bool CPreferences::MatchesPlaceholderPattern(const QString& pattern, const QString& text) const {
  vns::CPlaceholderPattern compiled;
  return compiled.Compile(pattern, Placeholders.GetMatchPatterns()) && compiled.Matches(text);
}

QStringList CPreferences::ListFoldersInLocation(const QString& location) const {
  namespace Keys = VNB::PlaceholderProperties::Dates;
  vns::CPlaceholderPattern pattern;
  QString expanded;
  if (!pattern.Compile(KvFileSystem::FromForeign(location), {})) return {};
  pattern.Expand({}, expanded);

  const vns::KvPropletData& dates = Placeholders.Properties;
  vns::CFileSystemHelper helper;
  helper.SetPatternOptions(dates.Get(Keys::YearFormat) == Keys::YearFormatOptions::FourDigits,
                           dates.Get(Keys::MonthFormat) == Keys::MonthFormatOptions::PaddingWithZero,
                           dates.Get(Keys::DayFormat) == Keys::DayFormatOptions::PaddingWithZero);
  QStringList paths;
  helper.ExpandDatedPattern(expanded, dates.Get(Keys::SearchPeriod), paths);
  return paths;
}
