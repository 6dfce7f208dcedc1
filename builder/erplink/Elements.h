#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <pugixml.hpp>
#include <vector>

#include "builder/erplink/Enumeration.h"
#include "builder/erplink/NodeValidation.h"
#include "builder/erplink/ProtocolVersion.h"

/// How the XML of the messages is described: one row for each element says what it is called, where its value is kept,
/// what it looks like inside and when it is there. Reading, checking and writing follow from the rows.
///
///     const SPart<SMaterial> Material =
///         Elements<SMaterial>({{"name", &SMaterial::Name, PlainText, Once},
///                              {"lot_number", &SMaterial::LotNumber, PlainText, AtMostOnce}});
namespace ERPLink {

// Rules of a row, added to how often the element may stand there.
// Which documents have it; an element that was renamed has two rows:
inline constexpr unsigned c_before50 = 0x10, c_since50 = 0x20, c_optionalSince50 = 0x40, c_optionalSince51 = 0x80;
// When it is written: with the status "saved" or "finished", with "finished", when it has a value, since a version.
inline constexpr unsigned c_ifSaved = 0x100, c_ifFinished = 0x200, c_ifGiven = 0x400, c_writtenSince60 = 0x800;

/// The message around an element.
struct SScope {
  const QString& version;
  CIssueTracker& issues;
  EStatusCode status = EStatusCode::Unknown;

  bool IsSince(const char* other) const { return IsVersionAtLeast(version, other); }
  bool Has(unsigned rules) const { return !(rules & (IsSince("5.0") ? c_before50 : c_since50)); }
  SNodeSpec GetSpec(const char* name, unsigned rules) const {
    const bool isOptional =
        (rules & c_optionalSince50 && IsSince("5.0")) || (rules & c_optionalSince51 && IsSince("5.1"));
    return {name, isOptional ? c_atMostOnce : rules & (c_once | c_anyNumber)};
  }
  bool Writes(unsigned rules) const {
    const bool isFinished = status == EStatusCode::Finished;
    return Has(rules) && (!(rules & c_ifSaved) || isFinished || status == EStatusCode::Saved) &&
           (!(rules & c_ifFinished) || isFinished) && (!(rules & c_writtenSince60) || IsSince("6.0"));
  }
};

/// What an element looks like inside: how its value is read from it and written into it.
template <class T>
struct SPart {
  std::function<bool(const pugi::xml_node&, T&, const SScope&)> Read;
  std::function<bool(pugi::xml_node, const T&, const SScope&)> Write;
};

// Blanks around a text do not count.
bool ReadText(const pugi::xml_node&, QString&, const SScope&);
bool WriteText(pugi::xml_node, const QString&, const SScope&);
// As it stands, with CR LF inside the program and LF in files.
bool ReadMultiLineText(const pugi::xml_node&, QString&, const SScope&);
bool WriteMultiLineText(pugi::xml_node, const QString&, const SScope&);
// Any XML, kept as a text.
bool ReadCustomData(const pugi::xml_node&, QByteArray&, const SScope&);
bool WriteCustomData(pugi::xml_node, const QByteArray&, const SScope&);

inline const SPart<QString> PlainText{ReadText, WriteText}, MultiLineText{ReadMultiLineText, WriteMultiLineText};
inline const SPart<QByteArray> CustomData{ReadCustomData, WriteCustomData};

/// A text in a child of its own.
inline SPart<QString> TextIn(const char* child) {
  return {[child](const pugi::xml_node& element, QString& text, const SScope& scope) {
            return ValidateAttributes(element, {}, scope.issues) &&
                   ValidateChildNodes(element, {{child, c_once}}, scope.issues) &&
                   ReadText(element.child(child), text, scope);
          },
          [child](pugi::xml_node element, const QString& text, const SScope& scope) {
            return WriteText(element.append_child(child), text, scope);
          }};
}
inline const SPart<QString> FileReference = TextIn("file"), NamedReference = TextIn("name"), WebService = TextIn("url");

// What `IfGiven` asks, and what a missing element means.
template <class T>
bool IsGiven(const T& value) {
  if constexpr (requires { value.isEmpty(); }) return !value.isEmpty();
  return true;
}
inline bool IsGiven(const ETextMode& mode) { return mode != ETextMode::Replace; }
inline bool IsGiven(const STextWithMode& text) { return text.Mode != ETextMode::Keep; }
template <class T>
void SetMissing(T&) {}
inline void SetMissing(STextWithMode& text) { text.Mode = ETextMode::Keep; }

/// A row: an element of a record.
template <class Record>
struct SElement {
  template <class T>
  SElement(const char* elementName, T Record::* member, const SPart<std::type_identity_t<T>>& part, unsigned rowRules)
      : SElement(elementName, rowRules) {
    Read = [=](const pugi::xml_node& element, Record& record, const SScope& scope) {
      if (element) return part.Read(element, record.*member, scope);
      SetMissing(record.*member);
      return true;
    };
    Write = [=](pugi::xml_node parent, const Record& record, const SScope& scope) {
      if (rowRules & c_ifGiven && !IsGiven(record.*member)) return true;
      return part.Write(parent.append_child(elementName), record.*member, scope);
    };
  }
  template <class T>
  SElement(const char* elementName, std::optional<T> Record::* member, const SPart<std::type_identity_t<T>>& part,
           unsigned rowRules)
      : SElement(elementName, rowRules) {
    Read = [=](const pugi::xml_node& element, Record& record, const SScope& scope) {
      return !element || part.Read(element, (record.*member).emplace(), scope);
    };
    Write = [=](pugi::xml_node parent, const Record& record, const SScope& scope) {
      return !(record.*member) || part.Write(parent.append_child(elementName), *(record.*member), scope);
    };
  }
  /// An element that only groups some fields of the record.
  SElement(const char* elementName, const SPart<Record>& part, unsigned rowRules) : SElement(elementName, rowRules) {
    Read = [=](const pugi::xml_node& element, Record& record, const SScope& scope) {
      return !element || part.Read(element, record, scope);
    };
    Write = [=](pugi::xml_node parent, const Record& record, const SScope& scope) {
      return part.Write(parent.append_child(elementName), record, scope);
    };
  }

  const char* name;
  unsigned rules;
  std::function<bool(const pugi::xml_node&, Record&, const SScope&)> Read;
  std::function<bool(pugi::xml_node parent, const Record&, const SScope&)> Write;

 private:
  SElement(const char* elementName, unsigned rowRules) : name(elementName), rules(rowRules) {}
};

template <class Rows>
bool ValidateElement(const pugi::xml_node& element, const Rows& rows, const SScope& scope) {
  std::vector<SNodeSpec> specs;
  for (const auto& row : rows) {
    if (scope.Has(row.rules)) specs.push_back(scope.GetSpec(row.name, row.rules));
  }
  return ValidateAttributes(element, {}, scope.issues) && ValidateChildNodes(element, specs, scope.issues);
}

template <class Record>
bool ReadElements(const pugi::xml_node& parent, const std::vector<SElement<Record>>& rows, Record& record,
                  const SScope& scope) {
  return std::ranges::all_of(rows, [&](const SElement<Record>& row) {
    return !scope.Has(row.rules) || row.Read(parent.child(row.name), record, scope);
  });
}

template <class Record>
bool WriteElements(pugi::xml_node parent, const std::vector<SElement<Record>>& rows, const Record& record,
                   const SScope& scope) {
  return std::ranges::all_of(
      rows, [&](const SElement<Record>& row) { return !scope.Writes(row.rules) || row.Write(parent, record, scope); });
}

template <class Record>
SPart<Record> Elements(std::vector<SElement<Record>> someRows) {
  const auto rows = std::make_shared<const std::vector<SElement<Record>>>(std::move(someRows));
  return {[rows](const pugi::xml_node& element, Record& record, const SScope& scope) {
            return ValidateElement(element, *rows, scope) && ReadElements(element, *rows, record, scope);
          },
          [rows](pugi::xml_node element, const Record& record, const SScope& scope) {
            return WriteElements(element, *rows, record, scope);
          }};
}

template <class E>
SPart<E> Enumerated(const SEnumeration<E>& enumeration) {
  return {[words = &enumeration](const pugi::xml_node& element, E& value, const SScope& scope) {
            QString text;
            return ReadText(element, text, scope) && words->FromText(text, value, scope.issues);
          },
          [words = &enumeration](pugi::xml_node element, const E& value, const SScope& scope) {
            QString text;
            return words->ToText(value, text, scope.issues) && WriteText(element, text, scope);
          }};
}

/// Any number of children with one name. In a map they stand by their own names; of several the last one counts.
template <class List, class Item>
SPart<List> ListOf(const char* child, const SPart<Item>& part) {
  return {[=](const pugi::xml_node& element, List& list, const SScope& scope) {
            if (!ValidateAttributes(element, {}, scope.issues) ||
                !ValidateChildNodes(element, {{child, c_anyNumber}}, scope.issues)) {
              return false;
            }
            for (const pugi::xml_node& node : element.children()) {
              Item item;
              if (!part.Read(node, item, scope)) return false;
              if constexpr (requires { item.Name; }) {
                list.insert_or_assign(item.Name, item);
              } else {
                list.append(item);
              }
            }
            return true;
          },
          [=](pugi::xml_node element, const List& list, const SScope& scope) {
            for (const auto& entry : list) {
              const Item* item;
              if constexpr (requires { entry.second; }) {
                item = &entry.second;
              } else {
                item = &entry;
              }
              if (!part.Write(element.append_child(child), *item, scope)) return false;
            }
            return true;
          }};
}

}  // namespace ERPLink
