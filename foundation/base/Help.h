#pragma once

#include <QString>
#include <cstdint>
#include <functional>

/// The topics of dialogs and their pages are numbered from here.
inline constexpr uint32_t c_firstDialogTopic = 0x20000;

/// What the help has a page about. The number is the name of the page's file.
enum class EHelpTopic : uint32_t {
  Index = 0,
  ErrorReports = 98584,
  About = c_firstDialogTopic + 1000,
  Configuration = c_firstDialogTopic + 1058,  ///< the first start
  NewPlatform = c_firstDialogTopic + 1043,
  OpenJob = c_firstDialogTopic + 1066,
  Export = c_firstDialogTopic + 1068,

  // The pages of the preferences
  LocalSettings = c_firstDialogTopic + 1064,
  SystemSettings = c_firstDialogTopic + 1065,
  Workflow = c_firstDialogTopic + 1031,
  FilesAndDirectories = c_firstDialogTopic + 1045,
  BuildTemplates = c_firstDialogTopic + 1071,
  PrintersAndMaterials = c_firstDialogTopic + 1035,
  Colors = c_firstDialogTopic + 1070,
  Miscellaneous = c_firstDialogTopic + 1055,

  // The sheets that open from there
  PlatformCounter = c_firstDialogTopic + 1059,
  ModelDirectory = c_firstDialogTopic + 1047,
  BuildTemplate = c_firstDialogTopic + 1072,
  Material = c_firstDialogTopic + 1079,
  NewPrinter = c_firstDialogTopic + 1044,
  PrinterGeneral = c_firstDialogTopic + 1042,
  PrinterBaseLayer = c_firstDialogTopic + 1036,
  PrinterMultiLayer = c_firstDialogTopic + 1039,
  PrinterReferenceBlock = c_firstDialogTopic + 1049,
  PrinterModelPresets = c_firstDialogTopic + 1032,
  ModelPreset = c_firstDialogTopic + 1033,
};

/// The help page of a topic in the installed data: `Help/VNBuilder (<language>)/<topic>.html`, or `index.html`.
/// English stands in for a language that is not there, the index for a missing topic. Throws CbException without any.
QString FindHelpPage(const QString& dataFolder, const QString& language, EHelpTopic topic);

/// Opens the page in the browser. When there is none, which shows only a moment later, `onFailure` gets a text for the
/// operator that says where the file lies.
void ShowHelp(const QString& dataFolder, const QString& language, EHelpTopic topic,
              std::function<void(const QString& message)> onFailure);

/// Starts the program anew and leaves this one, nested dialogs too. False when it could not be started.
bool RestartProgram();
