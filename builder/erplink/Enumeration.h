#pragma once

#include <QString>
#include <vector>

#include "builder/erplink/IssueTracker.h"
#include "builder/erplink/MessageParts.h"
#include "foundation/base/Text.h"

namespace ERPLink {

/// The protocol's words for the values of an enumeration, from 0. Both ways record what they do not know.
template <class E>
struct SEnumeration {
  const char* noun;
  std::vector<QString> texts;

  bool ToText(E value, QString& text, CIssueTracker& issues) const {
    const auto index = static_cast<size_t>(value);
    if (index >= texts.size()) return addUnknown(QString::number(static_cast<int>(value)), issues);
    text = texts[index];
    return true;
  }

  bool FromText(const QString& text, E& value, CIssueTracker& issues) const {
    for (size_t i = 0; i < texts.size(); ++i) {
      if (texts[i] != text) continue;
      value = static_cast<E>(i);
      return true;
    }
    return addUnknown(text, issues);
  }

 private:
  bool addUnknown(const QString& value, CIssueTracker& issues) const {
    return issues.AddIssue(EIssueKind::InvalidValue, Text("The %s '%s' is unknown.", noun, value));
  }
};

inline const SEnumeration<EStatusCode> StatusCodes{"status code",
                                                   {"unknown", "opened", "saved", "finished", "closed", "failed"}};
inline const SEnumeration<EPropertyType> PropertyTypes{"property type", {"system", "custom"}};
inline const SEnumeration<ETemplateType> TemplateTypes{"template type", {"predefined", "user"}};
inline const SEnumeration<ETextMode> TextModes{"text mode", {"replace", "prepend", "append", "keep"}};

}  // namespace ERPLink
