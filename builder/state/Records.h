#pragma once

#include <set>

#include "builder/framework/StateProplets.h"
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

/// Properties are stored as their data. Those of an older schema are brought up to date when they are read.
inline void ReadProperties(CbStreamReadBinary& stream, CStatePropletsCore& properties) {
  const auto stored = stream.Read<vns::KvPropletData>();
  properties.GetSchema().Convert(stored, properties.Modify());
}

/// State classes: u32 count, then their records.
template <class T>
void WriteElements(CbStreamWriteBinary& stream, const CStateArray<T>& elements) {
  stream.Write(static_cast<uint32_t>(elements.size()));
  for (const T& element : elements) element.Write(stream);
}
/// Appends the elements.
template <class T>
void ReadElements(CbStreamReadBinary& stream, CStateArray<T>& elements) {
  for (uint32_t count = stream.Read<uint32_t>(); count > 0; --count) {
    auto element = std::make_unique<T>();
    element->Read(stream);
    elements.Append(std::move(element));
  }
}
