#pragma once

#include <QStringList>

#include "builder/reactivemfc/PropertySheet.h"
#include "builder/state/BuildTemplate.h"

class CPreferences;

/// Edits a copy of a build template, for one of the printers of the preferences. It needs a name, and none of the taken
/// ones.
class CBuildTemplateSheet : public ReactiveMFC::CStateSheet<CBuildTemplate> {
 public:
  CBuildTemplateSheet(const CBuildTemplate&, const CPreferences&, const QStringList& takenNames);
};
