#pragma once

#include <QString>
#include <typeinfo>

/// A class's name as it stands in the source.
QString GetTypeName(const std::type_info& type);
