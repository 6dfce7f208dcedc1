#pragma once

#include <QStringView>
#include <cstdint>

/// The whole number at the start of a text: blanks, a sign, digits up to the first other character. None is 0; what
/// does not fit is clamped.
int64_t ParseLeadingInt(QStringView text);
