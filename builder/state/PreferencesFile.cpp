#include <QDateTime>
#include <QFile>
#include <array>

#include "builder/state/ApplicationSettings.h"
#include "builder/state/Preferences.h"
#include "builder/state/Records.h"
#include "foundation/base/DeflateDevice.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Text.h"

namespace {

constexpr std::array<char, 16> c_signature = {"VNB:PREFERENCES"};
constexpr uint32_t c_version = 17;

void CheckSignature(QIODevice& file) {
  std::array<char, 16> signature;
  CbStreamReadBinary(file).ReadBuffer(signature.data(), signature.size());
  if (signature != c_signature) throw CbExceptionStream("This is no preferences file.");
}

/// The version of the application that wrote the file.
QString ReadApplicationVersion(CbStreamReadBinary& stream, uint32_t version) {
  return version >= 6 ? stream.Read<QString>() : "4.3.x";
}

}  // namespace

void CPreferences::WriteFile(QIODevice& file) const {
  CbStreamWriteBinary(file).WriteBuffer(c_signature.data(), c_signature.size());
  CbDeflateDevice deflate(file);
  CbStreamWriteBinary stream(deflate);
  stream.WriteVersion(c_version);
  stream.Write(QString(c_productVersion));
  WriteElements(stream, ModelDirectories);
  stream.Write(DefaultPrinter.Get());
  stream.Write(PlatformNamePattern.Get());
  stream.Write(static_cast<uint32_t>(InitialView.Get()));
  for (const auto* isOn :
       {&EnableBarcodeMode, &EnableLinkModelsByDefault, &PlaceModelsOntoPlatform, &MoveProcessedModelFiles,
        &GeneratePlatformReportCSV, &GeneratePlatformReportPDF, &OpenPlatformReportPDF}) {
    stream.Write(isOn->Get());
  }
  stream.Write(FileAndDirectorySettings.Get());
  stream.Write(ColorSettings.Get());
  stream.Write(ERPLinkSettings.Get());
  Placeholders.Write(stream);
  WriteElements(stream, Printers);
  WriteElements(stream, Materials);
  WriteElements(stream, BuildTemplates);
  deflate.close();
}

void CPreferences::ReadFile(QIODevice& file) {
  CheckSignature(file);
  CbInflateDevice inflate(file);
  CbStreamReadBinary stream(inflate);
  const uint32_t version = stream.ReadAndCompareVersion(c_version);
  ReadApplicationVersion(stream, version);
  ReadElements(stream, ModelDirectories);
  if (version <= 7) {
    vns::KvPropletData& settings = FileAndDirectorySettings.Modify();
    settings.Set(VNB::FileAndDirectorySettings::Documents::Location, stream.Read<QString>());
    settings.Set(VNB::FileAndDirectorySettings::Platforms::Location, stream.Read<QString>());
  }
  DefaultPrinter = stream.Read<QString>();
  PlatformNamePattern = version >= 11 ? stream.Read<QString>() : "{{id}}";
  const uint32_t view = version >= 17 ? stream.Read<uint32_t>() : 0;
  InitialView = view == 1 ? EInitialView::TopOrthographic : EInitialView::Default;

  const auto readSwitch = [&](uint32_t since) { return version >= since && stream.Read<bool>(); };
  EnableBarcodeMode = readSwitch(3);
  EnableLinkModelsByDefault = readSwitch(12);
  PlaceModelsOntoPlatform = readSwitch(1);
  MoveProcessedModelFiles = readSwitch(2);
  GeneratePlatformReportCSV = readSwitch(2);
  GeneratePlatformReportPDF = readSwitch(9);
  OpenPlatformReportPDF = readSwitch(10);

  if (version >= 8) ReadProperties(stream, FileAndDirectorySettings);
  if (version >= 4 && version <= 6) ReadProperties(stream, Placeholders.Properties);
  if (version >= 7 && version <= 12) Placeholders.Read(stream);
  if (version >= 14) ReadProperties(stream, ColorSettings);
  if (version >= 13) ReadProperties(stream, ERPLinkSettings);
  if (version >= 13) Placeholders.Read(stream);
  ReadElements(stream, Printers);
  if (version >= 16) {
    Materials.Clear();
    ReadElements(stream, Materials);
    GetOrAddMaterial(GetDefaultMaterialName());
  }
  if (version >= 15) ReadElements(stream, BuildTemplates);
  inflate.VerifyEnd();
}

void CPreferences::ArchiveFile(const QString& path) {
  if (!QFile::exists(path)) return;
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) throw CbExceptionStream(file.errorString());
  CheckSignature(file);
  CbInflateDevice inflate(file);
  CbStreamReadBinary stream(inflate);
  const QString writer = ReadApplicationVersion(stream, stream.ReadAndCompareVersion(c_version));
  if (writer == c_productVersion) return;
  const KvFileSystem::SPathParts parts = KvFileSystem::SplitPath(path);
  const QString time = QLocale::c().toString(QDateTime::currentDateTime(), "yyyy-MM-dd_HHmmss");
  const QString archive = Text("%s%s_v%s_archived_%s.%s", parts.folder, parts.title, writer, time, parts.extension);
  file.seek(0);
  KvFileSystem::ReplaceFile(archive, file.readAll());  // QFile::copy overlooks a full disk
}
