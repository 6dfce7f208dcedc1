#pragma once

#include "builder/schemas/SettingsSchema.h"

namespace VNB::LocalSettings {
inline constexpr QStringView GroupKey = u"VNB.LocalSettings";

namespace Help {
inline constexpr QStringView GroupKey = u"VNB.LocalSettings.Help";
inline constexpr CPropletKey<QString> Language{u"VNB.LocalSettings.Help.Language"};
namespace LanguageOptions {
inline constexpr QLatin1String English("VNB.LocalSettings.Help.Language.English"),
    Deutsch("VNB.LocalSettings.Help.Language.Deutsch");
}
}  // namespace Help

namespace InputSupport {
inline constexpr QStringView GroupKey = u"VNB.LocalSettings.InputSupport";
inline constexpr CPropletKey<bool> SpaceballEnabled{u"VNB.LocalSettings.InputSupport.SpaceballEnabled"};
inline constexpr CPropletKey<float> SpaceballScalingFactor{u"VNB.LocalSettings.InputSupport.SpaceballScalingFactor"};
}  // namespace InputSupport

namespace LastUsedValues {
inline constexpr QStringView GroupKey = u"VNB.LocalSettings.LastUsedValues";
inline constexpr CPropletKey<bool> SaveDocumentAfterExport{u"VNB.LocalSettings.LastUsedValues.SaveDocumentAfterExport"};
inline constexpr CPropletKey<bool> CloseDocumentAfterExport{
    u"VNB.LocalSettings.LastUsedValues.CloseDocumentAfterExport"};
}  // namespace LastUsedValues
}  // namespace VNB::LocalSettings

/// What belongs to one user on one computer, not to the shared preferences.
class CLocalSettingsSchema : public CSettingsSchema {
 public:
  CLocalSettingsSchema();
  void UpdateCustomMembers(const KvPropletData& data) override;

 protected:
  void upgrade(uint32_t version, KvPropletData& data) const override;
};
