#pragma once

#include <QString>

#include "builder/erplink/MessageParts.h"

class CExportOptions;
class CPreferences;
class CVNBDocumentContext;

/// Reads a message file or URL and creates or opens the document that it asks for. False when that fails: the operator
/// has been told.
bool ReceiveERPLinkMessages(const CPreferences&, const QString& source);

/// Tell the ERP system what becomes of its job; documents call these. The context's status moves on; after a failure
/// only failures are sent. False when the message cannot be delivered: the operator has been told.
bool SendBuildingUpdated(CVNBDocumentContext&, const CExportOptions&, ERPLink::EStatusCode);
bool SendBuildingFailed(CVNBDocumentContext&);
