#pragma once

#include <QString>
#include <map>
#include <type_traits>

#include "builder/framework/StateHash.h"
#include "foundation/base/Variant.h"

namespace vns {

/// The full key of a setting together with the type of its value, so that reading and writing it cannot go wrong.
template <class T>
struct CPropletKey {
  QStringView text;
  constexpr operator QStringView() const { return text; }
};

/// Settings and properties: values of several types by key. It takes whatever it is given; which keys there are, and
/// what they may hold, is up to a `KvPropletSchema`.
class KvPropletData {
 public:
  using Values = std::map<QString, CbVariant, std::less<>>;

  bool HasValue(QStringView key) const { return values_.contains(key); }

  /// Converted to the wanted type. A missing key throws `CbException`.
  template <class T>
  T Get(const CPropletKey<T>& key) const {
    return GetVariant(key).template ConvertTo<T>();
  }
  bool GetBool(QStringView key) const { return GetVariant(key).ConvertTo<bool>(); }
  int32_t GetInt(QStringView key) const { return GetVariant(key).ConvertTo<int32_t>(); }
  uint32_t GetUInt(QStringView key) const { return GetVariant(key).ConvertTo<uint32_t>(); }
  float GetFloat(QStringView key) const { return GetVariant(key).ConvertTo<float>(); }
  QString GetString(QStringView key) const { return GetVariant(key).ConvertTo<QString>(); }
  const CbVariant& GetVariant(QStringView key) const;

  /// Null when the key is missing or holds another type; never converts.
  template <class T>
  const T* Find(QStringView key) const {
    const auto found = values_.find(key);
    return found == values_.end() ? nullptr : std::get_if<T>(&found->second);
  }

  /// Returns whether that changed anything.
  bool SetValue(QStringView key, const CbVariant& value);
  template <class T>
  bool Set(const CPropletKey<T>& key, const std::type_identity_t<T>& value) {
    return SetValue(key, value);
  }

  /// The value moves as it is and replaces one that is there. False when there is no such key.
  bool RenameKey(QStringView from, QStringView to);
  bool Remove(QStringView key);
  void RemoveAll() { values_.clear(); }
  bool IsEmpty() const { return values_.empty(); }

  /// Pairs of key and value, sorted by key.
  Values::const_iterator begin() const { return values_.begin(); }
  Values::const_iterator end() const { return values_.end(); }

  bool operator==(const KvPropletData&) const = default;

 private:
  Values values_;
};

ReactiveState::CStateHash HashValue(const KvPropletData& data);

}  // namespace vns

ReactiveState::CStateHash HashValue(const CbVariant& value);

/// u32 version 2, u32 number of values, each as its key and the variant.
template <>
struct CbStored<vns::KvPropletData> {
  static void Write(CbStreamWriteBinary& stream, const vns::KvPropletData& data);
  static vns::KvPropletData Read(CbStreamReadBinary& stream);
};

using vns::CPropletKey;
using vns::KvPropletData;
