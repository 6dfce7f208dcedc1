#pragma once

#include <QString>
#include <cstdint>
#include <string>
#include <variant>

#include "foundation/base/StreamBinary.h"

using CbVariantBase = std::variant<std::monostate, bool, int32_t, int64_t, uint32_t, float, double, char, QString,
                                   int8_t, uint8_t, int16_t, uint16_t, uint64_t, std::string>;

/// A value of one of the types that can be stored. Equal means the same type and the same value.
///
/// Stored as its code and the value: 0 nothing, 1 bool, 2 i32, 3 i64, 4 u32, 5 float, 6 double, 7 character of 8 bits,
/// 8 text, 12 i8, 13 u8, 14 i16, 15 u16, 16 u64, 18 narrow text.
struct CbVariant : CbVariantBase {
  using CbVariantBase::CbVariantBase;
  using CbVariantBase::operator=;

  uint32_t GetCode() const;
  static CbVariant CreateEmpty(uint32_t code);  // the type's empty value; throws CbException for an unknown code

  /// Numbers into numbers: towards zero, clamped, 0 when not finite. Numbers into the shortest text that reads back.
  /// Texts into the number at their start. Bools are "true" and "false". Nothing is the empty value.
  /// T is one of the types above.
  template <class T>
  T ConvertTo() const;
};

template <>
struct CbStored<CbVariant> {
  static void Write(CbStreamWriteBinary& stream, const CbVariant& value);
  static CbVariant Read(CbStreamReadBinary& stream);
};
