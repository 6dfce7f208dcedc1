#include "builder/reports/CSVReporter.h"

#include "builder/state/Platform.h"
#include "foundation/base/Exception.h"
#include "foundation/base/FileSystem.h"

CCSVReporter::CCSVReporter(const CPlatform& platform, SReportStamp stamp)
    : platform_(platform), stamp_(std::move(stamp)) {}

void CCSVReporter::Write(const QString& path) const {
  // The first line tells spreadsheets the separator.
  QString text =
      "sep=;\r\n"
      "Platform;Layer;ID;Name;Preset;Printer;Material;Color;Hardness;Lot Number;User;Computer;Date\r\n";
  const CMaterial& material = platform_.Material;
  for (const CLayer& layer : platform_.Layers) {
    for (const QUuid& id : layer.ModelUUIDs.Get()) {
      const CModel* model = platform_.FindModel(id);
      if (!model) throw CbException("A layer names a model that the platform lacks.");
      const QString values[] = {platform_.Name,      layer.Name,     model->ExternalID,
                                model->Name,         model->Preset,  platform_.Printer.Name,
                                material.Name,       material.Color, material.Hardness,
                                material.LotNumber,  stamp_.user,    stamp_.computer,
                                stamp_.GetTimeText()};
      for (QString value : values) text += '"' + value.replace('"', "\"\"") + "\";";
      text += "\r\n";
    }
  }
  KvFileSystem::ReplaceFile(path, text.toUtf8());
}
