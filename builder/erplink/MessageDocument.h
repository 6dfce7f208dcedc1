#pragma once

#include "builder/erplink/Messages.h"

/// The XML document around the messages: <erp_link version="6.0"><messages>...
namespace ERPLink {

/// Appends the document's messages in their order; after a failure only some of them.
bool ReadDocument(const pugi::xml_node& root, CMessages&, CIssueTracker&);
/// All messages must have the same version. After a failure the document is of no use.
bool WriteDocument(pugi::xml_node root, const CMessages&, CIssueTracker&);
/// Null for an unknown element.
std::shared_ptr<CMessage> CreateMessage(const QString& elementName, const SMessageContext&);

}  // namespace ERPLink
