// The field of a section is a signed distance field of the piece, offset by the minimum distance:
//
// 1. A narrow band of exact distances to the triangles near the section.
// 2. Their sign, by the non-zero winding rule along each row.
// 3. A flood fill from the border tells the outside from closed hollows, which count as filled.
// 4. The offset outline crosses the grid's lines where the sign changes.
// 5. A vector distance transform (two raster scans) carries the nearest crossing to every node.

#include "builder/geometry/NestingShape.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <tuple>

#include "foundation/math/Pi.h"
#include "foundation/shapes/BoundingBox3D.h"
#include "foundation/shapes/Ray.h"

namespace Geometry {
namespace {

constexpr float c_smallestCell = 0.75f;             // mm; finer fields cost time and hold no more pieces
constexpr float c_pointDistance[] = {1.5f, 0.45f};  // mm between the points of an outline, by detail
constexpr int c_mostCells = 160;                    // along one side
constexpr float c_far = 1e6f;

/// Points on surfaces that face up or down. Where one piece overhangs another these touch first, and they may lie
/// between two sections.
std::vector<CNestingShape::SPoint> PickFlatPoints(std::span<const CbVector3f> positions,
                                                  std::span<const CTriangulation::Triangle> triangles,
                                                  const CNestingShape::SSections& sections) {
  constexpr float c_spacing = 1.2f, c_flat = 0.5f, c_ground = 0.1f;  // mm, cosine, mm
  std::vector<std::pair<std::array<int, 4>, CNestingShape::SPoint>> found;
  for (const auto& [a, b, c] : triangles) {
    const CbVector3f normal = Cross(positions[b] - positions[a], positions[c] - positions[a]);
    const CbVector3f& p = positions[a];
    if (std::abs(normal.z) < c_flat * normal.Length() || p.z < sections.lowest + c_ground) continue;
    const int section = sections.GetNearest(p.z);
    found.push_back({{int(std::floor(p.x / c_spacing)), int(std::floor(p.y / c_spacing)), section, normal.z > 0},
                     {p.x, p.y, std::hypot(p.x, p.y), section}});
  }
  // Keeps the outermost point of each square of a grid.
  std::ranges::sort(found, [](const auto& a, const auto& b) {
    return std::tie(a.first, b.second.radius, a.second.x, a.second.y) <
           std::tie(b.first, a.second.radius, b.second.x, b.second.y);
  });
  std::vector<CNestingShape::SPoint> flatPoints;
  for (size_t i = 0; i < found.size(); ++i)
    if (i == 0 || found[i].first != found[i - 1].first) flatPoints.push_back(found[i].second);
  return flatPoints;
}

/// The nodes of one section's field, row by row.
struct SGrid {
  CbVector2f origin;
  float cell;
  int width, height;

  size_t GetCount() const { return size_t(width * height); }
  size_t GetIndex(int i, int j) const { return size_t(j * width + i); }
  bool IsInside(int i, int j) const { return i >= 0 && j >= 0 && i < width && j < height; }
  CbVector2f GetPosition(int i, int j) const { return {origin.x + float(i) * cell, origin.y + float(j) * cell}; }
  /// In cells from the origin.
  CbVector2f ToCells(CbVector2f p) const { return (p - origin) * (1 / cell); }
};

/// The distance in space from each node to the nearest triangle, at most `band`.
std::vector<float> ComputeNarrowBand(const SGrid& grid, float height, std::span<const CbVector3f> positions,
                                     std::span<const CTriangulation::Triangle> triangles, float band) {
  std::vector<float> distances(grid.GetCount(), band * band);
  for (const auto& triangle : triangles) {
    const CbVector3f &a = positions[triangle[0]], &b = positions[triangle[1]], &c = positions[triangle[2]];
    const CbVector2f low = grid.ToCells({std::min({a.x, b.x, c.x}) - band, std::min({a.y, b.y, c.y}) - band});
    const CbVector2f high = grid.ToCells({std::max({a.x, b.x, c.x}) + band, std::max({a.y, b.y, c.y}) + band});
    const int left = std::max(0, int(std::ceil(low.x))), right = std::min(grid.width - 1, int(std::floor(high.x)));
    const int back = std::max(0, int(std::ceil(low.y))), front = std::min(grid.height - 1, int(std::floor(high.y)));
    for (int j = back; j <= front; ++j)
      for (int i = left; i <= right; ++i) {
        const CbVector2f node = grid.GetPosition(i, j);
        const CbVector3f p{node.x, node.y, height};
        float& least = distances[grid.GetIndex(i, j)];
        least = std::min(least, (p - FindNearestOnTriangle(p, a, b, c).ToCartesian(a, b, c)).SquaredLength());
      }
  }
  for (float& distance : distances) distance = std::sqrt(distance);
  return distances;
}

/// How often the outline winds around each node: the sum of its crossings to the left.
std::vector<int> ComputeWindingNumbers(const SGrid& grid, std::span<const CNestingShape::SSegment> outline) {
  std::vector<int> windings(grid.GetCount());
  for (const auto& [from, to] : outline) {
    const bool rises = from.y < to.y;
    const CbVector2f low = rises ? from : to, high = rises ? to : from;
    for (int j = std::max(0, int(std::ceil(grid.ToCells(low).y))); j < grid.height; ++j) {
      const float y = grid.GetPosition(0, j).y;
      if (y >= high.y) break;
      if (y < low.y) continue;
      const float x = low.x + (high.x - low.x) * (y - low.y) / (high.y - low.y);
      const int i = int(std::ceil(grid.ToCells({x, y}).x));
      if (i < grid.width) windings[grid.GetIndex(std::max(i, 0), j)] += rises ? 1 : -1;
    }
  }
  for (auto row = windings.begin(); row != windings.end(); row += grid.width)
    std::partial_sum(row, row + grid.width, row);
  return windings;
}

/// The nodes that can be reached from the border without passing a negative distance.
std::vector<bool> FloodOutside(const SGrid& grid, std::span<const float> distances) {
  std::vector<bool> isOutside(grid.GetCount());
  std::vector<std::array<int, 2>> open;
  const auto reach = [&](int i, int j) {
    if (!grid.IsInside(i, j) || isOutside[grid.GetIndex(i, j)] || distances[grid.GetIndex(i, j)] < 0) return;
    isOutside[grid.GetIndex(i, j)] = true;
    open.push_back({i, j});
  };
  reach(0, 0);
  while (!open.empty()) {
    const auto [i, j] = open.back();
    open.pop_back();
    reach(i - 1, j), reach(i + 1, j), reach(i, j - 1), reach(i, j + 1);
  }
  return isOutside;
}

/// For each node the nearest point of the border between outside and inside. Counts in cells.
class CDistanceTransform {
 public:
  CDistanceTransform(const SGrid& grid, std::span<const float> distances, const std::vector<bool>& isOutside)
      : grid_(grid), nearest_(grid.GetCount(), CbVector2f{c_far, c_far}) {
    seed(distances, isOutside);
    scan(1);
    scan(-1);
  }

  float GetDistance(int i, int j) const { return std::sqrt(getSquare(i, j, nearest_[grid_.GetIndex(i, j)])); }

 private:
  static float getSquare(int i, int j, CbVector2f p) { return (CbVector2f{float(i), float(j)} - p).SquaredLength(); }

  void offer(int i, int j, CbVector2f p) {
    CbVector2f& nearest = nearest_[grid_.GetIndex(i, j)];
    if (getSquare(i, j, p) < getSquare(i, j, nearest)) nearest = p;
  }

  /// Where the border crosses a line of the grid, both its nodes get that point.
  void seed(std::span<const float> distances, const std::vector<bool>& isOutside) {
    const auto getValue = [&](size_t node) {
      return isOutside[node] ? distances[node] : std::min(distances[node], 0.0f);
    };
    for (int j = 0; j < grid_.height; ++j)
      for (int i = 0; i < grid_.width; ++i)
        for (const auto& [di, dj] : {std::pair{1, 0}, {0, 1}}) {
          const size_t a = grid_.GetIndex(i, j), b = grid_.GetIndex(i + di, j + dj);
          if (!grid_.IsInside(i + di, j + dj) || isOutside[a] == isOutside[b]) continue;
          const float t = getValue(a) == getValue(b) ? 0.5f : getValue(a) / (getValue(a) - getValue(b));
          const CbVector2f crossing{float(i) + t * float(di), float(j) + t * float(dj)};
          offer(i, j, crossing);
          offer(i + di, j + dj, crossing);
        }
  }

  /// Row by row, forwards for 1 and backwards for -1: each node tries the points of the neighbours that came before it.
  void scan(int step) {
    const auto tryNeighbour = [&](int i, int j, int di, int dj) {
      if (grid_.IsInside(i + di, j + dj)) offer(i, j, nearest_[grid_.GetIndex(i + di, j + dj)]);
    };
    const int first = step > 0 ? 0 : grid_.width - 1, last = grid_.width - 1 - first;
    for (int j = step > 0 ? 0 : grid_.height - 1; grid_.IsInside(0, j); j += step) {
      for (int i = first; grid_.IsInside(i, j); i += step) {
        tryNeighbour(i, j, -step, 0);
        for (int di : {-step, 0, step}) tryNeighbour(i, j, di, -step);
      }
      for (int i = last; grid_.IsInside(i, j); i -= step) tryNeighbour(i, j, step, 0);
    }
  }

  const SGrid& grid_;
  std::vector<CbVector2f> nearest_;
};

}  // namespace

// Close together near the ground, where labels and the feet of pillars are; further apart above.
float CNestingShape::SSections::GetHeight(int section) const {
  const float n = float(section);
  return lowest + detail * (n < 4 ? n + 0.5f : 0.75f * n + 1.25f);
}

int CNestingShape::SSections::GetIndexAbove(float height) const {
  const float h = (height - lowest) / detail;
  return std::max(0, int(std::ceil(h <= 3.5f ? h - 0.5f : (h - 1.25f) / 0.75f)));
}

int CNestingShape::SSections::GetNearest(float height) const {
  const int above = GetIndexAbove(height);
  return above > 0 && height - GetHeight(above - 1) < GetHeight(above) - height ? above - 1 : above;
}

CNestingShape::CNestingShape(std::span<const CbVector3f> positions, std::span<const CTriangulation::Triangle> triangles,
                             std::span<const CbVector2f> outline, const SSections& sections, float minimumDistance)
    : minimumDistance_(minimumDistance) {
  KvBoundingBox3D box;
  for (const CbVector3f& p : positions) box.Extend(p);
  middle_ = {box.GetCenter().x, box.GetCenter().y};
  std::vector<CbVector3f> local(positions.begin(), positions.end());
  for (CbVector3f& p : local) p = p - CbVector3f{middle_.x, middle_.y, 0};
  for (const CbVector2f& p : outline) radius_ = std::max(radius_, (p - middle_).Length());
  reach_.resize(c_directions);
  for (int i = 0; i < c_directions; ++i) {
    const float angle = 2 * c_pi * float(i) / c_directions;
    const CbVector2f direction{std::cos(angle), std::sin(angle)};
    for (const CbVector2f& p : outline) reach_[size_t(i)] = std::max(reach_[size_t(i)], Dot(p - middle_, direction));
  }

  const float width = box.GetWidth(), depth = box.GetHeight();
  cell_ = std::max({c_smallestCell, minimumDistance / 3, std::max(width, depth) / c_mostCells});
  inverseCell_ = 1 / cell_;
  const float border = minimumDistance + 1.5f * cell_;
  origin_ = {-width / 2 - border, -depth / 2 - border};
  width_ = int(std::ceil((width + 2 * border) / cell_)) + 1;
  height_ = int(std::ceil((depth + 2 * border) / cell_)) + 1;
  sections_ = std::min(sections.GetCount(), sections.GetIndexAbove(box.GetMax().z + minimumDistance));

  const size_t count = size_t(sections_);
  std::vector<std::vector<SSegment>> outlines(count);
  std::vector<std::vector<CTriangulation::Triangle>> near(count);
  const float band = minimumDistance + cell_;
  for (const auto& triangle : triangles) {
    const CbVector3f &a = local[triangle[0]], &b = local[triangle[1]], &c = local[triangle[2]];
    const float low = std::min({a.z, b.z, c.z}), high = std::max({a.z, b.z, c.z});
    for (int s = sections.GetIndexAbove(low - band); s < sections_; ++s) {
      const float z = sections.GetHeight(s);
      if (z > high + band) break;
      near[size_t(s)].push_back(triangle);
      if (z <= low || z > high) continue;
      SSegment segment{};
      for (int k = 0; k < 3; ++k) {
        const CbVector3f &p = local[triangle[size_t(k)]], &q = local[triangle[size_t((k + 1) % 3)]];
        if ((p.z < z) == (q.z < z)) continue;
        const CbVector3f cut = p + (q - p) * ((z - p.z) / (q.z - p.z));
        (p.z < z ? segment.from : segment.to) = {cut.x, cut.y};
      }
      outlines[size_t(s)].push_back(segment);
    }
  }

  depth_.resize(size_t(sections_ * width_ * height_), -c_far);
  for (int s = 0; s < sections_; ++s) makeField(s, outlines[size_t(s)], local, near[size_t(s)], sections.GetHeight(s));
  pickPoints(outlines, EDetail::Coarse, {});
  pickPoints(outlines, EDetail::Fine, PickFlatPoints(local, triangles, sections));
}

void CNestingShape::makeField(int section, std::span<const SSegment> outline, std::span<const CbVector3f> positions,
                              std::span<const CTriangulation::Triangle> triangles, float height) {
  const SGrid grid{origin_, cell_, width_, height_};
  std::vector<float> distances = ComputeNarrowBand(grid, height, positions, triangles, minimumDistance_ + cell_);
  const std::vector<int> windings = ComputeWindingNumbers(grid, outline);
  for (size_t node = 0; node < distances.size(); ++node)
    distances[node] = (windings[node] != 0 ? -distances[node] : distances[node]) - minimumDistance_;
  const std::vector<bool> isOutside = FloodOutside(grid, distances);
  const CDistanceTransform border(grid, distances, isOutside);

  float* const depths = &depth_[size_t(section) * grid.GetCount()];
  for (int j = 0; j < height_; ++j)
    for (int i = 0; i < width_; ++i) {
      const float distance = border.GetDistance(i, j) * cell_;
      depths[grid.GetIndex(i, j)] = isOutside[grid.GetIndex(i, j)] ? -std::min(distance, 2 * cell_) : distance;
    }
  // Two neighbours share the distance between them, so half of the offset is taken off again, as for a disc.
  const float area = float(std::ranges::count(isOutside, false)) * cell_ * cell_, girth = 2 * std::sqrt(c_pi * area);
  area_ = std::max(area_, area - girth * minimumDistance_ / 2);
}

/// Samples the outlines with evenly spaced points, and sorts these into sectors around the middle.
void CNestingShape::pickPoints(const std::vector<std::vector<SSegment>>& outlines, EDetail detail,
                               std::span<const SPoint> flatPoints) {
  const float spacing = c_pointDistance[size_t(detail)];
  std::vector<std::vector<SPoint>> sectors(c_sectors);
  std::vector<std::pair<float, CbVector2f>> candidates;
  std::vector<CbVector2f> taken;
  for (size_t s = 0; s < outlines.size(); s += detail == EDetail::Coarse && s >= 4 ? 2 : 1) {
    candidates.clear();
    taken.clear();
    for (const SSegment& segment : outlines[s]) {
      const CbVector2f way = segment.to - segment.from;
      const int steps = 1 + int(2 * way.Length() / spacing);
      for (int k = 0; k < steps; ++k) {
        const CbVector2f p = segment.from + way * (float(k) / float(steps));
        candidates.emplace_back(std::atan2(p.y, p.x) / (2 * c_pi) + 1, p);
      }
    }
    std::ranges::sort(candidates, [](const auto& a, const auto& b) {
      return std::tie(a.first, a.second.x, a.second.y) < std::tie(b.first, b.second.x, b.second.y);
    });
    for (const auto& [turn, point] : candidates) {
      const auto isNear = [&](CbVector2f p) { return (p - point).SquaredLength() < spacing * spacing; };
      if (std::any_of(taken.rbegin(), taken.rend(), isNear)) continue;
      taken.push_back(point);
      sectors[size_t(int(turn * c_sectors) % c_sectors)].push_back({point.x, point.y, point.Length(), int(s)});
    }
  }
  for (const SPoint& point : flatPoints) {
    const float turn = std::atan2(point.y, point.x) / (2 * c_pi) + 1;
    sectors[size_t(int(turn * c_sectors) % c_sectors)].push_back(point);
  }
  SOutlines& result = outlines_[size_t(detail)];
  for (auto& sector : sectors) {
    std::ranges::stable_sort(sector, std::greater(), &SPoint::radius);
    result.first.push_back(int(result.points.size()));
    result.points.insert(result.points.end(), sector.begin(), sector.end());
  }
  result.first.push_back(int(result.points.size()));
}

float CNestingShape::GetReach(float angle, float& slope) const {
  const float step = angle * (c_directions / (2 * c_pi)) + 4 * c_directions;
  const size_t i = size_t(step);
  const float a = reach_[i % c_directions], b = reach_[(i + 1) % c_directions];
  slope = (b - a) * (c_directions / (2 * c_pi));
  return a + (b - a) * (step - float(i));
}

}  // namespace Geometry
