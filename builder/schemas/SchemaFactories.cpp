#include "builder/schemas/SchemaFactories.h"

namespace {

/// An element's own key is the last part of its full one.
QStringView OwnKey(QStringView fullKey) { return fullKey.mid(fullKey.lastIndexOf('.') + 1); }

template <class Element, class... Arguments>
SSchemaRow Make(QStringView key, const char* caption, const char* description, Arguments&&... arguments) {
  return {key, std::make_shared<Element>(OwnKey(key), QString::fromUtf8(caption), QString::fromUtf8(description),
                                         std::forward<Arguments>(arguments)...)};
}

}  // namespace

SSchemaRow MakeSchemaGroup(QStringView key, const char* caption, const char* description) {
  return Make<KvPropletSchemaGroup>(key, caption, description, KvPropletSchemaElements());
}

SSchemaRow MakeSchemaColor(const CPropletKey<uint32_t>& key, const char* caption, const char* description,
                           uint32_t defaultValue) {
  return Make<KvPropletSchemaColor>(key, caption, description, defaultValue);
}

SSchemaRow MakeSchemaBool(const CPropletKey<bool>& key, const char* caption, const char* description,
                          bool defaultValue) {
  return Make<KvPropletSchemaBool>(key, caption, description, defaultValue);
}

SSchemaRow MakeSchemaDirectory(const CPropletKey<QString>& key, const char* caption, const char* description,
                               const char* defaultValue) {
  return Make<KvPropletSchemaDirectory>(key, caption, description, defaultValue);
}

SSchemaRow MakeSchemaString(const CPropletKey<QString>& key, const char* caption, const char* description,
                            const char* defaultValue) {
  return Make<KvPropletSchemaString>(key, caption, description, defaultValue);
}

SSchemaRow MakeSchemaMultiLineString(const CPropletKey<QString>& key, const char* caption, const char* description,
                                     const char* defaultValue) {
  return Make<KvPropletSchemaString>(key, caption, description, defaultValue, /*isMultiLine=*/true);
}

SSchemaRow MakeSchemaFile(const CPropletKey<QString>& key, const char* caption, const char* description,
                          const SFileSetting& file) {
  return Make<KvPropletSchemaFile>(key, caption, description, file.defaultValue, file.canBeEmpty, file.filters,
                                   file.defaultFilter);
}

SSchemaRow MakeSchemaFloat(const CPropletKey<float>& key, const char* caption, const char* description,
                           const SFloatSetting& number) {
  return Make<KvPropletSchemaFloat>(key, caption, description, number.defaultValue, number.increment, number.minimum,
                                    number.maximum, number.decimals, number.unit);
}

SSchemaRow MakeSchemaInteger(const CPropletKey<int32_t>& key, const char* caption, const char* description,
                             const SIntegerSetting& number) {
  return Make<KvPropletSchemaInteger>(key, caption, description, number.defaultValue, number.increment, number.minimum,
                                      number.maximum, number.unit);
}

SSchemaRow MakeSchemaMultiString(const CPropletKey<QString>& key, const char* caption, const char* description,
                                 QLatin1String defaultValue,
                                 std::initializer_list<std::pair<QLatin1String, const char*>> options) {
  std::vector<KvPropletSchemaMultiString::SOption> all;
  for (const auto& [value, optionCaption] : options) all.push_back({value, QString::fromUtf8(optionCaption), true});
  return Make<KvPropletSchemaMultiString>(key, caption, description, defaultValue, std::move(all));
}

SSchemaRow MakeSchemaCallbackString(const CPropletKey<QString>& key, const char* caption, const char* description,
                                    const char* defaultValue,
                                    KvPropletSchemaCallbackString::ListProvider listProvider) {
  return Make<KvPropletSchemaCallbackString>(key, caption, description, defaultValue, std::move(listProvider),
                                             [](const QString&) { return true; });
}
