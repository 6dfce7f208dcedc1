#pragma once

#include <QUuid>

#include "builder/framework/PropletData.h"
#include "builder/state/PrintCheck.h"

class CPlatform;
class CVNBState;

/// What became of a platform: `const SPlatformResult loaded = State().Execute(CLoadPlatformAction{path});`. Failures
/// have been shown to the operator already.
struct SPlatformResult {
  bool ok = true;
  QString message;
  QUuid platform;  ///< the new or loaded one
};

/// Tells the operator about baseplates and reference blocks that the platform lacks because their files are missing.
void ReportMissingFiles(const CPlatform&);

/// Brings the platform up to date and finds its faults, while the operator sees that the program is busy.
std::vector<SPrintFault> CheckPlatform(CPlatform&);

/// An empty lot number keeps the material's own.
struct CNewPlatformAction {
  QString name, printer, material, lotNumber;

  QString Describe() const;
  SPlatformResult Execute(CVNBState&) const;
};

struct CLoadPlatformAction {
  QString path;
  bool isQuiet = false;  ///< the caller says what went wrong

  QString Describe() const;
  SPlatformResult Execute(CVNBState&) const;
};

struct CSavePlatformAction {
  QUuid platform;
  QString path;

  QString Describe() const;
  SPlatformResult Execute(CVNBState&) const;
};

struct CClosePlatformAction {
  QUuid platform;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// The invalid id leaves no platform active.
struct CActivatePlatformAction {
  QUuid platform;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

struct CSetPlatformNameAction {
  QUuid platform;
  QString name;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Gives the platform a printer of the preferences; the layers get its properties.
struct CChangePrinterAction {
  QUuid platform;
  QString printer;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Gives the platform a material of the preferences.
struct CChangeMaterialAction {
  QUuid platform;
  QString material;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Edits the platform's own copy of its material.
struct CSetMaterialAction {
  QUuid platform;
  QString name, lotNumber;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// View and tool settings of a platform window; only the given keys change.
struct CSetGUISettingsAction {
  QUuid platform;
  vns::KvPropletData settings;

  QString Describe() const;
  void Execute(CVNBState&) const;
};
