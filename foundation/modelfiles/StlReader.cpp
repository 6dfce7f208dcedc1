#include <QFile>
#include <algorithm>
#include <cctype>
#include <cstring>

#include "foundation/modelfiles/Readers.h"

namespace ModelFiles {
namespace {

constexpr qint64 c_headerSize = 84, c_triangleSize = 50;

// A text has a letter or a blank where a binary file has the highest byte of its count, which makes a larger one.
constexpr uint32_t c_largestCount = 0x08FFFFFF;

[[noreturn]] void ThrowTruncated() { throw CbException("The file is truncated."); }

/// Goes through the file in pieces, so that it never lies in memory as a whole.
Geometry::CTriangulation ReadBinary(QFile& file, uint32_t count) {
  CMeshBuilder mesh(count);
  std::vector<char> buffer(std::min<qint64>(count, 4096) * c_triangleSize);
  for (uint32_t left = count; left > 0;) {
    const uint32_t next = std::min(left, 4096u);
    if (file.read(buffer.data(), next * c_triangleSize) != next * c_triangleSize) ThrowTruncated();
    for (uint32_t i = 0; i < next; ++i) {
      CbVector3f corners[3];
      std::memcpy(corners, buffer.data() + i * c_triangleSize + sizeof(CbVector3f), sizeof corners);
      const uint32_t a = mesh.AddPoint(corners[0]), b = mesh.AddPoint(corners[1]), c = mesh.AddPoint(corners[2]);
      mesh.AddTriangle(a, b, c);
    }
    left -= next;
  }
  return mesh.Finish();
}

bool IsWord(std::string_view word, std::string_view lowerCase) {
  return std::ranges::equal(word, lowerCase, [](char a, char b) { return std::tolower(uint8_t(a)) == b; });
}

/// Any case and spacing, several solids. A text that stops before its end is refused: half a model is none.
Geometry::CTriangulation ReadText(std::string_view text) {
  // Editors put a byte order mark before it, old programs padding or an end-of-file mark behind it.
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  while (text.ends_with('\0') || text.ends_with('\x1A')) text.remove_suffix(1);
  CTextScanner scanner(text);
  CMeshBuilder mesh(text.size() / 250);
  bool hasFacets = false;
  const auto refuse = [&] {
    if (hasFacets && scanner.GetRest().empty()) {
      ThrowTruncated();
    } else {
      ThrowNoGeometry();
    }
  };
  const auto expect = [&](std::string_view word) {
    if (!IsWord(scanner.ReadWord(), word)) refuse();
  };
  const auto readNumber = [&] {
    float value = 0;
    if (!CTextScanner::Parse(scanner.ReadWord(), value)) refuse();
    return value;
  };
  const auto readFacet = [&] {
    hasFacets = true;
    // The normal is often nonsense, even no number, or missing.
    for (int words = 0; !IsWord(scanner.ReadWord(), "outer"); ++words)
      if (words == 4) refuse();
    expect("loop");
    uint32_t corners[3];
    for (uint32_t& corner : corners) {
      expect("vertex");
      const float x = readNumber(), y = readNumber(), z = readNumber();
      corner = mesh.AddPoint({x, y, z});
    }
    expect("endloop");
    expect("endfacet");
    mesh.AddTriangle(corners[0], corners[1], corners[2]);
  };
  // A name is any words, or none. It ends with its line, or where the first facet begins.
  const auto skipName = [&] {
    const std::string_view rest = scanner.GetRest(), line = rest.substr(0, rest.find_first_of("\r\n"));
    size_t end = line.size();
    CTextScanner words(line);
    for (std::string_view word = words.ReadWord(), before; !word.empty() && end == line.size();
         before = std::exchange(word, words.ReadWord()))
      if (IsWord(before, "facet") && IsWord(word, "normal")) end = size_t(before.data() - line.data());
    scanner = CTextScanner(rest.substr(end));
  };
  for (std::string_view word = scanner.ReadWord(); !word.empty(); word = scanner.ReadWord()) {
    if (!IsWord(word, "solid")) ThrowNoGeometry();
    skipName();
    for (word = scanner.ReadWord(); IsWord(word, "facet"); word = scanner.ReadWord()) readFacet();
    if (!IsWord(word, "endsolid")) refuse();
    skipName();
  }
  return mesh.Finish();
}

}  // namespace

Geometry::CTriangulation ReadStl(QFile& file) {
  const QByteArray header = file.read(c_headerSize);
  if (header.size() == c_headerSize) {
    uint32_t count;
    std::memcpy(&count, header.data() + 80, sizeof count);
    // Many binary files begin with "solid", so only the size tells: the letters of a text are a larger count than any
    // file holds. Some writers leave the count at 0, others put something behind the last triangle.
    const qint64 size = file.size() - c_headerSize;
    if (size >= c_triangleSize * count) {
      return ReadBinary(file, size % c_triangleSize == 0 ? uint32_t(size / c_triangleSize) : count);
    }
    if (count <= c_largestCount && !header.contains("endsolid")) ThrowTruncated();
  }
  const QByteArray text = header + file.readAll();
  return ReadText({text.data(), size_t(text.size())});
}

}  // namespace ModelFiles
