#pragma once

#include <QString>
#include <cstdint>

/// The help page of a topic in the installed data: `Help/VNBuilder (<language>)/<topic>.html`, `index.html` for topic
/// 0. English stands in for a language that is not there, the index for a missing topic. Throws CbException without
/// any.
QString FindHelpPage(const QString& dataFolder, const QString& language, uint32_t topic);

/// Opens the page in the browser.
void ShowHelp(const QString& dataFolder, const QString& language, uint32_t topic);

constexpr uint32_t GetHelpTopic(uint32_t pageId) { return 0x20000 + pageId; }
constexpr uint32_t c_helpErrorReports = 98584;

/// Starts the program anew and leaves this one, nested dialogs too. False when it could not be started.
bool RestartProgram();
