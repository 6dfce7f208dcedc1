#include "builder/framework/PropletOptions.h"

#include "foundation/base/OptionStore.h"

namespace vns {

bool SavePropletsToPersistentOptions(const QString& group, const KvPropletData& data) {
  return OptionStore::Write(group, OptionStore::Options(data.begin(), data.end()));
}

bool LoadPropletsFromPersistentOptions(const QString& group, const KvPropletSchema& schema, KvPropletData& data) {
  try {
    KvPropletData stored;
    for (const auto& [key, value] : OptionStore::Read(group)) stored.SetValue(key, value);
    schema.Convert(stored, data);
    return true;
  } catch (const std::exception&) {
    schema.WriteDefaults(data);
    return false;
  }
}

}  // namespace vns
