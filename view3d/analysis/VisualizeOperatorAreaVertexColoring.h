#pragma once

#include <array>
#include <utility>
#include <vector>

#include "foundation/base/ColorMap.h"
#include "view3d/analysis/VisualizeOperatorArea.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"

/// Shows a region in the vertex attribute "color": the lower the weight, the paler the affected colour. A derived class
/// brings the colours. After EnableVisualization call UpdateVisualization.
class KvVisualizeOperatorAreaVertexColoring : public KvVisualizeOperatorArea {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Gives all vertices the unaffected colour. Throws CbException when the object has no triangulation.
  void Initialize(KvTriangulationObject& object);
  bool IsInitialized(const KvTriangulationObject& object) const { return object_ == &object; }
  /// Disables it, and removes the attribute if Initialize had to add it.
  void Reset();

  /// These replace the materials of the normal and the selected state, and give them back.
  bool EnableVisualization() override;
  bool DisableVisualization() override;

 protected:
  std::shared_ptr<KvShaderProperty> createUnaffectedProperty() const override;
  bool updateVisualization() override;
  /// Writes getColor(vertex) at every vertex, and returns those whose colour that changed.
  template <class TGetColor>
  KvMeshVertexBitArray paint(TGetColor getColor);

  KvObservablePointerWeak<KvTriangulationObject> object_;
  KvColorRGBA unaffectedColor_ = KvColorRGBA::c_WHITE;

 private:
  KvColorHSVA affectedColor_;
  std::array<KvMaterial, 2> saved_;  // by state: normal, selected
  bool hasAddedColors_ = false;
};

/// The region in one colour, and over it the region under the cursor in another. Weights do not count, and a missing
/// region is empty. Its own setters show nothing until the next update.
class KvVisualizeOperatorAreaVertexColoringSelection : public KvVisualizeOperatorAreaVertexColoring {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  ~KvVisualizeOperatorAreaVertexColoringSelection() override;

  void SetSelectedColor(KvColorRGBA color) { selectedColor_ = color; }
  void SetCursorColor(KvColorRGBA color) { cursorColor_ = color; }
  void SetUnaffectedColor(KvColorRGBA color) { unaffectedColor_ = color; }  ///< Initialize makes it white again
  void SetCursorRegion(RegionPtr region) { cursorRegion_ = std::move(region); }

 protected:
  KvColorRGBA getAffectedColor() const override { return KvColorRGBA::c_RED; }
  KvColorRGBA getUnaffectedColor() const override { return KvColorRGBA::c_WHITE; }
  bool updateVisualization() override;

 private:
  KvColorRGBA selectedColor_ = KvColorRGBA::c_YELLOW, cursorColor_ = KvColorRGBA::c_RED;
  RegionPtr cursorRegion_;
};

/// Several regions, each in its colour; the first one that holds a vertex decides. A weight above 0 blends from the
/// unaffected colour to the region's. Only changed colours go to the device.
class KvVisualizeOperatorAreaVertexColoringMultipleSelection : public KvVisualizeOperatorAreaVertexColoring {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  ~KvVisualizeOperatorAreaVertexColoringMultipleSelection() override;

  /// Shows nothing until the next update. Regions beyond the colours are red.
  void SetColors(std::vector<KvColorRGBA> colors) { colors_ = std::move(colors); }
  /// Regions and weights are borrowed.
  void SetRegions(std::vector<const Geometry::CVertexRegion*> regions, const float* weights);

 protected:
  KvColorRGBA getAffectedColor() const override { return KvColorRGBA::c_RED; }
  KvColorRGBA getUnaffectedColor() const override { return KvColorRGBA::c_WHITE; }
  bool updateVisualization() override;

 private:
  std::vector<KvColorRGBA> colors_;
  std::vector<const Geometry::CVertexRegion*> regions_;
};

template <class TGetColor>
KvMeshVertexBitArray KvVisualizeOperatorAreaVertexColoring::paint(TGetColor getColor) {
  const auto triangulation = RequireAccess(object_->GetScopedAccessWrite());
  std::vector<KvColorRGBA>& colors = triangulation->GetOrCreate(Geometry::Attributes::Color);
  KvMeshVertexBitArray changed(triangulation->GetVertexCount());
  for (uint32_t vertex = 0; vertex < colors.size(); ++vertex) {
    const KvColorRGBA color = getColor(vertex);
    if (std::exchange(colors[vertex], color) != color) changed.Set(vertex);
  }
  return changed;
}
