#pragma once

#include "builder/reactivemfc/PropertySheet.h"
#include "builder/state/Platform.h"

class CVNBDocumentContext;

/// Name, printer, material and lot number of a platform that is about to be created. The context has to live as long as
/// the sheet; it makes the names.
///
///     const std::unique_ptr<CPlatform> platform = DocumentTemplate().PreparePlatform(context);
///     CNewPlatformSheet sheet(context, *platform);
class CNewPlatformSheet : public ReactiveMFC::CStateSheet<CPlatform> {
 public:
  CNewPlatformSheet(const CVNBDocumentContext&, const CPlatform&);
};
