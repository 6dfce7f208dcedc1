#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/math/Vector.h"

class KvParametrizationBase;

namespace Geometry {

inline constexpr uint32_t c_none = 0xFFFFFFFF;

enum class EDomain : uint8_t { Vertex, Triangle };

/// Names a column of values beside the vertices or triangles, and says how it starts.
template <class T>
struct CAttributeId {
  EDomain domain;
  const char* name;
  T initial;
  bool stored;            // part of the stored form
  bool isNormal = false;  // turned as a normal when the mesh is transformed
};

/// The attributes that every part of the program knows.
namespace Attributes {
inline const CAttributeId<CbVector3f> Normal{EDomain::Vertex, "normal", CbVector3f{}, false, true};
inline const CAttributeId<KvColorRGBA> Color{EDomain::Vertex, "color", KvColorRGBA{0xFFFFFFFF}, true};
inline const CAttributeId<int32_t> NormalSet{EDomain::Triangle, "normalSet", 0, true};
inline const CAttributeId<int32_t> TriangleType{EDomain::Triangle, "triangleType", -1, true};  // selects the material
}  // namespace Attributes

/// A triangle mesh with named attributes.
///
/// References are indices, and both kinds are dense: removing changes the indices behind it. Triangles always name
/// existing vertices. Seen from outside, (p1 - p0) x (p2 - p0) points outwards.
/// Two triangulations with the same revision are the same, so state hashes use it instead of the content.
class CTriangulation {
 public:
  using Triangle = std::array<uint32_t, 3>;

  /// A column's values and its initial value. The order of the types is that of their stored codes, from 1 on.
  template <class T>
  struct CColumn {
    std::vector<T> values;
    T initial;
  };
  using CornerParameters = std::array<CbVector2f, 3>;
  using Column =
      std::variant<CColumn<int32_t>, CColumn<uint32_t>, CColumn<float>, CColumn<CbVector2f>, CColumn<CbVector3f>,
                   CColumn<CbVector4f>, CColumn<KvColorRGBA>, CColumn<CornerParameters>>;
  struct CAttribute {
    EDomain domain;
    std::string name;
    bool stored, isNormal;
    Column column;
  };

  CTriangulation();
  /// Throws CbExceptionPreconditionViolation when a triangle names a vertex that is not there.
  CTriangulation(std::vector<CbVector3f> positions, std::vector<Triangle> triangles);
  CTriangulation(const CTriangulation&);
  CTriangulation(CTriangulation&&) noexcept;  // leaves the other one empty
  CTriangulation& operator=(const CTriangulation&);
  CTriangulation& operator=(CTriangulation&&) noexcept;
  ~CTriangulation();

  uint32_t GetVertexCount() const { return static_cast<uint32_t>(positions_.size()); }
  uint32_t GetTriangleCount() const { return static_cast<uint32_t>(triangles_.size()); }
  bool IsEmpty() const { return triangles_.empty(); }
  std::span<const CbVector3f> GetPositions() const { return positions_; }
  std::span<const Triangle> GetTriangles() const { return triangles_; }

  /// Both return the new index. Many elements at once go faster through the constructor.
  uint32_t AddVertex(CbVector3f position);
  uint32_t AddTriangle(uint32_t a, uint32_t b, uint32_t c);
  void SetPosition(uint32_t vertex, CbVector3f position);
  /// All positions for writing, until the next call of any other member.
  std::span<CbVector3f> ModifyPositions();
  /// Changes each value of every attribute that turns as a normal.
  template <class F>
  void ModifyNormals(F&& change) {
    for (CAttribute& attribute : attributes_)
      if (auto* column = std::get_if<CColumn<CbVector3f>>(&attribute.column); column && attribute.isNormal)
        for (CbVector3f& normal : column->values) change(normal);
    touch();
  }
  /// Swaps corners 1 and 2 everywhere, so that inside becomes outside.
  void FlipTriangles();
  /// Both close the gaps at once and keep the order.
  void RemoveTriangles(const std::vector<bool>& remove);
  void RemoveUnusedVertices();
  void Reset();

  /// Null when the attribute is missing; throws CbExceptionPreconditionViolation when it has another type.
  template <class T>
  const std::vector<T>* Find(const CAttributeId<T>& id) const {
    const CAttribute* attribute = findAttribute(id.domain, id.name);
    return attribute ? &getColumn<T>(attribute->column).values : nullptr;
  }
  /// For writing, until the next call of any other member. Its length is fixed.
  template <class T>
  std::vector<T>& GetOrCreate(const CAttributeId<T>& id) {
    auto* attribute = const_cast<CAttribute*>(findAttribute(id.domain, id.name));
    if (!attribute) attribute = &addAttribute({id.domain, id.name, id.stored, id.isNormal, CColumn<T>{{}, id.initial}});
    auto& column = const_cast<CColumn<T>&>(getColumn<T>(attribute->column));
    column.initial = id.initial;  // this and the next are not in the stored form
    attribute->isNormal = id.isNormal;
    touch();
    return column.values;
  }
  void Remove(EDomain, std::string_view name);
  void SetStored(EDomain, std::string_view name, bool stored);
  /// All attributes, in the order in which they were made.
  const std::vector<CAttribute>& GetAttributes() const { return attributes_; }
  /// Adds or replaces a whole attribute; its column is cut or filled to the length of its domain.
  void SetAttribute(CAttribute);

  /// What the attribute "parameters" means; may be null. Copies share it, and it is not stored.
  const std::shared_ptr<const KvParametrizationBase>& GetParametrization() const { return parametrization_; }
  void SetParametrization(std::shared_ptr<const KvParametrizationBase>);

  uint64_t GetRevision() const { return revision_; }

 private:
  friend void Append(CTriangulation& target, const CTriangulation& source);
  template <class T>
  static const CColumn<T>& getColumn(const Column& column) {
    if (const auto* typed = std::get_if<CColumn<T>>(&column)) return *typed;
    throwWrongType();
  }
  [[noreturn]] static void throwWrongType();
  const CAttribute* findAttribute(EDomain, std::string_view name) const;
  CAttribute& addAttribute(CAttribute);
  void grow(EDomain);
  void compactAttributes(EDomain, const std::vector<bool>& remove);
  size_t getSize(EDomain domain) const { return domain == EDomain::Vertex ? positions_.size() : triangles_.size(); }
  void touch();

  std::vector<CbVector3f> positions_;
  std::vector<Triangle> triangles_;
  std::vector<CAttribute> attributes_;
  std::shared_ptr<const KvParametrizationBase> parametrization_;
  uint64_t revision_;
};

/// Who touches whom. A value of its own: later changes of the mesh don't reach it.
///
/// Two triangles are neighbours when they alone share an edge and run along it in opposite directions; all other edges
/// are open.
class CAdjacency {
 public:
  explicit CAdjacency(const CTriangulation&);

  /// The neighbour across the edge from corner k to corner k + 1, for k = 0, 1, 2; c_none where the edge is open.
  const std::array<uint32_t, 3>& GetNeighbours(uint32_t triangle) const { return neighbours_[triangle]; }
  /// The triangles at a vertex, by rising index.
  std::span<const uint32_t> GetTriangles(uint32_t vertex) const {
    return {triangles_.data() + first_[vertex], triangles_.data() + first_[vertex + 1]};
  }

 private:
  std::vector<std::array<uint32_t, 3>> neighbours_;
  std::vector<uint32_t> first_, triangles_;
};

}  // namespace Geometry

/// u32 version 0, vertices, triangles, then the attributes marked as stored. Reading throws CbExceptionStream on
/// indices out of range, numbers that are not finite and unknown type codes.
template <>
struct CbStored<Geometry::CTriangulation> {
  static void Write(CbStreamWriteBinary&, const Geometry::CTriangulation&);
  static Geometry::CTriangulation Read(CbStreamReadBinary&);
};
