#include "builder/schemas/ColorSettingsSchema.h"

#include "builder/schemas/SchemaFactories.h"

using namespace VNB::ColorSettings;

CColorSettingsSchema::CColorSettingsSchema()
    : CSettingsSchema(
          1, GroupKey, "Color Settings", "The settings of the colors",
          {
              MakeSchemaGroup(Platform::GroupKey, "Platform", "The colors of the platform components."),
              MakeSchemaColor(Platform::Baseplate, "Baseplate color", "This is the color of the baseplate.",
                              0xFFDDDDDD),
              MakeSchemaColor(Platform::Label, "Label color", "This is the color of the Label.", 0xFFAA88FF),
              MakeSchemaColor(Platform::ReferenceBlock, "Reference block color",
                              "This is the color of the reference block.", 0xFF88AAFF),
              MakeSchemaColor(Platform::Column, "Column color", "This is the color of the columns.", 0xFFAAFF88),
              MakeSchemaColor(Platform::Model, "Model color", "This is the color of the models.", 0xFFFFAA88),
              MakeSchemaColor(Platform::Support, "Support color", "This is the color of the supports.", 0xFFFF88AA),
              MakeSchemaGroup(Background::GroupKey, "Background", "The colors of the background."),
              MakeSchemaColor(Background::Top, "Top color", "This is the color of the background at the top.",
                              0xFFC1DCF5),
              MakeSchemaColor(Background::Bottom, "Bottom color", "This is the color of the background at the bottom.",
                              0xFFC1DCF5),
          }) {}
