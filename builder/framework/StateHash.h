#pragma once

#include <QString>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

class QByteArray;
class QDateTime;
class QUuid;
struct CbVector3f;
class KvTransformation;

namespace ReactiveState {

class CStateCore;

/// Tells whether something has changed. Lives in memory only: the same content may hash differently in the next
/// version of the program.
struct CStateHash {
  uint64_t low = 0, high = 0;

  /// Takes another hash in. The order counts, and even a zero hash makes a difference.
  void Combine(const CStateHash& other);
  bool operator==(const CStateHash&) const = default;
};

// One overload for each type that the state holds. A type of one's own gets it as a friend:
//
//     friend CStateHash HashValue(const SItem& item) { return Combine(item.name, item.count); }

CStateHash HashWord(uint64_t word);
CStateHash HashValue(QStringView text);
CStateHash HashValue(std::string_view text);
CStateHash HashValue(const QByteArray& bytes);
CStateHash HashValue(const QDateTime& time);
CStateHash HashValue(const QUuid& id);
CStateHash HashValue(const CbVector3f& vector);
CStateHash HashValue(const KvTransformation& transformation);
CStateHash HashValue(float number);
CStateHash HashValue(double number);
CStateHash HashValue(const CStateCore& node);
CStateHash HashValue(const CStateCore* node);  // null: "none", for what is not there now
inline CStateHash HashValue(const CStateHash& hash) { return hash; }
inline CStateHash HashValue(const QString& text) { return HashValue(QStringView(text)); }
inline CStateHash HashValue(const std::string& text) { return HashValue(std::string_view(text)); }

template <class T>
  requires std::is_integral_v<T> || std::is_enum_v<T>
CStateHash HashValue(T value) {
  return HashWord(static_cast<uint64_t>(value));
}

/// Large data that counts its changes, such as triangulations.
template <class T>
  requires requires(const T& value) { value.GetRevision(); }
CStateHash HashValue(const T& value) {
  return HashWord(value.GetRevision());
}

template <class T>
concept StateContainer = !std::is_base_of_v<CStateCore, T> && requires(const T& container) {
  container.begin();
  container.end();
  container.size();
};
template <class T>
concept StatePointer = requires(const T& pointer) {
  pointer.get();
  *pointer;
};

template <class A, class B>
CStateHash HashValue(const std::pair<A, B>& pair);
template <StatePointer T>
CStateHash HashValue(const T& pointer);

/// Ordered containers only: equal content must come in equal order.
template <StateContainer T>
CStateHash HashValue(const T& container) {
  CStateHash hash;
  for (const auto& element : container) hash.Combine(HashValue(element));
  return hash;
}

template <class A, class B>
CStateHash HashValue(const std::pair<A, B>& pair) {
  CStateHash hash = HashValue(pair.first);
  hash.Combine(HashValue(pair.second));
  return hash;
}

template <StatePointer T>
CStateHash HashValue(const T& pointer) {
  return pointer.get() ? HashValue(*pointer) : CStateHash();
}

/// One hash of several values and nodes, in this order: what a view shows, or what a record consists of.
template <class... T>
CStateHash Combine(const T&... values) {
  CStateHash hash;
  (hash.Combine(HashValue(values)), ...);
  return hash;
}

}  // namespace ReactiveState

using ReactiveState::CStateHash;
using ReactiveState::HashValue;  // other types add overloads of their own
