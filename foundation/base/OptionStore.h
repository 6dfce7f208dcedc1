#pragma once

#include <QSettings>
#include <QString>
#include <map>
#include <memory>

#include "foundation/base/Variant.h"

/// What outlasts a run of the program: one INI file in the user's configuration folder.
namespace OptionStore {

std::unique_ptr<QSettings> Open();

using Options = std::map<QString, CbVariant>;  // by dotted key

/// The values of a group, "Settings" for example. Each is stored as its text and, under the key and "___TYPE", the code
/// of its type: a value without its code is ignored, a code without value gives the type's empty value.
Options Read(const QString& group);
/// Replaces the whole group. False when the file could not be written.
bool Write(const QString& group, const Options& options);

/// The folder of the installed data, as `VNS.ini` beside the program names it; else the program folder. Ends in "/".
QString GetInstalledDataFolder();
QString GetInstalledDataFolder(const QString& programFolder);

/// The base address of the web service for updates and error reports: `service` in `VNS.ini`. Ends in "/". Empty when
/// there is none, or when it is neither https nor http to this computer; nothing is sent then.
QString GetServiceAddress();
QString GetServiceAddress(const QString& programFolder);

}  // namespace OptionStore
