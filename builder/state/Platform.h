#pragma once

#include <QStringList>
#include <QUuid>
#include <map>

#include "builder/framework/Validation.h"
#include "builder/state/GUI.h"
#include "builder/state/Layer.h"
#include "builder/state/Material.h"
#include "builder/state/Model.h"
#include "builder/state/Printer.h"
#include "builder/state/Simulation.h"

class QIODevice;

/// One open platform document: the printer and the material that it is prepared for, its layers and its models.
///
/// Every model stands on exactly one layer, or on the temporary layer beside the platform. The layers' meshes and the
/// models' supports follow by themselves in the next update cycle when anything that they depend on has changed.
class CPlatform : public CStateClass {
 public:
  explicit CPlatform(CStateClass* owner = nullptr);

  CStateAtom<QUuid> UUID{this, QUuid::createUuid()};  ///< while it is open; a document gets a new one each time
  CStateAtom<QString> Name{this, "Untitled"};
  CLayer TemporaryLayer{this};       ///< the models on no layer
  CStateArray<CLayer> Layers{this};  ///< from the base layer upwards
  CStateAtom<QUuid> WorkingLayerUUID{this};
  CStateArray<CModel> Models{this};
  CStateAtom<std::set<QUuid>> SelectedModelUUIDs{this};
  /// The ids of the printed models, each with the place that its file was moved to, or nothing. That of a removed model
  /// stays until the next export, which has to tell of its file.
  CStateAtom<std::map<QUuid, QString>> PrintedModels{this};
  CPrinter Printer{this};
  CMaterial Material{this};
  CSimulation Simulation{this};
  CGUI GUI{this};
  CStateAtom<CStateValidation> NameValidation{this};

  /// Null when there is none.
  const CModel* FindModel(const QUuid&) const;
  CModel* FindModel(const QUuid&);
  const CLayer* FindLayer(const QUuid&) const;
  CLayer* FindLayer(const QUuid&);
  const CLayer* FindLayerOrTemporaryLayer(const QUuid&) const;
  CLayer* FindLayerOrTemporaryLayer(const QUuid&);
  const CLayer* GetWorkingLayer() const { return FindLayer(WorkingLayerUUID); }
  CLayer* GetWorkingLayer() { return FindLayer(WorkingLayerUUID); }
  const CLayer* GetNextLayer(const CLayer&) const;      ///< the one above
  const CLayer* GetPreviousLayer(const CLayer&) const;  ///< the one below

  /// By an export of this platform. See ModelFileState.h for all else that may become of a file.
  bool IsFileMoved(const CModel&) const;
  /// Without those whose file was moved: what lies at their path now is another one.
  std::vector<const CModel*> FindModelsByFilePath(const QString&) const;
  std::vector<const CModel*> GetSelectedModels() const;  ///< in the order of `Models`
  size_t GetLayerIndex(const QUuid&) const;              ///< 0 for an unknown layer
  QUuid GetLayerUUID(int index) const;                   ///< the invalid id outside the layers
  QStringList GetModelPresetNames() const;               ///< the printer's, then "<Custom>"

  /// What became of a model: it is null when the operation failed, and the message says why.
  struct SModelResult {
    QString message;
    CModel* model = nullptr;
  };

  /// Loads a model file. The new model is selected and stands on the temporary layer.
  SModelResult AddModel(const QString& externalId, EModelSide, const QString& name, const QString& filePath,
                        const QString& presetName);
  /// The same in steps, so that many files can be loaded side by side: a model with the preset's properties, or null
  /// with the reason; then its mesh, see CModel; then it comes onto the platform.
  std::unique_ptr<CModel> MakeModel(const QString& externalId, EModelSide, const QString& name, const QString& filePath,
                                    const QString& presetName, QString& message) const;
  CModel& AddModel(std::unique_ptr<CModel>);
  /// The clone is selected, stands on the temporary layer and has no links.
  SModelResult CloneModel(const QUuid&);
  void RemoveModel(const QUuid&);
  void MoveModelToLayer(const QUuid& model, const QUuid& layer);
  bool ApplyModelPreset(const QUuid& model, const QString& presetName);
  /// Finds the name for edited properties: the model's preset, the preferred one or any other that has exactly these
  /// properties, else "<Custom>".
  void UpdateModelPresetName(const QUuid& model, const QString& preferredName);
  /// Unlinks the models from all others, then, with `link`, links them with each other.
  void LinkModels(const std::set<QUuid>&, bool link);
  void UnlinkModel(const QUuid&);

  void SelectAllModels(bool select);
  void SelectModel(const QUuid&, bool select);
  void AddModelsWithSameFilePath(std::set<QUuid>&) const;
  void AddLinkedModels(std::set<QUuid>&) const;
  /// Not selected, but with the external id of a selected model.
  std::set<QUuid> GetModelsWithSelectedExternalIDs() const;
  /// The models beside the platform, and those of the working layer that still need supports.
  std::set<QUuid> GetUncompletedModelUUIDs() const;
  bool AreAllModelsFinished() const;

  /// Inserts a layer with the printer's properties; an index above the top appends.
  CLayer& AddLayer(size_t index);
  /// Its models move to the temporary layer. The last layer always stays.
  void RemoveLayer(const QUuid&);
  /// Models on other layers lose their selection.
  void SetWorkingLayer(const QUuid&);

  bool SetName(const QString&);  ///< false for an empty one
  /// Every layer gets the printer's layer properties in place of its own.
  void SetPrinter(const CPrinter&);

  /// The operator looks at what will be printed, and can change nothing.
  bool IsPreview() const { return GUI.Settings->Get(VNB::GUISettings::View::Preview); }

  bool CanCropBaseplate() const;
  bool CanUncropBaseplate() const;
  /// Cubic millimetres of all that is printed.
  float GetTotalVolume() const;

  /// Moves a mesh to where the printer expects it: the origin of the written file is the corner or the centre of the
  /// build volume.
  /// @param placement from the mesh to the platform
  void TransformToPrinterCoordinates(Geometry::CTriangulation&, const CbMatrix4Rf& placement) const;
  CbMatrix4Rf GetShiftToPrinterCoordinates() const;

  /// The baseplate and reference-block files that are named in the settings but cannot be loaded. An empty path stands
  /// for those that are not chosen yet.
  QStringList GetMissingFiles() const;

  /// Whether anything that the document stores has changed since it was loaded or saved. An export does change
  /// something: it notes what is printed.
  bool IsModified() const;
  void MarkSaved();

  /// The document. Reading throws on damaged data and expects a new platform.
  void WriteFile(QIODevice&) const;
  void ReadFile(QIODevice&);

  /// Simplified build volume, kept for the collision simulation and the views.
  std::shared_ptr<const Geometry::CTriangulation>& GetCollisionGeometryCache() const { return collisionGeometry_; }

 protected:
  bool UpdateDerived() override;

 private:
  CStateHash getDocumentHash() const;
  void RenumberLayers();
  void repairReferences();
  void UpgradeModelPlacement();

  CStateHash savedHash_;
  mutable std::shared_ptr<const Geometry::CTriangulation> collisionGeometry_;
};
