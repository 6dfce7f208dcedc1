#pragma once

#include "builder/framework/StateProplets.h"
#include "builder/schemas/GUISettingsSchema.h"
#include "builder/schemas/MainGUISettingsSchema.h"

/// View and tool settings of one platform window. They are not part of its document.
class CGUI : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateProplets<CGUISettingsSchema> Settings{this};
};

/// Settings of the main window.
class CMainGUI : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateProplets<CMainGUISettingsSchema> Settings{this};
};
