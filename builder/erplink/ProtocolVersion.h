#pragma once

#include <QString>
#include <QStringList>

/// Versions of the protocol are names, never numbers: "6.00" is not "6.0".
namespace ERPLink {

const QStringList& SupportedVersions();  ///< newest first
const QStringList& ObsoleteVersions();   ///< known, but refused; newest first
const QString& CurrentVersion();

bool IsSupportedVersion(const QString&);
bool IsObsoleteVersion(const QString&);
/// False when either is unknown.
bool IsVersionAtLeast(const QString& version, const QString& other);

}  // namespace ERPLink
