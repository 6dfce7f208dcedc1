#pragma once

#include <QStringList>
#include <cstddef>
#include <iterator>
#include <memory>
#include <utility>
#include <vector>

#include "builder/framework/StateHash.h"

namespace ReactiveState {

class CStateClass;

/// A node of the tree that holds all data of the program.
///
/// Writing to a node marks it and everything above it invalid. The update cycle then hashes the invalid nodes anew;
/// those whose hash is another one report `IsChanged` until the cycle ends. Reading marks nothing.
/// Nodes belong to the thread of the user interface, or to a worker while that thread waits for it.
class CStateCore {
 public:
  CStateCore(const CStateCore&) = delete;  // see `Clone`
  virtual ~CStateCore() = default;

  int GetId() const { return id_; }  // never used twice in a process
  bool IsChanged() const { return changed_; }
  bool IsInvalid() const { return invalid_; }
  const CStateHash& GetStoredHash() const { return hash_; }

  /// The hash of the present content. Stores nothing, and costs nothing while the node is valid.
  CStateHash ComputeHash() const { return invalid_ ? hashContent() : hash_; }
  /// Brings the node and what is below it up to date, derived members included.
  void BringUpToDate();
  /// Does that, and returns the hash.
  const CStateHash& GetHash();
  void Invalidate();
  void ClearChanged();

  /// The tree below this node, a line each: id, whether it is invalid or changed.
  QString Dump(const QString& indent = {}) const;

 protected:
  explicit CStateCore(CStateClass* owner = nullptr);
  CStateCore& operator=(const CStateCore&);  // for classes that copy the content: marks the node

  void Attach(CStateCore& child);  // for containers
  static void detach(CStateCore& child) { child.parent_ = nullptr; }

  virtual CStateHash hashContent() const = 0;
  virtual void updateContent() {}
  virtual void clearContent() {}
  virtual void dumpContent(QString&, const QString& /*indent*/) const {}

 private:
  friend class CStateClass;
  void storeHash();

  CStateCore* parent_ = nullptr;
  CStateCore* nextMember_ = nullptr;  // of the same class, in order of declaration
  CStateHash hash_;
  int id_;
  bool invalid_ = true;
  bool changed_ = false;
  bool hashed_ = false;  // since the last `ClearChanged`: only there can changed nodes be
};

/// Base of everything that consists of named members. It reads like a plain struct:
///
///     class CLayer : public CStateClass {
///      public:
///       using CStateClass::CStateClass;
///
///       CStateAtom<QUuid> UUID{this, QUuid::createUuid()};
///       CStateAtom<QString> Name{this, "Untitled"};
///       CStateArray<CModel> Models{this};
///     };
///
/// `this` makes a member part of its class. `=` copies the content into an existing object, `Clone` makes a new one.
class CStateClass : public CStateCore {
 public:
  CStateClass() = default;
  explicit CStateClass(CStateClass* owner) : CStateCore(owner) {}

 protected:
  CStateClass& operator=(const CStateClass& other) {
    CStateCore::operator=(other);
    return *this;
  }

  /// Recomputes members that follow from others. Runs while the class is being hashed, when its members are up to date
  /// and tell by `IsChanged` what is new. Returns whether it wrote anything.
  virtual bool UpdateDerived() { return false; }

  CStateHash hashContent() const override;
  void updateContent() override;
  void clearContent() override;
  void dumpContent(QString& out, const QString& indent) const override;

 private:
  friend class CStateCore;
  void hashMembers();

  CStateCore* firstMember_ = nullptr;
  CStateCore* lastMember_ = nullptr;
};

/// A new object with the same content, ids of one's own included; part of no tree yet.
template <class T>
std::unique_ptr<T> Clone(const T& source) {
  auto copy = std::make_unique<T>();
  *copy = source;
  return copy;
}

/// A value. It reads like the value itself; it is written with `=` or through `Modify`.
template <class T>
class CStateAtom : public CStateCore {
 public:
  explicit CStateAtom(CStateClass* owner, T value = T()) : CStateCore(owner), value_(std::move(value)) {}

  CStateAtom& operator=(const CStateAtom& other) {
    CStateCore::operator=(other);
    value_ = other.value_;
    return *this;
  }
  CStateAtom& operator=(T value) {
    Modify() = std::move(value);
    return *this;
  }
  /// For one change: the reference is not to be kept, later writing through it would go unseen.
  T& Modify() {
    Invalidate();
    return value_;
  }

  const T& Get() const { return value_; }
  operator const T&() const { return value_; }
  const T* operator->() const { return &value_; }

  bool operator==(const CStateAtom& other) const { return value_ == other.value_; }
  template <class U>
    requires(!std::is_base_of_v<CStateCore, U>)
  bool operator==(const U& value) const {
    return value_ == value;
  }

 protected:
  CStateHash hashContent() const override { return HashValue(value_); }

 private:
  T value_;
};

/// Calls its subscribers in the next update cycle each time it has been fired.
class CStateTrigger : public CStateAtom<unsigned> {
 public:
  using CStateAtom::CStateAtom;
  void Fire() { ++Modify(); }
};

/// What all arrays share, whatever their elements.
class CStateArrayCore : public CStateCore {
 public:
  size_t size() const { return elements_.size(); }
  bool empty() const { return elements_.empty(); }
  void Clear();
  void Remove(size_t index);
  void Move(size_t from, size_t to);  // the elements between make room

 protected:
  using Element = std::unique_ptr<CStateClass>;

  using CStateCore::CStateCore;
  CStateClass& InsertElement(size_t index, Element element);
  Element takeElement(size_t index);

  CStateHash hashContent() const override;
  void updateContent() override;
  void clearContent() override;
  void dumpContent(QString& out, const QString& indent) const override;

  std::vector<Element> elements_;
};

template <class T>
class CStateArrayIterator {
 public:
  using iterator_category = std::forward_iterator_tag;
  using value_type = T;
  using difference_type = std::ptrdiff_t;
  using pointer = T*;
  using reference = T&;

  CStateArrayIterator() = default;
  explicit CStateArrayIterator(const std::unique_ptr<CStateClass>* position) : position_(position) {}

  T& operator*() const { return static_cast<T&>(**position_); }
  T* operator->() const { return &**this; }
  CStateArrayIterator& operator++() {
    ++position_;
    return *this;
  }
  CStateArrayIterator operator++(int) { return CStateArrayIterator(position_++); }
  bool operator==(const CStateArrayIterator&) const = default;

 private:
  const std::unique_ptr<CStateClass>* position_ = nullptr;
};

/// An ordered list of state classes that it owns. Elements keep their address until they are removed.
template <class T>
class CStateArray : public CStateArrayCore {
 public:
  using iterator = CStateArrayIterator<T>;
  using const_iterator = CStateArrayIterator<const T>;

  explicit CStateArray(CStateClass* owner) : CStateArrayCore(owner) {}

  /// Elements that both have are kept and take over the content; so their addresses last.
  CStateArray& operator=(const CStateArray& other) {
    if (this == &other) return *this;
    CStateCore::operator=(other);
    while (size() > other.size()) Remove(size() - 1);
    for (size_t i = 0; i < other.size(); ++i) (i < size() ? (*this)[i] : Append()) = other[i];
    return *this;
  }

  T& operator[](size_t index) { return static_cast<T&>(*elements_[index]); }
  const T& operator[](size_t index) const { return static_cast<const T&>(*elements_[index]); }
  iterator begin() { return iterator(elements_.data()); }
  iterator end() { return iterator(elements_.data() + size()); }
  const_iterator begin() const { return const_iterator(elements_.data()); }
  const_iterator end() const { return const_iterator(elements_.data() + size()); }

  /// The first element whose member has this value, as in `Platforms.Find(&CPlatform::UUID, uuid)`, or null.
  template <class Member, class Value>
  T* Find(Member T::* member, const Value& value) {
    return const_cast<T*>(std::as_const(*this).Find(member, value));
  }
  template <class Member, class Value>
  const T* Find(Member T::* member, const Value& value) const {
    for (const T& element : *this) {
      if (element.*member == value) return &element;
    }
    return nullptr;
  }
  /// `size()` when it is no element.
  size_t GetIndex(const T* element) const {
    size_t index = 0;
    while (index < size() && elements_[index].get() != element) ++index;
    return index;
  }

  /// What lists and boxes offer.
  QStringList GetNames() const {
    QStringList names;
    for (const T& element : *this) names << element.Name;
    return names;
  }

  T& Append(std::unique_ptr<T> element = std::make_unique<T>()) { return Insert(size(), std::move(element)); }
  /// Behind the end counts as the end.
  T& Insert(size_t index, std::unique_ptr<T> element = std::make_unique<T>()) {
    return static_cast<T&>(InsertElement(index, std::move(element)));
  }
  std::unique_ptr<T> Take(size_t index) { return std::unique_ptr<T>(static_cast<T*>(takeElement(index).release())); }
};

}  // namespace ReactiveState

using ReactiveState::CStateArray;
using ReactiveState::CStateAtom;
using ReactiveState::CStateClass;
using ReactiveState::CStateCore;
using ReactiveState::CStateTrigger;
