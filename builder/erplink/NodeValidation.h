#pragma once

#include <vector>

namespace pugi {
class xml_node;
}

namespace ERPLink {

class CIssueTracker;

/// How often an attribute or child may stand in its element.
inline constexpr unsigned c_once = 1, c_mayRepeat = 2, c_mayBeMissing = 4, c_atMostOnce = 5, c_anyNumber = 6;

struct SNodeSpec {
  const char* Name;
  unsigned Flags;
};

// The first finding is recorded and ends the check. Text between the children counts as a child without a name.
bool ValidateAttributes(const pugi::xml_node& element, const std::vector<SNodeSpec>&, CIssueTracker&);
bool ValidateChildNodes(const pugi::xml_node& element, const std::vector<SNodeSpec>&, CIssueTracker&);

}  // namespace ERPLink
