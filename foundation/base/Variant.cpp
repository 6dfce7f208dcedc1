#include "foundation/base/Variant.h"

#include <array>
#include <charconv>
#include <cmath>
#include <limits>
#include <string_view>
#include <utility>

#include "foundation/base/Text.h"

namespace {

// The stored code of each alternative.
constexpr std::array<uint32_t, std::variant_size_v<CbVariantBase>> c_codes = {0, 1,  2,  3,  4,  5,  6, 7,
                                                                              8, 12, 13, 14, 15, 16, 18};

template <size_t... I>
CbVariant CreateAlternative(size_t index, std::index_sequence<I...>) {
  CbVariant result;
  ((I == index ? void(result.emplace<I>()) : void()), ...);
  return result;
}

template <class T>
constexpr bool c_isText = std::is_same_v<T, QString> || std::is_same_v<T, std::string>;

template <class To, class From>
To ConvertNumber(From value) {
  if constexpr (std::is_same_v<To, From>) {
    return value;
  } else if constexpr (std::is_same_v<To, bool>) {
    return value != 0;
  } else if constexpr (std::is_integral_v<To> && std::is_integral_v<From>) {
    if constexpr (std::is_same_v<From, bool>) {
      return To(value);
    } else if constexpr (std::is_signed_v<From>) {
      if (int64_t(value) < int64_t(std::is_signed_v<To> ? std::numeric_limits<To>::min() : To(0))) {
        return std::numeric_limits<To>::min();
      }
      if (value > 0 && uint64_t(value) > uint64_t(std::numeric_limits<To>::max()))
        return std::numeric_limits<To>::max();
      return To(value);
    } else {
      return uint64_t(value) > uint64_t(std::numeric_limits<To>::max()) ? std::numeric_limits<To>::max() : To(value);
    }
  } else if constexpr (std::is_integral_v<From>) {
    return To(value);
  } else {
    if (!std::isfinite(value)) return To(0);
    // The largest integers are no floating-point numbers; these bounds round up to the next one, which is too large.
    if (double(value) >= double(std::numeric_limits<To>::max())) return std::numeric_limits<To>::max();
    if (double(value) <= double(std::numeric_limits<To>::lowest())) return std::numeric_limits<To>::lowest();
    return To(value);
  }
}

template <class From>
std::string PrintNumber(From value) {
  if constexpr (std::is_same_v<From, bool>) {
    return value ? "true" : "false";
  } else if constexpr (std::is_same_v<From, char>) {
    return {value};
  } else {
    char text[32];
    return {text, std::to_chars(text, text + sizeof text, value).ptr};
  }
}

template <class To>
To ParseNumber(std::string_view text) {
  const size_t begin = text.find_first_not_of(" \t\r\n");
  text.remove_prefix(begin == std::string_view::npos ? text.size() : begin);
  if (text.starts_with("true")) return To(1);
  if (text.starts_with('+')) text.remove_prefix(1);
  const size_t first = text.starts_with('-') ? 1 : 0;
  if (first == text.size() || !(text[first] == '.' || (text[first] >= '0' && text[first] <= '9'))) return To(0);

  double number = 0;
  const char* const end = text.data() + text.size();
  const auto parsed = std::from_chars(text.data(), end, number);
  if constexpr (std::is_integral_v<To>) {
    // Whole numbers above 2^53 would lose digits on the way through a double.
    std::conditional_t<std::is_signed_v<To>, int64_t, uint64_t> whole = 0;
    const auto parsedWhole = std::from_chars(text.data(), end, whole);
    if (parsedWhole.ec == std::errc() && parsedWhole.ptr == parsed.ptr) return ConvertNumber<To>(whole);
  }
  if (parsed.ec == std::errc::result_out_of_range) {
    // Either far too large or far too small: the exponent's sign tells.
    const std::string_view digits(text.data(), size_t(parsed.ptr - text.data()));
    if (digits.find("e-") != digits.npos || digits.find("E-") != digits.npos) return To(0);
    number = first == 1 ? std::numeric_limits<double>::lowest() : std::numeric_limits<double>::max();
  }
  return ConvertNumber<To>(number);
}

template <class To, class From>
To Convert(const From& value) {
  if constexpr (std::is_same_v<To, From>) {
    return value;
  } else if constexpr (std::is_same_v<From, std::monostate>) {
    return To{};
  } else if constexpr (std::is_same_v<From, QString>) {
    return Convert<To>(value.toStdString());
  } else if constexpr (std::is_same_v<To, QString>) {
    return QString::fromStdString(Convert<std::string>(value));
  } else if constexpr (std::is_same_v<To, std::string>) {
    return PrintNumber(value);
  } else if constexpr (std::is_same_v<From, std::string>) {
    if constexpr (std::is_same_v<To, char>) {
      return value.empty() ? '\0' : value.front();
    } else {
      return ParseNumber<To>(value);
    }
  } else {
    return ConvertNumber<To>(value);
  }
}

}  // namespace

uint32_t CbVariant::GetCode() const {
  if (valueless_by_exception()) throw CbException("A value has no type.");
  return c_codes[index()];
}

CbVariant CbVariant::CreateEmpty(uint32_t code) {
  for (size_t i = 0; i < c_codes.size(); ++i) {
    if (c_codes[i] == code) return CreateAlternative(i, std::make_index_sequence<c_codes.size()>());
  }
  throw CbException(Text("A value has the unknown type %d.", code));
}

template <class T>
T CbVariant::ConvertTo() const {
  return std::visit([](const auto& value) { return Convert<T>(value); }, static_cast<const CbVariantBase&>(*this));
}
template bool CbVariant::ConvertTo() const;
template int32_t CbVariant::ConvertTo() const;
template int64_t CbVariant::ConvertTo() const;
template uint32_t CbVariant::ConvertTo() const;
template float CbVariant::ConvertTo() const;
template double CbVariant::ConvertTo() const;
template char CbVariant::ConvertTo() const;
template QString CbVariant::ConvertTo() const;
template int8_t CbVariant::ConvertTo() const;
template uint8_t CbVariant::ConvertTo() const;
template int16_t CbVariant::ConvertTo() const;
template uint16_t CbVariant::ConvertTo() const;
template uint64_t CbVariant::ConvertTo() const;
template std::string CbVariant::ConvertTo() const;

void CbStored<CbVariant>::Write(CbStreamWriteBinary& stream, const CbVariant& value) {
  stream.Write(value.GetCode());
  std::visit(
      [&](const auto& alternative) {
        if constexpr (!std::is_same_v<std::decay_t<decltype(alternative)>, std::monostate>) stream.Write(alternative);
      },
      static_cast<const CbVariantBase&>(value));
}

CbVariant CbStored<CbVariant>::Read(CbStreamReadBinary& stream) {
  CbVariant value = CbVariant::CreateEmpty(stream.Read<uint32_t>());
  std::visit(
      [&](auto& alternative) {
        using T = std::decay_t<decltype(alternative)>;
        if constexpr (!std::is_same_v<T, std::monostate>) alternative = stream.Read<T>();
      },
      static_cast<CbVariantBase&>(value));
  return value;
}
