#pragma once

#include <QString>

#include "foundation/base/Text.h"

/// Writes numbers by a printf format that comes from a caller. Unless that has one floating-point conversion for each
/// number and no others, the fallback is used.
QString FormatNumbers(const QString& format, const char* fallback, std::initializer_list<CTextArgument> numbers);
