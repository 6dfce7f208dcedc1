#include <algorithm>
#include <array>
#include <cstring>
#include <optional>

#include "foundation/modelfiles/Readers.h"

namespace ModelFiles {
namespace {

enum class EType { Int8, UInt8, Int16, UInt16, Int32, UInt32, Float, Double };
constexpr struct {
  std::string_view name, otherName;
  size_t size;
} c_types[] = {{"char", "int8", 1}, {"uchar", "uint8", 1}, {"short", "int16", 2},   {"ushort", "uint16", 2},
               {"int", "int32", 4}, {"uint", "uint32", 4}, {"float", "float32", 4}, {"double", "float64", 8}};

struct SProperty {
  std::string_view name;
  EType type;
  std::optional<EType> countType;  // of a list
};
struct SElement {
  std::string_view name;
  uint64_t count;
  std::vector<SProperty> properties;

  int Find(std::string_view property) const {
    const auto found = std::ranges::find(properties, property, &SProperty::name);
    return found == properties.end() ? -1 : int(found - properties.begin());
  }
};

/// Gives the values behind the header, in whichever of the three forms they are.
class CData {
 public:
  enum class EForm { Text, LittleEndian, BigEndian };
  CData(std::string_view rest, EForm form) : rest_(rest), text_(rest), form_(form) {}

  double Read(EType type) {
    if (form_ == EForm::Text) {
      double value;
      if (!CTextScanner::Parse(text_.ReadWord(), value)) ThrowNoGeometry();
      return value;
    }
    switch (type) {
      case EType::Int8:
        return readBytes<int8_t>();
      case EType::UInt8:
        return readBytes<uint8_t>();
      case EType::Int16:
        return readBytes<int16_t>();
      case EType::UInt16:
        return readBytes<uint16_t>();
      case EType::Int32:
        return readBytes<int32_t>();
      case EType::UInt32:
        return readBytes<uint32_t>();
      case EType::Float:
        return readBytes<float>();
      case EType::Double:
        return readBytes<double>();
    }
    ThrowNoGeometry();
  }
  /// For counts and indices; anything that is none is refused.
  uint32_t ReadIndex(EType type) {
    const double value = Read(type);
    if (!(value >= 0 && value < Geometry::c_none && value == double(uint32_t(value)))) ThrowNoGeometry();
    return uint32_t(value);
  }
  void Skip(const SProperty& property) {
    for (uint32_t left = property.countType ? ReadIndex(*property.countType) : 1; left > 0; --left) Read(property.type);
  }

 private:
  template <class T>
  T readBytes() {
    std::array<char, sizeof(T)> bytes;
    if (rest_.size() < sizeof(T)) ThrowNoGeometry();
    std::memcpy(bytes.data(), rest_.data(), sizeof(T));
    rest_.remove_prefix(sizeof(T));
    if (form_ == EForm::BigEndian) std::ranges::reverse(bytes);
    return std::bit_cast<T>(bytes);
  }

  std::string_view rest_;
  CTextScanner text_;
  EForm form_;
};

EType ParseType(std::string_view word) {
  for (size_t i = 0; i < std::size(c_types); ++i)
    if (word == c_types[i].name || word == c_types[i].otherName) return EType(i);
  ThrowNoGeometry();
}

struct SHeader {
  CData::EForm form;
  std::vector<SElement> elements;
};

SHeader ReadHeader(CTextScanner& text) {
  SHeader header{};
  if (text.ReadLine() != "ply") ThrowNoGeometry();
  bool hasForm = false;
  while (true) {
    if (text.GetRest().empty()) ThrowNoGeometry();
    CTextScanner line(text.ReadLine());
    const std::string_view word = line.ReadWord();
    if (word == "end_header") break;
    if (word == "format") {
      const std::string_view form = line.ReadWord();
      hasForm = true;
      if (form == "ascii")
        header.form = CData::EForm::Text;
      else if (form == "binary_little_endian")
        header.form = CData::EForm::LittleEndian;
      else if (form == "binary_big_endian")
        header.form = CData::EForm::BigEndian;
      else
        ThrowNoGeometry();
    } else if (word == "element") {
      SElement element{line.ReadWord(), 0, {}};
      if (!CTextScanner::Parse(line.ReadWord(), element.count)) ThrowNoGeometry();
      header.elements.push_back(std::move(element));
    } else if (word == "property") {
      if (header.elements.empty()) ThrowNoGeometry();
      SProperty property{};
      std::string_view type = line.ReadWord();
      if (type == "list") {
        property.countType = ParseType(line.ReadWord());
        type = line.ReadWord();
      }
      property.type = ParseType(type);
      property.name = line.ReadWord();
      header.elements.back().properties.push_back(property);
    }
  }
  if (!hasForm) ThrowNoGeometry();
  return header;
}

/// Reads x, y, z of every vertex, and its normal where there is one.
void ReadVertices(CData& data, const SElement& element, std::vector<CbVector3f>& points,
                  std::vector<CbVector3f>& normals) {
  const int places[] = {element.Find("x"),  element.Find("y"),  element.Find("z"),
                        element.Find("nx"), element.Find("ny"), element.Find("nz")};
  if (places[0] < 0 || places[1] < 0 || places[2] < 0) ThrowNoGeometry();
  const bool hasNormals = places[3] >= 0 && places[4] >= 0 && places[5] >= 0;
  std::vector<float> values(element.properties.size());
  for (uint64_t i = 0; i < element.count; ++i) {
    for (size_t k = 0; k < values.size(); ++k) {
      const SProperty& property = element.properties[k];
      if (property.countType)
        data.Skip(property);
      else
        values[k] = float(data.Read(property.type));
    }
    points.push_back({values[places[0]], values[places[1]], values[places[2]]});
    if (!IsFinite(points.back())) ThrowNoGeometry();
    if (hasNormals) normals.push_back({values[places[3]], values[places[4]], values[places[5]]});
  }
}

/// Reads the corners of every face; those of more than three become fans.
void ReadFaces(CData& data, const SElement& element, std::vector<Triangle>& triangles) {
  for (uint64_t i = 0; i < element.count; ++i)
    for (const SProperty& property : element.properties) {
      if (!property.countType || (property.name != "vertex_indices" && property.name != "vertex_index")) {
        data.Skip(property);
        continue;
      }
      const uint32_t corners = data.ReadIndex(*property.countType);
      uint32_t first = 0, last = 0;
      for (uint32_t k = 0; k < corners; ++k) {
        const uint32_t corner = data.ReadIndex(property.type);
        if (k == 0) first = corner;
        if (k > 1) triangles.push_back({first, last, corner});
        last = corner;
      }
    }
}

}  // namespace

Geometry::CTriangulation ReadPly(const QByteArray& content) {
  CTextScanner text({content.data(), size_t(content.size())});
  const SHeader header = ReadHeader(text);
  CData data(text.GetRest(), header.form);
  std::vector<CbVector3f> points, normals;
  std::vector<Triangle> triangles;
  for (const SElement& element : header.elements) {
    if (element.properties.empty()) continue;  // takes no room, however many there are
    if (element.name == "vertex") {
      ReadVertices(data, element, points, normals);
    } else if (element.name == "face") {
      ReadFaces(data, element, triangles);
    } else {
      for (uint64_t i = 0; i < element.count; ++i)
        for (const SProperty& property : element.properties) data.Skip(property);
    }
  }
  if (triangles.empty()) return MakeSurface(points, normals);
  return MakeMesh(points, triangles);
}

}  // namespace ModelFiles
