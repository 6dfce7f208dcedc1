#pragma once

// What the records of groups share, whether they hold scene objects or controls.

#include <cstdint>

#include "foundation/base/Exception.h"

/// For a group that is about to be read. Deeper trees come from damaged records only, and reading them would overflow
/// the stack.
template <class T, class TGetParent>
void CheckNestingDepth(const T& group, TGetParent getParent) {
  constexpr uint32_t c_deepest = 256;
  uint32_t depth = 0;
  for (const auto* parent = (group.*getParent)(); parent; parent = (parent->*getParent)()) ++depth;
  if (depth > c_deepest) throw CbExceptionStream("The groups of a scene are nested too deeply.");
}
