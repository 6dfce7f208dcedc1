#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

namespace Graphics {

namespace VertexUsage {
enum : uint32_t { Binormal = 1, Color = 4, Normal = 5, PointSize = 6, Position = 7, Tangent = 8, TexCoord = 10 };
}
namespace VertexFormat {
enum : uint32_t { Color = 2, Float1 = 3, Float2 = 4, Float3 = 5, Float4 = 6 };  // Color is the word 0xAARRGGBB
}

/// What a value of a vertex is, whatever its format. The index tells several of one usage apart.
struct CVertexElementUsage {
  uint32_t usage;
  uint8_t index = 0;

  bool operator==(const CVertexElementUsage&) const = default;
};

/// One value of a vertex.
struct CVertexElement {
  uint32_t usage;
  uint8_t index;
  uint32_t format;

  CVertexElementUsage GetUsage() const { return {usage, index}; }

  uint32_t GetSize() const;  // in bytes
  bool operator==(const CVertexElement&) const = default;
};

/// The values of a vertex in their order, without padding.
class CVertexDeclaration {
 public:
  static constexpr uint32_t c_none = 0xFFFFFFFF;

  CVertexDeclaration() = default;
  CVertexDeclaration(std::initializer_list<CVertexElement> elements) : elements_(elements) {}

  void Append(const CVertexElement& element) { elements_.push_back(element); }
  void Reset() { elements_.clear(); }

  const std::vector<CVertexElement>& GetElements() const { return elements_; }
  uint32_t GetVertexSize() const;  // in bytes
  bool HasElement(const CVertexElement& element) const;
  /// The first element of that usage and index, null when there is none.
  const CVertexElement* FindUsage(uint32_t usage, uint8_t index = 0) const;
  /// Byte offset of that element in the vertex, c_none when there is none.
  uint32_t GetOffset(uint32_t usage, uint8_t index = 0) const;

  bool operator==(const CVertexDeclaration&) const = default;

 private:
  std::vector<CVertexElement> elements_;
};

/// Collects what several parties want in a vertex: equal elements become one, ordered by the list of usages and then by
/// their index. Usages that the list lacks are left out.
class CVertexDeclarationBuilderDynamic {
 public:
  explicit CVertexDeclarationBuilderDynamic(std::initializer_list<uint32_t> usages) : usages_(usages) {}

  void Append(const CVertexElement& element) { elements_.push_back(element); }
  CVertexDeclaration Build() const;

 private:
  std::vector<uint32_t> usages_;
  std::vector<CVertexElement> elements_;
};

}  // namespace Graphics
