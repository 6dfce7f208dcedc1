#pragma once

#include "builder/framework/PropletSchemaElement.h"

namespace vns {

/// Describes a set of properties: its elements as a tree, and its version. Data carry the version of the schema that
/// they agree with under `c_versionKey`.
class KvPropletSchema {
 public:
  static constexpr CPropletKey<uint32_t> c_versionKey{u"VNS.SchemaVersion"};

  KvPropletSchema(QStringView rootKey, QString caption, QString description, const KvPropletSchemaElements& elements);
  KvPropletSchema(const KvPropletSchema& other);  // with elements of its own
  KvPropletSchema& operator=(const KvPropletSchema&) = delete;
  virtual ~KvPropletSchema() = default;

  virtual uint32_t GetVersion() const = 0;
  /// 0 when the data carry none.
  static uint32_t GetStoredVersion(const KvPropletData& data);

  void WriteDefaults(KvPropletData& data) const;
  /// True when all values are good and the version is the present one. Adds the keys of bad values to the list.
  bool Validate(const KvPropletData& data, QStringList* invalidKeys = nullptr) const;
  /// Makes all values good. True when there was nothing to do.
  bool Repair(KvPropletData& data) const;
  /// Writes a good value for every element into the target, if possible that of the source. Data of a newer schema
  /// throw `CbExceptionWrongFileVersion` and leave the target alone.
  virtual void Convert(const KvPropletData& source, KvPropletData& target) const;
  void WriteAttributes(KvPropletData& data) const;
  void ReadAttributes(const KvPropletData& data);  // throws as `Convert` does

  /// Disables or hides the elements that make no difference with these values.
  virtual void UpdateCustomMembers(const KvPropletData&) {}

  const std::shared_ptr<KvPropletSchemaGroup>& GetRoot() const { return root_; }
  /// The root counts too. Null for an unknown key.
  std::shared_ptr<KvPropletSchemaElement> FindElement(QStringView fullKey) const;
  /// All elements below the root, groups before what they hold.
  KvPropletSchemaElements GetElements() const;

 protected:
  /// For `UpdateCustomMembers`; unknown keys do nothing.
  void SetMemberEnabled(QStringView fullKey, bool isEnabled) { setVisibilityLevel(fullKey, isEnabled ? 0 : 1); }
  void SetMemberVisible(QStringView fullKey, bool isVisible) { setVisibilityLevel(fullKey, isVisible ? 0 : 2); }

 private:
  void refuseNewer(const KvPropletData& data) const;
  void setVisibilityLevel(QStringView fullKey, int level);

  std::shared_ptr<KvPropletSchemaGroup> root_;
};

}  // namespace vns

using vns::KvPropletSchema;
