#pragma once

#include "builder/framework/StateProplets.h"

// What a property of a printer, a layer or a model makes stale. One table in the source file says it for every key; a
// new property needs a line there and nowhere else.

/// What is computed from properties.
enum class EDerived {
  BuildVolume,    ///< and with it all that stands in it
  BaseplateFile,  ///< has to be loaded again
  Baseplate,
  Label,         ///< of the layer
  ColumnPlaces,  ///< models may then be in the way
  Columns,
  Orientation,
  SupportPoints,
  SupportMesh,  ///< pillars, connectors and the model's label
};

/// Whether an edit that sets these values makes it stale.
bool Invalidates(const vns::KvPropletData& edit, EDerived derived);
/// Whether the last update cycle changed a value that it depends on.
bool IsInvalidated(const ReactiveState::CStatePropletsCore& properties, EDerived derived);
/// Of those values that it depends on.
ReactiveState::CStateHash HashInputs(const vns::KvPropletData& properties, EDerived derived);
/// Whether the table has a line for the key, also one that names nothing.
bool IsInvalidationKnown(QStringView key);
