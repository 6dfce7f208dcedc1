#pragma once

#include <QString>
#include <optional>
#include <set>

#include "foundation/base/Color.h"
#include "foundation/base/Text.h"

class QDateTime;

namespace ReactiveMFC {

/// Values as texts that the operator reads and types, in the user's language and region.
///
/// But for `ParseQuantity`, reading never fails: the number at the start of the text counts, none is 0, and what is too
/// large or too small is the largest or smallest value.
class CLocaleManager {
 public:
  static int ParseInt(const QString& text);
  static unsigned ParseUInt(const QString& text);
  /// The decimal sign may be that of the region or ".".
  static float ParseFloat(const QString& text);
  /// For dimensions, where a guess would be printed: nothing unless the text is a number, with or without the unit.
  static std::optional<double> ParseQuantity(const QString& text, const QString& unit);
  static bool ParseBool(const QString& text);  // "true", "yes", "t", "y", "1", in any case
  static QString FormatBool(bool value) { return value ? "Yes" : "No"; }

  /// As `Text`, with the decimal sign of the region.
  template <class... T>
  static QString Format(const char* format, const T&... values) {
    return FormatText(format, {CTextArgument(values)...}, getDecimalSign());
  }
  static QString FormatDate(const QDateTime& time, bool isLong = false);

  /// "red, green, blue", each from 0 to 255. Missing parts are 0.
  static KvColorRGBA ParseColor(const QString& text);
  static QString FormatColor(KvColorRGBA color);

  /// "b, a, , b" holds a and b. Case counts.
  static std::set<QString> ParseStringSet(const QString& text);
  /// Sorted without regard to case: "a, b".
  static QString JoinStringSet(const std::set<QString>& set);
  /// Where the caret belongs when the text gives way to the joined set: at the same place of the same item.
  static int MapCaretToJoinedList(const QString& text, int caret, const std::set<QString>& set);

 private:
  static QString getDecimalSign();
};

}  // namespace ReactiveMFC
