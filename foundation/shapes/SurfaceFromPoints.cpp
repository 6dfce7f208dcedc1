#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "foundation/base/Exception.h"
#include "foundation/shapes/IsoSurface.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/PointTree.h"

namespace Geometry {
namespace {

constexpr size_t c_neighbours = 12;

/// A point of the scan as a small disc.
struct SDisc {
  CbVector3f centre, normal;
  float radius;  // to its neighbours
  float area;
};

/// The direction in which the neighbourhood is thinnest: the smallest axis of its scatter.
CbVector3f EstimateNormal(std::span<const CbVector3f> points, std::span<const CPointTree::SNeighbour> neighbours) {
  CbVector3f mean{};
  for (const auto& n : neighbours) mean += points[n.point];
  mean /= float(neighbours.size());
  double a[3][3] = {};
  for (const auto& n : neighbours) {
    const CbVector3f offset = points[n.point] - mean;
    for (int i = 0; i < 3; ++i)
      for (int k = 0; k < 3; ++k) a[i][k] += double(offset[i]) * offset[k];
  }
  // Jacobi's method: turns away one mixed term after the other.
  double axes[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (int sweep = 0; sweep < 12; ++sweep)
    for (const auto& [p, q] : {std::pair{0, 1}, {0, 2}, {1, 2}}) {
      if (std::abs(a[p][q]) <= 1e-12 * (std::abs(a[p][p]) + std::abs(a[q][q]))) continue;
      const double theta = (a[q][q] - a[p][p]) / (2 * a[p][q]);
      const double t = (theta < 0 ? -1 : 1) / (std::abs(theta) + std::sqrt(theta * theta + 1));
      const double c = 1 / std::sqrt(t * t + 1), s = t * c;
      for (int k = 0; k < 3; ++k) {
        const double kp = a[k][p], kq = a[k][q];
        a[k][p] = c * kp - s * kq, a[k][q] = s * kp + c * kq;
      }
      for (int k = 0; k < 3; ++k) {
        const double pk = a[p][k], qk = a[q][k];
        a[p][k] = c * pk - s * qk, a[q][k] = s * pk + c * qk;
        const double vp = axes[k][p], vq = axes[k][q];
        axes[k][p] = c * vp - s * vq, axes[k][q] = s * vp + c * vq;
      }
    }
  const int least = a[0][0] <= a[1][1] && a[0][0] <= a[2][2] ? 0 : a[1][1] <= a[2][2] ? 1 : 2;
  return {float(axes[0][least]), float(axes[1][least]), float(axes[2][least])};
}

class CSurfaceMaker {
 public:
  CSurfaceMaker(std::span<const CbVector3f> points, std::span<const CbVector3f> normals) {
    makeDiscs(points, normals);
    removeStrayPoints();
    turnOutwards();
  }

  CTriangulation Run() {
    chooseGrid();
    addNearDistances();
    addFarSides();
    CTriangulation mesh = MakeIsoSurface(grid_);
    removeCrumbs(mesh);
    return mesh;
  }

 private:
  void makeDiscs(std::span<const CbVector3f> points, std::span<const CbVector3f> normals) {
    const CPointTree tree(points);
    const bool hasNormals = !normals.empty() && std::ranges::all_of(normals, [](const CbVector3f& n) {
      return IsFinite(n) && n.GetNormalized() != CbVector3f{};
    });
    discs_.resize(points.size());
    neighbours_.resize(points.size());
    tbb::parallel_for(tbb::blocked_range<size_t>(0, points.size(), 256), [&](const auto& range) {
      std::vector<CPointTree::SNeighbour> nearest;
      for (size_t i = range.begin(); i < range.end(); ++i) {
        tree.FindNearest(points[i], c_neighbours + 1, nearest);
        const float square = nearest.back().squaredDistance;
        discs_[i] = {points[i], hasNormals ? normals[i].GetNormalized() : EstimateNormal(points, nearest),
                     std::sqrt(square), std::numbers::pi_v<float> * square / c_neighbours};
        if (hasNormals) continue;
        for (const auto& neighbour : nearest)
          if (neighbour.point != i) neighbours_[i].push_back(neighbour.point);
      }
    });
    if (!hasNormals) alignNeighbours();
  }

  /// Estimated normals point to either side. The flattest ways through the scan pass one direction on to all.
  void alignNeighbours() {
    struct SWay {
      float bend;
      uint32_t from, to;
    };
    std::vector<SWay> ways;
    for (uint32_t i = 0; i < discs_.size(); ++i)
      for (uint32_t k : neighbours_[i]) ways.push_back({1 - std::abs(Dot(discs_[i].normal, discs_[k].normal)), i, k});
    std::ranges::stable_sort(ways, {}, &SWay::bend);

    std::vector<uint32_t> groups(discs_.size());
    std::iota(groups.begin(), groups.end(), 0);
    std::vector<std::vector<uint32_t>> members(discs_.size());
    for (uint32_t i = 0; i < discs_.size(); ++i) members[i] = {i};
    for (const auto& [bend, from, to] : ways) {
      uint32_t kept = groups[from], joined = groups[to];
      if (kept == joined) continue;
      if (members[kept].size() < members[joined].size()) std::swap(kept, joined);
      const bool turn = Dot(discs_[from].normal, discs_[to].normal) < 0;
      for (uint32_t i : members[joined]) {
        groups[i] = kept;
        if (turn) discs_[i].normal = -discs_[i].normal;
      }
      members[kept].insert(members[kept].end(), members[joined].begin(), members[joined].end());
      members[joined] = {};
    }
    for (const std::vector<uint32_t>& group : members)
      if (getVolume(group) < 0)
        for (uint32_t i : group) discs_[i].normal = -discs_[i].normal;
  }
  /// One far point would make the grid too coarse for all others.
  void removeStrayPoints() {
    const float usual = getUsualRadius();
    std::erase_if(discs_, [&](const SDisc& disc) { return disc.radius > 10 * usual; });
  }
  float getUsualRadius() const {
    std::vector<float> radii;
    for (const SDisc& disc : discs_) radii.push_back(disc.radius);
    std::ranges::nth_element(radii, radii.begin() + radii.size() / 2);
    return radii[radii.size() / 2];
  }
  void turnOutwards() {
    std::vector<uint32_t> all(discs_.size());
    std::iota(all.begin(), all.end(), 0);
    if (getVolume(all) < 0)
      for (SDisc& disc : discs_) disc.normal = -disc.normal;
  }
  /// What the discs enclose, negative when most of them face inwards.
  double getVolume(const std::vector<uint32_t>& group) const {
    KvBoundingBox3D box;
    for (uint32_t i : group) box.Extend(discs_[i].centre);
    double sum = 0;
    for (uint32_t i : group) sum += double(discs_[i].area) * Dot(discs_[i].normal, discs_[i].centre - box.GetCenter());
    return sum;
  }

  /// As fine as the scan, as long as memory allows.
  void chooseGrid() {
    constexpr double c_mostNodes = 8e6;
    constexpr float c_margin = 4;
    KvBoundingBox3D box;
    for (const SDisc& disc : discs_) box.Extend(disc.centre);
    const float spacing = getUsualRadius() / std::sqrt(c_neighbours / std::numbers::pi_v<float>);
    const CbVector3f size = box.GetSize();
    const double longest = std::max({size.x, size.y, size.z});
    if (!(longest > 0) || !std::isfinite(longest * longest * longest)) throw CbException("The points enclose nothing.");
    double step = std::max<double>(spacing, longest / 2000);
    const auto countNodes = [&] {
      return (size.x / step + 2 * c_margin) * (size.y / step + 2 * c_margin) * (size.z / step + 2 * c_margin);
    };
    while (countNodes() > c_mostNodes) step *= 1.1;
    grid_.step = float(step);
    grid_.origin = box.GetMin() - CbVector3f{1, 1, 1} * (c_margin * grid_.step);
    for (int i = 0; i < 3; ++i) grid_.size[i] = uint32_t(size[i] / step + 2 * c_margin) + 1;
    grid_.values.assign(size_t(grid_.size[0]) * grid_.size[1] * grid_.size[2], 0);
    weights_.assign(grid_.values.size(), 0);
  }

  template <class F>
  void forNodesAround(const CbVector3f& place, float radius, F&& f) const {
    std::array<uint32_t, 3> first, last;
    for (int i = 0; i < 3; ++i) {
      const float at = (place[i] - grid_.origin[i]) / grid_.step, reach = radius / grid_.step;
      first[i] = uint32_t(std::max(0.0f, std::ceil(at - reach)));
      last[i] = uint32_t(std::min(float(grid_.size[i] - 1), std::floor(at + reach)));
    }
    for (uint32_t z = first[2]; z <= last[2]; ++z)
      for (uint32_t y = first[1]; y <= last[1]; ++y)
        for (uint32_t x = first[0]; x <= last[0]; ++x) f(grid_.Index(x, y, z), grid_.Position(x, y, z));
  }

  /// Near the scan: the mean signed distance from the planes of the discs around.
  void addNearDistances() {
    for (const SDisc& disc : discs_) {
      const float reach = std::clamp(1.5f * disc.radius, 2 * grid_.step, 8 * grid_.step);
      forNodesAround(disc.centre, reach, [&](size_t node, const CbVector3f& position) {
        const CbVector3f offset = position - disc.centre;
        const float closeness = 1 - offset.SquaredLength() / (reach * reach);
        if (closeness <= 0) return;
        const float weight = closeness * closeness * closeness;
        weights_[node] += weight;
        grid_.values[node] += weight * Dot(disc.normal, offset);
      });
    }
  }

  /// Everywhere else: inside or outside, by how much of the view around is filled with backs of discs (the winding
  /// number). It closes gaps smoothly. A coarser grid and heaps of discs are enough for it.
  void addFarSides() {
    constexpr uint32_t c_coarse = 4;
    SGrid coarse;
    coarse.origin = grid_.origin;
    coarse.step = grid_.step * c_coarse;
    for (int i = 0; i < 3; ++i) coarse.size[i] = grid_.size[i] / c_coarse + 2;
    coarse.values.resize(size_t(coarse.size[0]) * coarse.size[1] * coarse.size[2]);

    struct SHeap {
      CbVector3f centre, normal;
      float area = 0;
    };
    std::vector<SHeap> heaps(coarse.values.size());
    for (const SDisc& disc : discs_) {
      const CbVector3f at = (disc.centre - coarse.origin) / coarse.step;
      SHeap& heap = heaps[coarse.Index(uint32_t(at.x), uint32_t(at.y), uint32_t(at.z))];
      heap.centre += disc.centre * disc.area;
      heap.normal += disc.normal * disc.area;
      heap.area += disc.area;
    }
    std::erase_if(heaps, [](const SHeap& heap) { return heap.area == 0; });
    for (SHeap& heap : heaps) heap.centre /= heap.area;

    const float soft = 0.25f * coarse.step * coarse.step;
    tbb::parallel_for(tbb::blocked_range<uint32_t>(0, coarse.size[2]), [&](const auto& range) {
      for (uint32_t z = range.begin(); z < range.end(); ++z)
        for (uint32_t y = 0; y < coarse.size[1]; ++y)
          for (uint32_t x = 0; x < coarse.size[0]; ++x) {
            const CbVector3f position = coarse.Position(x, y, z);
            float sum = 0;
            for (const SHeap& heap : heaps) {
              const CbVector3f offset = heap.centre - position;
              const float square = offset.SquaredLength() + soft;
              sum += Dot(heap.normal, offset) / (square * std::sqrt(square));
            }
            coarse.values[coarse.Index(x, y, z)] = sum / (4 * std::numbers::pi_v<float>);
          }
    });

    const auto interpolate = [&](uint32_t x, uint32_t y, uint32_t z) {
      const uint32_t cx = x / c_coarse, cy = y / c_coarse, cz = z / c_coarse;
      const float fx = float(x % c_coarse) / c_coarse, fy = float(y % c_coarse) / c_coarse;
      const auto alongX = [&](uint32_t dy, uint32_t dz) {
        const float* at = &coarse.values[coarse.Index(cx, cy + dy, cz + dz)];
        return at[0] + (at[1] - at[0]) * fx;
      };
      const auto alongY = [&](uint32_t dz) { return std::lerp(alongX(0, dz), alongX(1, dz), fy); };
      return std::lerp(alongY(0), alongY(1), float(z % c_coarse) / c_coarse);
    };
    tbb::parallel_for(tbb::blocked_range<uint32_t>(0, grid_.size[2]), [&](const auto& range) {
      constexpr float c_weight = 0.05f;  // against about 8 on the surface
      for (uint32_t z = range.begin(); z < range.end(); ++z)
        for (uint32_t y = 0; y < grid_.size[1]; ++y)
          for (uint32_t x = 0; x < grid_.size[0]; ++x) {
            const size_t node = grid_.Index(x, y, z);
            const float side = (0.5f - interpolate(x, y, z)) * coarse.step;
            grid_.values[node] = (grid_.values[node] + c_weight * side) / (weights_[node] + c_weight);
            const bool isOutermost = x == 0 || y == 0 || z == 0 || x + 1 == grid_.size[0] || y + 1 == grid_.size[1] ||
                                     z + 1 == grid_.size[2];
            if (isOutermost) grid_.values[node] = grid_.step;
          }
    });
  }

  /// Stray points leave small bodies beside the real one.
  static void removeCrumbs(CTriangulation& mesh) {
    const std::vector<uint32_t> components = FindComponents(mesh);
    std::vector<uint32_t> sizes;
    for (uint32_t component : components) {
      if (component == sizes.size()) sizes.push_back(0);
      ++sizes[component];
    }
    if (sizes.size() < 2) return;
    const uint32_t least = std::ranges::max(sizes) / 50;
    std::vector<bool> remove;
    for (uint32_t component : components) remove.push_back(sizes[component] < least);
    mesh.RemoveTriangles(remove);
    mesh.RemoveUnusedVertices();
  }

  std::vector<SDisc> discs_;
  std::vector<std::vector<uint32_t>> neighbours_;
  SGrid grid_;
  std::vector<float> weights_;
};

}  // namespace

CTriangulation SurfaceFromPoints(std::span<const CbVector3f> points, std::span<const CbVector3f> normals) {
  if (points.size() < 4) throw CbExceptionPreconditionViolation("A surface needs at least four points.");
  if (!normals.empty() && normals.size() != points.size())
    throw CbExceptionPreconditionViolation("Each point needs its normal, or none has one.");
  if (!std::ranges::all_of(points, [](const CbVector3f& p) { return IsFinite(p); }))
    throw CbExceptionPreconditionViolation("A point holds a number that is not finite.");
  return CSurfaceMaker(points, normals).Run();
}

}  // namespace Geometry
