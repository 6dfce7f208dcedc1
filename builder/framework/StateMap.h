#pragma once

#include <map>

#include "builder/framework/StateClass.h"
#include "foundation/base/Text.h"

namespace ReactiveState {

/// State classes by key, which it owns. They keep their address until they are removed.
template <class K, class V>
class CStateMap : public CStateCore {
 public:
  explicit CStateMap(CStateClass* owner) : CStateCore(owner) {}

  /// Values whose keys both have are kept and take over the content.
  CStateMap& operator=(const CStateMap& other) {
    if (this == &other) return *this;
    CStateCore::operator=(other);
    std::erase_if(values_, [&](const auto& entry) { return !other.values_.contains(entry.first); });
    for (const auto& [key, value] : other.values_) (*this)[key] = *value;
    return *this;
  }

  size_t size() const { return values_.size(); }
  bool empty() const { return values_.empty(); }
  const std::map<K, std::unique_ptr<V>>& GetValues() const { return values_; }

  V* Find(const K& key) { return const_cast<V*>(std::as_const(*this).Find(key)); }
  const V* Find(const K& key) const {
    const auto found = values_.find(key);
    return found == values_.end() ? nullptr : found->second.get();
  }
  /// Makes a new value when there is none.
  V& operator[](const K& key) {
    std::unique_ptr<V>& value = values_[key];
    if (!value) adopt(value, std::make_unique<V>());
    return *value;
  }
  /// Replaces a value that is there.
  V& Set(const K& key, std::unique_ptr<V> value) { return adopt(values_[key], std::move(value)); }
  bool Remove(const K& key) {
    if (values_.erase(key) == 0) return false;
    Invalidate();
    return true;
  }
  void Clear() {
    values_.clear();
    Invalidate();
  }

 protected:
  CStateHash hashContent() const override {
    CStateHash hash;
    for (const auto& [key, value] : values_) hash.Combine(ReactiveState::Combine(key, *value));
    return hash;
  }
  void updateContent() override {
    for (const auto& entry : values_) entry.second->BringUpToDate();
  }
  void clearContent() override {
    for (const auto& entry : values_) entry.second->ClearChanged();
  }
  void dumpContent(QString& out, const QString& indent) const override {
    for (const auto& [key, value] : values_) out += value->Dump(indent + Text("\t%s:\t", key));
  }

 private:
  V& adopt(std::unique_ptr<V>& place, std::unique_ptr<V> value) {
    place = std::move(value);
    Attach(*place);
    return *place;
  }

  std::map<K, std::unique_ptr<V>> values_;
};

}  // namespace ReactiveState

using ReactiveState::CStateMap;
