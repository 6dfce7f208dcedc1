#pragma once

#include <QStringList>
#include <QUuid>

#include "builder/framework/Validation.h"
#include "builder/schemas/ColorSettingsSchema.h"
#include "builder/schemas/ERPLinkSettingsSchema.h"
#include "builder/schemas/FileAndDirectorySettingsSchema.h"
#include "builder/state/BuildTemplate.h"
#include "builder/state/Material.h"
#include "builder/state/ModelDirectory.h"
#include "builder/state/Placeholders.h"
#include "builder/state/PredefinedPrinterCompany.h"

class CModel;
class QIODevice;

/// What the operator configures once and keeps. Printers, materials and build templates are found by their names, model
/// directories by their ids; of several with the same name the first one counts.
class CPreferences : public CStateClass {
 public:
  explicit CPreferences(CStateClass* owner = nullptr);

  /// How a platform is first shown.
  enum class EInitialView : uint32_t { Default, TopOrthographic };

  /// What became of an element's name. A removed element has an empty new one.
  struct SRenaming {
    enum class EKind : uint32_t { Printer, Material, BuildTemplate };
    EKind kind;
    QString oldName, newName;

    friend CStateHash HashValue(const SRenaming& r) { return ReactiveState::Combine(r.kind, r.oldName, r.newName); }
  };

  CStateAtom<QString> DefaultPrinter{this};
  CStateAtom<QString> PlatformNamePattern{this, "{{id}}"};
  CStateAtom<EInitialView> InitialView{this, EInitialView::Default};
  CStateAtom<bool> EnableBarcodeMode{this, false};
  CStateAtom<bool> EnableLinkModelsByDefault{this, false};
  CStateAtom<bool> PlaceModelsOntoPlatform{this, true};
  CStateAtom<bool> MoveProcessedModelFiles{this, false};
  CStateAtom<bool> GeneratePlatformReportCSV{this, false};
  CStateAtom<bool> GeneratePlatformReportPDF{this, false};
  CStateAtom<bool> OpenPlatformReportPDF{this, false};
  CStateProplets<CFileAndDirectorySettingsSchema> FileAndDirectorySettings{this};
  CStateProplets<CColorSettingsSchema> ColorSettings{this};
  CStateProplets<CERPLinkSettingsSchema> ERPLinkSettings{this};
  CStateArray<CModelDirectory> ModelDirectories{this};
  CPlaceholders Placeholders{this};
  CStateArray<CPrinter> Printers{this};
  CStateArray<CPredefinedPrinterCompany> PredefinedPrinterCompanies{this};  ///< never stored
  CStateArray<CMaterial> Materials{this};                                   ///< always holds "<Default>"
  CStateArray<CBuildTemplate> BuildTemplates{this};
  /// Of an edited copy, in their order, for what refers to names outside the preferences. Never stored.
  CStateAtom<std::vector<SRenaming>> Renamings{this};
  CStateAtom<CStateValidation> DefaultPrinterValidation{this};
  CStateAtom<CStateValidation> PlatformNamePatternValidation{this};
  CStateAtom<CStateValidation> EnableBarcodeModeValidation{this};
  CStateAtom<CStateValidation> EnableLinkModelsByDefaultValidation{this};
  CStateAtom<CStateValidation> PlaceModelsOntoPlatformValidation{this};
  CStateAtom<CStateValidation> MoveProcessedModelFilesValidation{this};
  CStateAtom<CStateValidation> GeneratePlatformReportCSVValidation{this};
  CStateAtom<CStateValidation> GeneratePlatformReportPDFValidation{this};
  CStateAtom<CStateValidation> OpenPlatformReportPDFValidation{this};

  /// Null when there is none.
  const CPrinter* FindPrinter(const QString& name) const;
  CPrinter* FindPrinter(const QString& name);
  const CMaterial* FindMaterial(const QString& name) const;
  CMaterial* FindMaterial(const QString& name);
  const CBuildTemplate* FindBuildTemplate(const QString& name) const;
  CBuildTemplate* FindBuildTemplate(const QString& name);
  const CPredefinedPrinterCompany* FindPredefinedPrinterCompany(const QString& name) const;
  CPredefinedPrinterCompany* FindPredefinedPrinterCompany(const QString& name);
  const CModelDirectory* FindModelDirectory(const QUuid&) const;
  CModelDirectory* FindModelDirectory(const QUuid&);
  bool PrinterExists(const QString& name) const { return FindPrinter(name) != nullptr; }

  CPrinter& GetOrAddPrinter(const QString& name);
  CMaterial& GetOrAddMaterial(const QString& name);
  CBuildTemplate& GetOrAddBuildTemplate(const QString& name);
  CPredefinedPrinterCompany& GetOrAddPredefinedPrinterCompany(const QString& name);
  /// The directory with that location and pattern; only a new one takes the preset.
  CModelDirectory& GetOrAddModelDirectory(const QString& location, const QString& fileTitlePattern,
                                          const QString& modelPreset);

  void RemovePrinter(const QString& name);
  void RemoveMaterial(const QString& name);
  void RemoveBuildTemplate(const QString& name);
  void RemoveModelDirectory(const QUuid&);

  /// To be called after an element was renamed, or removed: then with an empty new name.
  void RenamePrinterReferences(const QString& oldName, const QString& newName);
  void RenameMaterialReferences(const QString& oldName, const QString& newName);
  void RenameBuildTemplateReferences(const QString& oldName, const QString& newName);

  /// These say whether the value was stored; the validation beside it always tells why not.
  bool SetDefaultPrinter(const QString& name);
  bool SetPlatformNamePattern(const QString&);
  bool SetEnableBarcodeMode(bool);
  bool SetEnableLinkModelsByDefault(bool);
  bool SetPlaceModelsOntoPlatform(bool);
  bool SetMoveProcessedModelFiles(bool);
  bool SetGeneratePlatformReportCSV(bool);
  bool SetGeneratePlatformReportPDF(bool);
  bool SetOpenPlatformReportPDF(bool);
  static bool ValidatePlatformNamePattern(const QString&, CStateValidation* = nullptr);

  /// The model directory that a model file lies in and whose title pattern it has; null when there is none.
  const CModelDirectory* FindModelDirectoryOfFile(const QString& path) const;
  /// Of several that list the model's file, the one whose pattern gives the model's id and side.
  const CModelDirectory* FindModelDirectoryOfModel(const CModel&) const;
  /// Whether a text matches a pattern whose placeholders are recognised as the settings say.
  bool MatchesPlaceholderPattern(const QString& pattern, const QString& text) const;
  /// The folders that a model directory's location stands for; date placeholders reach back over the search period.
  QStringList ListFoldersInLocation(const QString& location) const;

  /// The preferences file. Reading throws on damaged data and expects new preferences.
  void WriteFile(QIODevice&) const;
  void ReadFile(QIODevice&);
  /// Keeps a copy of a preferences file that another version of the application wrote. Throws when the file must not be
  /// overwritten: it is damaged, or of a newer version, or the copy failed.
  static void ArchiveFile(const QString& path);
};
