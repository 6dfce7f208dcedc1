#pragma once

#include "foundation/base/ApplicationSettings.h"

/// What the libraries ask about the running application; any thread may ask.
class CApplicationSettings : public Settings::IApplicationSettings {
 public:
};
