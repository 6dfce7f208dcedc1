#include "builder/schemas/SettingsSchema.h"

CSettingsSchema::CSettingsSchema(uint32_t version, QStringView rootKey, const char* caption, const char* description,
                                 std::initializer_list<SSchemaRow> rows)
    : KvPropletSchema(rootKey, caption, description, {}), version_(version) {
  for (const SSchemaRow& row : rows) {
    const auto group = FindElement(row.key.left(row.key.lastIndexOf('.')));
    dynamic_cast<KvPropletSchemaGroup&>(*group).AddElements({row.element});
  }
}

void CSettingsSchema::Convert(const KvPropletData& source, KvPropletData& target) const {
  const uint32_t* const stored = source.Find<uint32_t>(c_versionKey);
  const uint32_t version = stored ? *stored : 1;
  if (version == 0) throw CbExceptionWrongFileVersion("The " + GetRoot()->GetCaption() + " are of an unknown version.");
  if (version >= version_) return KvPropletSchema::Convert(source, target);  // refuses newer ones
  KvPropletData upgraded = source;
  upgrade(version, upgraded);
  KvPropletSchema::Convert(upgraded, target);
}
