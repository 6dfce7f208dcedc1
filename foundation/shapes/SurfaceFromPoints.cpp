#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <cmath>

#include "foundation/base/Exception.h"
#include "foundation/shapes/IsoSurface.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/ScanDiscs.h"

namespace Geometry {
namespace {

class CSurfaceMaker {
 public:
  explicit CSurfaceMaker(std::vector<SDisc> discs) : discs_(std::move(discs)) {}

  CTriangulation Run() {
    chooseGrid();
    addNearDistances();
    addFarSides();
    CTriangulation mesh = MakeIsoSurface(grid_);
    removeCrumbs(mesh);
    return mesh;
  }

 private:
  /// As fine as the scan, as long as memory allows.
  void chooseGrid() {
    constexpr double c_mostNodes = 8e6;
    constexpr float c_margin = 4;
    KvBoundingBox3D box;
    for (const SDisc& disc : discs_) box.Extend(disc.centre);
    const float spacing = GetUsualSpacing(discs_);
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

  /// Calls f(node, offset from the disc, closeness from 0 to 1).
  template <class F>
  void forNodesNear(const SDisc& disc, F&& f) const {
    const float reach = std::clamp(1.5f * disc.radius, 2 * grid_.step, 8 * grid_.step);
    forNodesAround(disc.centre, reach, [&](size_t node, const CbVector3f& position) {
      const CbVector3f offset = position - disc.centre;
      const float closeness = 1 - offset.SquaredLength() / (reach * reach);
      if (closeness > 0) f(node, offset, closeness);
    });
  }

  /// Near the scan: the mean signed distance from the planes of the discs around. Those that face away from the nearest
  /// one don't count: they are the other side of a thin wall or a narrow vent.
  void addNearDistances() {
    std::vector<const SDisc*> nearest(grid_.values.size());
    for (const SDisc& disc : discs_)
      forNodesNear(disc, [&](size_t node, const CbVector3f& offset, float) {
        const SDisc*& best = nearest[node];
        if (!best || offset.SquaredLength() < (disc.centre + offset - best->centre).SquaredLength()) best = &disc;
      });
    for (const SDisc& disc : discs_)
      forNodesNear(disc, [&](size_t node, const CbVector3f& offset, float closeness) {
        const float likeness = std::clamp(1 + Dot(disc.normal, nearest[node]->normal), 0.0f, 1.0f);
        const float weight = closeness * closeness * closeness * likeness;
        weights_[node] += weight;
        grid_.values[node] += weight * Dot(disc.normal, offset);
      });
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
            for (const SHeap& heap : heaps) sum += GetShareOfView(heap.normal, heap.centre - position, soft);
            coarse.values[coarse.Index(x, y, z)] = sum;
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
  return CSurfaceMaker(MakeDiscs(points, normals)).Run();
}

}  // namespace Geometry
