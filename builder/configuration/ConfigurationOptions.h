#pragma once

#include "builder/framework/StateClass.h"
#include "builder/framework/Validation.h"

/// Where the data directory is to be: a new one, or one that exists already. Nothing changes on disk.
///
/// The operator names the folder that holds it; its own name is always added. A path that fails its check leaves the
/// stored one as it was.
class CConfigurationOptions : public CStateClass {
 public:
  using CStateClass::CStateClass;

  enum class EOption : int { CreateNew = 0, UseExisting = 1 };

  CStateAtom<EOption> SelectedOption{this, EOption::CreateNew};
  CStateAtom<QString> CreateDataPath{this};
  CStateAtom<QString> UseDataPath{this};
  CStateAtom<CStateValidation> CreateDataPathValidation{this};
  CStateAtom<CStateValidation> UseDataPathValidation{this};

  /// Proposes a data directory, under the option that it fits.
  void SetDataPath(const QString& path);
  /// The same under that option, whether it fits or not.
  void SetDataPath(const QString& path, EOption);
  /// The data directory of the selected option.
  const QString& GetDataPath() const;

  void SelectOption(EOption);
  /// Whether the path was stored.
  bool SetCreateDataPath(const QString& path);
  bool SetUseDataPath(const QString& path);
  /// The folder that the operator chose.
  QString GetCreateDataPath() const;
  QString GetUseDataPath() const;
};
