#pragma once

#include <QDateTime>
#include <QUuid>
#include <map>
#include <set>
#include <vector>

#include "builder/framework/StateClass.h"
#include "builder/state/AvailableModels.h"
#include "builder/state/ModelShape.h"

enum class EBuildTaskState : uint32_t { Created, Paused, Running, Idle };

/// "Created", "Paused", "Running" or "Idle"; "Invalid" for any other value.
QString GetBuildTaskStateText(EBuildTaskState);

/// Fills one platform from the model directories of its template while the operator is idle.
class CBuildTask : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QUuid> UUID{this, QUuid::createUuid()};
  CStateAtom<QString> BuildTemplate{this};
  CStateAtom<QUuid> PlatformUUID{this};
  CStateAtom<EBuildTaskState> State{this, EBuildTaskState::Created};
  CStateAtom<float> FillLevel{this, 0.f};                        ///< 0 to 1
  CStateAtom<std::vector<CAvailableModels::SItem>> Items{this};  ///< found, but not yet on the platform
  CStateAtom<std::set<QString>> UnplacedFilePaths{this};  ///< of items that find no room on the platform as it is
  /// Files that are damaged or too large for the printer, by path. They stay out as long as they have this time.
  CStateAtom<std::map<QString, QDateTime>> RefusedFiles{this};
  /// What the operator has deleted from the platform: the files' paths, and the shapes that stay out of all tasks.
  CStateAtom<std::vector<std::pair<QString, SModelShape>>> DeletedModels{this};
  /// The models that it has brought, by their ids, with a hash of what the operator may change.
  CStateAtom<std::map<QUuid, CStateHash>> BroughtModels{this};
  CStateAtom<int64_t> Duration{this, 0};  ///< how long it was running, in milliseconds
  CStateAtom<QDateTime> LastCheckTimeStamp{this};
  CStateAtom<CStateHash> LastUpdatePlatformHash{this};
  CStateAtom<QDateTime> LastRescanTimeStamp{this};
};
