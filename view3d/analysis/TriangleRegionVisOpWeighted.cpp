#include "view3d/analysis/TriangleRegionVisOpWeighted.h"

#include <algorithm>
#include <ranges>

#include "foundation/base/ColorMap.h"
#include "foundation/shapes/MeshAlgorithms.h"

void KvTriangleRegionVisOpWeighted::Initialize(KvTriangulationObject* object) {
  KvTriangleRegionVisOp::Initialize(object);
  showVertexColors();
  clearVisualization();
  vertices_.resize(accessTriangulation()->GetVertexCount());
}

uint32_t KvTriangleRegionVisOpWeighted::RegisterRegion(const Region& region) {
  const uint32_t id = KvTriangleRegionVisOp::RegisterRegion(region);
  getWeightMap(id).assign(accessTriangulation()->GetVertexCount(), 0);
  return id;
}

void KvTriangleRegionVisOpWeighted::UnregisterRegion(uint32_t id) {
  weightMaps_.erase(id);
  KvTriangleRegionVisOp::UnregisterRegion(id);
}

void KvTriangleRegionVisOpWeighted::computeWeightMap(uint32_t, const Region& region, std::vector<float>& weights) {
  const auto triangulation = accessTriangulation();
  weights.assign(triangulation->GetVertexCount(), 0);
  for (const uint32_t triangle : region.GetElements()) {
    for (const uint32_t vertex : triangulation->GetTriangles()[triangle]) weights[vertex] = 1;
  }
}

const KvTriangleRegionVisOp::Region* KvTriangleRegionVisOpWeighted::visualizeRegion(uint32_t id, bool clear) {
  const auto triangulation = accessTriangulation();
  const Region& region = GetRegion(id);
  std::vector<float>& weights = getWeightMap(id);
  if (!clear) computeWeightMap(id, region, weights);
  std::vector<KvColorRGBA>& colors = triangulation->GetOrCreate(Geometry::Attributes::Color);
  if (weights.size() > std::min(vertices_.size(), colors.size())) {
    throw CbException("The triangulation has got other vertices meanwhile.");
  }

  using SEntry = SFlagInfo::SEntry;
  for (size_t i = 0; i < weights.size(); ++i) {
    if (weights[i] == 0) continue;
    SFlagInfo& vertex = vertices_[i];
    std::erase_if(vertex.entries, [&](const SEntry& entry) { return entry.id == id; });
    vertex.flags = clear ? vertex.flags & ~id : vertex.flags | id;
    if (!clear) {
      vertex.entries.insert(std::ranges::upper_bound(vertex.entries, weights[i], {}, &SEntry::weight),
                            {id, weights[i]});
    }
    const bool isFlat = std::ranges::all_of(vertex.entries, [](const SEntry& entry) { return entry.weight == 1; });
    colors[i] = isFlat ? getNewFlagColor(vertex.flags, id, clear) : computeWeightedColor(vertex);
  }
  return &region;
}

KvColorRGBA KvTriangleRegionVisOpWeighted::computeWeightedColor(const SFlagInfo& vertex) {
  KvColorHSVA color = KvColorHSVA::FromRGBA(getBaseColor());
  uint32_t flags = 0;
  for (const auto& [id, weight] : vertex.entries | std::views::reverse) {
    flags |= id;
    color = KvColorHSVA::Interpolate(color, KvColorHSVA::FromRGBA(GetRegionColor(flags)), weight,
                                     EHueInterpolation::Shorter);
  }
  return color.ToRGBA();
}

void KvTriangleRegionVisOpBorderFade::Initialize(KvTriangulationObject* object) {
  KvTriangleRegionVisOpWeighted::Initialize(object);
  edgeLength_ = Geometry::ComputeMeanEdgeLength(*accessTriangulation());
}

void KvTriangleRegionVisOpBorderFade::computeWeightMap(uint32_t id, const Region& region, std::vector<float>& weights) {
  KvTriangleRegionVisOpWeighted::computeWeightMap(id, region, weights);
  if (region.GetCount() <= 1) return;
  const float fadeDistance = static_cast<float>(smoothness_) * edgeLength_;
  const std::vector<float> distances = Geometry::ComputeBorderDistances(*accessTriangulation(), region, fadeDistance);
  for (size_t vertex = 0; vertex < distances.size(); ++vertex) {
    if (!IsFinite(distances[vertex])) continue;
    const float weight = distanceToWeight(distances[vertex], fadeDistance);
    weights[vertex] = weight < 1 ? weight : 1;  // also for what is not a number
  }
}
