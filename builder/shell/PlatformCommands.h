#pragma once

#include <functional>

class CChildView;
class CCommands;

/// The commands that change or show the platform of the active document. Each sends one action. While the preview is
/// on, all that would change models, layers or the tool are greyed out.
void AddPlatformCommands(CCommands&, std::function<CChildView*()> getActiveView);

/// Brings what is selected among the available models onto the active platform.
void AddSelectedModelFiles();
