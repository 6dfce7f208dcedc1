#include "builder/schemas/GUISettingsSchema.h"

#include "builder/schemas/SchemaFactories.h"

using namespace VNB::GUISettings;

CGUISettingsSchema::CGUISettingsSchema()
    : CSettingsSchema(
          1, GroupKey, "GUI Settings", "The settings of the GUI",
          {
              MakeSchemaGroup(View::GroupKey, "View", "The view settings."),
              MakeSchemaBool(View::Preview, "Preview mode", "If the preview mode is active.", false),
              MakeSchemaBool(View::Perspective, "Perspective projection", "If the perspective projection is active.",
                             true),
              MakeSchemaGroup(View::Visibility::GroupKey, "Visibility", "The visibility settings."),
              MakeSchemaBool(View::Visibility::Baseplates, "Show baseplates", "If the baseplates are visible.", true),
              MakeSchemaBool(View::Visibility::Columns, "Show columns", "If the columns are visible.", true),
              MakeSchemaGroup(Tools::GroupKey, "Tools", "The tools settings."),
              MakeSchemaMultiString(Tools::Mode, "Mode", "The active tool mode.", Tools::ModeOptions::Drag,
                                    {{Tools::ModeOptions::Drag, "Drag models"},
                                     {Tools::ModeOptions::Rotate, "Rotate models"},
                                     {Tools::ModeOptions::Align, "Align models to baseplate"},
                                     {Tools::ModeOptions::Simulate, "Simulate models"}}),
          }) {}
