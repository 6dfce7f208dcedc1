#include "builder/reactivemfc/Pictures.h"

#include <QHash>

#include "foundation/base/Text.h"

namespace ReactiveMFC {

namespace {

struct SPicture {
  const char *name, *shapes;
};

// clang-format off
constexpr SPicture c_pictures[] = {
    // Parts of other pictures; signs stand at the lower right on a bright rim.
    {"+plus", "x- O 12 12 4.5; -g2 M 12 9 V 15 M 9 12 H 15"},
    {"+minus", "x- R 7.5 9.5 8.5 5; -r2 M 9 12 H 15"},
    {"+cross", "x- O 12 12 4.5; -r1.6 M 9.5 9.5 L 14.5 14.5 M 14.5 9.5 L 9.5 14.5"},
    {"+warning", "y- M 11.5 7 L 16 15.5 H 7 Z; -k M 11.5 10 V 12.5 M 11.5 14 V 14.1"},
    {"+pause", "x- R 8 8 8 8; b- R 9 9 2.5 7 R 13 9 2.5 7"},
    {"+play", "x- O 12 12 4.5; g- M 9 8 L 16 12 L 9 16 Z"},
    {"+clock", "pi O 11.5 11.5 4; -i M 11.5 9.5 V 11.5 H 13.5"},
    {"+gear", "x- O 12 12 5; -i1.8 M 12 8 V 16 M 8 12 H 16; -i1.4 M 9.3 9.3 L 14.7 14.7 M 14.7 9.3 L 9.3 14.7; i- O 12 12 2.9; p- O 12 12 1.3"},
    {"+plate", "ci M 1.5 10.5 L 8 7.5 L 14.5 10.5 L 8 13.5 Z"},

    // Files
    {"New", "pi M 3.5 1.5 H 9.5 L 12.5 4.5 V 14.5 H 3.5 Z M 9.5 1.5 V 4.5 H 12.5"},
    {"Open", "yi M 1.5 13.5 V 3.5 H 6.5 L 7.5 5.5 H 12.5 V 7.5; yi M 1.5 13.5 L 4.5 7.5 H 15.5 L 12.5 13.5 Z"},
    {"OpenJob", "pi R 3.5 2.5 9 12; si R 5.5 1.5 5 2; -b M 5.5 6.5 H 10.5 M 5.5 8.5 H 10.5 M 5.5 10.5 H 8.5"},
    {"Close", "@New; @+cross"},
    {"Save", "bi M 1.5 1.5 H 12.5 L 14.5 3.5 V 14.5 H 1.5 Z; w- R 4 2 7 4; b- R 8 2.5 2 3; w- R 4 8.5 8 6; -s M 5.5 10.5 H 10.5 M 5.5 12.5 H 10.5"},
    {"SaveAs", "@Save; x- M 7 13 L 13 6 H 16 V 16 H 7 Z; yi M 8.5 14.5 L 9 12 L 13.5 7.5 L 15.5 9.5 L 11 14 Z"},
    {"ExportPlatform", "@+plate; g- M 2.5 10 C 2.5 4.5 5 3 9.5 3 V 0 L 15.5 4.5 L 9.5 9 V 6 C 6.5 6 4.5 7 2.5 10 Z"},
    {"Preferences", "-i3 M 8 1.8 V 14.2 M 1.8 8 H 14.2 M 3.6 3.6 L 12.4 12.4 M 12.4 3.6 L 3.6 12.4; i- O 8 8 5; x- O 8 8 2.2"},
    {"Help", "@Question"},
    {"About", "@Information"},
    {"Exit", "pi M 9.5 4.5 V 1.5 H 2.5 V 14.5 H 9.5 V 11.5; -r1.6 M 6 8 H 14 M 11.5 5 L 14.5 8 L 11.5 11"},
    {"CheckForUpdates", "-b1.6 M 8 1.5 V 10 M 4.5 7 L 8 10.5 L 11.5 7; -i1.6 M 2 10.5 V 14 H 14 V 10.5"},

    // View
    {"TogglePreview", "pi M 1 8 C 4 2.5 12 2.5 15 8 C 12 13.5 4 13.5 1 8 Z; b- O 8 8 2.8; w- O 7 7 1"},
    {"ViewDefault", "ci M 8 1.5 L 13.9 4.8 L 8 8 L 2.1 4.8 Z; pi M 2.1 4.8 L 8 8 V 14.5 L 2.1 11.2 Z; si M 13.9 4.8 L 8 8 V 14.5 L 13.9 11.2 Z"},
    {"ViewTop", "@+solid; bi M 8 1.5 L 13.9 4.8 L 8 8 L 2.1 4.8 Z"},
    {"ViewFront", "@+solid; bi M 2.1 4.8 L 8 8 V 14.5 L 2.1 11.2 Z"},
    {"ViewRight", "@+solid; bi M 13.9 4.8 L 8 8 V 14.5 L 13.9 11.2 Z"},
    {"ViewBottom", "@+open; bi M 8 14.5 L 13.9 11.2 L 8 8 L 2.1 11.2 Z"},
    {"ViewBack", "@+open; bi M 13.9 11.2 L 8 8 V 1.5 L 13.9 4.8 Z"},
    {"ViewLeft", "@+open; bi M 2.1 11.2 L 8 8 V 1.5 L 2.1 4.8 Z"},
    {"+solid", "pi M 8 1.5 L 13.9 4.8 V 11.2 L 8 14.5 L 2.1 11.2 V 4.8 Z M 2.1 4.8 L 8 8 L 13.9 4.8 M 8 8 V 14.5"},
    {"+open", "pi M 8 1.5 L 13.9 4.8 V 11.2 L 8 14.5 L 2.1 11.2 V 4.8 Z M 2.1 11.2 L 8 8 L 13.9 11.2 M 8 8 V 1.5"},
    {"ToggleColumns", "ci R 1.5 1.5 13 2; ci R 1.5 12.5 13 2; bi R 3.5 3.5 2 9 R 10.5 3.5 2 9"},
    {"ToggleBaseplates", "si O 5 6 2.5 O 11 6 2.5; bi R 1.5 10.5 13 3"},
    {"TogglePerspective", "pi M 1.5 13.5 H 14.5 L 11.5 3.5 H 4.5 Z; -i M 8 3.5 V 13.5 M 3.3 7.5 H 12.7"},

    // Tools
    {"DragModel", "-i M 8 1.5 V 14.5 M 1.5 8 H 14.5; i- M 8 0 L 10.5 3.5 H 5.5 Z M 8 16 L 10.5 12.5 H 5.5 Z M 0 8 L 3.5 5.5 V 10.5 Z M 16 8 L 12.5 5.5 V 10.5 Z; bi O 8 8 2.5"},
    {"RotateModel", "ci O 8 8 2.5; -b1.6 A 8 8 6 60 -290; b- M 8.5 0 L 13 3.2 L 8 5.5 Z"},
    {"AlignModel", "bi R 1.5 12.5 13 2; si O 8 4.5 3; -b1.6 M 2.5 5 V 10 M 13.5 5 V 10; b- M 0.5 8 H 4.5 L 2.5 11 Z M 11.5 8 H 15.5 L 13.5 11 Z"},
    {"SimulateCollisions", "ci O 5 10.5 4; ci O 11.5 10.5 4; y- M 8.2 0 L 9.4 3.2 L 13 2.5 L 10.5 5.2 L 12 8 L 8.6 6.8 L 6 8.5 L 6.3 5.3 L 3.5 3.2 L 7 3.2 Z"},
    {"NestModels", "pi R 1.5 1.5 13 13; b- O 5 5 2.2 O 10.8 5 2.2 O 5 10.8 2.2 O 10.8 10.8 2.2"},
    {"ArrangeModels", "pi R 1.5 4.5 7 10; b- O 12.7 4.5 1.9 O 12.7 9 1.9 O 12.7 13.5 1.9; -s M 3.5 1.5 H 12.5"},
    {"TurnModels", "ci M 2.5 6.5 L 8 2.5 L 13.5 6.5 Z; pi M 2.5 9.5 L 8 13.5 L 13.5 9.5 Z; -b M 1.5 8 H 14.5"},
    {"CropBaseplate", "c- R 4 4 8 8; -i1.6 M 4 0.5 V 12 H 15.5 M 0.5 4 H 12 V 15.5"},

    // Models
    {"Refresh", "-b1.6 A 8 8 5.8 40 -150; -b1.6 A 8 8 5.8 220 -150; b- M 15.5 1.5 V 7 H 10 Z M 0.5 14.5 V 9 H 6 Z"},
    {"ClearFilter", "ci M 1.5 2.5 H 13.5 L 9.5 7.5 V 13.5 L 5.5 11 V 7.5 Z; @+cross"},
    {"AddModels", "@Ear; @+plus"},
    {"RemoveModels", "@Ear; @+minus"},
    {"CloneModels", "si M 1.5 5 C 1.5 0.5 8.5 0.5 8.5 5 C 8.5 7.5 6.2 7.8 6 9.5 C 5.8 12 2.6 12 2.5 9.5 Z; ci M 7.5 9 C 7.5 4.5 14.5 4.5 14.5 9 C 14.5 11.5 12.2 11.8 12 13 C 11.6 15.6 8.5 15.5 8.5 13 Z"},
    {"LinkModels", "-b1.6 M 6.5 5 H 4.5 C 0.3 5 0.3 11 4.5 11 H 6.5 M 9.5 5 H 11.5 C 15.7 5 15.7 11 11.5 11 H 9.5 M 5 8 H 11"},
    {"UnlinkModels", "-b1.6 M 5 5 H 4.5 C 0.3 5 0.3 11 4.5 11 H 5 M 11 5 H 11.5 C 15.7 5 15.7 11 11.5 11 H 11; -r1.6 M 8 1.5 V 4.5 M 8 11.5 V 14.5"},
    {"LinkProcessing", "-i1.6 M 4 8 H 12; bi O 4 8 3; ri O 12 8 3"},
    {"PreviewModel", "pi R 1.5 2.5 13 11; si M 5.5 7 C 5.5 3.5 11 3.5 11 7 C 11 8.8 9 8.8 8.9 10 C 8.7 12.3 6.2 12 6.1 10 Z"},

    // Layers
    {"Layer", "bi M 1 8 L 8 4.5 L 15 8 L 8 11.5 Z"},
    {"Layers", "ci M 1 11 L 8 7.5 L 15 11 L 8 14.5 Z; ci M 1 8 L 8 4.5 L 15 8 L 8 11.5 Z; bi M 1 5 L 8 1.5 L 15 5 L 8 8.5 Z"},
    {"LayerTemporary", "ci M 1 7 L 8 3.5 L 15 7 L 8 10.5 Z; @+warning"},
    {"AddLayer", "bi M 1 6 L 8 2.5 L 15 6 L 8 9.5 Z; @+plus"},
    {"RemoveLayer", "bi M 1 6 L 8 2.5 L 15 6 L 8 9.5 Z; @+minus"},
    {"LayerAbove", "ci M 1 12 L 8 8.5 L 15 12 L 8 15.5 Z; -b1.6 M 8 10 V 1.5 M 4.5 5 L 8 1.5 L 11.5 5"},
    {"LayerBelow", "ci M 1 4 L 8 0.5 L 15 4 L 8 7.5 Z; -b1.6 M 8 6 V 14.5 M 4.5 11 L 8 14.5 L 11.5 11"},

    // Build tasks
    {"RunTasks", "g- M 3.5 1.5 L 14 8 L 3.5 14.5 Z"},
    {"PauseTasks", "b- R 3 2 4 12 R 9 2 4 12"},
    {"KillTasks", "r- R 3 3 10 10"},
    {"AttachTask", "-i M 11.5 4.5 V 11 C 11.5 15.7 4.5 15.7 4.5 11 V 4 C 4.5 0.7 9.5 0.7 9.5 4 V 10.5 C 9.5 12.5 6.5 12.5 6.5 10.5 V 5"},

    // Others
    {"HelpEnglish", "bi R 0.5 2.5 15 11; w- T 8 EN"},
    {"HelpGerman", "bi R 0.5 2.5 15 11; w- T 8 DE"},
    {"CollisionInformation", "ci O 5.5 8 4; ci O 10.5 8 4; r- M 8 4.9 C 10 6.5 10 9.5 8 11.1 C 6 9.5 6 6.5 8 4.9 Z"},

    // Panes
    {"AvailableModels", "@Folder; x- O 11.5 10.5 5; ci M 8.5 9 C 8.5 5.5 14.5 5.5 14.5 9 C 14.5 11 12.5 11 12.3 12.5 C 12 15 9 14.8 9 12.5 Z"},
    {"Platform", "ci M 1 9 L 8 5.5 L 15 9 L 8 12.5 Z; -i M 1 9 V 11 L 8 14.5 L 15 11 V 9"},
    {"WorkingLayer", "ci M 1 10 L 8 6.5 L 15 10 L 8 13.5 Z; bi O 8 6 3"},
    {"LayerProperties", "bi M 1 5.5 L 8 2 L 15 5.5 L 8 9 Z; @+gear"},
    {"ModelProperties", "@Ear; @+gear"},
    {"BuildFactory", "si M 1.5 14.5 V 7.5 L 5.5 4.5 V 7.5 L 9.5 4.5 V 7.5 H 10.5 V 1.5 H 13.5 V 14.5 Z; y- R 3 10 2 2 R 6.5 10 2 2 R 10 10 2 2"},

    // Lists
    {"Folder", "yi M 1.5 13.5 V 3.5 H 6.5 L 7.5 5.5 H 14.5 V 13.5 Z"},
    {"Ear", "si M 4.5 6 C 4.5 0.3 13.5 0.3 13.5 6.3 C 13.5 9.5 10.5 9.8 10.3 12 C 9.8 15.8 5.5 15.3 5.5 12 Z; -i M 7 6.5 C 7 3.5 11 3.5 11 6.5 C 11 8.5 8 8.5 8 10.5"},
    {"EarLeft", "bi M 4.5 6 C 4.5 0.3 13.5 0.3 13.5 6.3 C 13.5 9.5 10.5 9.8 10.3 12 C 9.8 15.8 5.5 15.3 5.5 12 Z; -w M 7 6.5 C 7 3.5 11 3.5 11 6.5 C 11 8.5 8 8.5 8 10.5"},
    {"EarRight", "ri M 11.5 6 C 11.5 0.3 2.5 0.3 2.5 6.3 C 2.5 9.5 5.5 9.8 5.7 12 C 6.2 15.8 10.5 15.3 10.5 12 Z; -w M 9 6.5 C 9 3.5 5 3.5 5 6.5 C 5 8.5 8 8.5 8 10.5"},
    {"EarInvalid", "@Ear; x- R 12 0 4 16; -r2 M 14 1.5 V 9; r- O 14 13 1.5"},
    {"EarFinished", "@Ear"},
    {"EarUnfinished", "@Ear; @+warning"},
    {"Count0", "r- R 1 1 14 14; w- T 12 0"},
    {"Count1", "b- R 1 1 14 14; w- T 12 1"},
    {"Count2", "g- R 1 1 14 14; w- T 12 2"},
    {"Count3", "g- R 1 1 14 14; w- T 12 3"},
    {"Count4", "g- R 1 1 14 14; w- T 12 4"},
    {"Count5", "g- R 1 1 14 14; w- T 12 5"},
    {"Count6", "g- R 1 1 14 14; w- T 12 6"},
    {"Count7", "g- R 1 1 14 14; w- T 12 7"},
    {"Count8", "g- R 1 1 14 14; w- T 12 8"},
    {"Count9", "g- R 1 1 14 14; w- T 12 9"},
    {"CountMany", "o- R 1 1 14 14; -w1.4 M 8 4 V 12 M 4.5 6 L 11.5 10 M 11.5 6 L 4.5 10"},
    {"ActiveTasks", "@RunTasks"},
    {"Platforms", "@Layers"},
    {"PlatformCreated", "@Platform; @+warning"},
    {"PlatformPaused", "@Platform; @+pause"},
    {"PlatformRunning", "@Platform; @+play"},
    {"PlatformWaiting", "@Platform; @+clock"},
    {"+cells", "-s R 1.5 1.5 4 4 R 6.5 1.5 4 4 R 11.5 1.5 4 4"},
    {"FillFull", "-g2.5 M 2.5 8.5 L 6.5 12.5 L 13.5 3.5"},

    // Pages of the preferences
    {"Local", "pi R 1.5 2.5 13 9; c- R 3 4 10 6; -i M 8 11.5 V 13.5 M 4.5 13.5 H 11.5"},
    {"System", "si R 2.5 1.5 11 4; si R 2.5 6 11 4; si R 2.5 10.5 11 4; g- O 11 3.5 0.8 O 11 8 0.8; y- O 11 12.5 0.8"},
    {"Workflow", "-i M 4 4 H 12 V 8 H 4 V 12 H 12; bi O 3.5 4 2; ci O 12 8 2; ci O 4 8 0.1; gi O 12 12.5 2"},
    {"FilesAndDirectories", "@Folder; pi M 8.5 6.5 H 12.5 L 14.5 8.5 V 14.5 H 8.5 Z"},
    {"BuildTemplates", "@Layers; @+gear"},
    {"PrintersAndMaterials", "si R 2.5 1.5 11 13; p- R 4 3 8 7; y- R 4.5 7.5 7 2; -i M 8 3 V 5.5; b- R 4.5 12 3 1"},
    {"Colors", "r- O 8 4.8 3.6; g- O 5 10.2 3.6; b- O 11 10.2 3.6"},
    {"Miscellaneous", "-i M 3.5 1.5 V 14.5 M 8 1.5 V 14.5 M 12.5 1.5 V 14.5; bi O 3.5 5 1.8; bi O 8 10.5 1.8; bi O 12.5 4 1.8"},

    // Messages
    {"Error", "r- O 8 8 7.5; -w2 M 5 5 L 11 11 M 11 5 L 5 11"},
    {"Warning", "y- M 8 0.5 L 16 15 H 0 Z; -k1.8 M 8 5.5 V 10; k- O 8 12.7 1.1"},
    {"Question", "b- O 8 8 7.5; -w1.8 M 5.7 6 C 5.7 2.8 10.4 2.8 10.4 6 C 10.4 7.8 8 7.8 8 9.7; w- O 8 12.2 1.1"},
    {"Information", "b- O 8 8 7.5; -w1.8 M 8 7.2 V 12; w- O 8 4.2 1.1"},

    {"Application", "b- R 0 0 16 16; w- M 4.7 5.5 C 4.7 0.8 12 0.8 12 5.7 C 12 8.5 9.5 8.6 9.3 10.3 C 9 13 5.8 12.8 5.6 10.3 Z; -b M 6.8 6 C 6.8 3.5 9.9 3.5 9.9 6 C 9.9 7.6 7.6 7.6 7.6 9.2; w- R 2 13 12 1.5"},
    {"Spaceball", "si M 2 12 C 2 10 14 10 14 12 V 13.5 C 14 15.5 2 15.5 2 13.5 Z; ii M 4 6 C 4 3.5 12 3.5 12 6 L 11.5 11 C 11 12.5 5 12.5 4.5 11 Z; si M 4 6 C 4 3.5 12 3.5 12 6 C 12 8.5 4 8.5 4 6 Z; -b M 5 11.5 C 6 12.7 10 12.7 11 11.5"},
};
// clang-format on

/// A field of three by three cells, of which so many are full.
QString DrawFillLevel(int count) {
  QString shapes;
  const char* const full = count < 5 ? "r-" : count < 9 ? "y-" : "g-";
  for (int i = 0; i < 9; ++i) {
    shapes += Text("%s R %d %d 4 4;", i < count ? full : "s-", 1 + i % 3 * 5, 11 - i / 3 * 5);
  }
  return shapes;
}

const QHash<QString, QString>& GetPictures() {
  static const QHash<QString, QString> pictures = [] {
    QHash<QString, QString> all;
    for (const SPicture& picture : c_pictures) all.insert(picture.name, picture.shapes);
    for (int count = 0; count <= 9; ++count) all.insert(Text("Fill%d", count), DrawFillLevel(count));
    return all;
  }();
  return pictures;
}

}  // namespace

QString FindPicture(const QString& name) { return GetPictures().value(name); }

QStringList GetPictureNames() {
  QStringList names;
  for (const SPicture& picture : c_pictures) {
    if (picture.name[0] != '+') names << picture.name;
  }
  for (int count = 0; count <= 9; ++count) names << Text("Fill%d", count);
  return names;
}

}  // namespace ReactiveMFC
