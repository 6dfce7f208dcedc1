#pragma once

#include "builder/framework/PropletSchema.h"

/// An element and where it belongs. `SchemaFactories.h` makes them.
struct SSchemaRow {
  QStringView key;
  std::shared_ptr<KvPropletSchemaElement> element;
};

/// Base of all schemas of this program. It brings stored data of older versions up to the present one.
///
/// The keys of each schema stand beside it, and are written in the program as they read:
/// "VNB.LayerProperties.Label.Type" is `VNB::LayerProperties::Label::Type`, its options are
/// `VNB::LayerProperties::Label::TypeOptions`, and `GroupKey` is the key of the group it stands in.
class CSettingsSchema : public KvPropletSchema {
 public:
  uint32_t GetVersion() const final { return version_; }
  /// Data without a version are of version 1. Newer ones and version 0 throw `CbExceptionWrongFileVersion`.
  void Convert(const KvPropletData& source, KvPropletData& target) const final;

 protected:
  /// A group comes before its elements.
  CSettingsSchema(uint32_t version, QStringView rootKey, const char* caption, const char* description,
                  std::initializer_list<SSchemaRow> rows);

  /// Moves what an older version stored to where it stands now. `version` is the stored one.
  virtual void upgrade(uint32_t /*version*/, KvPropletData&) const {}

 private:
  uint32_t version_;
};
