#include "builder/erplink/NodeValidation.h"

#include <algorithm>
#include <pugixml.hpp>
#include <string_view>

#include "builder/erplink/IssueTracker.h"

namespace ERPLink {
namespace {

struct STexts {
  EIssueKind unknownKind, missingKind;
  const char *unknown, *missing, *repeated;
};
constexpr STexts c_attributeTexts{
    EIssueKind::InvalidAttribute, EIssueKind::MissingAttribute, "The attribute '%1' found in node <%2> is unknown.",
    "Mandatory attribute '%1' is missing in node <%2>.", "Multiple attributes '%1' found in node <%2>."};
constexpr STexts c_childTexts{
    EIssueKind::InvalidNode, EIssueKind::MissingNode, "The child node <%1> within node <%2> is unknown.",
    "Mandatory child node <%1> is missing within node <%2>.", "Multiple child nodes <%1> within node <%2>."};

/// @param nodes attributes or children
template <class Nodes>
bool Validate(const char* parent, const Nodes& nodes, const std::vector<SNodeSpec>& specs, const STexts& texts,
              CIssueTracker& issues) {
  const auto add = [&](EIssueKind kind, const char* text, const char* name) {
    return issues.AddIssue(kind, QString(text).arg(QString(name), QString(parent)));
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
    if (counts[i] == 0 && !(flags & MayBeMissing)) return add(texts.missingKind, texts.missing, name);
    if (counts[i] > 1 && !(flags & MayRepeat)) return add(texts.unknownKind, texts.repeated, name);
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
