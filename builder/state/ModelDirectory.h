#pragma once

#include <QUuid>
#include <set>

#include "builder/framework/StateClass.h"
#include "builder/framework/Validation.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;

/// Where the model files of incoming orders appear and how their file titles are built.
class CModelDirectory : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QUuid> UUID{this, QUuid::createUuid()};
  CStateAtom<QString> Location{this};  ///< folder, a placeholder template
  CStateAtom<QString> FileTitlePattern{this, "{{*}}"};
  CStateAtom<QString> ModelPreset{this};  ///< name of the preset that models found here get
  CStateAtom<std::set<QString>> ModelTags{this};
  CStateAtom<bool> AllowMoveModelFiles{this, true};
  CStateAtom<bool> ReExportModels{this, false};
  CStateAtom<CStateValidation> LocationValidation{this};
  CStateAtom<CStateValidation> FileTitlePatternValidation{this};
  CStateAtom<CStateValidation> ModelPresetValidation{this};
  CStateAtom<CStateValidation> ModelTagsValidation{this};
  CStateAtom<CStateValidation> AllowMoveModelFilesValidation{this};
  CStateAtom<CStateValidation> ReExportModelsValidation{this};

  /// These say whether the value was stored; the validation beside it always tells why not.
  bool SetLocation(const QString&);
  bool SetFileTitlePattern(const QString&);
  bool SetModelPreset(const QString&);
  bool SetModelTags(const std::set<QString>&);
  bool SetAllowMoveModelFiles(bool);
  bool SetReExportModels(bool);

  /// Whether a location may be stored: an absolute path. One that does not exist yet may, with a warning.
  static bool ValidateLocation(const QString&, CStateValidation* = nullptr);

  void Write(CbStreamWriteBinary&) const;
  void Read(CbStreamReadBinary&);
};
