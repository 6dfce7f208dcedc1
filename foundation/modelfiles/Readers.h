#pragma once

#include <QByteArray>
#include <bit>
#include <charconv>
#include <string_view>

#include "foundation/base/Exception.h"
#include "foundation/shapes/Triangulation.h"

class QFile;

/// One reader per format. All give right-handed coordinates, as in the file, and refuse what is damaged.
namespace ModelFiles {

Geometry::CTriangulation ReadStl(QFile&);
Geometry::CTriangulation ReadPly(const QByteArray& content);
Geometry::CTriangulation ReadAsc(const QByteArray& content);
Geometry::CTriangulation ReadHps(const QByteArray& content);

[[noreturn]] inline void ThrowNoGeometry() { throw CbException("No geometry found."); }

using Triangle = std::array<uint32_t, 3>;

/// A mesh of triangles over numbered points. A number out of range refuses it.
Geometry::CTriangulation MakeMesh(const std::vector<CbVector3f>& points, const std::vector<Triangle>& triangles);
/// A closed surface through the points of a scan.
Geometry::CTriangulation MakeSurface(const std::vector<CbVector3f>& points, const std::vector<CbVector3f>& normals);

/// Makes a mesh from points as they come: equal ones become one vertex, triangles with two equal corners vanish.
class CMeshBuilder {
 public:
  explicit CMeshBuilder(size_t expectedTriangles) {
    triangles_.reserve(expectedTriangles);
    positions_.reserve(expectedTriangles / 2 + 64);
    slots_.assign(std::bit_ceil(expectedTriangles + 64), Geometry::c_none);
  }

  uint32_t AddPoint(const CbVector3f& point) {
    if (!IsFinite(point)) ThrowNoGeometry();
    const CbVector3f p{point.x + 0.0f, point.y + 0.0f, point.z + 0.0f};  // -0 becomes 0
    size_t slot = hash(p) & (slots_.size() - 1);
    while (slots_[slot] != Geometry::c_none) {
      if (positions_[slots_[slot]] == p) return slots_[slot];
      slot = (slot + 1) & (slots_.size() - 1);
    }
    const auto index = uint32_t(positions_.size());
    slots_[slot] = index;
    positions_.push_back(p);
    if (positions_.size() > slots_.size() / 4 * 3) grow();
    return index;
  }
  void AddTriangle(uint32_t a, uint32_t b, uint32_t c) {
    if (a != b && b != c && c != a) {
      triangles_.push_back({a, b, c});
    } else {
      hasVanished_ = true;
    }
  }
  Geometry::CTriangulation Finish() {
    positions_.shrink_to_fit();
    triangles_.shrink_to_fit();
    slots_ = {};
    Geometry::CTriangulation mesh(std::move(positions_), std::move(triangles_));
    if (hasVanished_) mesh.RemoveUnusedVertices();  // they would count for its size
    return mesh;
  }

 private:
  static size_t hash(const CbVector3f& p) {
    const uint64_t xy = uint64_t(std::bit_cast<uint32_t>(p.x)) << 32 | std::bit_cast<uint32_t>(p.y);
    uint64_t hash = xy * 0x9E3779B97F4A7C15 ^ std::bit_cast<uint32_t>(p.z) * 0xC2B2AE3D27D4EB4F;
    hash = (hash ^ hash >> 32) * 0xD6E8FEB86659FD93;
    return hash ^ hash >> 32;
  }
  void grow() {
    slots_.assign(2 * slots_.size(), Geometry::c_none);
    for (uint32_t i = 0; i < positions_.size(); ++i) {
      size_t slot = hash(positions_[i]) & (slots_.size() - 1);
      while (slots_[slot] != Geometry::c_none) slot = (slot + 1) & (slots_.size() - 1);
      slots_[slot] = i;
    }
  }

  std::vector<CbVector3f> positions_;
  std::vector<Geometry::CTriangulation::Triangle> triangles_;
  std::vector<uint32_t> slots_;  // vertex indices, found by the hash of their position
  bool hasVanished_ = false;
};

/// Cuts a text into words and numbers, whatever the locale.
class CTextScanner {
 public:
  explicit CTextScanner(std::string_view text) : rest_(text) {}

  /// The next word between blanks and line ends; empty at the end.
  std::string_view ReadWord() {
    size_t begin = 0;
    while (begin < rest_.size() && isBlank(rest_[begin])) ++begin;
    size_t end = begin;
    while (end < rest_.size() && !isBlank(rest_[end])) ++end;
    const std::string_view word = rest_.substr(begin, end - begin);
    rest_.remove_prefix(end);
    return word;
  }
  /// What is left of the line, without its end.
  std::string_view ReadLine() {
    const size_t end = rest_.find('\n');
    std::string_view line = rest_.substr(0, end);
    rest_.remove_prefix(end == rest_.npos ? rest_.size() : end + 1);
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
  }
  std::string_view GetRest() const { return rest_; }

  template <class T>
  static bool Parse(std::string_view word, T& value) {
    if (word.starts_with('+')) word.remove_prefix(1);
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    if (end != word.data() + word.size()) return false;
    if constexpr (std::is_same_v<T, float>) {  // writers that count in doubles leave 1e-60 where 0 is meant
      if (double tiny; error == std::errc::result_out_of_range && Parse(word, tiny) && std::abs(tiny) < 1) {
        value = 0;
        return true;
      }
    }
    return error == std::errc();
  }

 private:
  static bool isBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

  std::string_view rest_;
};

}  // namespace ModelFiles
