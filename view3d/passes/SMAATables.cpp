#include "view3d/passes/SMAATables.h"

#include <algorithm>
#include <cmath>

#include "foundation/base/Color.h"

// Heights count in pixels from the edge, positive into the own row.
namespace SMAATables {
namespace {

/// Between a straight piece of line and the edge, on either side of it.
struct SAreas {
  float own = 0, other = 0;

  void Add(float width, float from, float to) {
    if (from * to < 0) {  // two triangles
      const float toCrossing = width * from / (from - to);
      Add(toCrossing, from, 0);
      Add(width - toCrossing, 0, to);
    } else {
      (from + to > 0 ? own : other) += width * std::abs(from + to) / 2;
    }
  }
};

/// Runs straight from its first height to 0 in its middle, and on to its last height.
struct SRedrawnLine {
  float length, first, last;

  float GetHeight(float place) const {
    const float t = 2 * place / length - 1;
    return t < 0 ? -t * first : t * last;
  }
};

/// The line begins in the middle of the crossing edge. Where edges cross on both sides, it goes on as it came.
float GetEndHeight(uint32_t pattern, uint32_t oppositePattern) {
  const auto getHeight = [](uint32_t p) { return p == c_crossesOwnRow ? 0.5f : p == c_crossesOtherRow ? -0.5f : 0.0f; };
  return pattern == (c_crossesOwnRow | c_crossesOtherRow) ? -getHeight(oppositePattern) : getHeight(pattern);
}

/// The pixel's areas under a line whose height is that of the redrawn line plus `slope` times the way from the pixel's
/// middle. The redrawn line's middle may lie in the pixel's middle, so each half is a straight piece.
SAreas GetPixelAreas(const SRedrawnLine& line, float middle, float slope) {
  const auto getHeight = [&](float offset) {
    return line.GetHeight(std::clamp(middle + offset, 0.0f, line.length)) + slope * offset;
  };
  SAreas areas;
  areas.Add(0.5f, getHeight(-0.5f), getHeight(0));
  areas.Add(0.5f, getHeight(0), getHeight(0.5f));
  return areas;
}

SAreas GetLineAreas(uint32_t x, uint32_t y) {
  const uint32_t leftEnd = x / c_lineBlock, rightEnd = y / c_lineBlock;
  const auto left = float(x % c_lineBlock), right = float(y % c_lineBlock);
  return GetPixelAreas({left + 1 + right, GetEndHeight(leftEnd, rightEnd), GetEndHeight(rightEnd, leftEnd)},
                       left + 0.5f, 0);
}

/// Here the heights are those above the diagonal through the middles of the unit edges. A staircase bends where two
/// unit edges in a row run the same way, and the line goes through the corner between them.
SAreas GetDiagonalAreas(uint32_t x, uint32_t y) {
  const auto getLag = [](uint32_t place) {  // how far the line's fall stays behind the diagonal's at that end
    const bool bends = place >= c_diagonalBlock, endsLevel = place % c_diagonalBlock % 2 == 0;
    return !bends ? 0.0f : endsLevel ? 0.5f : -0.5f;
  };
  const float left = float(x % c_diagonalBlock) / 2, right = float(y % c_diagonalBlock) / 2;  // in pixels
  return GetPixelAreas({left + 0.5f + right, getLag(x), -getLag(y)}, left + 0.25f, 1);
}

STable MakeTable(uint32_t width, uint32_t height, uint32_t channels) {
  return {width, height, channels, std::vector<uint8_t>(size_t(width) * height * channels)};
}

STable ComputeAreas() {
  STable table = MakeTable(4 * c_lineBlock, c_firstDiagonalRow + 2 * c_diagonalBlock, 2);
  for (uint32_t y = 0; y < table.height; ++y) {
    const bool isDiagonal = y >= c_firstDiagonalRow;
    for (uint32_t x = 0; x < (isDiagonal ? 2 * c_diagonalBlock : table.width); ++x) {
      const SAreas areas = isDiagonal ? GetDiagonalAreas(x, y - c_firstDiagonalRow) : GetLineAreas(x, y);
      table.At(x, y, 0) = KvColorRGBA::ConvertToUInt8(areas.own);
      table.At(x, y, 1) = KvColorRGBA::ConvertToUInt8(areas.other);
    }
  }
  return table;
}

STable ComputeSearchSteps() {
  constexpr uint32_t c_patterns = 16, c_ownNear = 8, c_ownFar = 4, c_otherNear = 2, c_otherFar = 1;
  STable table = MakeTable(2 * c_patterns, c_patterns, 1);
  for (uint32_t along = 0; along < c_patterns; ++along) {
    const bool nearGoesOn = along & c_ownNear, farGoesOn = along & c_ownFar;
    for (uint32_t across = 0; across < c_patterns; ++across) {
      // A crossing edge lies at the left of its pixel: behind it when going left, before it when going right.
      const bool nearCrosses = across & (c_ownNear | c_otherNear), farCrosses = across & (c_ownFar | c_otherFar);
      table.At(across, along) = !nearGoesOn ? 0 : nearCrosses || !farGoesOn ? 1 : 2;
      table.At(c_patterns + across, along) = !nearGoesOn || nearCrosses ? 0 : !farGoesOn || farCrosses ? 1 : 2;
    }
  }
  return table;
}

}  // namespace

const STable& GetAreas() {
  static const STable c_table = ComputeAreas();
  return c_table;
}

const STable& GetSearchSteps() {
  static const STable c_table = ComputeSearchSteps();
  return c_table;
}

}  // namespace SMAATables
