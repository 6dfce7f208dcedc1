#include "builder/schemas/ReferenceBlockPropertiesSchema.h"

#include "builder/schemas/FileReferences.h"
#include "builder/schemas/SchemaFactories.h"

using namespace VNB::ReferenceBlockProperties;

CReferenceBlockPropertiesSchema::CReferenceBlockPropertiesSchema()
    : CSettingsSchema(
          3, GroupKey, "Reference Block Properties", "The properties of a reference block",
          {
              MakeSchemaGroup(Object::GroupKey, "Object", "The object used as reference block."),
              MakeSchemaMultiString(Object::Type, "Type", "The type of the reference block.", Object::TypeOptions::None,
                                    {{Object::TypeOptions::File, "Load the reference block from a file"},
                                     {Object::TypeOptions::None, "Do not add a reference block"}}),
              MakeSchemaCallbackString(Object::File, "File", "The file to use as reference block.",
                                       "p: Cross_10x10x5mm.stl", ListReferenceBlockFiles),
              MakeSchemaGroup(Placement::GroupKey, "Placement", "The placement of the reference block."),
              MakeSchemaMultiString(Placement::Layer, "Layer", "The layers to add the reference block to.",
                                    Placement::LayerOptions::All,
                                    {{Placement::LayerOptions::Base, "Add to the base layer only"},
                                     {Placement::LayerOptions::All, "Add to all layers"}}),
              MakeSchemaGroup(Placement::Offset::GroupKey, "Offset from center",
                              "The offset to move the reference block."),
              MakeSchemaFloat(
                  Placement::Offset::X, "X", "The offset in x-direction.",
                  {.defaultValue = 0, .increment = 1, .minimum = -1000, .maximum = 1000, .decimals = 2, .unit = "mm"}),
              MakeSchemaFloat(
                  Placement::Offset::Y, "Y", "The offset in y-direction.",
                  {.defaultValue = 0, .increment = 1, .minimum = -1000, .maximum = 1000, .decimals = 2, .unit = "mm"}),
              MakeSchemaFloat(
                  Placement::Offset::Z, "Z", "The offset in z-direction.",
                  {.defaultValue = 0, .increment = 1, .minimum = -1000, .maximum = 1000, .decimals = 2, .unit = "mm"}),
              MakeSchemaGroup(Placement::Scale::GroupKey, "Scale factor", "The factor to scale the reference block."),
              MakeSchemaFloat(Placement::Scale::X, "X", "The scale factor in x-direction.",
                              {.defaultValue = 1,
                               .increment = 0.1f,
                               .minimum = 0.0001f,
                               .maximum = 1000,
                               .decimals = 4,
                               .unit = "x"}),
              MakeSchemaFloat(Placement::Scale::Y, "Y", "The scale factor in y-direction.",
                              {.defaultValue = 1,
                               .increment = 0.1f,
                               .minimum = 0.0001f,
                               .maximum = 1000,
                               .decimals = 4,
                               .unit = "x"}),
              MakeSchemaFloat(Placement::Scale::Z, "Z", "The scale factor in z-direction.",
                              {.defaultValue = 1,
                               .increment = 0.1f,
                               .minimum = 0.0001f,
                               .maximum = 1000,
                               .decimals = 4,
                               .unit = "x"}),
          }) {}

void CReferenceBlockPropertiesSchema::upgrade(uint32_t version, KvPropletData& data) const {
  QString file = data.Get(Object::File);
  if (version <= 1 && file == "Predefined\\Cross_25x25x6mm.stl") file = "Predefined\\Cross_10x10x5mm.stl";
  data.Set(Object::File, UpgradeFileReference(file));
}

void CReferenceBlockPropertiesSchema::UpdateCustomMembers(const KvPropletData& data) {
  SetMemberEnabled(GroupKey, !data.IsEmpty());
  if (data.IsEmpty()) return;
  SetMemberEnabled(Object::File, data.Get(Object::Type) != Object::TypeOptions::None);
}
