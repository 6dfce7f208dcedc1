#pragma once

#include <QUuid>
#include <set>
#include <vector>

#include "builder/framework/PropletData.h"
#include "builder/state/Simulation.h"
#include "foundation/math/Transformation.h"

class CVNBState;

/// Starts from a selection and then modifies it by the given models and all that are linked with them.
struct CSelectModelsAction {
  enum class ESelection { Keep, All, None, Others, Layered, Unlayered, Finished, Unfinished, AddCLones };
  enum class EModification { None, SelectOnly, Select, Deselect, Toggle };

  QUuid platform;
  std::set<QUuid> models = {};
  ESelection selection = ESelection::Keep;
  EModification modification = EModification::None;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// The mouse takes a model in the simulation, pulls it and lets it go.
struct CPickModelAction {
  enum class EMode { Pick, Move, Release };

  QUuid platform;
  EMode mode;
  QUuid model = {};  ///< and translationOnly: only to pick
  CbVector3f position = {}, direction = {};
  bool translationOnly = false;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Takes the models out of their link groups and, with `link`, makes them one group.
struct CLinkModelsAction {
  QUuid platform;
  std::set<QUuid> models;
  bool link;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Orients the models and supports them anew, by the preset's properties.
struct CChangePresetOfModelsAction {
  QUuid platform;
  std::set<QUuid> models;
  QString preset;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Only the given keys change; the models are oriented and supported anew where the keys ask for it.
struct CChangePropertiesOfModelsAction {
  QUuid platform;
  std::set<QUuid> models;
  vns::KvPropletData properties;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

struct CSetModelsTransformationAction {
  enum class EOperation {
    SetTransformation,  ///< rotation and translation
    SetOrientation,     ///< the rotation alone
    SetTranslation,     ///< the translation alone
    AddVerticalOffset,  ///< the value
    UpsideDown          ///< half a turn
  };
  struct SEntry {
    QUuid model;
    EOperation operation;
    KvTransformation transformation = {};
    float value = 0;
  };

  QUuid platform;
  std::vector<SEntry> entries;

  /// The same for all models, for operations that need no transformation.
  static CSetModelsTransformationAction ForAll(const QUuid& platform, const std::set<QUuid>& models, EOperation);

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Takes over the poses that the simulation computed, relative to the models' initial transformations.
struct CSynchronizeSimulatedModelsAction {
  struct SEntry {
    QUuid model;
    KvTransformation transformation;
    bool colliding;
  };

  QUuid platform;
  std::vector<SEntry> entries;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

struct CUpdateSimulationStatusAction {
  QUuid platform;
  CSimulation::SStatus status;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Places clones of the models; clones of linked models are linked with each other.
struct CCloneModelsAction {
  QUuid platform;
  std::set<QUuid> models;
  int count = 1;  ///< clones of each model

  QString Describe() const;
  void Execute(CVNBState&) const;
};

struct CRemoveModelsAction {
  QUuid platform;
  std::set<QUuid> models;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// What does not fit comes beside the platform.
struct CNestModelsOntoPlatformAction {
  QUuid platform;
  std::set<QUuid> models;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

struct CArrangeModelsNextToPlatformAction {
  QUuid platform;
  std::set<QUuid> models;

  QString Describe() const;
  void Execute(CVNBState&) const;
};
