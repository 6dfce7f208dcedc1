#pragma once

#include <QStringList>

#include "builder/reactivemfc/PropertySheet.h"
#include "builder/state/Material.h"

/// Edits a copy of a material. It cannot get one of the taken names, and "<Default>" keeps its own.
class CMaterialSheet : public ReactiveMFC::CStateSheet<CMaterial> {
 public:
  CMaterialSheet(const CMaterial&, const QStringList& takenNames);
};
