#pragma once

#include <QString>
#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <limits>
#include <type_traits>

class QUuid;

/// One value for `Text`.
class CTextArgument {
 public:
  CTextArgument(const QString& text) : kind_(EKind::Text), text_(text) {}
  CTextArgument(QStringView text) : kind_(EKind::Text), text_(text.toString()) {}
  CTextArgument(const char* text) : kind_(EKind::Text), text_(QString::fromUtf8(text)) {}
  CTextArgument(const QUuid& id);  // lower case, no braces
  CTextArgument(bool value) : kind_(EKind::Text), text_(value ? "true" : "false"), integer_(value) {}
  CTextArgument(float number) : kind_(EKind::Number), number_(number), isFloat_(true) {}
  CTextArgument(double number) : kind_(EKind::Number), number_(number) {}
  template <class T>
    requires std::is_integral_v<T> || std::is_enum_v<T>
  CTextArgument(T number) : kind_(EKind::Integer), integer_(static_cast<long long>(number)) {}
  template <class T>
    requires requires(const T& atom) { atom.Get(); }
  CTextArgument(const T& atom) : CTextArgument(atom.Get()) {}

  /// By one specification of printf, from "%" to its letter.
  QString Format(const QByteArray& specification) const;
  bool IsNumber() const { return kind_ == EKind::Number; }

 private:
  enum class EKind { Text, Integer, Number };
  EKind kind_;
  QString text_;
  long long integer_ = 0;
  double number_ = 0;
  bool isFloat_ = false;  // 0.1 and not 0.10000000149
};

QString FormatText(const char* format, std::initializer_list<CTextArgument> arguments,
                   const QString& decimalSign = ".");

/// A text with values in it: `Text("platform='%s' index='%d'", uuid, index)`. The places are written as for printf, but
/// every value comes out right whatever the letter says. The decimal sign is always ".".
template <class... T>
QString Text(const char* format, const T&... values) {
  return FormatText(format, {CTextArgument(values)...});
}

/// The whole number at the start of a text: blanks, a sign, digits up to the first other character. None is 0; what
/// does not fit is clamped.
int64_t ParseLeadingInt(QStringView text);
/// The same within the limits of a smaller type.
template <class T>
T ParseLeadingInt(QStringView text) {
  using Limits = std::numeric_limits<T>;
  return T(std::clamp<int64_t>(ParseLeadingInt(text), Limits::min(), Limits::max()));
}
