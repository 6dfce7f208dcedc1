#include "builder/state/Preferences.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "builder/state/PrinterCatalogue.h"
#include "tests/support/Documents.h"

using TestDocuments::Read, TestDocuments::Write;

namespace {

QStringList GetNames(const auto& elements) {
  QStringList names;
  for (const auto& element : elements) names << element.Name;
  return names;
}

template <class Body>
QByteArray MakeFile(uint32_t version, Body body) {
  return TestDocuments::Make("VNB:PREFERENCES", version, body);
}

void FillWithEverything(CPreferences& preferences) {
  FillPredefinedPrinterTable(preferences);
  for (const char* name : {"MAX", "Pro 4K45"}) {
    preferences.GetOrAddPrinter(name) = *preferences.FindPredefinedPrinterCompany("Asiga")->FindPrinter(name);
    ResetPrinterModelPresets(preferences.GetOrAddPrinter(name));
  }
  preferences.PredefinedPrinterCompanies.Clear();
  preferences.SetDefaultPrinter("Pro 4K45");
  preferences.SetPlatformNamePattern("P{{id|04d}}");
  preferences.InitialView = CPreferences::EInitialView::TopOrthographic;
  preferences.SetOpenPlatformReportPDF(true);
  preferences.SetPlaceModelsOntoPlatform(false);
  preferences.ColorSettings.Modify().SetValue(u"VNB.ColorSettings.Platform.Model", 0xFF102030u);
  preferences.GetOrAddMaterial("Klar – ø").LotNumber = "4711";
  preferences.GetOrAddModelDirectory("/orders/{{year}}", "{{id}}{{side}}", "ITEs").SetModelTags({"b", "a"});
  preferences.GetOrAddBuildTemplate("Molds").SetModelTags({"Molds"});
  preferences.Placeholders.Properties.Modify().Set(VNB::PlaceholderProperties::Identification::Sides, "Li|Re");
}

}  // namespace

TEST(PreferencesFile, KeepsEverythingButTheCatalogue) {
  CPreferences written, read;
  FillWithEverything(written);
  const QByteArray file = Write(written);
  EXPECT_EQ(file.first(16), QByteArray("VNB:PREFERENCES", 16));
  Read(read, file);
  EXPECT_EQ(read.ComputeHash(), written.ComputeHash());
  EXPECT_EQ(GetNames(read.Printers), QStringList({"MAX", "Pro 4K45"}));
  EXPECT_EQ(read.Printers[1].ModelPresets.size(), 7u);
}

TEST(PreferencesFile, RefusesDamagedAndNewerFiles) {
  CPreferences written;
  FillWithEverything(written);
  const QByteArray good = Write(written);
  for (const qsizetype size : {qsizetype(0), qsizetype(15), qsizetype(16), good.size() / 2, good.size() - 1}) {
    CPreferences read;
    EXPECT_THROW(Read(read, good.first(size)), CbException) << size << " of " << good.size() << " bytes";
  }
  for (const qsizetype place : {qsizetype(3), good.size() / 2, good.size() - 2}) {
    QByteArray bad = good;
    bad[place] = static_cast<char>(bad[place] ^ 0x55);
    CPreferences read;
    EXPECT_THROW(Read(read, bad), std::exception) << "damaged at " << place;
  }
  CPreferences read;
  EXPECT_THROW(Read(read, MakeFile(18, [](auto&) {})), CbExceptionWrongFileVersion);
}

TEST(PreferencesFile, ReadsVersion0) {
  CPreferences read;
  Read(read, MakeFile(0, [](CbStreamWriteBinary& stream) {
         stream.Write(1u);  // model directories
         stream.WriteVersion(0);
         for (const char* text : {"C:\\orders", "{{id}}.STL", "Casts"}) stream.Write(QString(text));
         stream.Write(true);
         for (const char* text : {"D:\\documents", "D:\\platforms", "Old printer"}) stream.Write(QString(text));
         stream.Write(0u);  // printers
       }));
  const CModelDirectory& directory = read.ModelDirectories[0];
  EXPECT_EQ(directory.FileTitlePattern, "{{id}}");
  EXPECT_TRUE(directory.AllowMoveModelFiles);
  EXPECT_FALSE(directory.UUID->isNull());
  EXPECT_EQ(read.FileAndDirectorySettings->Get(VNB::FileAndDirectorySettings::Platforms::Location), "D:\\platforms");
  EXPECT_EQ(read.DefaultPrinter, "Old printer");
  EXPECT_EQ(read.PlatformNamePattern, "{{id}}");
  EXPECT_FALSE(read.PlaceModelsOntoPlatform);
  EXPECT_EQ(GetNames(read.Materials), QStringList({"<Default>"}));
}

TEST(PreferencesFile, ReadsVersion7WithItsPlaceholdersBehindTheSwitches) {
  CPreferences old, read;
  old.Placeholders.Properties.Modify().Set(VNB::PlaceholderProperties::Identification::ID, "[0-9]+");
  Read(read, MakeFile(7, [&](CbStreamWriteBinary& stream) {
         stream.Write(QString("5.3.1"));
         stream.Write(0u);
         for (const char* text : {"documents", "platforms", "printer"}) stream.Write(QString(text));
         // Barcode mode, placing, moving, CSV report.
         for (const bool isOn : {true, false, false, true}) stream.Write(isOn);
         old.Placeholders.Write(stream);
         stream.Write(0u);
       }));
  EXPECT_TRUE(read.EnableBarcodeMode);
  EXPECT_FALSE(read.PlaceModelsOntoPlatform);
  EXPECT_TRUE(read.GeneratePlatformReportCSV);
  EXPECT_EQ(read.Placeholders.ComputeHash(), old.Placeholders.ComputeHash());
}

TEST(PreferencesFile, KeepsACopyOfWhatAnotherVersionWrote) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("Default.vnb_config");
  const auto write = [&](const QByteArray& content) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
  };
  const auto getArchived = [&] { return QDir(folder.path()).entryList({"Default_v*"}); };

  EXPECT_NO_THROW(CPreferences::ArchiveFile(path)) << "there is none yet";
  write(Write(CPreferences()));
  EXPECT_NO_THROW(CPreferences::ArchiveFile(path));
  EXPECT_TRUE(getArchived().isEmpty());

  write(MakeFile(9, [](CbStreamWriteBinary& stream) { stream.Write(QString("5.3.1")); }));
  EXPECT_NO_THROW(CPreferences::ArchiveFile(path));
  ASSERT_EQ(getArchived().size(), 1);
  EXPECT_TRUE(getArchived()[0].startsWith("Default_v5.3.1_archived_")) << getArchived()[0].toStdString();

  write(MakeFile(18, [](CbStreamWriteBinary& stream) { stream.Write(QString("7.0")); }));
  EXPECT_THROW(CPreferences::ArchiveFile(path), CbException) << "a newer file must not be overwritten";
  write("something else");
  EXPECT_THROW(CPreferences::ArchiveFile(path), CbException);
}

TEST(Preferences, MovesReferencesAlongWithNames) {
  CPreferences preferences;
  for (const char* name : {"A", "B"}) preferences.GetOrAddPrinter(name);
  preferences.SetDefaultPrinter("B");
  preferences.GetOrAddBuildTemplate("T").SetDefaultPrinter("B");
  EXPECT_FALSE(preferences.SetDefaultPrinter("C"));
  EXPECT_EQ(preferences.DefaultPrinterValidation->Message, "Default printer is invalid.");

  preferences.FindPrinter("B")->SetName("C");
  preferences.RenamePrinterReferences("B", "C");
  EXPECT_EQ(preferences.DefaultPrinter, "C");
  EXPECT_EQ(preferences.BuildTemplates[0].DefaultPrinter, "C");
  preferences.RemovePrinter("C");
  preferences.RenamePrinterReferences("C", "");
  EXPECT_EQ(preferences.DefaultPrinter, "A");
  EXPECT_EQ(preferences.BuildTemplates[0].DefaultPrinter, "A");

  preferences.GetOrAddMaterial("M");
  preferences.FindPrinter("A")->SetDefaultMaterial("M");
  preferences.RemoveMaterial("M");
  preferences.RenameMaterialReferences("M", "");
  EXPECT_EQ(preferences.FindPrinter("A")->DefaultMaterial, "<Default>");
}

TEST(Preferences, FindsTheModelDirectoryOfAFile) {
  CPreferences preferences;
  const CModelDirectory* casts = &preferences.GetOrAddModelDirectory("/orders/casts/", "Cast_{{id}}{{side}}", "");
  const CModelDirectory* dated = &preferences.GetOrAddModelDirectory("/orders/{{year}}-{{month}}/{{*}}", "{{*}}", "");
  const CModelDirectory* foreign = &preferences.GetOrAddModelDirectory("\\\\server\\orders", "{{*}}", "");
  const struct {
    const char* path;
    const CModelDirectory* directory;
  } cases[] = {
      {"/orders/casts/Cast_12L.stl", casts},          {"/orders/casts/Cast_12.stl", nullptr},
      {"/orders/casts/deeper/Cast_12L.stl", nullptr}, {"/orders/2026-03/lab/a.b.ply", dated},
      {"/orders/2026-13/lab/a.ply", nullptr},         {"/orders/2026-03/a.ply", nullptr},
      {"/orders/2026-03/lab/deeper/a.ply", nullptr},  {"\\\\server\\orders\\a.stl", foreign},
  };
  for (const auto& [path, directory] : cases) {
    EXPECT_EQ(std::as_const(preferences).FindModelDirectoryOfFile(path), directory) << path;
  }
}

TEST(PrinterCatalogue, HasAllMakersInOrder) {
  CPreferences preferences;
  FillPredefinedPrinterTable(preferences);
  std::vector<size_t> counts;
  for (const CPredefinedPrinterCompany& company : preferences.PredefinedPrinterCompanies) {
    counts.push_back(company.Printers.size());
  }
  EXPECT_EQ(counts, (std::vector<size_t>{21, 1, 2, 2, 3, 16, 9, 5, 17, 1, 1}));
  const CStateHash filled = preferences.ComputeHash();
  FillPredefinedPrinterTable(preferences);
  EXPECT_EQ(preferences.ComputeHash(), filled) << "filling it again changed something";

  namespace Keys = VNB::LayerProperties;
  const CPrinter& form = *preferences.FindPredefinedPrinterCompany("Formlabs")->FindPrinter("Form 3L/3BL");
  EXPECT_EQ(form.GetBuildVolume().depth, 200);
  EXPECT_EQ(form.BaseLayerProperties->Get(Keys::Baseplate::Thickness), 1.5f);
  EXPECT_EQ(form.MultiLayerProperties->Get(Keys::Baseplate::File), "p: Hex_HA90.stl");
  EXPECT_EQ(form.MultiLayerProperties->Get(Keys::Columns::CountAlongWidth), 9);
  const CPrinter& dws = *preferences.FindPredefinedPrinterCompany("DWS")->FindPrinter("30");
  EXPECT_EQ(dws.BaseLayerProperties->Get(Keys::Baseplate::Type), "None");
  EXPECT_EQ(dws.BaseLayerProperties->Get(Keys::Label::Type), "PlatformName");
}
