#pragma once

#include <map>
#include <vector>

#include "view3d/analysis/TriangleRegionVisOp.h"

/// Gives each vertex of a region a weight from 0 to 1, here always 1, and writes the attribute "color". Where a weight
/// is below 1 the colours are blended through the hues, from the base colour on and the heaviest region first.
class KvTriangleRegionVisOpWeighted : public KvTriangleRegionVisOp {
 public:
  void Initialize(KvTriangulationObject* object) override;
  uint32_t RegisterRegion(const Region& region) override;
  void UnregisterRegion(uint32_t id) override;

 protected:
  /// The regions that are shown at a vertex.
  struct SFlagInfo {
    struct SEntry {
      uint32_t id;
      float weight;
    };
    uint32_t flags = 0;
    std::vector<SEntry> entries;  ///< by rising weight
  };

  void releaseTriangulationObject() override { restoreProperties(); }
  const Region* visualizeRegion(uint32_t id, bool clear) override;
  void clearVisualization() override { resetVertexColors(); }

  /// One weight for each vertex. Vertices of weight 0 are left alone.
  virtual std::vector<float>& getWeightMap(uint32_t id) { return weightMaps_[id]; }
  virtual void computeWeightMap(uint32_t id, const Region& region, std::vector<float>& weights);
  KvColorRGBA computeWeightedColor(const SFlagInfo& vertex);

 private:
  std::vector<SFlagInfo> vertices_;
  std::map<uint32_t, std::vector<float>> weightMaps_;
};

/// The weight is 0 on the border of a region and rises to 1 over as many mean edge lengths as the smoothness says.
class KvTriangleRegionVisOpBorderFade : public KvTriangleRegionVisOpWeighted {
 public:
  void Initialize(KvTriangulationObject* object) override;

  uint32_t GetSmoothness() const { return smoothness_; }
  void SetSmoothness(uint32_t smoothness) { smoothness_ = smoothness; }  ///< 0: no fade

 protected:
  void computeWeightMap(uint32_t id, const Region& region, std::vector<float>& weights) override;
  virtual float distanceToWeight(float distance, float fadeDistance) { return distance / fadeDistance; }

 private:
  uint32_t smoothness_ = 5;
  float edgeLength_ = 0;
};
