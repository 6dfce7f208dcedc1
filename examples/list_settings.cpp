// Prints every setting of the program as it stands in its schema, and how values stored by an old version are taken
// over.

#include <cstdio>

#include "builder/schemas/ColorSettingsSchema.h"
#include "builder/schemas/ERPLinkSettingsSchema.h"
#include "builder/schemas/FileAndDirectorySettingsSchema.h"
#include "builder/schemas/GUISettingsSchema.h"
#include "builder/schemas/LayerPropertiesSchema.h"
#include "builder/schemas/LocalSettingsSchema.h"
#include "builder/schemas/MainGUISettingsSchema.h"
#include "builder/schemas/ModelPropertiesSchema.h"
#include "builder/schemas/PlaceholderPropertiesSchema.h"
#include "builder/schemas/PrinterPropertiesSchema.h"
#include "builder/schemas/ReferenceBlockPropertiesSchema.h"
#include "foundation/base/Text.h"

namespace {

template <class... T>
void Print(const char* format, const T&... values) {
  std::fputs(Text(format, values...).toUtf8().constData(), stdout);
}

/// Type and limits.
QString Describe(const KvPropletSchemaElement& element) {
  if (dynamic_cast<const KvPropletSchemaBool*>(&element)) return "yes or no";
  if (dynamic_cast<const KvPropletSchemaColor*>(&element)) return "colour";
  if (dynamic_cast<const KvPropletSchemaDirectory*>(&element)) return "folder";
  if (dynamic_cast<const KvPropletSchemaCallbackString*>(&element)) return "text, some are offered";
  if (const auto* const e = dynamic_cast<const KvPropletSchemaInteger*>(&element)) {
    return Text("whole number, %d to %d %s", e->GetMinimum(), e->GetMaximum(), e->GetUnit()).trimmed();
  }
  if (const auto* const e = dynamic_cast<const KvPropletSchemaFloat*>(&element)) {
    return Text("number, %s to %s %s", e->GetMinimum(), e->GetMaximum(), e->GetUnit());
  }
  if (const auto* const e = dynamic_cast<const KvPropletSchemaFile*>(&element)) {
    return "file: " + e->GetFilters()[e->GetDefaultFilter()].extensions.join(", ");
  }
  if (const auto* const e = dynamic_cast<const KvPropletSchemaMultiString*>(&element)) {
    QStringList options;
    for (const auto& option : e->GetOptions()) options.append(option.value);
    return "choice: " + options.join(" | ");
  }
  return "text";
}

void PrintSchema(const KvPropletSchema& schema) {
  KvPropletData defaults;
  schema.WriteDefaults(defaults);
  Print("\n%s, version %d\n", schema.GetRoot()->GetCaption(), schema.GetVersion());
  for (const auto& element : schema.GetElements()) {
    const QString key = element->GetFullKey();
    if (dynamic_cast<const KvPropletSchemaGroup*>(element.get())) {
      Print("\n  %s (%s)\n", key, element->GetCaption());
    } else {
      const bool isColor = dynamic_cast<const KvPropletSchemaColor*>(element.get());
      const QString value = isColor ? Text("%08X", defaults.GetUInt(key)) : defaults.GetString(key);
      Print("    %-30s %-28s %s\n", element->GetKey(), value.isEmpty() ? "-" : value, Describe(*element));
    }
  }
}

void PrintUpgrade() {
  KvPropletData stored, upgraded;
  stored.Set(KvPropletSchema::c_versionKey, 1);
  stored.SetValue(u"VNB.ModelProperties.Supports.MinimumHeight", 5.0f);
  stored.SetValue(u"VNB.ModelProperties.Supports.PenetrationDepth", 0.25f);
  stored.SetValue(u"VNB.ModelProperties.Supports.Connectors", QString("DiagonalStruts"));
  stored.SetValue(u"VNB.ModelProperties.Supports.ThicknessAtModel", 0.5f);
  CModelPropertiesSchema().Convert(stored, upgraded);
  Print("\nModel properties as version 1 stored them\n");
  for (const auto& [key, value] : stored) Print("  %-55s %s\n", key, value.ConvertTo<QString>());
  Print("and as they are read now\n");
  for (const auto& [key, value] : upgraded) Print("  %-55s %s\n", key, value.ConvertTo<QString>());
}

}  // namespace

int main() {
  PrintSchema(CColorSettingsSchema());
  PrintSchema(CERPLinkSettingsSchema());
  PrintSchema(CFileAndDirectorySettingsSchema());
  PrintSchema(CLocalSettingsSchema());
  PrintSchema(CPlaceholderPropertiesSchema());
  PrintSchema(CLayerPropertiesSchema());
  PrintSchema(CModelPropertiesSchema());
  PrintSchema(CPrinterPropertiesSchema());
  PrintSchema(CReferenceBlockPropertiesSchema());
  PrintSchema(CGUISettingsSchema());
  PrintSchema(CMainGUISettingsSchema());
  PrintUpgrade();
}
