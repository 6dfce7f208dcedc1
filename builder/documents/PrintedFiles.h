#pragma once

#include <QStringList>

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

// These two handle the printed models whose model directory allows it. A designer's file is never replaced: a second
// "a.stl" becomes "a-2.stl". When one model fails the others are still done, and the first failure is thrown.

/// Moves the models' source files to the folder.
/// @param changedFiles gets those that stay because they now hold another model, which is not printed yet
void MoveProcessedModelFiles(const CPlatform&, const CPreferences&, const QString& folder, QStringList& changedFiles);
/// Writes the models to the folder as they are placed.
void ReExportProcessedModelFiles(const CPlatform&, const CPreferences&, const QString& folder);
