#pragma once

class QWidget;

/// Makes logging out of the desktop, SIGTERM and SIGHUP close the main window as the operator would, with the question
/// about unsaved platforms. Cancel keeps the program, and the desktop session where that allows it. Call it once.
///
/// Work that is running is finished first. An open dialog is waited for only when a platform is unsaved.
void CloseWhenSessionEnds(QWidget& mainWindow);
