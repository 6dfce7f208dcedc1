#include "builder/schemas/FileAndDirectorySettingsSchema.h"

#include "builder/schemas/SchemaFactories.h"

using namespace VNB::FileAndDirectorySettings;

CFileAndDirectorySettingsSchema::CFileAndDirectorySettingsSchema()
    : CSettingsSchema(
          8, GroupKey, "File and Directory Settings", "The file and directory settings",
          {
              MakeSchemaGroup(Baseplates::GroupKey, "Baseplates", "The baseplate files."),
              MakeSchemaDirectory(Baseplates::Location, "Location",
                                  "This is the directory that contains the baseplate (.stl) files.", ""),
              MakeSchemaGroup(ReferenceBlocks::GroupKey, "Reference blocks", "The reference block files."),
              MakeSchemaDirectory(ReferenceBlocks::Location, "Location",
                                  "This is the directory that contains the reference block (.stl) files.", ""),
              MakeSchemaGroup(Documents::GroupKey, "Documents", "The document files."),
              MakeSchemaDirectory(Documents::Location, "Location",
                                  "This is the directory that contains the document (.vnb) files.", ""),
              MakeSchemaString(Documents::FileTitlePattern, "File pattern (without extension)",
                               "The file title pattern of the document files (without extension .vnb).", "{{id}}"),
              MakeSchemaGroup(Platforms::GroupKey, "Platforms", "The platform files."),
              MakeSchemaDirectory(Platforms::Location, "Location",
                                  "This is the directory that contains the platform (.stl) files.", ""),
              MakeSchemaString(Platforms::FileTitlePattern, "File pattern (without extension)",
                               "The file title pattern of the platform files (without extension .stl).", "{{id}}"),
              MakeSchemaGroup(SeparateComponents::GroupKey, "Separate components", "The separate component files."),
              MakeSchemaBool(SeparateComponents::UseLocationOfPlatforms, "Use location of platforms",
                             "Store the separate component files in the same location as the platform files. Specify "
                             "'NO', if you want to specify a different location.",
                             true),
              MakeSchemaDirectory(SeparateComponents::Location, "Location",
                                  "This is the directory that contains the separate component (.stl) files.", ""),
              MakeSchemaString(SeparateComponents::FileTitlePattern, "File pattern (without extension)",
                               "The file title pattern of the separate component files (without extension .stl).",
                               "{{id}}SeparateComponent"),
              MakeSchemaGroup(MovedModels::GroupKey, "Moved (or re-exported) models",
                              "The moved (or re-exported) model files."),
              MakeSchemaBool(MovedModels::UseFolderAtLocationOfPlatforms, "Use folder at location of platforms",
                             "Store the moved (or re-exported) model files in a folder at the same location as the "
                             "platform files. Specify 'NO', if you want to specify a different location.",
                             true),
              MakeSchemaDirectory(
                  MovedModels::Location, "Location",
                  "This is the directory that contains the folder of the moved (or re-exported) model (.stl) files.",
                  ""),
              MakeSchemaGroup(ReportCSVs::GroupKey, "Report CSVs", "The report CSV files."),
              MakeSchemaBool(ReportCSVs::UseLocationOfPlatforms, "Use location of platforms",
                             "Store the report CSV files in the same location as the platform files. Specify 'NO', if "
                             "you want to specify a different location.",
                             true),
              MakeSchemaDirectory(ReportCSVs::Location, "Location",
                                  "This is the directory that contains the report (.csv) files.", ""),
              MakeSchemaString(ReportCSVs::FileTitlePattern, "File pattern (without extension)",
                               "The file title pattern of the report CSV files (without extension .csv).", "{{id}}"),
              MakeSchemaGroup(ReportPDFs::GroupKey, "Report PDFs", "The report PDF files."),
              MakeSchemaBool(ReportPDFs::UseLocationOfPlatforms, "Use location of platforms",
                             "Store the report PDF files in the same location as the platform files. Specify 'NO', if "
                             "you want to specify a different location.",
                             true),
              MakeSchemaDirectory(ReportPDFs::Location, "Location",
                                  "This is the directory that contains the report (.pdf) files.", ""),
              MakeSchemaString(ReportPDFs::FileTitlePattern, "File pattern (without extension)",
                               "The file title pattern of the report PDF files (without extension .pdf).", "{{id}}"),
              MakeSchemaGroup(ReportPDFs::Content::GroupKey, "Content", "The content of the report PDF files."),
              MakeSchemaFile(ReportPDFs::Content::LogoFile, "Logo file", "The image file to use as logo in the report.",
                             {.canBeEmpty = true, .filters = "Image Files,bmp;gif;jpeg;jpg;png;tiff"}),
              MakeSchemaString(ReportPDFs::Content::PlatformBarcodePattern, "Platform barcode pattern",
                               "The pattern used for the platform barcode.", "{{name}}"),
              MakeSchemaMultiLineString(ReportPDFs::Content::ModelTitlePattern, "Model title pattern",
                                        "The pattern used for the model title.", "{{index}}"),
              MakeSchemaMultiLineString(ReportPDFs::Content::ModelDescriptionPattern, "Model description pattern",
                                        "The pattern used for the model description.", "{{id}}{{side}}\\n{{preset}}"),
              MakeSchemaString(ReportPDFs::Content::ModelBarcodePattern, "Model barcode pattern",
                               "The pattern used for the model barcode.", "{{id}}{{side}}"),
              MakeSchemaString(ReportPDFs::Content::ModelSortingPattern, "Model sorting pattern",
                               "The pattern used for sorting the model data.", "{{index|04d}}"),
          }) {}

void CFileAndDirectorySettingsSchema::upgrade(uint32_t version, KvPropletData& data) const {
  if (version <= 5) data.RenameKey(u"VNB.FileAndDirectorySettings.ReportPDFs.LogoFile", ReportPDFs::Content::LogoFile);
}

void CFileAndDirectorySettingsSchema::UpdateCustomMembers(const KvPropletData& data) {
  SetMemberEnabled(GroupKey, !data.IsEmpty());
  if (data.IsEmpty()) return;
  SetMemberVisible(SeparateComponents::Location, !data.Get(SeparateComponents::UseLocationOfPlatforms));
  SetMemberVisible(MovedModels::Location, !data.Get(MovedModels::UseFolderAtLocationOfPlatforms));
  SetMemberVisible(ReportCSVs::Location, !data.Get(ReportCSVs::UseLocationOfPlatforms));
  SetMemberVisible(ReportPDFs::Location, !data.Get(ReportPDFs::UseLocationOfPlatforms));
}
