#include "builder/state/PrinterCatalogue.h"

#include "builder/state/Preferences.h"

namespace {

/// What the first layer stands on. `Unchanged` keeps what a new printer has.
enum class EBaseLayer { Unchanged, Solid, File, ThinFile };

struct SPredefinedPrinter {
  const char* maker;
  const char* model;
  float width, depth, height;
  EBaseLayer baseLayer;
  const char* baseplate;
  int columnsAlongWidth, columnsAlongDepth;  // 0: as a new printer has them
  bool addColumnsInBetween;
};

constexpr SPredefinedPrinter c_printers[] = {
    {"Asiga", "MAX", 119, 67, 75, EBaseLayer::Solid, "p: Hex_HA60.stl", 4, 0, true},
    {"Asiga", "MAX LCD", 121, 68, 76, EBaseLayer::Solid, "p: Hex_HA60.stl", 4, 0, true},
    {"Asiga", "MAX Mini", 51, 32, 75, EBaseLayer::Solid, "p: Hex_Pico.stl", 2, 2, true},
    {"Asiga", "MAX X27", 51.8f, 29.2f, 75, EBaseLayer::Solid, "p: Hex_Pico.stl", 2, 2, true},
    {"Asiga", "MAX X35", 67.2f, 37.8f, 75, EBaseLayer::Solid, "p: Hex_HA60.stl", 0, 2, true},
    {"Asiga", "MAX X43", 82.3f, 46.4f, 75, EBaseLayer::Solid, "p: Hex_HA60.stl", 0, 2, true},
    {"Asiga", "Pico 2 - 385nm", 63, 39, 74, EBaseLayer::Solid, "p: Hex_Pico.stl", 2, 2, false},
    {"Asiga", "Pico 2 - 405nm", 63, 39, 74, EBaseLayer::Solid, "p: Hex_Pico.stl", 2, 2, false},
    {"Asiga", "Plus 39", 49, 31, 76, EBaseLayer::Solid, "p: Hex_Pico.stl", 2, 2, false},
    {"Asiga", "Pro 4K45", 122, 69, 200, EBaseLayer::Solid, "p: Hex_HA60.stl", 4, 0, true},
    {"Asiga", "Pro 4K65", 176, 99, 200, EBaseLayer::Solid, "p: Hex_HA90.stl", 5, 0, true},
    {"Asiga", "Pro 4K80", 217, 122, 200, EBaseLayer::Solid, "p: Hex_HA90.stl", 6, 4, true},
    {"Asiga", "Pro 4K45 XL", 122, 69, 400, EBaseLayer::Solid, "p: Hex_HA60.stl", 4, 0, true},
    {"Asiga", "Pro 4K65 XL", 176, 99, 400, EBaseLayer::Solid, "p: Hex_HA90.stl", 5, 0, true},
    {"Asiga", "Pro 4K80 XL", 217, 122, 400, EBaseLayer::Solid, "p: Hex_HA90.stl", 6, 4, true},
    {"Asiga", "Pro 50", 96, 54, 200, EBaseLayer::Solid, "p: Hex_HA60.stl", 0, 2, true},
    {"Asiga", "Pro 62", 119, 67, 200, EBaseLayer::Solid, "p: Hex_HA60.stl", 4, 0, true},
    {"Asiga", "Pro 75", 144, 81, 200, EBaseLayer::Solid, "p: Hex_HA90.stl", 4, 0, true},
    {"Asiga", "Pro 95", 122, 76, 200, EBaseLayer::Solid, "p: Hex_HA90.stl", 4, 0, true},
    {"Asiga", "Ultra 32", 119, 67, 130, EBaseLayer::Solid, "p: Hex_HA60.stl", 5, 0, false},
    {"Asiga", "Ultra 50", 189, 106, 130, EBaseLayer::Solid, "p: Hex_HA90.stl", 6, 4, false},
    {"DWS", "30", 130, 130, 150, EBaseLayer::Unchanged, "p: Hex_HA90.stl", 4, 4, true},
    {"egger", "Evolupt 3|64", 64, 120, 100, EBaseLayer::File, "p: Hex_Evolupt64.stl", 0, 5, false},
    {"egger", "Evolupt 3|128", 128, 120, 100, EBaseLayer::File, "p: Hex_Evolupt128.stl", 5, 5, false},
    {"EnvisionTEC", "Perfactory 3 DSP", 140, 105, 230, EBaseLayer::File, "p: Hex_HA90.stl", 5, 4, false},
    {"EnvisionTEC", "Perfactory 4 DSP", 160, 100, 230, EBaseLayer::File, "p: Hex_HA90.stl", 6, 4, false},
    {"Formlabs", "Form 2", 145, 145, 175, EBaseLayer::ThinFile, "p: Hex_HA90.stl", 4, 4, true},
    {"Formlabs", "Form 3/3+", 145, 145, 185, EBaseLayer::ThinFile, "p: Hex_HA90.stl", 4, 4, true},
    {"Formlabs", "Form 3L/3BL", 335, 200, 300, EBaseLayer::ThinFile, "p: Hex_HA90.stl", 9, 5, true},
    {"MiiCraft", "Advance 205", 205, 185, 190, EBaseLayer::File, "p: Hex_HA90.stl", 5, 5, true},
    {"MiiCraft", "Advance 255", 255, 235, 190, EBaseLayer::File, "p: Hex_HA90.stl", 6, 6, true},
    {"MiiCraft", "Alpha", 150, 84.4f, 75, EBaseLayer::File, "p: Hex_HA90.stl", 6, 4, false},
    {"MiiCraft", "Hyper 50", 57, 32, 120, EBaseLayer::File, "p: Hex_Pico.stl", 2, 2, false},
    {"MiiCraft", "Hyper 80", 80, 45, 120, EBaseLayer::File, "p: Hex_HA60.stl", 0, 2, true},
    {"MiiCraft", "Hyper 125", 125, 70, 120, EBaseLayer::File, "p: Hex_HA60.stl", 5, 4, false},
    {"MiiCraft", "Prime 110", 110, 62, 120, EBaseLayer::File, "p: Hex_HA60.stl", 4, 0, false},
    {"MiiCraft", "Prime 150", 150, 84.5f, 120, EBaseLayer::File, "p: Hex_HA90.stl", 6, 4, false},
    {"MiiCraft", "Prime 4K", 150, 84.4f, 120, EBaseLayer::File, "p: Hex_HA90.stl", 6, 4, false},
    {"MiiCraft", "Profession 120", 120, 67, 190, EBaseLayer::File, "p: Hex_HA60.stl", 5, 4, false},
    {"MiiCraft", "Profession 250", 250, 140, 190, EBaseLayer::File, "p: Hex_HA90.stl", 6, 4, true},
    {"MiiCraft", "Ultra 50", 57, 32, 120, EBaseLayer::File, "p: Hex_Pico.stl", 2, 2, false},
    {"MiiCraft", "Ultra 80", 80, 45, 120, EBaseLayer::File, "p: Hex_HA60.stl", 0, 2, true},
    {"MiiCraft", "Ultra 100", 102, 57.5f, 120, EBaseLayer::File, "p: Hex_HA60.stl", 0, 2, true},
    {"MiiCraft", "Ultra 125", 125, 70, 120, EBaseLayer::File, "p: Hex_HA60.stl", 5, 4, false},
    {"MiiCraft", "Ultra 150", 150, 84.4f, 120, EBaseLayer::File, "p: Hex_HA90.stl", 6, 4, false},
    {"Phrozen", "Sonic Mega 8K", 330, 285, 400, EBaseLayer::Solid, "p: Hex_HA90.stl", 9, 5, true},
    {"Phrozen", "Sonic Mega 8K S", 330, 285, 300, EBaseLayer::Solid, "p: Hex_HA90.stl", 9, 5, true},
    {"Phrozen", "Sonic Mighty 4K", 200, 125, 220, EBaseLayer::Solid, "p: Hex_HA90.stl", 6, 5, false},
    {"Phrozen", "Sonic Mighty 8K", 218, 123, 235, EBaseLayer::Solid, "p: Hex_HA90.stl", 6, 5, false},
    {"Phrozen", "Sonic Mini", 120, 68, 130, EBaseLayer::Solid, "p: Hex_HA60.stl", 5, 0, false},
    {"Phrozen", "Sonic Mini 4K", 134, 75, 130, EBaseLayer::Solid, "p: Hex_HA60.stl", 5, 4, false},
    {"Phrozen", "Sonic Mini 8K", 165, 72, 180, EBaseLayer::Solid, "p: Hex_HA90.stl", 5, 0, true},
    {"Phrozen", "Sonic Mini 8K S", 165, 72, 170, EBaseLayer::Solid, "p: Hex_HA90.stl", 6, 0, false},
    {"Phrozen", "Sonic XL 4K", 190, 120, 200, EBaseLayer::Solid, "p: Hex_HA90.stl", 6, 5, false},
    {"pro3dure medical", "Otofab 10", 80, 50, 100, EBaseLayer::File, "p: Hex_HA60.stl", 0, 2, true},
    {"pro3dure medical", "Otofab 10.1", 44, 28, 70, EBaseLayer::File, "p: Hex_Pico.stl", 2, 2, false},
    {"pro3dure medical", "Otofab 11", 56, 35, 100, EBaseLayer::File, "p: Hex_Pico.stl", 2, 2, false},
    {"pro3dure medical", "Otofab 12.1", 80, 50, 100, EBaseLayer::File, "p: Hex_HA60.stl", 0, 2, true},
    {"pro3dure medical", "Otofab 13.1", 75, 125, 100, EBaseLayer::File, "p: Hex_HA90.stl", 0, 4, true},
    {"Rapid Shape", "HA 10+ 60x30", 60, 30, 90, EBaseLayer::File, "p: Hex_Pico.stl", 2, 2, false},
    {"Rapid Shape", "HA 10+ 90x60", 90, 60, 90, EBaseLayer::File, "p: Hex_HA60.stl", 0, 2, true},
    {"Rapid Shape", "HA 20", 50, 40, 85, EBaseLayer::File, "p: Hex_Pico.stl", 2, 2, false},
    {"Rapid Shape", "HA 20 II", 89, 50, 90, EBaseLayer::File, "p: Hex_HA60.stl", 0, 2, true},
    {"Rapid Shape", "HA 20+", 133, 75, 115, EBaseLayer::File, "p: Hex_HA90.stl", 4, 0, true},
    {"Rapid Shape", "HA 30", 50, 35, 60, EBaseLayer::File, "p: Hex_Pico.stl", 2, 2, false},
    {"Rapid Shape", "HA 30 2017", 81, 46, 85, EBaseLayer::File, "p: Hex_HA60.stl", 0, 2, true},
    {"Rapid Shape", "HA 30 II", 130, 75, 90, EBaseLayer::File, "p: Hex_HA90.stl", 4, 0, true},
    {"Rapid Shape", "HA 30+", 151, 85, 155, EBaseLayer::File, "p: Hex_HA90.stl", 4, 0, true},
    {"Rapid Shape", "HA 40", 145, 80, 80, EBaseLayer::File, "p: Hex_HA90.stl", 4, 0, true},
    {"Rapid Shape", "HA 40 II", 150, 85, 110, EBaseLayer::File, "p: Hex_HA90.stl", 4, 0, true},
    {"Rapid Shape", "HA 40+", 231, 130, 250, EBaseLayer::File, "p: Hex_HA90.stl", 6, 4, true},
    {"Rapid Shape", "HA 50+", 231, 130, 300, EBaseLayer::File, "p: Hex_HA90.stl", 6, 4, true},
    {"Rapid Shape", "HA 60", 100, 50, 90, EBaseLayer::File, "p: Hex_HA60.stl", 0, 2, true},
    {"Rapid Shape", "HA 70+", 232, 137, 150, EBaseLayer::File, "p: Hex_HA90.stl", 6, 4, true},
    {"Rapid Shape", "HA 90", 150, 93, 150, EBaseLayer::File, "p: Hex_HA90.stl", 4, 0, true},
    {"Rapid Shape", "HA 90+", 232, 137, 150, EBaseLayer::File, "p: Hex_HA90.stl", 6, 4, true},
};

CPrinter& AddPredefinedPrinter(CPreferences& preferences, const QString& maker, const QString& model) {
  CPrinter& printer = preferences.GetOrAddPredefinedPrinterCompany(maker).GetOrAddPrinter(model);
  printer.BaseLayerProperties.Modify().Set(VNB::LayerProperties::Label::Type,
                                           VNB::LayerProperties::Label::TypeOptions::PlatformName);
  return printer;
}

void SetBuildVolume(CPrinter& printer, float width, float depth, float height) {
  namespace Keys = VNB::PrinterProperties::BuildVolume;
  vns::KvPropletData& properties = printer.Properties.Modify();
  properties.Set(Keys::Width, width);
  properties.Set(Keys::Depth, depth);
  properties.Set(Keys::Height, height);
}

void SetLayers(CPrinter& printer, const SPredefinedPrinter& row) {
  namespace Keys = VNB::LayerProperties;
  const auto setFile = [&](vns::KvPropletData& layer) {
    layer.Set(Keys::Baseplate::Type, Keys::Baseplate::TypeOptions::File);
    layer.Set(Keys::Baseplate::File, row.baseplate);
  };

  vns::KvPropletData& baseLayer = printer.BaseLayerProperties.Modify();
  if (row.baseLayer == EBaseLayer::Solid) baseLayer.Set(Keys::Baseplate::Type, Keys::Baseplate::TypeOptions::Solid);
  if (row.baseLayer >= EBaseLayer::File) setFile(baseLayer);
  if (row.baseLayer == EBaseLayer::ThinFile) baseLayer.Set(Keys::Baseplate::Thickness, 1.5f);

  vns::KvPropletData& multiLayer = printer.MultiLayerProperties.Modify();
  setFile(multiLayer);
  multiLayer.Set(Keys::Baseplate::Thickness, 3);
  if (row.columnsAlongWidth) multiLayer.Set(Keys::Columns::CountAlongWidth, row.columnsAlongWidth);
  if (row.columnsAlongDepth) multiLayer.Set(Keys::Columns::CountAlongDepth, row.columnsAlongDepth);
  if (row.addColumnsInBetween) multiLayer.Set(Keys::Columns::AddColumnsInBetween, true);
}

}  // namespace

void FillPredefinedPrinterTable(CPreferences& preferences) {
  for (const SPredefinedPrinter& row : c_printers) {
    CPrinter& printer = AddPredefinedPrinter(preferences, row.maker, row.model);
    SetBuildVolume(printer, row.width, row.depth, row.height);
    SetLayers(printer, row);
  }

  namespace Keys = VNB::ModelProperties::Supports;
  CPrinter& viper = AddPredefinedPrinter(preferences, "3D Systems", "Viper HA");
  SetBuildVolume(viper, 260, 260, 50);
  vns::KvPropletData& preset = viper.GetOrAddModelPreset(GetDefaultPresetName()).Properties.Modify();
  preset.Set(Keys::Connectors, Keys::ConnectorsOptions::Walls);
  preset.Set(Keys::ThicknessAtBaseplate, 0.6f);

  AddPredefinedPrinter(preferences, "Custom", "Printer");
}
