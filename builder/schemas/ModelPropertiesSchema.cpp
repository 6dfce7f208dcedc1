#include "builder/schemas/ModelPropertiesSchema.h"

#include "builder/schemas/SchemaFactories.h"

using namespace VNB::ModelProperties;

CModelPropertiesSchema::CModelPropertiesSchema()
    : CSettingsSchema(
          8, GroupKey, "Model Properties", "The properties of a model",
          {
              MakeSchemaGroup(Orientation::GroupKey, "Orientation", "The orientation of the model."),
              MakeSchemaMultiString(Orientation::Strategy, "Strategy",
                                    "The strategy used to set the orientation of the model.",
                                    Orientation::StrategyOptions::Original,
                                    {{Orientation::StrategyOptions::Original, "Rotate about the z-axis"},
                                     {Orientation::StrategyOptions::MinimumTorque, "Minimize the torque"},
                                     {Orientation::StrategyOptions::MinimumArea, "Minimize the area on the baseplate"},
                                     {Orientation::StrategyOptions::Search, "Search for optimal orientation"},
                                     {Orientation::StrategyOptions::SearchMaximumTilt30,
                                      "Search for optimal orientation (maximum tilt of 30°)"},
                                     {Orientation::StrategyOptions::MinimumUndercut, "Minimize the undercut"},
                                     {Orientation::StrategyOptions::None, "Do not modify the orientation"}}),
              MakeSchemaFloat(
                  Orientation::VerticalOffset, "Vertical offset", "The vertical offset of the model.",
                  {.defaultValue = 3, .increment = 0.1f, .minimum = -10, .maximum = 100, .decimals = 2, .unit = "mm"}),
              MakeSchemaMultiString(
                  Orientation::ReferencePlane, "Reference plane",
                  "The reference plane for the strategy and vertical offset.",
                  Orientation::ReferencePlaneOptions::TopOfBaseplate,
                  {{Orientation::ReferencePlaneOptions::TopOfBaseplate, "Top of baseplate"},
                   {Orientation::ReferencePlaneOptions::BottomOfBaseplate, "Bottom of baseplate"},
                   {Orientation::ReferencePlaneOptions::CenterOfBuildVolume, "Center of build volume"}}),
              MakeSchemaGroup(Supports::GroupKey, "Supports", "The support structures of the model."),
              MakeSchemaMultiString(
                  Supports::Type, "Type", "The type of the support structures.", Supports::TypeOptions::CrossPillar,
                  {{Supports::TypeOptions::CrossPillar, "Cross shaped pillar"},
                   {Supports::TypeOptions::CrossPillarWithSphere, "Cross shaped pillar with a sphere on top"},
                   {Supports::TypeOptions::SlopedCrossPillar, "Cross shaped pillar with a sloped top"},
                   {Supports::TypeOptions::None, "Do not create any supports"}}),
              MakeSchemaMultiString(Supports::Connectors, "Connectors between pillars",
                                    "The type of the connectors between the support pillars.",
                                    Supports::ConnectorsOptions::MinimumSpanningTree,
                                    {{Supports::ConnectorsOptions::MinimumSpanningTree, "Minimum spanning tree"},
                                     {Supports::ConnectorsOptions::DiagonalStruts, "Diagonal struts"},
                                     {Supports::ConnectorsOptions::Walls, "Walls"},
                                     {Supports::ConnectorsOptions::None, "Do not connect the pillars"}}),
              MakeSchemaFloat(Supports::ThicknessAtModel, "Thickness at model",
                              "The thickness of the support pillars on the model side.",
                              {.defaultValue = 0.6f,
                               .increment = 0.1f,
                               .minimum = 0.1f,
                               .maximum = 100,
                               .decimals = 2,
                               .unit = "mm"}),
              MakeSchemaFloat(Supports::ThicknessAtBaseplate, "Thickness at baseplate",
                              "The thickness of the support pillars on the baseplate side.",
                              {.defaultValue = 1.2f,
                               .increment = 0.1f,
                               .minimum = 0.1f,
                               .maximum = 100,
                               .decimals = 2,
                               .unit = "mm"}),
              MakeSchemaFloat(Supports::ThicknessOfConnectors, "Thickness of connectors",
                              "The thickness of the connectors between the support pillars.",
                              {.defaultValue = 0.8f,
                               .increment = 0.1f,
                               .minimum = 0.1f,
                               .maximum = 100,
                               .decimals = 2,
                               .unit = "mm"}),
              MakeSchemaFloat(
                  Supports::PenetrationDepth, "Penetration depth into model",
                  "The penetration depth of the support pillars into the model.",
                  {.defaultValue = 0.2f, .increment = 0.1f, .minimum = 0, .maximum = 10, .decimals = 2, .unit = "mm"}),
              MakeSchemaFloat(
                  Supports::MinimumDistance, "Minimum distance between pillars",
                  "The minimum distance between the support pillars.",
                  {.defaultValue = 5, .increment = 0.1f, .minimum = 0.1f, .maximum = 100, .decimals = 2, .unit = "mm"}),
              MakeSchemaFloat(
                  Supports::MaximumSupportedHeight, "Maximum supported height",
                  "The maximum model height with support pillars.",
                  {.defaultValue = 100, .increment = 0.1f, .minimum = 0, .maximum = 100, .decimals = 2, .unit = "mm"}),
              MakeSchemaBool(Supports::AddWithinCavity, "Pillars within cavity",
                             "If support pillars should be added within an open cavity.", false),
              MakeSchemaMultiString(
                  Supports::IntersectionResolution, "Intersection resolution",
                  "How to resolve intersections of support pillars with the model.",
                  Supports::IntersectionResolutionOptions::RemoveIntersectingPillars,
                  {{Supports::IntersectionResolutionOptions::RemoveIntersectingPillars, "Remove intersecting pillars"},
                   {Supports::IntersectionResolutionOptions::RemoveAllPillars, "Remove all pillars"},
                   {Supports::IntersectionResolutionOptions::None, "Do not resolve intersections"}}),
              MakeSchemaGroup(Label::GroupKey, "Label", "The label of the model."),
              MakeSchemaMultiString(Label::Type, "Type", "The type of label added to the model.",
                                    Label::TypeOptions::None,
                                    {{Label::TypeOptions::LastTwoDigits, "Add the last 2 digits of the model ID"},
                                     {Label::TypeOptions::LastThreeDigits, "Add the last 3 digits of the model ID"},
                                     {Label::TypeOptions::LastFourDigits, "Add the last 4 digits of the model ID"},
                                     {Label::TypeOptions::None, "Do not add a label"}}),
          }) {}

void CModelPropertiesSchema::upgrade(uint32_t version, KvPropletData& data) const {
  if (version <= 1) data.RenameKey(u"VNB.ModelProperties.Supports.MinimumHeight", Orientation::VerticalOffset);
  if (version <= 2) data.Set(Supports::PenetrationDepth, 2 * data.Get(Supports::PenetrationDepth));
  if (version <= 4) data.Set(Orientation::ReferencePlane, Orientation::ReferencePlaneOptions::BottomOfBaseplate);
  if (version <= 6) {
    const bool areWalls = data.Get(Supports::Connectors) == Supports::ConnectorsOptions::Walls;
    data.Set(Supports::ThicknessOfConnectors, data.Get(Supports::ThicknessAtModel) + (areWalls ? 0.0f : 0.2f));
  }
}

void CModelPropertiesSchema::UpdateCustomMembers(const KvPropletData& data) {
  SetMemberEnabled(GroupKey, !data.IsEmpty());
  if (data.IsEmpty()) return;
  const bool hasSupports = data.Get(Supports::Type) != Supports::TypeOptions::None;
  const QString connectors = data.Get(Supports::Connectors);
  const bool haveConnectorsThickness =
      connectors != Supports::ConnectorsOptions::None && connectors != Supports::ConnectorsOptions::MinimumSpanningTree;
  for (const QStringView key :
       {QStringView(Supports::Connectors), QStringView(Supports::ThicknessAtModel),
        QStringView(Supports::ThicknessAtBaseplate), QStringView(Supports::PenetrationDepth),
        QStringView(Supports::MinimumDistance), QStringView(Supports::MaximumSupportedHeight),
        QStringView(Supports::AddWithinCavity), QStringView(Supports::IntersectionResolution)}) {
    SetMemberEnabled(key, hasSupports);
  }
  SetMemberEnabled(Supports::ThicknessOfConnectors, hasSupports && haveConnectorsThickness);
}
