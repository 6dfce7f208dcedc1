#pragma once

#include <memory>
#include <optional>

#include "foundation/math/Vector.h"

/// One report of a 3D mouse, in the axes of the device.
struct SSpaceballMotion {
  CbVector3f translation, rotation;
};

/// A 3D mouse. The base itself stands for one that is not there.
class ISpaceballDevice {
 public:
  virtual ~ISpaceballDevice() = default;
  virtual bool Open() { return false; }  ///< also true when it is open already
  /// What came since the last call; nothing while the device rests.
  virtual std::optional<SSpaceballMotion> Read() { return {}; }
};

/// The device that all scenes listen to.
ISpaceballDevice& SpaceballDevice();
void SetSpaceballDevice(std::unique_ptr<ISpaceballDevice> device);
