// Slicing, without ever making a slice:
//
// 1. Each triangle is rasterised from above, in fixed point with the top-left rule, so that a closed mesh leaves
//    neither gaps nor doubled pixels. That gives each pixel the heights at which it enters and leaves a solid.
// 2. Summing these from the bottom up (the non-zero winding rule) gives the pixel's runs of cured slices.
// 3. Islands can only begin where a run begins. Slice by slice, the new runs and those that still hang are grouped by a
//    flood fill; a group that touches a held run is held from then on.

#include "builder/geometry/SlicedSolid.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Geometry {
namespace {

constexpr float c_finestPixel = 0.1f;      // mm
constexpr float c_sliceThickness = 0.05f;  // mm
constexpr int c_subpixelBits = 8;
constexpr int64_t c_subpixels = 1 << c_subpixelBits;
constexpr float c_farthest = 1 << 28;  // subpixels or slices; products of two differences still fit into 64 bits

/// The first slice whose middle is at or above the height.
int GetSliceAbove(float height) {
  // A little off the middle, so that rounding does not decide about a flat face at a round height.
  constexpr float c_middle = 0.5003f;
  return int(std::ceil(std::clamp(height / c_sliceThickness - c_middle, 0.0f, c_farthest)));
}

/// Where the vertical line through a pixel passes through a surface.
struct SCrossing {
  uint32_t pixel;
  int slice;
  int winding;  // 1 into the solid, -1 out of it
};

/// In subpixels from the middle of the window's first pixel; z stays in millimetres.
struct SFixedPoint {
  int32_t x, y;
  float z;
};

void RasteriseTriangle(SFixedPoint a, SFixedPoint b, SFixedPoint c, const SPixelWindow& window,
                       std::vector<SCrossing>& crossings) {
  const auto roundUp = [](int32_t subpixel) { return int((subpixel + c_subpixels - 1) >> c_subpixelBits); };
  const int left = std::max(0, roundUp(std::min({a.x, b.x, c.x})));
  const int right = std::min(window.columns - 1, std::max({a.x, b.x, c.x}) >> c_subpixelBits);
  const int back = std::max(0, roundUp(std::min({a.y, b.y, c.y})));
  const int front = std::min(window.rows - 1, std::max({a.y, b.y, c.y}) >> c_subpixelBits);
  if (left > right || back > front) return;

  // Twice the area of the triangle between an edge and a point.
  const auto getSide = [](const SFixedPoint& from, const SFixedPoint& to, int64_t x, int64_t y) {
    return int64_t(to.x - from.x) * (y - from.y) - int64_t(to.y - from.y) * (x - from.x);
  };
  const int64_t signedArea = getSide(a, b, c.x, c.y);
  if (signedArea == 0) return;
  const bool facesDown = signedArea < 0;
  if (facesDown) std::swap(b, c);
  const double area = double(std::abs(signedArea));

  // A pixel exactly on an edge belongs to one of the two triangles there.
  const auto getLeast = [](const SFixedPoint& from, const SFixedPoint& to) {
    return to.y < from.y || (to.y == from.y && to.x > from.x) ? 0 : 1;
  };
  const int leastA = getLeast(b, c), leastB = getLeast(c, a), leastC = getLeast(a, b);
  for (int row = back; row <= front; ++row)
    for (int column = left; column <= right; ++column) {
      const int64_t x = column * c_subpixels, y = row * c_subpixels;
      const int64_t weightA = getSide(b, c, x, y), weightB = getSide(c, a, x, y), weightC = getSide(a, b, x, y);
      if (weightA < leastA || weightB < leastB || weightC < leastC) continue;
      const double z = (double(weightA) * a.z + double(weightB) * b.z + double(weightC) * c.z) / area;
      crossings.push_back({uint32_t(row * window.columns + column), GetSliceAbove(float(z)), facesDown ? 1 : -1});
    }
}

std::vector<SCrossing> FindCrossings(std::span<const SPrintPart> parts, const SPixelWindow& window) {
  const auto toSubpixels = [&](float millimetres, int firstPixel) {
    const float pixels = millimetres / window.pixel - 0.5f - float(firstPixel);
    return int32_t(std::clamp(pixels * c_subpixels, -c_farthest, c_farthest));
  };
  std::vector<SCrossing> crossings;
  std::vector<SFixedPoint> points;
  for (const SPrintPart& part : parts) {
    points.clear();
    for (const CbVector3f& position : part.mesh->GetPositions()) {
      const CbVector3f p = part.placement.TransformPoint(position);
      points.push_back({toSubpixels(p.x, window.left), toSubpixels(p.y, window.back), p.z});
    }
    for (const auto& [a, b, c] : part.mesh->GetTriangles())
      RasteriseTriangle(points[a], points[b], points[c], window, crossings);
  }
  return crossings;
}

/// By pixel with a counting sort, then the few of each pixel from the bottom up.
std::vector<SCrossing> SortCrossings(const std::vector<SCrossing>& crossings, size_t pixels) {
  std::vector<uint32_t> next(pixels + 1);
  for (const SCrossing& crossing : crossings) ++next[crossing.pixel + 1];
  std::partial_sum(next.begin(), next.end(), next.begin());
  std::vector<SCrossing> sorted(crossings.size());
  for (const SCrossing& crossing : crossings) sorted[next[crossing.pixel]++] = crossing;
  for (auto first = sorted.begin(); first != sorted.end();) {
    const auto end = sorted.begin() + next[first->pixel];
    std::sort(first, end, [](const SCrossing& a, const SCrossing& b) { return a.slice < b.slice; });
    first = end;
  }
  return sorted;
}

}  // namespace

SPixelWindow::SPixelWindow(const KvBoundingBox3D& box, const SBuildVolume& volume, float pixelSize) : pixel(pixelSize) {
  if (!box.IsValid()) return;
  const auto toPixel = [&](float millimetres, float end) { return int(std::clamp(millimetres, 0.0f, end) / pixel); };
  // One more on each side, for the ground that touches the solid there.
  left = toPixel(box.GetMin().x, volume.width) - 1;
  back = toPixel(box.GetMin().y, volume.depth) - 1;
  columns = toPixel(box.GetMax().x, volume.width) + 2 - left;
  rows = toPixel(box.GetMax().y, volume.depth) + 2 - back;
}

float SPixelWindow::ChoosePixel(const KvBoundingBox3D& box, const SBuildVolume& volume, float mostPixels) {
  const float side = std::max(std::min(box.GetWidth(), volume.width), std::min(box.GetHeight(), volume.depth));
  return std::max(c_finestPixel, side / mostPixels);
}

CSlicedSolid::CSlicedSolid(std::span<const SPrintPart> parts, const SPixelWindow& window) : window_(window) {
  const size_t pixels = size_t(window.columns) * size_t(window.rows);
  const std::vector<SCrossing> crossings = SortCrossings(FindCrossings(parts, window), pixels);
  firstRun_.reserve(pixels + 1);
  auto crossing = crossings.begin();
  for (size_t pixel = 0; pixel < pixels; ++pixel) {
    firstRun_.push_back(uint32_t(runs_.size()));
    for (int winding = 0, first = 0; crossing != crossings.end() && crossing->pixel == pixel; ++crossing) {
      if (winding == 0) first = crossing->slice;
      winding += crossing->winding;
      if (winding == 0 && crossing->slice > first) runs_.push_back({first, crossing->slice});
    }
  }
  firstRun_.push_back(uint32_t(runs_.size()));
}

bool CSlicedSolid::Intersects(const CSlicedSolid& other, float above) const {
  const SPixelWindow &a = window_, &b = other.window_;
  const int lowest = GetSliceAbove(above);
  for (int y = std::max(a.back, b.back); y < std::min(a.back + a.rows, b.back + b.rows); ++y)
    for (int x = std::max(a.left, b.left); x < std::min(a.left + a.columns, b.left + b.columns); ++x)
      for (const SRun& own : getRuns(size_t((y - a.back) * a.columns + x - a.left)))
        for (const SRun& theirs : other.getRuns(size_t((y - b.back) * b.columns + x - b.left)))
          if (std::max({own.first, theirs.first, lowest}) < std::min(own.end, theirs.end)) return true;
  return false;
}

class CSlicedSolid::CIslandSearch {
 public:
  CIslandSearch(const CSlicedSolid& solid, const CSlicedSolid& ground)
      : solid_(solid), ground_(ground), states_(solid.runs_.size(), EState::Hanging) {}

  std::optional<SIsland> Run(float smallestArea) {
    const SPixelWindow& window = solid_.window_;
    const std::vector<SPlacedRun> upwards = sortUpwards();
    bool isAnyHeld = false;
    std::vector<SPlacedRun> hanging;
    auto next = upwards.begin();
    for (int slice = 0; next != upwards.end() || !hanging.empty(); ++slice) {
      if (hanging.empty()) slice = getRun(*next).first;
      for (; next != upwards.end() && getRun(*next).first == slice; ++next) hanging.push_back(*next);

      bool hasIsland = false;
      for (const SPlacedRun& seed : hanging) {
        if (states_[seed.run] != EState::Hanging) continue;
        if (floodPatch(seed, slice) || slice == 0) {
          for (const SPlacedRun& member : patch_) states_[member.run] = EState::Held;
          isAnyHeld = true;
        } else if (float(patch_.size()) * window.pixel * window.pixel >= smallestArea) {
          hasIsland = true;
        }
      }
      if (hasIsland) return SIsland{float(slice) * c_sliceThickness, !isAnyHeld};
      std::erase_if(hanging, [&](const SPlacedRun& placed) {
        if (states_[placed.run] == EState::Held) return true;
        states_[placed.run] = EState::Hanging;
        return getRun(placed).end == slice + 1;
      });
    }
    return std::nullopt;
  }

 private:
  enum class EState : uint8_t { Hanging, Flooded, Held };
  struct SPlacedRun {
    uint32_t run;
    int column, row;
  };

  const SRun& getRun(const SPlacedRun& placed) const { return solid_.runs_[placed.run]; }

  std::vector<SPlacedRun> sortUpwards() const {
    std::vector<SPlacedRun> runs;
    runs.reserve(solid_.runs_.size());
    size_t pixel = 0;
    for (int row = 0; row < solid_.window_.rows; ++row)
      for (int column = 0; column < solid_.window_.columns; ++column, ++pixel)
        for (uint32_t run = solid_.firstRun_[pixel]; run < solid_.firstRun_[pixel + 1]; ++run)
          runs.push_back({run, column, row});
    std::ranges::stable_sort(runs, {}, [&](const SPlacedRun& placed) { return getRun(placed).first; });
    return runs;
  }

  /// Collects the hanging runs that are connected with the seed in the slice, over edges and corners. True when they
  /// touch something held in this slice or the one below.
  bool floodPatch(const SPlacedRun& seed, int slice) {
    const SPixelWindow& window = solid_.window_;
    const auto touches = [slice](const SRun& run) { return run.first <= slice && run.end >= slice; };
    bool isHeld = false;
    patch_.assign(1, seed);
    states_[seed.run] = EState::Flooded;
    for (size_t i = 0; i < patch_.size(); ++i) {
      const SPlacedRun at = patch_[i];
      for (int row = std::max(at.row - 1, 0); row < std::min(at.row + 2, window.rows); ++row)
        for (int column = std::max(at.column - 1, 0); column < std::min(at.column + 2, window.columns); ++column) {
          const size_t pixel = size_t(row * window.columns + column);
          isHeld = isHeld || std::ranges::any_of(ground_.getRuns(pixel), touches);
          for (uint32_t run = solid_.firstRun_[pixel]; run < solid_.firstRun_[pixel + 1]; ++run) {
            if (!touches(solid_.runs_[run])) continue;
            isHeld = isHeld || states_[run] == EState::Held;
            if (states_[run] != EState::Hanging || solid_.runs_[run].end == slice) continue;
            states_[run] = EState::Flooded;
            patch_.push_back({run, column, row});
          }
        }
    }
    return isHeld;
  }

  const CSlicedSolid &solid_, &ground_;
  std::vector<EState> states_;  // of each run
  std::vector<SPlacedRun> patch_;
};

std::optional<CSlicedSolid::SIsland> CSlicedSolid::FindIsland(const CSlicedSolid& ground, float smallestArea) const {
  return CIslandSearch(*this, ground).Run(smallestArea);
}

}  // namespace Geometry
