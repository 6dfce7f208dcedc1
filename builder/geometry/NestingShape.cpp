#include "builder/geometry/NestingShape.h"

#include <algorithm>
#include <cmath>
#include <functional>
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

/// Points on surfaces that look up or down: where one piece reaches over another, these touch first, and they may lie
/// between two sections.
std::vector<CNestingShape::SPoint> PickLids(std::span<const CbVector3f> positions,
                                            std::span<const CTriangulation::Triangle> triangles,
                                            const CNestingShape::SSections& sections) {
  constexpr float c_spacing = 1.2f, c_flat = 0.5f, c_ground = 0.1f;  // mm, cosine, mm
  std::vector<std::pair<std::array<int, 4>, CNestingShape::SPoint>> found;
  for (const auto& [a, b, c] : triangles) {
    const CbVector3f normal = Cross(positions[b] - positions[a], positions[c] - positions[a]);
    const CbVector3f& p = positions[a];
    if (std::abs(normal.z) < c_flat * normal.Length() || p.z < c_ground) continue;
    const int section = sections.GetNearest(p.z);
    found.push_back({{int(std::floor(p.x / c_spacing)), int(std::floor(p.y / c_spacing)), section, normal.z > 0},
                     {p.x, p.y, std::hypot(p.x, p.y), section}});
  }
  // Of each square the outermost.
  std::ranges::sort(found, [](const auto& a, const auto& b) {
    return std::tie(a.first, b.second.radius, a.second.x, a.second.y) <
           std::tie(b.first, a.second.radius, b.second.x, b.second.y);
  });
  std::vector<CNestingShape::SPoint> lids;
  for (size_t i = 0; i < found.size(); ++i)
    if (i == 0 || found[i].first != found[i - 1].first) lids.push_back(found[i].second);
  return lids;
}

}  // namespace

// Close together near the ground, where labels and the feet of pillars are; further apart above.
float CNestingShape::SSections::GetHeight(int section) const {
  const float n = float(section);
  return detail * (n < 4 ? n + 0.5f : 0.75f * n + 1.25f);
}

int CNestingShape::SSections::GetIndexAbove(float height) const {
  const float h = height / detail;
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
  for (int s = 0; s < sections_; ++s)
    makeField(s, outlines[size_t(s)], local, near[size_t(s)], sections.GetHeight(s), minimumDistance);
  pickPoints(outlines, EDetail::Coarse, {});
  pickPoints(outlines, EDetail::Fine, PickLids(local, triangles, sections));
}

void CNestingShape::makeField(int section, std::span<const SSegment> outline, std::span<const CbVector3f> positions,
                              std::span<const CTriangulation::Triangle> triangles, float height,
                              float minimumDistance) {
  const size_t count = size_t(width_ * height_);
  const float band = minimumDistance + cell_;
  const auto cells = [&](float low, float high, float origin, int size) {
    return std::pair{std::max(0, int(std::ceil((low - origin) * inverseCell_))),
                     std::min(size - 1, int(std::floor((high - origin) * inverseCell_)))};
  };

  // Distance in space to the surface, as far as it matters.
  std::vector<float> value(count, band * band);
  for (const auto& triangle : triangles) {
    const CbVector3f &a = positions[triangle[0]], &b = positions[triangle[1]], &c = positions[triangle[2]];
    const auto [i0, i1] = cells(std::min({a.x, b.x, c.x}) - band, std::max({a.x, b.x, c.x}) + band, origin_.x, width_);
    const auto [j0, j1] = cells(std::min({a.y, b.y, c.y}) - band, std::max({a.y, b.y, c.y}) + band, origin_.y, height_);
    for (int j = j0; j <= j1; ++j)
      for (int i = i0; i <= i1; ++i) {
        const CbVector3f p{origin_.x + float(i) * cell_, origin_.y + float(j) * cell_, height};
        const CbVector3f q = FindNearestOnTriangle(p, a, b, c).ToCartesian(a, b, c);
        float& best = value[size_t(j * width_ + i)];
        best = std::min(best, (p - q).SquaredLength());
      }
  }

  // Inside the outline: the sum of its crossings to the left is not 0.
  std::vector<int> crossings(count);
  for (const SSegment& s : outline) {
    const bool rises = s.from.y < s.to.y;
    const CbVector2f low = rises ? s.from : s.to, high = rises ? s.to : s.from;
    for (int j = std::max(0, int(std::ceil((low.y - origin_.y) * inverseCell_))); j < height_; ++j) {
      const float y = origin_.y + float(j) * cell_;
      if (y >= high.y) break;
      if (y < low.y) continue;
      const float x = low.x + (high.x - low.x) * (y - low.y) / (high.y - low.y);
      const int i = int(std::ceil((x - origin_.x) * inverseCell_));
      if (i < width_) crossings[size_t(j * width_ + std::max(i, 0))] += rises ? 1 : -1;
    }
  }
  for (int j = 0; j < height_; ++j) {
    int sum = 0;
    for (int i = 0; i < width_; ++i) {
      const size_t at = size_t(j * width_ + i);
      sum += crossings[at];
      value[at] = (sum != 0 ? -1.0f : 1.0f) * std::sqrt(value[at]) - minimumDistance;
    }
  }

  // What cannot be reached from the border is a hollow and counts as inside.
  std::vector<bool> outside(count);
  std::vector<int> open;
  const auto reach = [&](int i, int j) {
    const size_t at = size_t(j * width_ + i);
    if (i < 0 || j < 0 || i >= width_ || j >= height_ || outside[at] || value[at] < 0) return;
    outside[at] = true;
    open.push_back(int(at));
  };
  reach(0, 0);
  while (!open.empty()) {
    const int at = open.back(), i = at % width_, j = at / width_;
    open.pop_back();
    reach(i - 1, j), reach(i + 1, j), reach(i, j - 1), reach(i, j + 1);
  }

  // Where the border crosses the lines of the grid; each cell then takes over the nearest crossing of its neighbours.
  std::vector<CbVector2f> nearest(count, CbVector2f{c_far, c_far});
  const auto distance = [&](size_t at, CbVector2f p) {
    return (CbVector2f{float(int(at) % width_), float(int(at) / width_)} - p).SquaredLength();
  };
  const auto offer = [&](size_t at, CbVector2f p) {
    if (distance(at, p) < distance(at, nearest[at])) nearest[at] = p;
  };
  const auto cross = [&](int i, int j, int di, int dj) {
    const size_t a = size_t(j * width_ + i), b = size_t((j + dj) * width_ + i + di);
    if (outside[a] == outside[b]) return;
    const float va = outside[a] ? value[a] : std::min(value[a], 0.0f),
                vb = outside[b] ? value[b] : std::min(value[b], 0.0f);
    const float t = va == vb ? 0.5f : va / (va - vb);
    const CbVector2f p{float(i) + t * float(di), float(j) + t * float(dj)};
    offer(a, p);
    offer(b, p);
  };
  for (int j = 0; j < height_; ++j)
    for (int i = 0; i < width_; ++i) {
      if (i + 1 < width_) cross(i, j, 1, 0);
      if (j + 1 < height_) cross(i, j, 0, 1);
    }
  const auto takeOver = [&](int i, int j, int di, int dj) {
    if (i + di < 0 || i + di >= width_ || j + dj < 0 || j + dj >= height_) return;
    offer(size_t(j * width_ + i), nearest[size_t((j + dj) * width_ + i + di)]);
  };
  for (int j = 0; j < height_; ++j) {
    for (int i = 0; i < width_; ++i)
      takeOver(i, j, -1, 0), takeOver(i, j, -1, -1), takeOver(i, j, 0, -1), takeOver(i, j, 1, -1);
    for (int i = width_ - 1; i >= 0; --i) takeOver(i, j, 1, 0);
  }
  for (int j = height_ - 1; j >= 0; --j) {
    for (int i = width_ - 1; i >= 0; --i)
      takeOver(i, j, 1, 0), takeOver(i, j, 1, 1), takeOver(i, j, 0, 1), takeOver(i, j, -1, 1);
    for (int i = 0; i < width_; ++i) takeOver(i, j, -1, 0);
  }

  size_t inside = 0;
  float* depth = &depth_[size_t(section) * count];
  for (size_t at = 0; at < count; ++at) {
    const float d = std::sqrt(distance(at, nearest[at])) * cell_;
    depth[at] = outside[at] ? -std::min(d, 2 * cell_) : d;
    inside += !outside[at];
  }
  const float area = float(inside) * cell_ * cell_, rim = 2 * std::sqrt(c_pi * area);
  area_ = std::max(area_, area - rim * minimumDistance / 2);
}

/// Takes over points of the outlines that are evenly spaced, as seen when going around the middle.
void CNestingShape::pickPoints(const std::vector<std::vector<SSegment>>& outlines, EDetail detail,
                               std::span<const SPoint> lids) {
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
  for (const SPoint& lid : lids) {
    const float turn = std::atan2(lid.y, lid.x) / (2 * c_pi) + 1;
    sectors[size_t(int(turn * c_sectors) % c_sectors)].push_back(lid);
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
