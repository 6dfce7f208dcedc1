#pragma once

#include <cstdint>
#include <vector>

/// The two lookup tables of KvEffectPostProcessSMAA, computed at their first use. glsl/smaa_weights.frag reads them and
/// must agree with the layouts given here.
///
/// An edge runs between two rows of pixels: the "own" row of the pixel that has the edge at its top, and the "other"
/// one above. The same holds for columns, with left in place of top.
namespace SMAATables {

struct STable {
  uint32_t width, height, channels;
  std::vector<uint8_t> texels;  ///< row by row

  uint8_t& At(uint32_t x, uint32_t y, uint32_t channel = 0) { return texels[(y * width + x) * channels + channel]; }
  uint8_t At(uint32_t x, uint32_t y, uint32_t channel = 0) const {
    return texels[(y * width + x) * channels + channel];
  }
};

/// Where an edge that crosses the end of a line lies; the bits of an end's pattern.
inline constexpr uint32_t c_crossesOwnRow = 1, c_crossesOtherRow = 2;
inline constexpr uint32_t c_longestLine = 64;      ///< pixels to either side
inline constexpr uint32_t c_longestDiagonal = 32;  ///< unit edges to either side, two a pixel
inline constexpr uint32_t c_lineBlock = c_longestLine + 1, c_diagonalBlock = c_longestDiagonal + 1;
inline constexpr uint32_t c_firstDiagonalRow = 4 * c_lineBlock;

/// How much of the own pixel (channel 0) and of the other one (channel 1) the redrawn line cuts off, from 0 to 255.
///
/// Straight lines: x is the left end's pattern times c_lineBlock plus the pixels up to that end; y the same for the
/// right end. Staircases that fall to the right lie below these: x is c_diagonalBlock if the left end bends, plus the
/// unit edges up to that end; y is c_firstDiagonalRow plus the same for the right end.
const STable& GetAreas();

/// How many of two further pixels a line goes on: 0, 1 or 2. One bilinear fetch reads four edges as the bits of a
/// number: 8 the near pixel of the own row, 4 its far one, 2 and 1 those of the other row. y is that number for the
/// edges along the line, x the one for the edges across it; when searching to the right, x is 16 more.
const STable& GetSearchSteps();

}  // namespace SMAATables
