#pragma once

#include "builder/reactivemfc/PropertySheet.h"

class CPreferences;

// The pages of the preferences that list things with a sheet of their own. What such a sheet confirms, and what is
// deleted, changes the copy of the preferences at once.

/// Where files are found and written, and the model directories. A new directory with the location and pattern of
/// another one replaces it.
class CFileAndDirectorySettingsPreferencesPage : public ReactiveMFC::CPropertyPage {
 public:
  explicit CFileAndDirectorySettingsPreferencesPage(CStateManager<CPreferences>&);
};

/// A new template with the name of another one replaces it.
class CBuildTemplatesPreferencesPage : public ReactiveMFC::CPropertyPage {
 public:
  explicit CBuildTemplatesPreferencesPage(CStateManager<CPreferences>&);
};

/// Whatever names a printer or material follows when that is renamed or deleted. The last printer and the material
/// "<Default>" stay.
class CPrintersAndMaterialsPreferencesPage : public ReactiveMFC::CPropertyPage {
 public:
  explicit CPrintersAndMaterialsPreferencesPage(CStateManager<CPreferences>&);
};
