#include "builder/framework/PropletSchemaElement.h"

#include <algorithm>
#include <cmath>

#include "foundation/base/FileSystem.h"

namespace vns {

KvPropletSchemaElement::KvPropletSchemaElement(QStringView key, QString caption, QString description)
    : key_(key.toString()), caption_(std::move(caption)), description_(std::move(description)) {}

KvPropletSchemaElement::KvPropletSchemaElement(const KvPropletSchemaElement& other)
    : key_(other.key_),
      caption_(other.caption_),
      description_(other.description_),
      customMembers_(other.customMembers_) {}

QString KvPropletSchemaElement::GetFullKey() const { return parent_ ? parent_->GetFullKey() + '.' + key_ : key_; }

KvPropletSchemaElement::SCustomMember KvPropletSchemaElement::GetCustomMember(const QString& source) const {
  const auto found = customMembers_.find(source);
  return found == customMembers_.end() ? SCustomMember() : found->second;
}

void KvPropletSchemaElement::SetCustomMember(const QString& source, const SCustomMember& member) {
  customMembers_[source] = member;
}

int KvPropletSchemaElement::getLevel(int SCustomMember::* level) const {
  int highest = parent_ ? parent_->getLevel(level) : 0;
  for (const auto& [source, member] : customMembers_) {
    if (!member.isIgnored) highest = std::max(highest, member.*level);
  }
  return highest;
}

bool KvPropletSchemaElement::Equals(const KvPropletSchemaElement& other) const {
  const bool haveEqualParents =
      parent_ && other.parent_ ? parent_->KvPropletSchemaElement::Equals(*other.parent_) : parent_ == other.parent_;
  return haveEqualParents && key_ == other.key_ && caption_ == other.caption_ && description_ == other.description_;
}

// Groups

KvPropletSchemaGroup::KvPropletSchemaGroup(QStringView key, QString caption, QString description,
                                           const KvPropletSchemaElements& elements)
    : KvPropletSchemaElement(key, std::move(caption), std::move(description)) {
  AddElements(elements);
}

KvPropletSchemaGroup::~KvPropletSchemaGroup() {
  for (const auto& element : elements_) element->parent_ = nullptr;  // someone may still hold it
}

void KvPropletSchemaGroup::InsertElement(std::shared_ptr<KvPropletSchemaElement> element, size_t position) {
  if (findBelow(element->key_)) throw CbException("There are two properties '" + element->key_ + "' in one group.");
  if (KvPropletSchemaGroup* const old = element->parent_) std::erase(old->elements_, element);
  element->parent_ = this;
  elements_.insert(elements_.begin() + std::min(position, elements_.size()), std::move(element));
}

void KvPropletSchemaGroup::AddElements(const KvPropletSchemaElements& elements) {
  for (const auto& element : elements) InsertElement(element, elements_.size());
}

std::shared_ptr<KvPropletSchemaElement> KvPropletSchemaGroup::FindElement(QStringView fullKey) const {
  const QString prefix = GetFullKey() + '.';
  return fullKey.startsWith(prefix) ? findBelow(fullKey.mid(prefix.size())) : nullptr;
}

/// The path is the rest of the full key below this group. Keys may hold dots themselves.
std::shared_ptr<KvPropletSchemaElement> KvPropletSchemaGroup::findBelow(QStringView path) const {
  for (const auto& element : elements_) {
    const QString& key = element->key_;
    if (!path.startsWith(key)) continue;
    if (path.size() == key.size()) return element;
    const auto* const group = dynamic_cast<const KvPropletSchemaGroup*>(element.get());
    if (group && path[key.size()] == '.') {
      if (auto found = group->findBelow(path.mid(key.size() + 1))) return found;
    }
  }
  return nullptr;
}

KvPropletSchemaGroup::KvPropletSchemaGroup(const KvPropletSchemaGroup& other) : KvPropletSchemaElement(other) {
  for (const auto& element : other.elements_) {
    elements_.push_back(element->Clone());
    elements_.back()->parent_ = this;
  }
}

bool KvPropletSchemaGroup::Equals(const KvPropletSchemaElement& other) const {
  return KvPropletSchemaElement::Equals(other) && dynamic_cast<const KvPropletSchemaGroup*>(&other);
}

void KvPropletSchemaGroup::WriteDefault(KvPropletData& data) const {
  for (const auto& element : elements_) element->WriteDefault(data);
}

bool KvPropletSchemaGroup::Validate(const KvPropletData& data, QStringList* invalidKeys) const {
  bool isValid = true;
  for (const auto& element : elements_) isValid &= element->Validate(data, invalidKeys);
  return isValid;
}

bool KvPropletSchemaGroup::Repair(KvPropletData& data) const {
  bool wasGood = true;
  for (const auto& element : elements_) wasGood &= element->Repair(data);
  return wasGood;
}

void KvPropletSchemaGroup::Convert(const KvPropletData& source, KvPropletData& target) const {
  for (const auto& element : elements_) element->Convert(source, target);
}

void KvPropletSchemaGroup::WriteAttributes(KvPropletData& data) const {
  for (const auto& element : elements_) element->WriteAttributes(data);
}

void KvPropletSchemaGroup::ReadAttributes(const KvPropletData& data) {
  for (const auto& element : elements_) element->ReadAttributes(data);
}

// Values

namespace {

/// Null when the value is missing, of another type or not finite.
template <class T>
const T* FindUsable(const KvPropletData& data, QStringView key) {
  const T* const value = data.Find<T>(key);
  if constexpr (std::is_floating_point_v<T>) {
    if (value && !std::isfinite(*value)) return nullptr;
  }
  return value;
}

}  // namespace

template <class T>
void KvPropletSchemaValue<T>::WriteDefault(KvPropletData& data) const {
  data.SetValue(GetFullKey(), default_);
}

template <class T>
bool KvPropletSchemaValue<T>::Validate(const KvPropletData& data, QStringList* invalidKeys) const {
  const QString key = GetFullKey();
  const T* const value = FindUsable<T>(data, key);
  if (value && isGood(*value)) return true;
  if (invalidKeys) invalidKeys->append(key);
  return false;
}

template <class T>
bool KvPropletSchemaValue<T>::Repair(KvPropletData& data) const {
  const QString key = GetFullKey();
  const T* const stored = FindUsable<T>(data, key);
  T value = stored ? *stored : default_;
  const bool wasGood = stored && repairValue(value);
  if (!wasGood) data.SetValue(key, value);
  return wasGood;
}

template <class T>
void KvPropletSchemaValue<T>::Convert(const KvPropletData& source, KvPropletData& target) const {
  const QString key = GetFullKey();
  const T* const stored = FindUsable<T>(source, key);
  T value = stored ? *stored : default_;
  if (stored) repairValue(value);
  target.SetValue(key, value);
}

template class KvPropletSchemaValue<bool>;
template class KvPropletSchemaValue<int32_t>;
template class KvPropletSchemaValue<uint32_t>;
template class KvPropletSchemaValue<float>;
template class KvPropletSchemaValue<QString>;

template <class T>
KvPropletSchemaNumber<T>::KvPropletSchemaNumber(QStringView key, QString caption, QString description, T defaultValue,
                                                T increment, T minimum, T maximum, QString unit)
    : KvPropletSchemaValue<T>(key, std::move(caption), std::move(description),
                              std::max(std::min(defaultValue, maximum), minimum)),
      increment_(increment),
      minimum_(minimum),
      maximum_(maximum),
      unit_(std::move(unit)) {}

template <class T>
bool KvPropletSchemaNumber<T>::isGood(const T& value) const {
  return minimum_ <= value && value <= maximum_;
}

template <class T>
bool KvPropletSchemaNumber<T>::repairValue(T& value) const {
  const bool wasGood = isGood(value);
  if (!wasGood) value = value < minimum_ ? minimum_ : maximum_;
  return wasGood;
}

template <class T>
void KvPropletSchemaNumber<T>::WriteAttributes(KvPropletData& data) const {
  const QString key = this->GetFullKey();
  data.SetValue(key + ".Min", minimum_);
  data.SetValue(key + ".Max", maximum_);
  data.SetValue(key + ".Increment", increment_);
}

template <class T>
void KvPropletSchemaNumber<T>::ReadAttributes(const KvPropletData& data) {
  const QString key = this->GetFullKey();
  if (const T* const minimum = FindUsable<T>(data, key + ".Min")) minimum_ = *minimum;
  if (const T* const maximum = FindUsable<T>(data, key + ".Max")) maximum_ = *maximum;
  if (const T* const increment = FindUsable<T>(data, key + ".Increment")) increment_ = *increment;
}

template class KvPropletSchemaNumber<int32_t>;
template class KvPropletSchemaNumber<float>;

KvPropletSchemaFloat::KvPropletSchemaFloat(QStringView key, QString caption, QString description, float defaultValue,
                                           float increment, float minimum, float maximum, int decimals, QString unit)
    : KvPropletSchemaNumber(key, std::move(caption), std::move(description), defaultValue, increment, minimum, maximum,
                            std::move(unit)),
      decimals_(decimals) {}

KvPropletSchemaString::KvPropletSchemaString(QStringView key, QString caption, QString description,
                                             QString defaultValue, bool isMultiLine)
    : KvPropletSchemaValue(key, std::move(caption), std::move(description), std::move(defaultValue)),
      isMultiLine_(isMultiLine) {}

// Files

KvPropletSchemaFile::KvPropletSchemaFile(QStringView key, QString caption, QString description, QString defaultValue,
                                         bool canBeEmpty, const QString& filters, size_t defaultFilter)
    : KvPropletSchemaValue(key, std::move(caption), std::move(description), std::move(defaultValue)),
      canBeEmpty_(canBeEmpty),
      defaultFilter_(defaultFilter) {
  const QStringList tokens = filters.split(',', Qt::SkipEmptyParts);
  for (qsizetype i = 0; i < tokens.size(); i += 2) {
    SFilter& filter = filters_.emplace_back(SFilter{tokens[i].trimmed(), {}});
    for (const QString& extension : tokens.value(i + 1).split(';', Qt::SkipEmptyParts)) {
      filter.extensions.append(extension.trimmed());
    }
  }
  if (defaultFilter_ >= filters_.size()) throw CbException("A file property needs its default filter.");
  if (!canBeEmpty_ && GetDefault().isEmpty()) throw CbException("A file property needs a default path.");
}

bool KvPropletSchemaFile::isGood(const QString& path) const {
  if (path.isEmpty()) return canBeEmpty_;
  const QString extension = KvFileSystem::SplitPath(KvFileSystem::FromForeign(path)).extension;
  return std::ranges::any_of(filters_, [&](const SFilter& filter) {
    return filter.extensions.contains("*") || filter.extensions.contains(extension, Qt::CaseInsensitive);
  });
}

bool KvPropletSchemaFile::repairValue(QString& path) const {
  if (isGood(path)) return true;
  if (path.isEmpty()) {
    path = GetDefault();
  } else {
    const auto [folder, title, extension] = KvFileSystem::SplitPath(KvFileSystem::FromForeign(path));
    path = folder + title + '.' + filters_[defaultFilter_].extensions.value(0);
  }
  return false;
}

// Choices

KvPropletSchemaMultiString::KvPropletSchemaMultiString(QStringView key, QString caption, QString description,
                                                       const QString& defaultValue, std::vector<SOption> options)
    : KvPropletSchemaValue(key, std::move(caption), std::move(description), defaultValue),
      options_(std::move(options)) {
  if (options_.empty()) throw CbException("A choice needs options.");
  if (!isGood(defaultValue)) setDefault(options_.front().value);
}

bool KvPropletSchemaMultiString::HasOption(QStringView value) const {
  return std::ranges::any_of(options_, [&](const SOption& option) { return option.value == value; });
}

const KvPropletSchemaMultiString::SOption& KvPropletSchemaMultiString::FindOption(QStringView value) const {
  const auto found = std::ranges::find_if(options_, [&](const SOption& option) { return option.value == value; });
  if (found == options_.end()) throw CbException("'" + value.toString() + "' is no option of '" + GetFullKey() + "'.");
  return *found;
}

bool KvPropletSchemaMultiString::isGood(const QString& value) const {
  return HasOption(value) && IsOptionEnabled(value);
}

bool KvPropletSchemaMultiString::repairValue(QString& value) const {
  const bool wasGood = isGood(value);
  if (!wasGood) value = GetDefault();
  return wasGood;
}

void KvPropletSchemaMultiString::WriteAttributes(KvPropletData& data) const {
  const QString key = GetFullKey() + ".Options.";
  for (const SOption& option : options_) data.SetValue(key + option.value, option.isEnabled);
}

void KvPropletSchemaMultiString::ReadAttributes(const KvPropletData& data) {
  const QString key = GetFullKey() + ".Options.";
  for (SOption& option : options_) {
    if (const bool* const isEnabled = data.Find<bool>(key + option.value)) option.isEnabled = *isEnabled;
  }
}

KvPropletSchemaCallbackString::KvPropletSchemaCallbackString(QStringView key, QString caption, QString description,
                                                             QString defaultValue, ListProvider listProvider,
                                                             Validator validator)
    : KvPropletSchemaValue(key, std::move(caption), std::move(description), std::move(defaultValue)),
      listProvider_(std::move(listProvider)),
      validator_(std::move(validator)) {}

}  // namespace vns
