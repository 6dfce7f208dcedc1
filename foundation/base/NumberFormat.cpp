#include "foundation/base/NumberFormat.h"

#include <QRegularExpression>

QString FormatNumbers(const QString& format, const char* fallback, std::initializer_list<CTextArgument> numbers) {
  static const QRegularExpression c_conversion(R"(%[-+ #0]*\d{0,2}(\.\d{0,2})?l?[fFeEgG])");
  const QString plain = QString(format).remove("%%");
  const auto expected = static_cast<qsizetype>(numbers.size());
  const bool fits = plain.count('%') == expected && plain.count(c_conversion) == expected;
  return FormatText(fits ? format.toUtf8().constData() : fallback, numbers);
}
