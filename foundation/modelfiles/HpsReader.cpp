#include <algorithm>
#include <cstring>
#include <optional>
#include <pugixml.hpp>

#include "foundation/modelfiles/Readers.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace ModelFiles {
namespace {

/// Reads the commands that grow a strip of triangles from its rim: a closed list of vertices with a current entry.
class CFacetReader {
 public:
  CFacetReader(const QByteArray& commands, size_t sizeAfter7)
      : rest_(commands.data(), size_t(commands.size())), sizeAfter7_(sizeAfter7) {}

  /// Nothing when the commands make no sense.
  std::optional<std::vector<Triangle>> Run() {
    while (!rest_.empty() && isGood_) {
      const auto command = uint8_t(read(1));
      if (command >= 4 && command <= 6)
        startStrip(command);
      else if (command == 10)
        ++next_;
      else if (command > 10 || at_ == Geometry::c_none)
        isGood_ = false;
      else
        continueStrip(command);
    }
    if (!isGood_) return {};
    return std::move(triangles_);
  }

 private:
  struct SEntry {
    uint32_t vertex, previous, next;
  };

  uint32_t read(size_t size) {
    uint32_t value = 0;
    if (rest_.size() < size) {
      isGood_ = false;
      rest_ = {};
      return 0;
    }
    std::memcpy(&value, rest_.data(), size);
    rest_.remove_prefix(size);
    return value;
  }

  void startStrip(uint8_t command) {
    Triangle corners;
    for (uint32_t& corner : corners) corner = command == 4 ? next_++ : read(command == 5 ? 2 : 4);
    triangles_.push_back(corners);
    rim_ = {{corners[0], 2, 1}, {corners[1], 0, 2}, {corners[2], 1, 0}};
    at_ = 0;
  }
  void continueStrip(uint8_t command) {
    const uint32_t previous = rim_[at_].previous, next = rim_[at_].next, afterNext = rim_[next].next;
    const uint32_t vertex = rim_[at_].vertex;
    switch (command) {
      case 0:
      case 7:
      case 8: {
        const uint32_t added = command == 0 ? next_++ : read(command == 7 ? sizeAfter7_ : 4);
        triangles_.push_back({added, rim_[next].vertex, vertex});
        rim_.push_back({added, at_, next});
        rim_[at_].next = rim_[next].previous = uint32_t(rim_.size() - 1);
        at_ = next;
        break;
      }
      case 1:
        triangles_.push_back({vertex, rim_[previous].vertex, rim_[next].vertex});
        remove(at_);
        break;
      case 2:
        triangles_.push_back({vertex, rim_[afterNext].vertex, rim_[next].vertex});
        remove(next);
        break;
      case 3:
        at_ = next;
        break;
      case 9: {
        const bool areTwins = previous != next && rim_[previous].vertex == rim_[next].vertex;
        remove(at_);
        if (areTwins) remove(previous);
        break;
      }
    }
  }
  /// The entry behind the removed one becomes the current one.
  void remove(uint32_t entry) {
    const auto [vertex, previous, next] = rim_[entry];
    rim_[previous].next = next;
    rim_[next].previous = previous;
    at_ = next == entry ? Geometry::c_none : next;
  }

  std::string_view rest_;
  const size_t sizeAfter7_;
  std::vector<Triangle> triangles_;
  std::vector<SEntry> rim_;
  uint32_t at_ = Geometry::c_none, next_ = 0;
  bool isGood_ = true;
};

QByteArray Decode(const pugi::xml_node& node) {
  return QByteArray::fromBase64(QByteArray::fromRawData(node.text().get(), qsizetype(std::strlen(node.text().get()))));
}

/// Command 7 comes with four bytes or with two; the numbers of triangles and vertices tell.
std::vector<Triangle> ReadFacets(const pugi::xml_node& node, size_t vertices) {
  const QByteArray commands = Decode(node);
  for (size_t sizeAfter7 : {4, 2}) {
    auto triangles = CFacetReader(commands, sizeAfter7).Run();
    if (!triangles || triangles->size() != node.attribute("facet_count").as_ullong()) continue;
    if (std::ranges::all_of(*triangles, [&](const Triangle& t) { return std::ranges::max(t) < vertices; }))
      return std::move(*triangles);
  }
  ThrowNoGeometry();
}

std::vector<CbVector3f> ReadVertices(const pugi::xml_node& node) {
  const QByteArray bytes = Decode(node);
  const size_t count = size_t(bytes.size()) / sizeof(CbVector3f);
  if (size_t(bytes.size()) % sizeof(CbVector3f) || count != node.attribute("vertex_count").as_ullong())
    ThrowNoGeometry();
  std::vector<CbVector3f> points(count);
  if (count) std::memcpy(points.data(), bytes.data(), size_t(bytes.size()));
  return points;
}

}  // namespace

Geometry::CTriangulation ReadHps(const QByteArray& content) {
  pugi::xml_document document;
  if (!document.load_buffer(content.data(), size_t(content.size()), pugi::parse_default | pugi::parse_trim_pcdata))
    ThrowNoGeometry();
  const pugi::xml_node geometry = document.child("HPS").child("Packed_geometry");
  const std::string_view schema = geometry.child("Schema").text().get();
  if (!geometry) ThrowNoGeometry();
  if (schema != "CA" && schema != "CC") throw CbException("Unknown file format specified.");  // encrypted or compressed
  const pugi::xml_node data = geometry.child("Binary_data").child(schema.data());
  const std::vector<CbVector3f> points = ReadVertices(data.child("Vertices"));
  Geometry::CTriangulation mesh = MakeMesh(points, ReadFacets(data.child("Facets"), points.size()));
  // Writers don't agree which side of the strip is the outside.
  if (!Geometry::ComputeMassProperties(mesh)) mesh.FlipTriangles();
  return mesh;
}

}  // namespace ModelFiles
