#pragma once

#include <QStringList>
#include <QUuid>
#include <map>

#include "builder/state/ModelFileState.h"

class CPlatform;
class CPreferences;
class CProgress;

// The files of an export besides the reports. The platform must be up to date. Failures throw, with the system's
// reason.

/// Writes what is printed as STL; everything but the models themselves goes into a file of their own when
/// `separatePath` is not empty. Both files are complete before the first one replaces an old one, so after a failure
/// all is as before.
/// @param staleFiles are removed just before: the files of an earlier export must never lie beside the new print file
/// @return false when the operator cancelled; all is as before then, too
bool ExportPlatformFiles(const CPlatform&, const QString& platformPath, const QString& separatePath, CProgress&,
                         const QStringList& staleFiles = {});

/// What became of the printed models' files.
struct SMovedFiles {
  std::map<QUuid, QString> targets;  ///< by the models' ids
  QStringList changed;               ///< these stay because they now hold another model, which is not printed yet
  QStringList withoutDirectory;      ///< these because no model directory says any more whether they may be moved
  QStringList outOfReach;            ///< these with their folder; those of a reprint do not count
  QStringList gone;                  ///< these had gone since the check before the export; likewise
};

/// Notes in the platform that its print file was written.
void NotePrintedModels(CPlatform&, const SMovedFiles&);

// These two handle the printed models whose model directory allows it. A designer's file is never replaced: a second
// "a.stl" becomes "a-2.stl". When one model fails the others are still done, and the first failure is thrown.

/// Moves the models' source files to the folder.
/// @param checked what the check before the export found; the operator knows of it
/// @param moved is filled also when the function throws
void MoveProcessedModelFiles(const CPlatform&, const CPreferences&, const CModelFileStates& checked,
                             const QString& folder, SMovedFiles& moved);
/// Writes the models to the folder as they are placed.
void ReExportProcessedModelFiles(const CPlatform&, const CPreferences&, const QString& folder);
