#include "builder/schemas/PrinterPropertiesSchema.h"

#include "builder/schemas/SchemaFactories.h"

using namespace VNB::PrinterProperties;

CPrinterPropertiesSchema::CPrinterPropertiesSchema()
    : CSettingsSchema(
          4, GroupKey, "Printer Properties", "The properties of a printer",
          {
              MakeSchemaGroup(BuildVolume::GroupKey, "Build Volume", "The build volume of the printer."),
              MakeSchemaMultiString(BuildVolume::Contour, "Contour", "The contour of the build volume.",
                                    BuildVolume::ContourOptions::Rectangle,
                                    {{BuildVolume::ContourOptions::Rectangle, "Rectangle"},
                                     {BuildVolume::ContourOptions::Ellipse, "Ellipse"}}),
              MakeSchemaFloat(
                  BuildVolume::Width, "Width", "The width of the build volume.",
                  {.defaultValue = 100, .increment = 1, .minimum = 10, .maximum = 1000, .decimals = 2, .unit = "mm"}),
              MakeSchemaFloat(
                  BuildVolume::Depth, "Depth", "The depth of the build volume.",
                  {.defaultValue = 50, .increment = 1, .minimum = 10, .maximum = 1000, .decimals = 2, .unit = "mm"}),
              MakeSchemaFloat(
                  BuildVolume::Height, "Height", "The height of the build volume.",
                  {.defaultValue = 100, .increment = 1, .minimum = 10, .maximum = 1000, .decimals = 2, .unit = "mm"}),
              MakeSchemaGroup(Export::GroupKey, "Export", "The export settings."),
              MakeSchemaBool(Export::SplitComponents, "Split components into separate files",
                             "Split the components of the print job into separate files.", false),
              MakeSchemaMultiString(Export::PositionOfOrigin, "Position of origin",
                                    "The position of the origin used for exporting the geometry.",
                                    Export::PositionOfOriginOptions::Corner,
                                    {{Export::PositionOfOriginOptions::Corner, "Corner"},
                                     {Export::PositionOfOriginOptions::Center, "Center"}}),
          }) {}
