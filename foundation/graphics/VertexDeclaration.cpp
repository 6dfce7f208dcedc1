#include "foundation/graphics/VertexDeclaration.h"

#include <algorithm>

namespace Graphics {

uint32_t CVertexElement::GetSize() const {
  return format == VertexFormat::Color ? 4 : 4 * (format - VertexFormat::Float1 + 1);
}

uint32_t CVertexDeclaration::GetVertexSize() const {
  uint32_t size = 0;
  for (const CVertexElement& element : elements_) size += element.GetSize();
  return size;
}

bool CVertexDeclaration::HasElement(const CVertexElement& element) const {
  return std::ranges::find(elements_, element) != elements_.end();
}

const CVertexElement* CVertexDeclaration::FindUsage(uint32_t usage, uint8_t index) const {
  const auto found =
      std::ranges::find_if(elements_, [&](const CVertexElement& e) { return e.usage == usage && e.index == index; });
  return found == elements_.end() ? nullptr : &*found;
}

uint32_t CVertexDeclaration::GetOffset(uint32_t usage, uint8_t index) const {
  uint32_t offset = 0;
  for (const CVertexElement& element : elements_) {
    if (element.usage == usage && element.index == index) return offset;
    offset += element.GetSize();
  }
  return c_none;
}

CVertexDeclaration CVertexDeclarationBuilderDynamic::Build() const {
  CVertexDeclaration declaration;
  for (const uint32_t usage : usages_) {
    std::vector<CVertexElement> found;
    for (const CVertexElement& element : elements_) {
      if (element.usage == usage && std::ranges::find(found, element) == found.end()) found.push_back(element);
    }
    std::ranges::stable_sort(found, {}, &CVertexElement::index);
    for (const CVertexElement& element : found) declaration.Append(element);
  }
  return declaration;
}

}  // namespace Graphics
