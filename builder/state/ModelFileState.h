#pragma once

#include <QString>
#include <QUuid>
#include <map>
#include <vector>

#include "builder/state/PrintCheck.h"

class CModel;
class CPlatform;
class CPreferences;
struct SModelShape;

// What has become of the files that the models were read from. A path alone does not tell: designers replace and
// withdraw files, and a remake arrives under the name of one that was printed. Any thread may ask.

enum class EModelFileState {
  AsRead,      ///< also after somebody has put it back from where it was moved to
  Changed,     ///< the file holds another shape now, or none
  Gone,        ///< from a folder that can be read, or with the folder of its day
  OutOfReach,  ///< its folder cannot be read, so nobody knows
  Moved,       ///< by this platform's export; what lies at its path now is another order
};

/// `CModel::LoadTriangulation` for a model that is added: while its file stays as it is, no question reads it again.
bool LoadAndNoteShape(CModel&, QString& message);
/// Whether the file holds that shape. It is read for that, unless it is unchanged since the last question.
bool IsShapeInFile(const SModelShape&, const QString& path);

EModelFileState GetModelFileState(const CPlatform&, const CModel&);
using CModelFileStates = std::map<QUuid, EModelFileState>;  ///< by the models' ids
/// Of all models. The files are read side by side.
CModelFileStates GetModelFileStates(const CPlatform&, const CPreferences&);

/// Whether the platform takes care of the order at that path, so that no build task may take it. It does so for a file
/// that has changed until the earlier shape is printed: the check before the export tells of it.
bool HoldsModelFile(const CPlatform&, const QString& path);

/// Where the print file would differ from what is ordered: its models whose files have changed or gone, and the files
/// that an earlier export moved away but that it no longer holds.
std::vector<SPrintFault> FindModelFileFaults(const CPlatform&, const CPreferences&, const CModelFileStates&);
