#include "builder/framework/StateClass.h"

#include <algorithm>
#include <atomic>

#include "builder/framework/TypeName.h"

namespace ReactiveState {

namespace {
int NextId() {
  static std::atomic<int> last = 0;
  return ++last;
}
}  // namespace

// An invalid node has invalid nodes above it only, so marking may end at the first one that is invalid already.

CStateCore::CStateCore(CStateClass* owner) : parent_(owner), id_(NextId()) {
  if (!owner) return;
  (owner->lastMember_ ? owner->lastMember_->nextMember_ : owner->firstMember_) = this;
  owner->lastMember_ = this;
}

CStateCore& CStateCore::operator=(const CStateCore&) {
  if (invalid_ && hash_ == CStateHash()) changed_ = true;  // a copy counts as changed from the start
  Invalidate();
  return *this;
}

void CStateCore::Invalidate() {
  for (CStateCore* node = this; node && !node->invalid_; node = node->parent_) node->invalid_ = true;
}

void CStateCore::Attach(CStateCore& child) {
  child.parent_ = this;
  Invalidate();
}

void CStateCore::BringUpToDate() {
  if (!invalid_) return;
  hashed_ = true;
  updateContent();
  storeHash();
}

const CStateHash& CStateCore::GetHash() {
  BringUpToDate();
  return hash_;
}

void CStateCore::storeHash() {
  const CStateHash hash = hashContent();
  if (hash != hash_) {
    hash_ = hash;
    changed_ = true;
  }
  invalid_ = false;
}

void CStateCore::ClearChanged() {
  if (!hashed_ && !changed_) return;
  hashed_ = changed_ = false;
  clearContent();
}

QString CStateCore::Dump(const QString& indent) const {
  QString out = indent + QString::number(id_) + (invalid_ ? " [INVALID]" : "") + (changed_ ? " [CHANGED]" : "") + "\n";
  dumpContent(out, indent);
  return out;
}

CStateHash CStateClass::hashContent() const {
  CStateHash hash;
  for (const CStateCore* member = firstMember_; member; member = member->nextMember_) {
    hash.Combine(member->ComputeHash());
  }
  return hash;
}

void CStateClass::hashMembers() {
  for (CStateCore* member = firstMember_; member; member = member->nextMember_) member->BringUpToDate();
}

void CStateClass::updateContent() {
  hashMembers();
  try {
    if (UpdateDerived()) hashMembers();
  } catch (...) {
    // Valid all the same, or the same failure would come back in every cycle.
    hashMembers();
    storeHash();
    throw;
  }
}

void CStateClass::clearContent() {
  for (CStateCore* member = firstMember_; member; member = member->nextMember_) member->ClearChanged();
}

void CStateClass::dumpContent(QString& out, const QString& indent) const {
  for (const CStateCore* member = firstMember_; member; member = member->nextMember_) {
    out += member->Dump(indent + "\t" + GetTypeName(typeid(*member)) + ":\t");
  }
}

CStateClass& CStateArrayCore::InsertElement(size_t index, Element element) {
  index = std::min(index, elements_.size());
  CStateClass& inserted = **elements_.insert(elements_.begin() + index, std::move(element));
  Attach(inserted);
  return inserted;
}

CStateArrayCore::Element CStateArrayCore::takeElement(size_t index) {
  Element element = std::move(elements_.at(index));
  elements_.erase(elements_.begin() + index);
  detach(*element);
  Invalidate();
  return element;
}

void CStateArrayCore::Clear() {
  elements_.clear();
  Invalidate();
}

void CStateArrayCore::Remove(size_t index) { takeElement(index); }

void CStateArrayCore::Move(size_t from, size_t to) { InsertElement(to, takeElement(from)); }

CStateHash CStateArrayCore::hashContent() const {
  CStateHash hash;
  for (const Element& element : elements_) hash.Combine(element->ComputeHash());
  return hash;
}

void CStateArrayCore::updateContent() {
  for (const Element& element : elements_) element->BringUpToDate();
}

void CStateArrayCore::clearContent() {
  for (const Element& element : elements_) element->ClearChanged();
}

void CStateArrayCore::dumpContent(QString& out, const QString& indent) const {
  for (size_t i = 0; i < elements_.size(); ++i) {
    out += elements_[i]->Dump(indent + "\t" + QString::number(i) + ":\t");
  }
}

}  // namespace ReactiveState
