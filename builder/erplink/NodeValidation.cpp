#include "builder/erplink/NodeValidation.h"

#include <algorithm>
#include <pugixml.hpp>
#include <string_view>

#include "builder/erplink/IssueTracker.h"
#include "foundation/base/Text.h"

namespace ERPLink {
namespace {

struct STexts {
  EIssueKind unknownKind, missingKind;
  const char *unknown, *missing, *repeated;
};
constexpr STexts c_attributeTexts{
    EIssueKind::InvalidAttribute, EIssueKind::MissingAttribute, "The attribute '%s' found in node <%s> is unknown.",
    "Mandatory attribute '%s' is missing in node <%s>.", "Multiple attributes '%s' found in node <%s>."};
constexpr STexts c_childTexts{
    EIssueKind::InvalidNode, EIssueKind::MissingNode, "The child node <%s> within node <%s> is unknown.",
    "Mandatory child node <%s> is missing within node <%s>.", "Multiple child nodes <%s> within node <%s>."};

/// @param nodes attributes or children
template <class Nodes>
bool Validate(const char* parent, const Nodes& nodes, const std::vector<SNodeSpec>& specs, const STexts& texts,
              CIssueTracker& issues) {
  const auto add = [&](EIssueKind kind, const char* text, const char* name) {
    return issues.AddIssue(kind, Text(text, name, parent));
  };
  std::vector<int> counts(specs.size());
  for (const auto& node : nodes) {
    const std::string_view name = node.name();
    const auto spec = std::ranges::find(specs, name, &SNodeSpec::Name);
    if (spec == specs.end()) return add(texts.unknownKind, texts.unknown, node.name());
    ++counts[size_t(spec - specs.begin())];
  }
  for (size_t i = 0; i < specs.size(); ++i) {
    const auto& [name, flags] = specs[i];
    if (counts[i] == 0 && !(flags & c_mayBeMissing)) return add(texts.missingKind, texts.missing, name);
    if (counts[i] > 1 && !(flags & c_mayRepeat)) return add(texts.unknownKind, texts.repeated, name);
  }
  return true;
}

}  // namespace

bool ValidateAttributes(const pugi::xml_node& element, const std::vector<SNodeSpec>& specs, CIssueTracker& issues) {
  return Validate(element.name(), element.attributes(), specs, c_attributeTexts, issues);
}

bool ValidateChildNodes(const pugi::xml_node& element, const std::vector<SNodeSpec>& specs, CIssueTracker& issues) {
  return Validate(element.name(), element.children(), specs, c_childTexts, issues);
}

}  // namespace ERPLink
