#include "builder/schemas/ERPLinkSettingsSchema.h"

#include "builder/schemas/SchemaFactories.h"

using namespace VNB::ERPLinkSettings;

CERPLinkSettingsSchema::CERPLinkSettingsSchema()
    : CSettingsSchema(
          2, GroupKey, "ERP-Link Settings", "The settings of the ERP-Link",
          {
              MakeSchemaGroup(MessageHandling::GroupKey, "Message handling", "The handling of messages."),
              MakeSchemaGroup(MessageHandling::IncomingMessages::GroupKey, "Incoming messages",
                              "The incoming messages."),
              MakeSchemaDirectory(MessageHandling::IncomingMessages::Location, "Location",
                                  "This is the directory or URL that contains the incoming message (.xml) files.", ""),
              MakeSchemaString(MessageHandling::IncomingMessages::FileTitlePattern, "File pattern (without extension)",
                               "The file title pattern of the incoming message files (without extension .xml).",
                               "{{id}}"),
              MakeSchemaBool(MessageHandling::IncomingMessages::DeleteAfterProcessing, "Delete after processing",
                             "If activated, delete incoming messages automatically after processing.", true),
          }) {}
