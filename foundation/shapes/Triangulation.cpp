#include "foundation/shapes/Triangulation.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "foundation/base/Exception.h"

namespace Geometry {
namespace {

/// Numbers from one counter of the process. Each thread takes them in blocks: meshes are often built vertex by vertex.
uint64_t NextRevision() {
  constexpr uint64_t c_block = 1 << 16;
  static std::atomic<uint64_t> taken{1};
  thread_local uint64_t next = 0, end = 0;
  if (next == end) {
    next = taken.fetch_add(c_block, std::memory_order_relaxed);
    end = next + c_block;
  }
  return next++;
}

void CheckTriangle(const CTriangulation::Triangle& triangle, size_t vertices) {
  if (triangle[0] >= vertices || triangle[1] >= vertices || triangle[2] >= vertices)
    throw CbExceptionPreconditionViolation("A triangle names a vertex that does not exist.");
}

/// Keeps the elements that are not to be removed, in their order.
template <class T>
void Compact(std::vector<T>& values, const std::vector<bool>& remove) {
  size_t kept = 0;
  for (size_t i = 0; i < values.size(); ++i)
    if (!remove[i]) values[kept++] = values[i];
  values.resize(kept, values.empty() ? T{} : values[0]);
}

}  // namespace

CTriangulation::CTriangulation() : revision_(NextRevision()) {}

CTriangulation::CTriangulation(std::vector<CbVector3f> positions, std::vector<Triangle> triangles)
    : positions_(std::move(positions)), triangles_(std::move(triangles)), revision_(NextRevision()) {
  for (const Triangle& triangle : triangles_) CheckTriangle(triangle, positions_.size());
}

CTriangulation::CTriangulation(const CTriangulation& other)
    : positions_(other.positions_),
      triangles_(other.triangles_),
      attributes_(other.attributes_),
      parametrization_(other.parametrization_),
      revision_(NextRevision()) {}

CTriangulation::CTriangulation(CTriangulation&& other) noexcept : revision_(NextRevision()) {
  *this = std::move(other);
}

CTriangulation& CTriangulation::operator=(const CTriangulation& other) {
  if (this != &other) *this = CTriangulation(other);
  return *this;
}

CTriangulation& CTriangulation::operator=(CTriangulation&& other) noexcept {
  if (this == &other) return *this;
  positions_ = std::move(other.positions_);
  triangles_ = std::move(other.triangles_);
  attributes_ = std::move(other.attributes_);
  parametrization_ = std::move(other.parametrization_);
  touch();
  other.Reset();
  return *this;
}

CTriangulation::~CTriangulation() = default;

uint32_t CTriangulation::AddVertex(CbVector3f position) {
  positions_.push_back(position);
  grow(EDomain::Vertex);
  return GetVertexCount() - 1;
}

uint32_t CTriangulation::AddTriangle(uint32_t a, uint32_t b, uint32_t c) {
  CheckTriangle({a, b, c}, positions_.size());
  triangles_.push_back({a, b, c});
  grow(EDomain::Triangle);
  return GetTriangleCount() - 1;
}

void CTriangulation::SetPosition(uint32_t vertex, CbVector3f position) {
  positions_.at(vertex) = position;
  touch();
}

std::span<CbVector3f> CTriangulation::ModifyPositions() {
  touch();
  return positions_;
}

void CTriangulation::FlipTriangles() {
  for (Triangle& triangle : triangles_) std::swap(triangle[1], triangle[2]);
  for (CAttribute& attribute : attributes_)
    if (auto* corners = std::get_if<CColumn<CornerParameters>>(&attribute.column))
      for (CornerParameters& parameters : corners->values) std::swap(parameters[1], parameters[2]);
  touch();
}

void CTriangulation::RemoveTriangles(const std::vector<bool>& remove) {
  if (remove.size() != triangles_.size())
    throw CbExceptionPreconditionViolation("One flag per triangle is needed to remove some.");
  Compact(triangles_, remove);
  compactAttributes(EDomain::Triangle, remove);
}

void CTriangulation::RemoveUnusedVertices() {
  std::vector<bool> unused(positions_.size(), true);
  for (const Triangle& triangle : triangles_)
    for (uint32_t vertex : triangle) unused[vertex] = false;
  std::vector<uint32_t> renumbered(positions_.size());
  uint32_t next = 0;
  for (size_t i = 0; i < unused.size(); ++i) renumbered[i] = unused[i] ? c_none : next++;
  if (next == positions_.size()) return;
  for (Triangle& triangle : triangles_)
    for (uint32_t& vertex : triangle) vertex = renumbered[vertex];
  Compact(positions_, unused);
  compactAttributes(EDomain::Vertex, unused);
}

void CTriangulation::Reset() {
  positions_.clear();
  triangles_.clear();
  attributes_.clear();
  parametrization_ = nullptr;
  touch();
}

void CTriangulation::Remove(EDomain domain, std::string_view name) {
  if (std::erase_if(attributes_, [&](const CAttribute& a) { return a.domain == domain && a.name == name; })) touch();
}

void CTriangulation::SetStored(EDomain domain, std::string_view name, bool stored) {
  auto* attribute = const_cast<CAttribute*>(findAttribute(domain, name));
  if (!attribute) throw CbExceptionPreconditionViolation("There is no attribute \"" + std::string(name) + "\".");
  attribute->stored = stored;
  touch();
}

void CTriangulation::SetAttribute(CAttribute attribute) {
  Remove(attribute.domain, attribute.name);
  addAttribute(std::move(attribute));
  touch();
}

void CTriangulation::SetParametrization(std::shared_ptr<const KvParametrizationBase> parametrization) {
  parametrization_ = std::move(parametrization);
  touch();
}

void CTriangulation::throwWrongType() { throw CbExceptionPreconditionViolation("The attribute has another type."); }

const CTriangulation::CAttribute* CTriangulation::findAttribute(EDomain domain, std::string_view name) const {
  const auto found = std::find_if(attributes_.begin(), attributes_.end(),
                                  [&](const CAttribute& a) { return a.domain == domain && a.name == name; });
  return found == attributes_.end() ? nullptr : &*found;
}

CTriangulation::CAttribute& CTriangulation::addAttribute(CAttribute attribute) {
  const size_t size = getSize(attribute.domain);
  std::visit([size](auto& column) { column.values.resize(size, column.initial); }, attribute.column);
  return attributes_.emplace_back(std::move(attribute));
}

void CTriangulation::grow(EDomain domain) {
  for (CAttribute& attribute : attributes_)
    if (attribute.domain == domain)
      std::visit([](auto& column) { column.values.push_back(column.initial); }, attribute.column);
  touch();
}

void CTriangulation::compactAttributes(EDomain domain, const std::vector<bool>& remove) {
  for (CAttribute& attribute : attributes_)
    if (attribute.domain == domain) std::visit([&](auto& column) { Compact(column.values, remove); }, attribute.column);
  touch();
}

void CTriangulation::touch() { revision_ = NextRevision(); }

void Append(CTriangulation& target, const CTriangulation& source) {
  if (&target == &source) return Append(target, CTriangulation(source));
  // First all that may throw, then the change.
  for (const auto& theirs : source.attributes_)
    if (const auto* ours = target.findAttribute(theirs.domain, theirs.name)) {
      if (ours->column.index() != theirs.column.index()) CTriangulation::throwWrongType();
    } else {
      std::visit(
          [&](const auto& column) {
            target.addAttribute({theirs.domain, theirs.name, theirs.stored, theirs.isNormal,
                                 std::remove_cvref_t<decltype(column)>{{}, column.initial}});
          },
          theirs.column);
    }

  const uint32_t offset = target.GetVertexCount();
  target.positions_.insert(target.positions_.end(), source.positions_.begin(), source.positions_.end());
  for (const auto& [a, b, c] : source.triangles_) target.triangles_.push_back({offset + a, offset + b, offset + c});
  for (auto& ours : target.attributes_) {
    const auto* theirs = source.findAttribute(ours.domain, ours.name);
    std::visit(
        [&]<class T>(CTriangulation::CColumn<T>& column) {
          if (theirs) {
            const auto& more = std::get<CTriangulation::CColumn<T>>(theirs->column).values;
            column.values.insert(column.values.end(), more.begin(), more.end());
          }
          column.values.resize(target.getSize(ours.domain), column.initial);
        },
        ours.column);
  }
  target.touch();
}

}  // namespace Geometry

namespace {

using Geometry::CTriangulation;

template <class T>
bool IsFiniteValue(const T&) {
  return true;
}
bool IsFiniteValue(float value) { return IsFinite(value); }
template <IsCbVector T>
bool IsFiniteValue(const T& value) {
  return IsFinite(value);
}
bool IsFiniteValue(const CTriangulation::CornerParameters& value) {
  return IsFinite(value[0]) && IsFinite(value[1]) && IsFinite(value[2]);
}

template <class T>
std::vector<T> ReadFinite(CbStreamReadBinary& stream, uint32_t count) {
  std::vector<T> values = stream.ReadArray<T>(count);
  for (const T& value : values)
    if (!IsFiniteValue(value)) throw CbExceptionStream("A mesh holds a number that is not finite.");
  return values;
}

/// Reads the column whose type has the code `I` + 1.
template <size_t I = 0>
CTriangulation::Column ReadColumn(CbStreamReadBinary& stream, uint32_t code, uint32_t count) {
  if constexpr (I < std::variant_size_v<CTriangulation::Column>) {
    if (code != I + 1) return ReadColumn<I + 1>(stream, code, count);
    using Column = std::variant_alternative_t<I, CTriangulation::Column>;
    return Column{ReadFinite<typename decltype(Column::values)::value_type>(stream, count), {}};
  } else {
    throw CbExceptionStream("A mesh holds an attribute of unknown type.");
  }
}

/// Adds what the stored form leaves out.
template <class T>
void Complete(CTriangulation::CAttribute& attribute, const Geometry::CAttributeId<T>& id) {
  auto* column = std::get_if<CTriangulation::CColumn<T>>(&attribute.column);
  if (!column || attribute.domain != id.domain || attribute.name != id.name) return;
  column->initial = id.initial;
  attribute.isNormal = id.isNormal;
}

}  // namespace

void CbStored<CTriangulation>::Write(CbStreamWriteBinary& stream, const CTriangulation& mesh) {
  const auto writeAll = [&]<class T>(std::span<const T> values) {
    stream.WriteBuffer(values.data(), values.size_bytes());
  };
  stream.WriteVersion(0);
  stream.Write(mesh.GetVertexCount());
  writeAll(mesh.GetPositions());
  stream.Write(mesh.GetTriangleCount());
  writeAll(mesh.GetTriangles());

  const auto& attributes = mesh.GetAttributes();
  stream.Write(uint32_t(std::count_if(attributes.begin(), attributes.end(), [](const auto& a) { return a.stored; })));
  for (const auto& attribute : attributes) {
    if (!attribute.stored) continue;
    stream.Write(uint8_t(attribute.domain));
    stream.Write(attribute.name);
    stream.Write(uint32_t(attribute.column.index() + 1));
    std::visit([&](const auto& column) { stream.WriteArray(column.values); }, attribute.column);
  }
}

CTriangulation CbStored<CTriangulation>::Read(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  std::vector<CbVector3f> positions = ReadFinite<CbVector3f>(stream, stream.Read<uint32_t>());
  std::vector<CTriangulation::Triangle> triangles = stream.ReadArray<CTriangulation::Triangle>(stream.Read<uint32_t>());
  for (const auto& triangle : triangles)
    for (uint32_t vertex : triangle)
      if (vertex >= positions.size()) throw CbExceptionStream("A mesh names a vertex that does not exist.");
  CTriangulation mesh(std::move(positions), std::move(triangles));

  for (uint32_t left = stream.Read<uint32_t>(); left > 0; --left) {
    const auto domain = stream.Read<uint8_t>();
    if (domain > 1) throw CbExceptionStream("A mesh holds an attribute of nothing known.");
    auto name = stream.Read<std::string>();
    const auto code = stream.Read<uint32_t>();
    const uint32_t count = domain == 0 ? mesh.GetVertexCount() : mesh.GetTriangleCount();
    CTriangulation::CAttribute attribute{Geometry::EDomain(domain), std::move(name), true, false,
                                         ReadColumn(stream, code, count)};
    Complete(attribute, Geometry::Attributes::Normal);
    Complete(attribute, Geometry::Attributes::Color);
    Complete(attribute, Geometry::Attributes::TriangleType);
    mesh.SetAttribute(std::move(attribute));
  }
  return mesh;
}
