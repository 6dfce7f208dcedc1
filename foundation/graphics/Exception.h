#pragma once

#include "foundation/base/Exception.h"

namespace Graphics {

/// What the device could not do.
struct CException : CbException {
  enum EKind : int { OutOfMemory = 0, DeviceLost = 1, Other = 4 };

  CException(int whatKind, const std::string& text) : CbException(text), kind(whatKind) {}

  int kind;
};

}  // namespace Graphics
