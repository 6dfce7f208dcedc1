#include "foundation/shapes/FieldDistance.h"

#include <cfloat>
#include <cmath>
#include <limits>
#include <vector>

namespace Geometry {
namespace {

constexpr double c_infinite = std::numeric_limits<double>::infinity();

/// Along one row or column, each value becomes the least of (its distance to a cell)² + that cell's value. These are
/// parabolas, and their lower envelope is found in one sweep (Felzenszwalb and Huttenlocher).
void SpreadSquares(double* values, int count, size_t stride) {
  struct SParabola {
    double apex, height;
    double from;  // where it becomes the lowest
  };
  std::vector<SParabola> envelope;
  for (int i = 0; i < count; ++i) {
    SParabola next{.apex = double(i), .height = values[size_t(i) * stride], .from = -c_infinite};
    if (next.height == c_infinite) continue;
    for (; !envelope.empty(); envelope.pop_back()) {
      const SParabola& last = envelope.back();
      next.from = ((next.height - last.height) / (next.apex - last.apex) + next.apex + last.apex) / 2;
      if (next.from > last.from) break;
    }
    envelope.push_back(next);
  }
  if (envelope.empty()) return;
  size_t lowest = 0;
  for (int i = 0; i < count; ++i) {
    while (lowest + 1 < envelope.size() && envelope[lowest + 1].from <= i) ++lowest;
    const double way = i - envelope[lowest].apex;
    values[size_t(i) * stride] = way * way + envelope[lowest].height;
  }
}

}  // namespace

KvField2D<float> ComputeFieldDistance(const KvField2D<bool>& mask) {
  const int width = mask.GetWidth(), height = mask.GetHeight();
  KvField2D<float> distances(width, height, FLT_MAX);
  std::vector<double> squares;
  squares.reserve(mask.GetValues().size());
  for (const bool isSet : mask.GetValues()) squares.push_back(isSet ? 0 : c_infinite);
  if (squares.empty()) return distances;

  for (int y = 0; y < height; ++y) SpreadSquares(&squares[size_t(y) * size_t(width)], width, 1);
  for (int x = 0; x < width; ++x) SpreadSquares(&squares[size_t(x)], height, size_t(width));
  for (size_t i = 0; i < squares.size(); ++i) {
    if (squares[i] != c_infinite) distances.GetValues()[i] = float(std::sqrt(squares[i]));
  }
  return distances;
}

}  // namespace Geometry
