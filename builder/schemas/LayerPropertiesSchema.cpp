#include "builder/schemas/LayerPropertiesSchema.h"

#include "builder/schemas/FileReferences.h"
#include "builder/schemas/SchemaFactories.h"

using namespace VNB::LayerProperties;

CLayerPropertiesSchema::CLayerPropertiesSchema()
    : CSettingsSchema(
          5, GroupKey, "Layer Properties", "The properties of a layer",
          {
              MakeSchemaGroup(Baseplate::GroupKey, "Baseplate", "The baseplate of the layer."),
              MakeSchemaMultiString(Baseplate::Type, "Type", "The type of the baseplate.", Baseplate::TypeOptions::None,
                                    {{Baseplate::TypeOptions::Solid, "Create a solid baseplate"},
                                     {Baseplate::TypeOptions::File, "Load the baseplate from a file"},
                                     {Baseplate::TypeOptions::None, "Do not add a baseplate"}}),
              MakeSchemaCallbackString(Baseplate::File, "File", "The file to use as baseplate.", "",
                                       ListBaseplateFiles),
              MakeSchemaFloat(Baseplate::Thickness, "Thickness", "The thickness of the baseplate.",
                              {.defaultValue = 0.6f,
                               .increment = 0.1f,
                               .minimum = 0.1f,
                               .maximum = 10,
                               .decimals = 2,
                               .unit = "mm"}),
              MakeSchemaGroup(Label::GroupKey, "Label", "The label on the layer."),
              MakeSchemaMultiString(Label::Type, "Type", "The type of the label.", Label::TypeOptions::None,
                                    {{Label::TypeOptions::PlatformName, "Use the platform name as label"},
                                     {Label::TypeOptions::None, "Do not add a label"}}),
              MakeSchemaFloat(
                  Label::FontSize, "Font size", "The font size of the label.",
                  {.defaultValue = 3, .increment = 0.1f, .minimum = 0.1f, .maximum = 10, .decimals = 2, .unit = "mm"}),
              MakeSchemaBool(Label::BlockNesting, "Block nesting of models",
                             "If models should be blocked from nesting on top of the label.", false),
              MakeSchemaGroup(Nesting::GroupKey, "Nesting", "The nesting preferences on this layer."),
              MakeSchemaMultiString(Nesting::Strategy, "Strategy", "The strategy used to nest the models.",
                                    Nesting::StrategyOptions::Default,
                                    {{Nesting::StrategyOptions::Default, "Use the default strategy"},
                                     {Nesting::StrategyOptions::Center, "Prioritize the center of the platform"}}),
              MakeSchemaFloat(Nesting::MinimumDistance, "Minimum distance", "The minimum distance between the models.",
                              {.defaultValue = 0.5f,
                               .increment = 0.1f,
                               .minimum = 0.1f,
                               .maximum = 10,
                               .decimals = 2,
                               .unit = "mm"}),
              MakeSchemaGroup(Columns::GroupKey, "Columns", "The columns below this layer."),
              MakeSchemaInteger(Columns::CountAlongWidth, "Count along width",
                                "The number of columns along the width of the platform.",
                                {.defaultValue = 3, .increment = 1, .minimum = 2, .maximum = 10}),
              MakeSchemaInteger(Columns::CountAlongDepth, "Count along depth",
                                "The number of columns along the depth of the platform.",
                                {.defaultValue = 3, .increment = 1, .minimum = 2, .maximum = 10}),
              MakeSchemaBool(Columns::AddColumnsInBetween, "Additional columns",
                             "If additional columns should be added in between the regular ones.", false),
              MakeSchemaFloat(
                  Columns::Thickness, "Thickness", "The thickness of the columns.",
                  {.defaultValue = 4, .increment = 0.1f, .minimum = 0.1f, .maximum = 10, .decimals = 2, .unit = "mm"}),
              MakeSchemaFloat(
                  Columns::CornerThickness, "Corner thickness", "The thickness of the corner columns.",
                  {.defaultValue = 4, .increment = 0.1f, .minimum = 0.1f, .maximum = 10, .decimals = 2, .unit = "mm"}),
              MakeSchemaFloat(
                  Columns::ArchHeight, "Arch height", "The height of the column arches.",
                  {.defaultValue = 6, .increment = 0.1f, .minimum = 0.1f, .maximum = 10, .decimals = 2, .unit = "mm"}),
              MakeSchemaFloat(
                  Columns::GapHeight, "Gap height", "The height of the gap between this layer and the objects below.",
                  {.defaultValue = 4, .increment = 0.1f, .minimum = 0.1f, .maximum = 10, .decimals = 2, .unit = "mm"}),
          }) {}

void CLayerPropertiesSchema::upgrade(uint32_t version, KvPropletData& data) const {
  if (version <= 2) data.Set(Baseplate::File, UpgradeFileReference(data.Get(Baseplate::File)));
}

void CLayerPropertiesSchema::UpdateCustomMembers(const KvPropletData& data) {
  SetMemberEnabled(GroupKey, !data.IsEmpty());
  if (data.IsEmpty()) return;
  SetMemberEnabled(Baseplate::File, data.Get(Baseplate::Type) == Baseplate::TypeOptions::File);
  const bool hasLabel = data.Get(Label::Type) != Label::TypeOptions::None;
  SetMemberEnabled(Label::FontSize, hasLabel);
  SetMemberEnabled(Label::BlockNesting, hasLabel);
}
