#pragma once

#include "builder/schemas/SettingsSchema.h"

namespace VNB::FileAndDirectorySettings {
inline constexpr QStringView GroupKey = u"VNB.FileAndDirectorySettings";

namespace Baseplates {
inline constexpr QStringView GroupKey = u"VNB.FileAndDirectorySettings.Baseplates";
inline constexpr CPropletKey<QString> Location{u"VNB.FileAndDirectorySettings.Baseplates.Location"};
}  // namespace Baseplates

namespace ReferenceBlocks {
inline constexpr QStringView GroupKey = u"VNB.FileAndDirectorySettings.ReferenceBlocks";
inline constexpr CPropletKey<QString> Location{u"VNB.FileAndDirectorySettings.ReferenceBlocks.Location"};
}  // namespace ReferenceBlocks

namespace Documents {
inline constexpr QStringView GroupKey = u"VNB.FileAndDirectorySettings.Documents";
inline constexpr CPropletKey<QString> Location{u"VNB.FileAndDirectorySettings.Documents.Location"};
inline constexpr CPropletKey<QString> FileTitlePattern{u"VNB.FileAndDirectorySettings.Documents.FileTitlePattern"};
}  // namespace Documents

namespace Platforms {
inline constexpr QStringView GroupKey = u"VNB.FileAndDirectorySettings.Platforms";
inline constexpr CPropletKey<QString> Location{u"VNB.FileAndDirectorySettings.Platforms.Location"};
inline constexpr CPropletKey<QString> FileTitlePattern{u"VNB.FileAndDirectorySettings.Platforms.FileTitlePattern"};
}  // namespace Platforms

namespace SeparateComponents {
inline constexpr QStringView GroupKey = u"VNB.FileAndDirectorySettings.SeparateComponents";
inline constexpr CPropletKey<bool> UseLocationOfPlatforms{
    u"VNB.FileAndDirectorySettings.SeparateComponents.UseLocationOfPlatforms"};
inline constexpr CPropletKey<QString> Location{u"VNB.FileAndDirectorySettings.SeparateComponents.Location"};
inline constexpr CPropletKey<QString> FileTitlePattern{
    u"VNB.FileAndDirectorySettings.SeparateComponents.FileTitlePattern"};
}  // namespace SeparateComponents

namespace MovedModels {
inline constexpr QStringView GroupKey = u"VNB.FileAndDirectorySettings.MovedModels";
inline constexpr CPropletKey<bool> UseFolderAtLocationOfPlatforms{
    u"VNB.FileAndDirectorySettings.MovedModels.UseFolderAtLocationOfPlatforms"};
inline constexpr CPropletKey<QString> Location{u"VNB.FileAndDirectorySettings.MovedModels.Location"};
}  // namespace MovedModels

namespace ReportCSVs {
inline constexpr QStringView GroupKey = u"VNB.FileAndDirectorySettings.ReportCSVs";
inline constexpr CPropletKey<bool> UseLocationOfPlatforms{
    u"VNB.FileAndDirectorySettings.ReportCSVs.UseLocationOfPlatforms"};
inline constexpr CPropletKey<QString> Location{u"VNB.FileAndDirectorySettings.ReportCSVs.Location"};
inline constexpr CPropletKey<QString> FileTitlePattern{u"VNB.FileAndDirectorySettings.ReportCSVs.FileTitlePattern"};
}  // namespace ReportCSVs

namespace ReportPDFs {
inline constexpr QStringView GroupKey = u"VNB.FileAndDirectorySettings.ReportPDFs";
inline constexpr CPropletKey<bool> UseLocationOfPlatforms{
    u"VNB.FileAndDirectorySettings.ReportPDFs.UseLocationOfPlatforms"};
inline constexpr CPropletKey<QString> Location{u"VNB.FileAndDirectorySettings.ReportPDFs.Location"};
inline constexpr CPropletKey<QString> FileTitlePattern{u"VNB.FileAndDirectorySettings.ReportPDFs.FileTitlePattern"};

namespace Content {
inline constexpr QStringView GroupKey = u"VNB.FileAndDirectorySettings.ReportPDFs.Content";
inline constexpr CPropletKey<QString> LogoFile{u"VNB.FileAndDirectorySettings.ReportPDFs.Content.LogoFile"};
inline constexpr CPropletKey<QString> PlatformBarcodePattern{
    u"VNB.FileAndDirectorySettings.ReportPDFs.Content.PlatformBarcodePattern"};
inline constexpr CPropletKey<QString> ModelTitlePattern{
    u"VNB.FileAndDirectorySettings.ReportPDFs.Content.ModelTitlePattern"};
inline constexpr CPropletKey<QString> ModelDescriptionPattern{
    u"VNB.FileAndDirectorySettings.ReportPDFs.Content.ModelDescriptionPattern"};
inline constexpr CPropletKey<QString> ModelBarcodePattern{
    u"VNB.FileAndDirectorySettings.ReportPDFs.Content.ModelBarcodePattern"};
inline constexpr CPropletKey<QString> ModelSortingPattern{
    u"VNB.FileAndDirectorySettings.ReportPDFs.Content.ModelSortingPattern"};
}  // namespace Content
}  // namespace ReportPDFs
}  // namespace VNB::FileAndDirectorySettings

/// Where files are found and written, how they are named, and what the PDF report shows.
class CFileAndDirectorySettingsSchema : public CSettingsSchema {
 public:
  CFileAndDirectorySettingsSchema();
  void UpdateCustomMembers(const KvPropletData& data) override;

 protected:
  void upgrade(uint32_t version, KvPropletData& data) const override;
};
