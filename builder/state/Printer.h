#pragma once

#include "builder/framework/Validation.h"
#include "builder/geometry/BuildVolume.h"
#include "builder/schemas/LayerPropertiesSchema.h"
#include "builder/schemas/PrinterPropertiesSchema.h"
#include "builder/schemas/ReferenceBlockPropertiesSchema.h"
#include "builder/state/ModelPreset.h"

/// A 3D printer as the operator configured it. Its name is its key in the preferences; every platform holds a copy.
class CPrinter : public CStateClass {
 public:
  explicit CPrinter(CStateClass* owner = nullptr);

  CStateAtom<QString> ID{this};
  CStateAtom<QString> Name{this};
  CStateAtom<QString> DefaultMaterial{this, "<Default>"};
  CStateProplets<CPrinterPropertiesSchema> Properties{this};
  CStateProplets<CLayerPropertiesSchema> BaseLayerProperties{this};   ///< what the first layer of a platform gets
  CStateProplets<CLayerPropertiesSchema> MultiLayerProperties{this};  ///< what every further layer gets
  CStateProplets<CReferenceBlockPropertiesSchema> ReferenceBlockProperties{this};
  CStateArray<CModelPreset> ModelPresets{this};  ///< a new printer has the one preset "<Default>"
  CStateAtom<CStateValidation> IDValidation{this};
  CStateAtom<CStateValidation> NameValidation{this};
  CStateAtom<CStateValidation> DefaultMaterialValidation{this};

  /// The first preset of that name, or null.
  const CModelPreset* FindModelPreset(const QString& name) const;
  CModelPreset* FindModelPreset(const QString& name);
  CModelPreset& GetOrAddModelPreset(const QString& name);
  void RemoveModelPreset(const QString& name);

  /// These say whether the value was stored; the validation beside it always tells why not.
  bool SetID(const QString&);
  bool SetName(const QString&);
  bool SetDefaultMaterial(const QString&);

  Geometry::SBuildVolume GetBuildVolume() const;
  QString GetReferenceBlockFilePath() const;
  /// Loads the file that the reference-block properties name; an empty mesh when they name none.
  /// @return false when the file cannot be loaded; `mesh` is then empty
  bool LoadReferenceBlock(Geometry::CTriangulation& mesh) const;

  void Write(CbStreamWriteBinary&) const;
  void Read(CbStreamReadBinary&);
};

/// Gives a printer the standard presets in place of its own: "<Default>" and one for each kind of ear piece.
void ResetPrinterModelPresets(CPrinter&);
