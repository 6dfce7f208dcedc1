#include "foundation/base/Text.h"

#include <limits>

int64_t ParseLeadingInt(QStringView text) {
  constexpr int64_t c_max = std::numeric_limits<int64_t>::max(), c_min = std::numeric_limits<int64_t>::min();
  text = text.trimmed();
  const bool isNegative = text.startsWith(u'-');
  if (isNegative || text.startsWith(u'+')) text = text.mid(1);
  int64_t value = 0;  // negative all the way: the smallest number has no positive twin
  for (const QChar character : text) {
    if (character < u'0' || character > u'9') break;
    const int digit = character.unicode() - u'0';
    if (value < (c_min + digit) / 10) return isNegative ? c_min : c_max;
    value = value * 10 - digit;
  }
  if (isNegative) return value;
  return value == c_min ? c_max : -value;
}
