#pragma once

#include <QString>

/// The absolute path of a file of the source tree: InSourceTree("data/Help").
QString InSourceTree(const QString& path);
