#include "builder/schemas/LocalSettingsSchema.h"

#include "builder/schemas/SchemaFactories.h"

using namespace VNB::LocalSettings;

CLocalSettingsSchema::CLocalSettingsSchema()
    : CSettingsSchema(
          3, GroupKey, "Local Settings", "The local settings",
          {
              MakeSchemaGroup(Help::GroupKey, "Help", "The help."),
              MakeSchemaMultiString(
                  Help::Language, "Language", "The language of the help.", Help::LanguageOptions::English,
                  {{Help::LanguageOptions::English, "English"}, {Help::LanguageOptions::Deutsch, "Deutsch"}}),
              MakeSchemaGroup(InputSupport::GroupKey, "Input support", "The input support."),
              MakeSchemaBool(InputSupport::SpaceballEnabled, "Activate 3D mouse",
                             "Use a 3D mouse to manipulate the earmold in 3D space.", true),
              MakeSchemaFloat(InputSupport::SpaceballScalingFactor, "3D mouse base speed",
                              "Determines the base sensitivity of the 3D mouse. The sensitivity can still be fine "
                              "adjusted in the configuration tool of the spaceball.",
                              {.defaultValue = 1,
                               .increment = 0.1f,
                               .minimum = 0.01f,
                               .maximum = 1000,
                               .decimals = 2,
                               .unit = "x"}),
              MakeSchemaGroup(LastUsedValues::GroupKey, "Last used values", "The last used values."),
              MakeSchemaBool(LastUsedValues::SaveDocumentAfterExport, "Save document after export",
                             "Saves the document after the export of STL files.", true),
              MakeSchemaBool(LastUsedValues::CloseDocumentAfterExport, "Close document after export",
                             "Closes the document after the export of STL files.", false),
          }) {}

void CLocalSettingsSchema::upgrade(uint32_t version, KvPropletData& data) const {
  if (version <= 1) data.RenameKey(u"VNB.LocalSettings.HelpLanguage", Help::Language);
}

void CLocalSettingsSchema::UpdateCustomMembers(const KvPropletData& data) {
  SetMemberEnabled(GroupKey, !data.IsEmpty());
  if (data.IsEmpty()) return;
  SetMemberEnabled(InputSupport::SpaceballScalingFactor, data.Get(InputSupport::SpaceballEnabled));
}
