#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <functional>

#include "builder/schemas/ColorSettingsSchema.h"
#include "builder/schemas/ERPLinkSettingsSchema.h"
#include "builder/schemas/FileAndDirectorySettingsSchema.h"
#include "builder/schemas/FileReferences.h"
#include "builder/schemas/GUISettingsSchema.h"
#include "builder/schemas/LayerPropertiesSchema.h"
#include "builder/schemas/LocalSettingsSchema.h"
#include "builder/schemas/MainGUISettingsSchema.h"
#include "builder/schemas/ModelPropertiesSchema.h"
#include "builder/schemas/PlaceholderPropertiesSchema.h"
#include "builder/schemas/PrinterPropertiesSchema.h"
#include "builder/schemas/ReferenceBlockPropertiesSchema.h"

namespace {

/// Stored values of an old version, brought up to date. Version 0: none is stored.
template <class Schema>
KvPropletData Upgrade(uint32_t version, const std::vector<std::pair<QStringView, CbVariant>>& values) {
  KvPropletData source, target;
  for (const auto& [key, value] : values) source.SetValue(key, value);
  if (version > 0) source.Set(KvPropletSchema::c_versionKey, version);
  Schema().Convert(source, target);
  EXPECT_TRUE(Schema().Validate(target));
  return target;
}

/// Whether the grid shows the row: 2 as usual, 1 disabled, 0 not at all.
int GetAppearance(const KvPropletSchema& schema, QStringView key) {
  const auto element = schema.FindElement(key);
  return !element->IsVisible() ? 0 : element->IsEnabled() ? 2 : 1;
}

}  // namespace

TEST(Schemas, AllKeepTheirRules) {
  std::vector<std::unique_ptr<CSettingsSchema>> schemas;
  schemas.push_back(std::make_unique<CColorSettingsSchema>());
  schemas.push_back(std::make_unique<CERPLinkSettingsSchema>());
  schemas.push_back(std::make_unique<CFileAndDirectorySettingsSchema>());
  schemas.push_back(std::make_unique<CLocalSettingsSchema>());
  schemas.push_back(std::make_unique<CPlaceholderPropertiesSchema>());
  schemas.push_back(std::make_unique<CLayerPropertiesSchema>());
  schemas.push_back(std::make_unique<CModelPropertiesSchema>());
  schemas.push_back(std::make_unique<CPrinterPropertiesSchema>());
  schemas.push_back(std::make_unique<CReferenceBlockPropertiesSchema>());
  schemas.push_back(std::make_unique<CGUISettingsSchema>());
  schemas.push_back(std::make_unique<CMainGUISettingsSchema>());
  for (const auto& schema : schemas) {
    const std::string name = schema->GetRoot()->GetKey().toStdString();
    KvPropletData data, target;
    schema->WriteDefaults(data);
    QStringList invalid;
    EXPECT_TRUE(schema->Validate(data, &invalid)) << name << invalid.join(' ').toStdString();
    schema->Convert(data, target);
    EXPECT_EQ(target, data) << name;
    schema->UpdateCustomMembers(data);
    EXPECT_TRUE(schema->GetRoot()->IsEnabled()) << name;

    target.RemoveAll();
    for (const uint32_t version : {0u, schema->GetVersion() + 1}) {
      data.Set(KvPropletSchema::c_versionKey, version);
      EXPECT_THROW(schema->Convert(data, target), CbExceptionWrongFileVersion) << name << version;
      EXPECT_TRUE(target.IsEmpty()) << name;
    }
  }
}

TEST(Schemas, LayersOfOldVersionsNameTheirBaseplatesAnew) {
  namespace Keys = VNB::LayerProperties;
  const struct {
    uint32_t version;
    const char *stored, *expected;
  } cases[] = {{1, "Predefined\\Hex_HA60.stl", "p: Hex_HA60.stl"},
               {0, "Predefined\\Hex_HA60.stl", "p: Hex_HA60.stl"},
               {2, "predefined\\x.stl", "u: predefined\\x.stl"},
               {2, "C:\\x.stl", "u: C:\\x.stl"},
               {1, "", "u: "},
               {3, "Predefined\\x.stl", "Predefined\\x.stl"}};
  for (const auto& c : cases) {
    const KvPropletData data = Upgrade<CLayerPropertiesSchema>(
        c.version, {{Keys::Baseplate::File, QString(c.stored)}, {Keys::Columns::CountAlongWidth, 12}});
    EXPECT_EQ(data.Get(Keys::Baseplate::File), c.expected) << c.version;
    EXPECT_EQ(data.Get(Keys::Columns::CountAlongWidth), 10);
  }
  EXPECT_THROW(Upgrade<CLayerPropertiesSchema>(1, {}), CbException) << "not the default in place of a lost value";
}

TEST(Schemas, ModelsOfOldVersionsKeepTheirSupports) {
  namespace Keys = VNB::ModelProperties;
  const std::vector<std::pair<QStringView, CbVariant>> stored = {
      {u"VNB.ModelProperties.Supports.MinimumHeight", 5.0f},
      {Keys::Supports::PenetrationDepth, 0.3f},
      {Keys::Supports::Connectors, QString("DiagonalStruts")},
      {Keys::Supports::ThicknessAtModel, 0.6f}};
  const struct {
    uint32_t version;
    float offset, depth;
    const char* plane;
    float connectors;
  } cases[] = {{1, 5, 0.6f, "BottomOfBaseplate", 0.8f},
               {2, 3, 0.6f, "BottomOfBaseplate", 0.8f},
               {4, 3, 0.3f, "BottomOfBaseplate", 0.8f},
               {6, 3, 0.3f, "TopOfBaseplate", 0.8f},
               {7, 3, 0.3f, "TopOfBaseplate", 0.8f}};
  for (const auto& c : cases) {
    const KvPropletData data = Upgrade<CModelPropertiesSchema>(c.version, stored);
    EXPECT_EQ(data.Get(Keys::Orientation::VerticalOffset), c.offset) << c.version;
    EXPECT_FLOAT_EQ(data.Get(Keys::Supports::PenetrationDepth), c.depth) << c.version;
    EXPECT_EQ(data.Get(Keys::Orientation::ReferencePlane), c.plane) << c.version;
    EXPECT_FLOAT_EQ(data.Get(Keys::Supports::ThicknessOfConnectors), c.connectors) << c.version;
  }
  const KvPropletData walls = Upgrade<CModelPropertiesSchema>(
      5, {{Keys::Supports::Connectors, QString("Walls")}, {Keys::Supports::ThicknessAtModel, 1.0f}});
  EXPECT_EQ(walls.Get(Keys::Supports::ThicknessOfConnectors), 1.0f);
}

TEST(Schemas, OtherOldVersionsMoveTheirValues) {
  {
    namespace Keys = VNB::ReferenceBlockProperties;
    const QString cross = "Predefined\\Cross_25x25x6mm.stl";
    EXPECT_EQ(Upgrade<CReferenceBlockPropertiesSchema>(1, {{Keys::Object::File, cross}}).Get(Keys::Object::File),
              "p: Cross_10x10x5mm.stl");
    EXPECT_EQ(Upgrade<CReferenceBlockPropertiesSchema>(2, {{Keys::Object::File, cross}}).Get(Keys::Object::File),
              "p: Cross_25x25x6mm.stl");
  }
  {
    namespace Keys = VNB::LocalSettings::Help;
    const KvPropletData data = Upgrade<CLocalSettingsSchema>(
        1, {{u"VNB.LocalSettings.HelpLanguage", QString("VNB.LocalSettings.Help.Language.Deutsch")}});
    EXPECT_EQ(data.Get(Keys::Language), Keys::LanguageOptions::Deutsch);
  }
  {
    namespace Keys = VNB::FileAndDirectorySettings::ReportPDFs::Content;
    const std::pair<QStringView, CbVariant> logo{u"VNB.FileAndDirectorySettings.ReportPDFs.LogoFile", QString("a.png")};
    EXPECT_EQ(Upgrade<CFileAndDirectorySettingsSchema>(5, {logo}).Get(Keys::LogoFile), "a.png");
    EXPECT_EQ(Upgrade<CFileAndDirectorySettingsSchema>(6, {logo}).Get(Keys::LogoFile), "");
  }
}

TEST(Schemas, PlaceholdersOfVersionOnePairTheirSides) {
  namespace Keys = VNB::PlaceholderProperties;
  const struct {
    CbVariant left, right;
    const char* expected;
  } cases[] = {{QString("L|Left"), QString("R|Right"), "L|R,Left|Right"},
               {QString("a|b|c"), QString("1||2"), "a|1,b|2"},
               {QString("a"), CbVariant(), "L|R,Left|Right"},
               {QString("||"), QString("|"), "L|R,Left|Right"}};
  for (const auto& c : cases) {
    const KvPropletData data =
        Upgrade<CPlaceholderPropertiesSchema>(1, {{u"VNB.Placeholders.Models.LeftSide", c.left},
                                                  {u"VNB.Placeholders.Models.RightSide", c.right},
                                                  {u"VNB.Placeholders.Models.ID", QString("[0-9]+")},
                                                  {u"VNB.Placeholders.Dates.SearchPeriod", 5000}});
    EXPECT_EQ(data.Get(Keys::Identification::Sides), c.expected);
    EXPECT_EQ(data.Get(Keys::Identification::ID), "[0-9]+");
    EXPECT_EQ(data.Get(Keys::Dates::SearchPeriod), 1000);
  }
}

TEST(Schemas, RowsThatMakeNoDifferenceAreDisabledOrHidden) {
  {
    namespace Keys = VNB::ModelProperties::Supports;
    CModelPropertiesSchema schema;
    const struct {
      QLatin1String type, connectors;
      int supports, thicknessOfConnectors;
    } cases[] = {{Keys::TypeOptions::CrossPillar, Keys::ConnectorsOptions::Walls, 2, 2},
                 {Keys::TypeOptions::CrossPillar, Keys::ConnectorsOptions::MinimumSpanningTree, 2, 1},
                 {Keys::TypeOptions::None, Keys::ConnectorsOptions::Walls, 1, 1}};
    const QStringView ofSupports[] = {Keys::Connectors,       Keys::ThicknessAtModel,      Keys::ThicknessAtBaseplate,
                                      Keys::PenetrationDepth, Keys::MinimumDistance,       Keys::MaximumSupportedHeight,
                                      Keys::AddWithinCavity,  Keys::IntersectionResolution};
    for (const auto& c : cases) {
      KvPropletData data;
      schema.WriteDefaults(data);
      data.Set(Keys::Type, c.type);
      data.Set(Keys::Connectors, c.connectors);
      schema.UpdateCustomMembers(data);
      EXPECT_EQ(GetAppearance(schema, Keys::Type), 2);
      EXPECT_EQ(GetAppearance(schema, Keys::ThicknessOfConnectors), c.thicknessOfConnectors) << c.connectors.data();
      for (const QStringView key : ofSupports) {
        EXPECT_EQ(GetAppearance(schema, key), c.supports) << key.toUtf8().data();
      }
    }
    schema.UpdateCustomMembers({});
    EXPECT_EQ(GetAppearance(schema, Keys::Type), 1) << "no data, nothing to edit";
  }
  {
    namespace Keys = VNB::LayerProperties;
    CLayerPropertiesSchema schema;
    KvPropletData data;
    schema.WriteDefaults(data);
    data.Set(Keys::Label::Type, Keys::Label::TypeOptions::PlatformName);
    schema.UpdateCustomMembers(data);
    EXPECT_EQ(GetAppearance(schema, Keys::Baseplate::File), 1);
    EXPECT_EQ(GetAppearance(schema, Keys::Baseplate::Thickness), 2);
    EXPECT_EQ(GetAppearance(schema, Keys::Label::FontSize), 2);
  }
  {
    namespace Keys = VNB::FileAndDirectorySettings;
    CFileAndDirectorySettingsSchema schema;
    KvPropletData data;
    schema.WriteDefaults(data);
    data.Set(Keys::ReportCSVs::UseLocationOfPlatforms, false);
    schema.UpdateCustomMembers(data);
    EXPECT_EQ(GetAppearance(schema, Keys::ReportCSVs::Location), 2);
    EXPECT_EQ(GetAppearance(schema, Keys::ReportPDFs::Location), 0);
    EXPECT_EQ(GetAppearance(schema, Keys::Platforms::Location), 2);
  }
}

TEST(FileReferences, NameFilesOfTheOperatorAndOfTheProgram) {
  int argc = 1;
  char name[] = "test", *argv[] = {name, nullptr};
  const QCoreApplication application(argc, argv);  // knows the program's folder
  const QTemporaryDir folder;
  for (const char* file : {"b.stl", "a/c.STL", "a/d.txt", ".hidden/e.stl"}) {
    const QString path = folder.filePath(file);
    ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()) && QFile(path).open(QIODevice::WriteOnly));
  }
  for (const char* link : {"a/up", "a/again"}) ASSERT_TRUE(QFile::link(folder.path(), folder.filePath(link)));
  EXPECT_EQ(ResolveBaseplateFilePath("u: b.stl"), "") << "nobody has said where they are";
  OperatorFolder() = [&](EFileFolder which) { return which == EFileFolder::Baseplates ? folder.path() : QString(); };
  EXPECT_EQ(ListBaseplateFiles().mid(0, 2), (QStringList{"u: b.stl", "u: a/c.STL"}));
  EXPECT_EQ(ResolveBaseplateFilePath("u: a\\c.STL"), folder.filePath("a/c.STL"));
  EXPECT_EQ(ResolveBaseplateFilePath("p: x.stl"), GetPredefinedFolder(EFileFolder::Baseplates) + "x.stl");
  EXPECT_EQ(ResolveReferenceBlockFilePath("/any/x.stl"), "/any/x.stl");
  OperatorFolder() = nullptr;
}
