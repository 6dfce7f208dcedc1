#include "foundation/base/Text.h"

#include <QByteArray>
#include <QUuid>
#include <cstdlib>
#include <cstring>

#include "foundation/base/Variant.h"

CTextArgument::CTextArgument(const QUuid& id) : kind_(EKind::Text), text_(id.toString(QUuid::WithoutBraces)) {}

QString CTextArgument::Format(const QByteArray& specification) const {
  const QByteArray flags = specification.chopped(1);
  const char letter = specification.back();
  const bool wantsInteger = strchr("diuxXoc", letter), wantsNumber = strchr("fFeEgG", letter);
  if (kind_ != EKind::Text && wantsNumber) {
    const double number = kind_ == EKind::Number ? number_ : double(integer_);
    return QString::asprintf((flags + letter).constData(), number);
  }
  if (kind_ == EKind::Integer && wantsInteger) return QString::asprintf((flags + "ll" + letter).constData(), integer_);

  const QString text = kind_ == EKind::Text ? text_
                       : kind_ == EKind::Integer
                           ? QString::number(integer_)
                           : (isFloat_ ? CbVariant(float(number_)) : CbVariant(number_)).ConvertTo<QString>();
  const int width = std::atoi(flags.constData() + 1);  // by hand: asprintf counts the bytes of texts
  return width < 0 ? text.leftJustified(-width) : text.rightJustified(width);
}

QString FormatText(const char* format, std::initializer_list<CTextArgument> arguments, const QString& decimalSign) {
  QString text;
  auto argument = arguments.begin();
  const QByteArray source = QByteArray::fromRawData(format, qstrlen(format));
  for (qsizetype begin = 0; begin < source.size();) {
    const qsizetype percent = source.indexOf('%', begin);
    if (percent < 0) return text + QString::fromUtf8(source.mid(begin));
    text += QString::fromUtf8(source.mid(begin, percent - begin));
    qsizetype letter = percent + 1;
    while (letter < source.size() && strchr("+- #0123456789.lhz", source[letter])) ++letter;
    const QByteArray specification = source.mid(percent, letter + 1 - percent);
    if (specification == "%%") {
      text += '%';
    } else if (argument != arguments.end() && letter < source.size()) {
      QString value = argument->Format(QByteArray(specification).replace('l', "").replace('h', "").replace('z', ""));
      text += (argument++)->IsNumber() ? value.replace('.', decimalSign) : value;
    } else {
      text += QString::fromUtf8(specification);
    }
    begin = letter + 1;
  }
  return text;
}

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
