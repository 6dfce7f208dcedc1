#include "builder/framework/StateProplets.h"

#include <algorithm>

namespace ReactiveState {

CStatePropletsCore& CStatePropletsCore::operator=(const CStatePropletsCore& other) {
  CStateCore::operator=(other);
  data_ = other.data_;
  return *this;
}

bool CStatePropletsCore::IsChanged(QStringView key) const {
  const auto found = keys_.find(key);
  return found != keys_.end() && found->second.isChanged;
}

bool CStatePropletsCore::IsChanged(std::initializer_list<QStringView> keys) const {
  return std::ranges::any_of(keys, [this](QStringView key) { return IsChanged(key); });
}

void CStatePropletsCore::SetValues(const vns::KvPropletData& values) {
  for (const auto& [key, value] : values) {
    const auto element = schema_->FindElement(key);
    if (!element) continue;
    vns::KvPropletData single;
    single.SetValue(key, value);
    element->Repair(single);
    data_.SetValue(key, single.GetVariant(key));
  }
  Invalidate();
}

CStateHash CStatePropletsCore::hashContent() const { return HashValue(data_); }

void CStatePropletsCore::updateContent() {
  bool isAnyChanged = std::erase_if(keys_, [this](const auto& key) { return !data_.HasValue(key.first); }) > 0;
  for (const auto& [key, value] : data_) {
    SKey& known = keys_[key];
    const CStateHash hash = HashValue(value);
    if (hash == known.hash) continue;
    known = {hash, true};
    isAnyChanged = true;
  }
  if (isAnyChanged) schema_->UpdateCustomMembers(data_);
}

void CStatePropletsCore::clearContent() {
  for (auto& entry : keys_) entry.second.isChanged = false;
}

void CStatePropletsCore::dumpContent(QString& out, const QString& indent) const {
  for (const auto& [key, state] : keys_) out += indent + "\t" + key + (state.isChanged ? " [CHANGED]\n" : "\n");
}

}  // namespace ReactiveState
