#pragma once

// What the records share that hold other objects.

#include <cstdint>

#include "foundation/base/RTTI.h"
#include "foundation/base/StreamBinary.h"

/// The name by which CreateByName makes the object again. Throws CbException for a class that cannot be made so: what
/// nobody could read back must not pass for stored.
inline void WriteClassName(CbStreamWriteBinary& stream, const IObject& object) {
  const std::string name = object.GetClassName();
  if (!object.GetRTTI().create) throw CbException("An object of the kind \"" + name + "\" cannot be stored.");
  stream.Write(name);
}

/// For a group that is about to be read. Deeper trees come from damaged records only, and reading them would overflow
/// the stack.
template <class T, class TGetParent>
void CheckNestingDepth(const T& group, TGetParent getParent) {
  constexpr uint32_t c_deepest = 256;
  uint32_t depth = 0;
  for (const auto* parent = (group.*getParent)(); parent; parent = (parent->*getParent)()) ++depth;
  if (depth > c_deepest) throw CbExceptionStream("The groups of a scene are nested too deeply.");
}
