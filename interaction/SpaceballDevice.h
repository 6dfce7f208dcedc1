#pragma once

#include <memory>
#include <optional>

#include "foundation/math/Vector.h"

/// One report of a 3D mouse: x to the right, y up, z away from the operator.
struct SSpaceballMotion {
  CbVector3f translation, rotation;
};

/// A 3D mouse. Belongs to the user-interface thread, whose event loop it wakes when it is moved.
class ISpaceballDevice {
 public:
  virtual ~ISpaceballDevice() = default;
  /// Connects to the driver unless it is connected already, and looks for a device.
  virtual void Open() = 0;
  virtual bool IsPresent() const = 0;  ///< never before it was opened
  /// The motion since the last call; nothing while the device rests.
  virtual std::optional<SSpaceballMotion> Read() = 0;
};

/// The device that all scenes listen to: that of the system, unless another one was set.
ISpaceballDevice& SpaceballDevice();
void SetSpaceballDevice(std::unique_ptr<ISpaceballDevice> device);  ///< null: back to that of the system
