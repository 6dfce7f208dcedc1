#pragma once

#include "builder/schemas/SettingsSchema.h"

namespace VNB::ERPLinkSettings {
inline constexpr QStringView GroupKey = u"VNB.ERPLinkSettings";

namespace MessageHandling {
inline constexpr QStringView GroupKey = u"VNB.ERPLinkSettings.MessageHandling";

namespace IncomingMessages {
inline constexpr QStringView GroupKey = u"VNB.ERPLinkSettings.MessageHandling.IncomingMessages";
inline constexpr CPropletKey<QString> Location{u"VNB.ERPLinkSettings.MessageHandling.IncomingMessages.Location"};
inline constexpr CPropletKey<QString> FileTitlePattern{
    u"VNB.ERPLinkSettings.MessageHandling.IncomingMessages.FileTitlePattern"};
inline constexpr CPropletKey<bool> DeleteAfterProcessing{
    u"VNB.ERPLinkSettings.MessageHandling.IncomingMessages.DeleteAfterProcessing"};
}  // namespace IncomingMessages
}  // namespace MessageHandling
}  // namespace VNB::ERPLinkSettings

/// Where messages of the ERP system arrive, and what becomes of them.
class CERPLinkSettingsSchema : public CSettingsSchema {
 public:
  CERPLinkSettingsSchema();
};
