#include <algorithm>
#include <cctype>
#include <cmath>
#include <string>

#include "foundation/modelfiles/Readers.h"

namespace ModelFiles {
namespace {

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

/// Commas within numbers, as some countries write them: only where something else stands between the numbers.
bool HasDecimalCommas(std::string_view line) {
  if (line.find('.') != line.npos || line.find_first_of(" \t;", line.find_first_of(',')) == line.npos) return false;
  for (size_t i = line.find(','); i != line.npos; i = line.find(',', i + 1))
    if (i == 0 || i + 1 == line.size() || !IsDigit(line[i - 1]) || !IsDigit(line[i + 1])) return false;
  return line.find(',') != line.npos;
}

/// The numbers of a line; none when anything else is in it.
std::vector<float> ParseNumbers(std::string_view text, bool hasDecimalCommas) {
  std::string line(text);
  for (char& c : line) {
    if (c == ',' && hasDecimalCommas)
      c = '.';
    else if (c == ',' || c == ';')
      c = ' ';
  }
  std::vector<float> numbers;
  CTextScanner words(line);
  for (std::string_view word = words.ReadWord(); !word.empty(); word = words.ReadWord()) {
    float number;
    if (!CTextScanner::Parse(word, number)) return {};
    numbers.push_back(number);
  }
  return numbers;
}

}  // namespace

/// One point a line. A heading or the number of points may come first; more columns are normals if they are six and the
/// last three have length 1, as colours never have; scanners write zeros where they found none.
Geometry::CTriangulation ReadAsc(const QByteArray& content) {
  CTextScanner text({content.data(), size_t(content.size())});
  std::vector<CbVector3f> points, normals;
  size_t columns = 0;
  bool hasDecimalCommas = false, isFirst = true;
  while (!text.GetRest().empty()) {
    const std::string_view line = text.ReadLine();
    const size_t begin = line.find_first_not_of(" \t");
    if (begin == line.npos || line[begin] == '#') continue;
    if (columns == 0) hasDecimalCommas = HasDecimalCommas(line);
    const std::vector<float> numbers = ParseNumbers(line, hasDecimalCommas);
    if (std::exchange(isFirst, false) && numbers.size() < 2) continue;
    if (columns == 0) columns = numbers.size();
    if (numbers.size() < 3 || numbers.size() != columns) ThrowNoGeometry();
    points.push_back({numbers[0], numbers[1], numbers[2]});
    if (!IsFinite(points.back())) ThrowNoGeometry();
    if (columns != 6) continue;
    const CbVector3f normal{numbers[3], numbers[4], numbers[5]};
    normals.push_back(std::abs(normal.Length() - 1) < 0.05f ? normal : CbVector3f{});
  }
  return MakeSurface(points, normals);
}

}  // namespace ModelFiles
