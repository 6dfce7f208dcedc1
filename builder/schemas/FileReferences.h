#pragma once

#include <QStringList>
#include <functional>

// Baseplates and reference blocks are named by references: "p: " and a path below the folder installed with the
// program, "u: " and a path below the operator's own folder, or a plain path.

enum class EFileFolder { Baseplates, ReferenceBlocks };

/// Where the operator's own files are. `CVNBStateManager` lets it read the preferences; unset, there are no "u: "
/// files.
std::function<QString(EFileFolder)>& OperatorFolder();
/// Where the files installed with the program are. Ends in "/".
QString GetPredefinedFolder(EFileFolder folder);

/// False for the empty text, also behind a prefix, as older versions leave it.
bool IsFileChosen(const QString& reference);

QString ResolveFileReference(EFileFolder folder, const QString& reference);
inline QString ResolveBaseplateFilePath(const QString& reference) {
  return ResolveFileReference(EFileFolder::Baseplates, reference);
}
inline QString ResolveReferenceBlockFilePath(const QString& reference) {
  return ResolveFileReference(EFileFolder::ReferenceBlocks, reference);
}

/// Older versions marked the installed files by "Predefined\\" and the operator's not at all.
QString UpgradeFileReference(const QString& reference);

/// References to all STL files that there are, the operator's first.
QStringList ListFileReferences(EFileFolder folder);
inline QStringList ListBaseplateFiles() { return ListFileReferences(EFileFolder::Baseplates); }
inline QStringList ListReferenceBlockFiles() { return ListFileReferences(EFileFolder::ReferenceBlocks); }

/// Paths relative to the folder, of all files below it with this extension, in any case. Hidden folders and files are
/// left out; what stands higher comes first.
QStringList FindFilesByExtension(const QString& folder, const QString& extension);
