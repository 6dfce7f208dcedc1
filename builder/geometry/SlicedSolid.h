#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "builder/geometry/PrintGeometry.h"

namespace Geometry {

/// The pixels of a printer's slices that lie in a rectangle of the build area.
struct SPixelWindow {
  /// The pixels around a box, as far as they lie in the build area.
  SPixelWindow(const KvBoundingBox3D&, const SBuildVolume&, float pixel);

  /// The size of a printer's pixel, 0.1 mm; coarser for a box with more than that many pixels along a side.
  static float ChoosePixel(const KvBoundingBox3D&, const SBuildVolume&, float mostPixels);

  float pixel;             // mm
  int left = 0, back = 0;  // the first pixel, counted from the corner of the build area
  int columns = 0, rows = 0;
};

/// Closed meshes as a resin printer sees them: for each pixel, the runs of slices in which it is cured (a dexel model).
///
/// Slices are 0.05 mm thick and begin at z = 0. A pixel is cured where its middle has a winding number other than 0, so
/// the meshes may overlap.
class CSlicedSolid {
 public:
  /// A patch of a slice that has nothing cured below it or next to that. It would float away in the resin.
  struct SIsland {
    float height;          // of that slice
    bool isFirstMaterial;  // nothing of the solid had found a hold before it
  };

  CSlicedSolid(std::span<const SPrintPart>, const SPixelWindow&);

  const SPixelWindow& GetWindow() const { return window_; }
  /// Whether both cure the same pixel in a slice above that height. Their pixels must be of one size.
  bool Intersects(const CSlicedSolid&, float above) const;
  /// The first island that grows to that many mm² before it joins what is held. The printer's own platform holds, and
  /// so does all of `ground`, which must have the same window.
  std::optional<SIsland> FindIsland(const CSlicedSolid& ground, float smallestArea) const;

 private:
  struct SRun {
    int first, end;  // slices
  };
  class CIslandSearch;

  std::span<const SRun> getRuns(size_t pixel) const {
    return {runs_.data() + firstRun_[pixel], runs_.data() + firstRun_[pixel + 1]};
  }

  SPixelWindow window_;
  std::vector<uint32_t> firstRun_;  // of each pixel, row by row, and the end
  std::vector<SRun> runs_;          // those of a pixel from the bottom up
};

}  // namespace Geometry
