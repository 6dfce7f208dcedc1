#pragma once

#include "builder/configuration/ConfigurationOptions.h"
#include "builder/reactivemfc/PropertySheet.h"

/// The first thing the operator sees where the program has no data directory yet.
///
///     CConfigurationOptions options;
///     options.SetDataPath(proposal);
///     CConfigurationSheet sheet(options);
///     if (sheet.DoModal()) dataPath = sheet.GetEditedState().GetDataPath();
class CConfigurationSheet : public ReactiveMFC::CStateSheet<CConfigurationOptions> {
 public:
  explicit CConfigurationSheet(const CConfigurationOptions&);
};
