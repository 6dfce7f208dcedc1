#pragma once

#include <QUuid>
#include <vector>

#include "builder/state/AvailableModels.h"

class CPreferences;
class CVNBState;

/// Brings model files onto a platform: loads, links, orients, supports and places them. A model that fails is reported
/// and marked in the list of available models; the others go on.
struct CAddModelsAction {
  struct SModel {
    QString externalId, name, filePath;
    EModelSide side = EModelSide::Unknown;
    QString preset;

    static SModel From(const CAvailableModels::SItem&);
  };
  struct SGroup {
    std::vector<SModel> models;
    bool link;  ///< with each other
  };
  enum class EPlacement {
    NextToPlatform,
    OntoOrNextToPlatform,  ///< what does not fit comes beside the platform
    /// What does not fit is removed again, with all that is linked to it; nobody is there to be asked or told. A model
    /// that is too large for the printer fails, and holds up no other. The selection stays as the operator left it.
    OntoOrRemoveFromPlatform,
  };
  /// As the operator prefers it.
  static EPlacement GetPlacement(const CPreferences&);

  QUuid platform;
  std::vector<SGroup> groups;
  EPlacement placement;

  QString Describe() const;
  /// @return false when the operator cancelled or has the preview on, which only shows; nothing has changed then
  bool Execute(CVNBState&) const;
};
