#pragma once

#include <QIcon>
#include <QStringList>

namespace ReactiveMFC {

/// A picture by its name: sharp at every size and scale, fit for light and dark windows. Unknown names give an empty
/// icon.
///
/// Each is the file icons/16/NAME.svg, in the colours that Icons.cpp lists. Straight lines on that grid blur at 24
/// pixels, so pictures that have many also stand in icons/24.
///
/// Commands: New Open OpenJob Close Save SaveAs ExportPlatform Preferences Help About Exit CheckForUpdates;
///   TogglePreview ViewDefault ViewFront ViewBack ViewTop ViewBottom ViewLeft ViewRight ToggleColumns ToggleBaseplates
///   TogglePerspective; DragModel RotateModel AlignModel SimulateCollisions NestModels ArrangeModels TurnModels
///   CropBaseplate; Refresh ClearFilter AddModels RemoveModels CloneModels LinkModels UnlinkModels LinkProcessing
///   PreviewModel; AddLayer RemoveLayer LayerAbove LayerBelow; RunTasks PauseTasks KillTasks AttachTask;
///   HelpEnglish HelpGerman CollisionInformation
/// Panes: AvailableModels Platform WorkingLayer LayerProperties ModelProperties BuildFactory
/// Lists: Folder Ear EarLeft EarRight EarInvalid EarFinished EarUnfinished; Count0 ... Count9 CountMany;
///   Layers Layer LayerTemporary; ActiveTasks Platforms PlatformCreated PlatformPaused PlatformRunning PlatformWaiting;
///   Fill0 ... Fill9 FillFull
/// Pages: Local System Workflow FilesAndDirectories BuildTemplates PrintersAndMaterials Colors Miscellaneous
/// Messages: Error Warning Question Information
/// Others: Application Spaceball
QIcon GetIcon(const QString& name);

/// All names, for whoever wants to look at the pictures.
QStringList GetIconNames();

}  // namespace ReactiveMFC
