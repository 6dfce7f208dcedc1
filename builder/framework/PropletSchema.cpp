#include "builder/framework/PropletSchema.h"

#include "foundation/base/RTTI.h"

namespace vns {
namespace {

// Known by name only: a schema is neither made nor stored through its type.
const CbRTTI c_type{"KvPropletSchema"};

}  // namespace

KvPropletSchema::KvPropletSchema(QStringView rootKey, QString caption, QString description,
                                 const KvPropletSchemaElements& elements)
    : root_(std::make_shared<KvPropletSchemaGroup>(rootKey, std::move(caption), std::move(description), elements)) {}

KvPropletSchema::KvPropletSchema(const KvPropletSchema& other)
    : root_(std::make_shared<KvPropletSchemaGroup>(*other.root_)) {}

uint32_t KvPropletSchema::GetStoredVersion(const KvPropletData& data) {
  const uint32_t* const version = data.Find<uint32_t>(c_versionKey);
  return version ? *version : 0;
}

void KvPropletSchema::WriteDefaults(KvPropletData& data) const {
  root_->WriteDefault(data);
  data.Set(c_versionKey, GetVersion());
}

bool KvPropletSchema::Validate(const KvPropletData& data, QStringList* invalidKeys) const {
  return root_->Validate(data, invalidKeys) && GetStoredVersion(data) == GetVersion();
}

bool KvPropletSchema::Repair(KvPropletData& data) const {
  const bool wereGood = root_->Repair(data);
  return !data.Set(c_versionKey, GetVersion()) && wereGood;
}

void KvPropletSchema::Convert(const KvPropletData& source, KvPropletData& target) const {
  refuseNewer(source);
  root_->Convert(source, target);
  target.Set(c_versionKey, GetVersion());
}

void KvPropletSchema::WriteAttributes(KvPropletData& data) const {
  root_->WriteAttributes(data);
  data.Set(c_versionKey, GetVersion());
}

void KvPropletSchema::ReadAttributes(const KvPropletData& data) {
  refuseNewer(data);
  root_->ReadAttributes(data);
}

void KvPropletSchema::refuseNewer(const KvPropletData& data) const {
  if (GetStoredVersion(data) > GetVersion()) {
    throw CbExceptionWrongFileVersion("The " + root_->GetCaption() + " were stored by a newer version.");
  }
}

std::shared_ptr<KvPropletSchemaElement> KvPropletSchema::FindElement(QStringView fullKey) const {
  if (fullKey == root_->GetKey()) return root_;
  return root_->FindElement(fullKey);
}

KvPropletSchemaElements KvPropletSchema::GetElements() const {
  KvPropletSchemaElements elements;
  const auto add = [&](const auto& self, const KvPropletSchemaGroup& group) -> void {
    for (const auto& element : group) {
      elements.push_back(element);
      if (const auto* const below = dynamic_cast<const KvPropletSchemaGroup*>(element.get())) self(self, *below);
    }
  };
  add(add, *root_);
  return elements;
}

void KvPropletSchema::setVisibilityLevel(QStringView fullKey, int level) {
  const QString source = "Schema";
  if (const auto element = FindElement(fullKey)) {
    KvPropletSchemaElement::SCustomMember member = element->GetCustomMember(source);
    member.visibilityLevel = level;
    element->SetCustomMember(source, member);
  }
}

}  // namespace vns
