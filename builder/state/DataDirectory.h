#pragma once

#include <QString>

class CVNBState;

/// Where everything lies in the data directory, given its path.
QString GetDefaultPreferencesFilePath(const QString& dataPath);
QString GetPlatformCounterFilePath(const QString& dataPath);
/// Where the designed models are put; the nearest folder above when it does not exist.
QString GetModelingOutputFolder(const QString& dataPath);

/// The name that every data directory has.
inline constexpr char c_dataDirectoryName[] = "Vantrel System";
/// An absolute path with that name below an existing folder, and with preferences in it.
bool IsUsableDataDirectory(const QString& path);
/// The same without preferences in it; it need not exist.
bool IsCreatableDataDirectory(const QString& path);

/// Why nothing may be written to a path in the application's data directory: that is gone, as with a lost share, and a
/// new one in its place would be seen by nobody else. Empty while it is there, and for all other paths.
QString ExplainLostDataDirectory(const QString& path);

/// Complete the data directory and the preferences for a fresh installation. They fill only what is still empty.
void CreateConfigurationFolders(CVNBState&);
void CreateProductionFolders(CVNBState&);
