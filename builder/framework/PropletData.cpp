#include "builder/framework/PropletData.h"

#include "foundation/base/Text.h"

CStateHash HashValue(const CbVariant& value) {
  CStateHash hash = ReactiveState::HashWord(value.GetCode());
  std::visit(
      [&](const auto& content) {
        if constexpr (!std::is_same_v<std::decay_t<decltype(content)>, std::monostate>)
          hash.Combine(HashValue(content));
      },
      static_cast<const CbVariantBase&>(value));
  return hash;
}

namespace vns {

const CbVariant& KvPropletData::GetVariant(QStringView key) const {
  const auto found = values_.find(key);
  if (found == values_.end()) throw CbException(Text("The property '%s' is missing.", key));
  return found->second;
}

bool KvPropletData::SetValue(QStringView key, const CbVariant& value) {
  const auto found = values_.find(key);
  if (found == values_.end()) {
    values_.emplace(key.toString(), value);
    return true;
  }
  if (found->second == value) return false;
  found->second = value;
  return true;
}

bool KvPropletData::RenameKey(QStringView from, QStringView to) {
  if (from == to) return true;
  const auto found = values_.find(from);
  if (found == values_.end()) return false;
  const CbVariant value = std::move(found->second);
  values_.erase(found);
  SetValue(to, value);
  return true;
}

bool KvPropletData::Remove(QStringView key) {
  const auto found = values_.find(key);
  if (found == values_.end()) return false;
  values_.erase(found);
  return true;
}

CStateHash HashValue(const KvPropletData& data) {
  CStateHash hash;
  for (const auto& [key, value] : data) hash.Combine(ReactiveState::Combine(key, value));
  return hash;
}

}  // namespace vns

namespace {
constexpr uint32_t c_formatVersion = 2;
}

void CbStored<KvPropletData>::Write(CbStreamWriteBinary& stream, const KvPropletData& data) {
  stream.WriteVersion(c_formatVersion);
  stream.Write(static_cast<uint32_t>(std::distance(data.begin(), data.end())));
  for (const auto& [key, value] : data) {
    stream.Write(key);
    stream.Write(value);
  }
}

KvPropletData CbStored<KvPropletData>::Read(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(c_formatVersion);
  KvPropletData data;
  for (auto count = stream.Read<uint32_t>(); count > 0; --count) {
    const auto key = stream.Read<QString>();
    data.SetValue(key, stream.Read<CbVariant>());
  }
  return data;
}
