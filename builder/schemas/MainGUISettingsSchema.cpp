#include "builder/schemas/MainGUISettingsSchema.h"

#include "builder/schemas/SchemaFactories.h"

using namespace VNB::MainGUISettings;

CMainGUISettingsSchema::CMainGUISettingsSchema()
    : CSettingsSchema(
          1, GroupKey, "Main GUI Settings", "The settings of the main GUI",
          {
              MakeSchemaGroup(AvailableModels::GroupKey, "Available Models", "The available models settings."),
              MakeSchemaBool(AvailableModels::LinkModels, "Link models",
                             "If the processing of related models are linked.", false),
              MakeSchemaBool(AvailableModels::Preview, "Preview mode", "If the preview mode is active.", false),
          }) {}
