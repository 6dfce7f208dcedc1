#pragma once

#include "builder/schemas/SettingsSchema.h"

// The rows of a schema: key, caption, description, then what belongs to their kind. The key tells the type of the
// value.

struct SFloatSetting {
  float defaultValue, increment, minimum, maximum;
  int decimals;
  const char* unit = "";
};

struct SIntegerSetting {
  int32_t defaultValue, increment, minimum, maximum;
  const char* unit = "";
};

struct SFileSetting {
  const char* defaultValue = "";
  bool canBeEmpty = false;
  const char* filters;  ///< see `KvPropletSchemaFile`
  size_t defaultFilter = 0;
};

SSchemaRow MakeSchemaGroup(QStringView key, const char* caption, const char* description);
SSchemaRow MakeSchemaColor(const CPropletKey<uint32_t>& key, const char* caption, const char* description,
                           uint32_t defaultValue);
SSchemaRow MakeSchemaBool(const CPropletKey<bool>& key, const char* caption, const char* description,
                          bool defaultValue);
SSchemaRow MakeSchemaDirectory(const CPropletKey<QString>& key, const char* caption, const char* description,
                               const char* defaultValue);
SSchemaRow MakeSchemaString(const CPropletKey<QString>& key, const char* caption, const char* description,
                            const char* defaultValue);
SSchemaRow MakeSchemaMultiLineString(const CPropletKey<QString>& key, const char* caption, const char* description,
                                     const char* defaultValue);
SSchemaRow MakeSchemaFile(const CPropletKey<QString>& key, const char* caption, const char* description,
                          const SFileSetting& file);
SSchemaRow MakeSchemaFloat(const CPropletKey<float>& key, const char* caption, const char* description,
                           const SFloatSetting& number);
SSchemaRow MakeSchemaInteger(const CPropletKey<int32_t>& key, const char* caption, const char* description,
                             const SIntegerSetting& number);
SSchemaRow MakeSchemaMultiString(const CPropletKey<QString>& key, const char* caption, const char* description,
                                 QLatin1String defaultValue,
                                 std::initializer_list<std::pair<QLatin1String, const char*>> options);
/// Every text is accepted; the list only offers some.
SSchemaRow MakeSchemaCallbackString(const CPropletKey<QString>& key, const char* caption, const char* description,
                                    const char* defaultValue, KvPropletSchemaCallbackString::ListProvider listProvider);
