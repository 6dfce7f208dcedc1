#pragma once

#include <QString>

namespace KvComputerInformation {

QString GetCurrentUserDisplayName();  // the full name, or the login name without one
QString GetName();

}  // namespace KvComputerInformation
