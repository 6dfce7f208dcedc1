#include "foundation/base/RTTI.h"

#include <map>

namespace {

std::map<std::string_view, const CbRTTI*>& Registry() {
  static std::map<std::string_view, const CbRTTI*> registry;
  return registry;
}

}  // namespace

CbRTTI::CbRTTI(const char* className, std::array<const CbRTTI*, 2> baseTypes, Create creator, Clone cloner)
    : name(className), bases(baseTypes), create(creator), clone(cloner) {
  Registry().try_emplace(name, this);
}

CbRTTI::~CbRTTI() {
  const auto entry = Registry().find(name);
  if (entry != Registry().end() && entry->second == this) Registry().erase(entry);
}

bool CbRTTI::IsKindOf(const CbRTTI& other) const {
  if (this == &other) return true;
  for (const CbRTTI* base : bases) {
    if (base && base->IsKindOf(other)) return true;
  }
  return false;
}

const CbRTTI* CbRTTI::Find(std::string_view name) {
  const auto entry = Registry().find(name);
  return entry == Registry().end() ? nullptr : entry->second;
}
