#pragma once

#include <QString>
#include <set>

#include "foundation/base/StreamBinary.h"

/// Sets of texts and ids: u32 count, then the elements. Repeated ones count once.
template <class T>
struct CbStored<std::set<T>> {
  static void Write(CbStreamWriteBinary& stream, const std::set<T>& values) {
    stream.Write(static_cast<uint32_t>(values.size()));
    for (const T& value : values) stream.Write(value);
  }
  static std::set<T> Read(CbStreamReadBinary& stream) {
    std::set<T> values;
    for (uint32_t count = stream.Read<uint32_t>(); count > 0; --count) values.insert(stream.Read<T>());
    return values;
  }
};
