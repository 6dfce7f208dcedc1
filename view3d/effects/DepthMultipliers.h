#pragma once

#include <cstdint>
#include <map>

/// The part of the line effects that pushes single attributes in depth.
class KvDepthMultipliers {
 public:
  /// Below 1 an attribute moves towards the viewer, above 1 away.
  void SetDepthMultiplier(uint32_t attribute, float multiplier) { multipliers_[attribute] = multiplier; }
  void ClearDepthMultipliers() { multipliers_.clear(); }

 protected:
  float getDepthMultiplier(uint32_t attribute) const {
    const auto found = multipliers_.find(attribute);
    return found == multipliers_.end() ? 1.0f : found->second;
  }

 private:
  std::map<uint32_t, float> multipliers_;
};
