#pragma once

#include <QByteArray>
#include <QString>
#include <QUuid>
#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "foundation/base/Exception.h"

class QIODevice;
class CbStreamReadBinary;
class CbStreamWriteBinary;

static_assert(std::endian::native == std::endian::little, "the stored form is the form in memory");

/// How a type is stored: specialise it beside the type.
///
///     template <> struct CbStored<CbVector3f> {
///       static void Write(CbStreamWriteBinary&, const CbVector3f&);
///       static CbVector3f Read(CbStreamReadBinary&);
///     };
template <class T>
struct CbStored;

/// Types whose bytes in memory are their stored form, also inside arrays.
template <class T>
inline constexpr bool c_isStoredRaw = std::is_arithmetic_v<T> && !std::is_same_v<T, bool>;
template <class T, size_t N>
inline constexpr bool c_isStoredRaw<std::array<T, N>> = c_isStoredRaw<T>;

/// Writes little-endian records. Every failed write throws `CbExceptionStream`.
class CbStreamWriteBinary {
 public:
  explicit CbStreamWriteBinary(QIODevice& device) : device_(device) {}

  void WriteVersion(uint32_t version) { Write(version); }
  template <class T>
  void Write(const T& value) {
    CbStored<T>::Write(*this, value);
  }
  /// The values alone, without their number.
  template <class T>
  void WriteArray(const std::vector<T>& values) {
    if constexpr (c_isStoredRaw<T>) {
      WriteBuffer(values.data(), values.size() * sizeof(T));
    } else {
      for (const T& value : values) Write(value);
    }
  }
  void WriteBuffer(const void* data, size_t size);

 private:
  QIODevice& device_;
};

/// Reads what `CbStreamWriteBinary` wrote. Short or invalid data throws `CbExceptionStream`.
class CbStreamReadBinary {
 public:
  explicit CbStreamReadBinary(QIODevice& device) : device_(device) {}

  /// The stored version; one above `highest` throws `CbExceptionWrongFileVersion`.
  uint32_t ReadAndCompareVersion(uint32_t highest);
  template <class T>
  T Read() {
    return CbStored<T>::Read(*this);
  }
  /// Grows as data arrives, so that a damaged count costs no memory.
  template <class T>
  std::vector<T> ReadArray(uint32_t count);
  void ReadBuffer(void* data, size_t size);  // all or nothing

 private:
  QIODevice& device_;
};

template <class T>
std::vector<T> CbStreamReadBinary::ReadArray(uint32_t count) {
  std::vector<T> values;
  if constexpr (c_isStoredRaw<T>) {
    constexpr size_t c_block = 65536 / sizeof(T) + 1;
    while (values.size() < count) {
      const size_t begin = values.size();
      values.resize(std::min<size_t>(count, begin + c_block));
      ReadBuffer(values.data() + begin, (values.size() - begin) * sizeof(T));
    }
  } else {
    for (uint32_t i = 0; i < count; ++i) values.push_back(Read<T>());
  }
  return values;
}

template <class T>
  requires c_isStoredRaw<T>
struct CbStored<T> {
  static void Write(CbStreamWriteBinary& stream, const T& value) { stream.WriteBuffer(&value, sizeof value); }
  static T Read(CbStreamReadBinary& stream) {
    T value;
    stream.ReadBuffer(&value, sizeof value);
    return value;
  }
};

template <>
struct CbStored<bool> {
  static void Write(CbStreamWriteBinary& stream, bool value) { stream.Write(uint8_t(value)); }
  static bool Read(CbStreamReadBinary& stream);  // other than 0 and 1 is an error
};

/// Texts: u32 length in bytes, UTF-8 without terminator. Invalid UTF-8 is an error in both directions.
template <>
struct CbStored<std::string> {
  static void Write(CbStreamWriteBinary& stream, const std::string& text);
  static std::string Read(CbStreamReadBinary& stream);
};
template <>
struct CbStored<QString> {
  static void Write(CbStreamWriteBinary& stream, const QString& text);
  static QString Read(CbStreamReadBinary& stream);
};

/// 16 bytes in the order of their text; the invalid id is 16 zeros.
template <>
struct CbStored<QUuid> {
  static void Write(CbStreamWriteBinary& stream, const QUuid& id);
  static QUuid Read(CbStreamReadBinary& stream);
};
