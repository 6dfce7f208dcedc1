#pragma once

#include "builder/framework/PropletSchema.h"

namespace vns {

/// Keeps properties in a group of the user's option store. False when they could not be written.
bool SavePropletsToPersistentOptions(const QString& group, const KvPropletData& data);

/// Reads them back, brought up to the schema's version. Whatever fails, the data are complete afterwards; false when
/// they are the defaults.
bool LoadPropletsFromPersistentOptions(const QString& group, const KvPropletSchema& schema, KvPropletData& data);

}  // namespace vns
