#include "view3d/analysis/VisualizeOperatorAreaVertexColoring.h"

#include <cmath>

#include "view3d/render/ShaderProperty.h"

const CbRTTI KvVisualizeOperatorAreaVertexColoring::RTTI{"KvVisualizeOperatorAreaVertexColoring",
                                                         {&KvVisualizeOperatorArea::RTTI}};
const CbRTTI KvVisualizeOperatorAreaVertexColoringSelection::RTTI{"KvVisualizeOperatorAreaVertexColoringSelection",
                                                                  {&KvVisualizeOperatorAreaVertexColoring::RTTI}};
const CbRTTI KvVisualizeOperatorAreaVertexColoringMultipleSelection::RTTI{
    "KvVisualizeOperatorAreaVertexColoringMultipleSelection", {&KvVisualizeOperatorAreaVertexColoring::RTTI}};

namespace {

constexpr KvSceneObject::EObjectState c_states[] = {KvSceneObject::eOS_Normal, KvSceneObject::eOS_Selected};
constexpr float c_power = 80;

}  // namespace

// One region with weights

void KvVisualizeOperatorAreaVertexColoring::Initialize(KvTriangulationObject& object) {
  if (object_ && object_ != &object) Reset();  // the saved materials are the old object's
  object_ = &object;
  unaffectedColor_ = getUnaffectedColor();
  affectedColor_ = KvColorHSVA::FromRGBA(getAffectedColor());
  if (!RequireAccess(object.GetScopedAccessRead())->Find(Geometry::Attributes::Color)) hasAddedColors_ = true;
  paint([&](uint32_t) { return unaffectedColor_; });
  object.Update();
}

void KvVisualizeOperatorAreaVertexColoring::Reset() {
  if (hasAddedColors_ && object_) {
    RequireAccess(object_->GetScopedAccessWrite())->Remove(Geometry::EDomain::Vertex, Geometry::Attributes::Color.name);
    object_->Update();
  }
  hasAddedColors_ = false;
  if (isEnabled_) DisableVisualization();
}

std::shared_ptr<KvShaderProperty> KvVisualizeOperatorAreaVertexColoring::createUnaffectedProperty() const {
  const auto property = std::make_shared<KvPropertyPhong>();
  property->SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColor);
  property->SetColorSpecular(KvColorRGBA::c_BLACK);
  property->SetPower(c_power);
  return property;
}

bool KvVisualizeOperatorAreaVertexColoring::EnableVisualization() {
  if (std::exchange(isEnabled_, true) || !object_) return true;
  const std::shared_ptr<KvShaderProperty> property = createUnaffectedProperty();
  for (const auto state : c_states) {
    KvMaterial& material = object_->GetMaterial(state);
    saved_[state] = material;
    for (const auto& [attribute, old] : saved_[state].GetPropertyMap()) material.SetProperty(attribute, property);
    material.SetProperty(material.GetDefaultAttribute(), property);
  }
  return true;
}

bool KvVisualizeOperatorAreaVertexColoring::DisableVisualization() {
  if (!std::exchange(isEnabled_, false) || !object_) return true;
  for (const auto state : c_states) object_->GetMaterial(state) = saved_[state];
  return true;
}

bool KvVisualizeOperatorAreaVertexColoring::updateVisualization() {
  if (!object_ || !object_->GetData()) return false;
  const std::array<float, 4> tint = unaffectedColor_.GetFloats();
  paint([&](uint32_t vertex) {
    const float weight = weights_ ? weights_[vertex] : 1;
    if (!(weight > 0) || (region_ && !region_->IsInside(vertex))) return unaffectedColor_;
    KvColorHSVA paled = affectedColor_;
    paled.saturation *= weight;
    const std::array<float, 4> color = paled.ToRGBA().GetFloats();
    return KvColorRGBA::ConvertToUInt32(color[0] * tint[0], color[1] * tint[1], color[2] * tint[2],
                                        std::lerp(tint[3], color[3], weight));
  });
  object_->Update();
  onUpdateVisualization();
  return true;
}

// Selection and cursor

KvVisualizeOperatorAreaVertexColoringSelection::~KvVisualizeOperatorAreaVertexColoringSelection() {
  KvVisualizeOperatorAreaVertexColoring::DisableVisualization();
}

bool KvVisualizeOperatorAreaVertexColoringSelection::updateVisualization() {
  paint([&](uint32_t vertex) {
    if (cursorRegion_ && cursorRegion_->IsInside(vertex)) return cursorColor_;
    return region_ && region_->IsInside(vertex) ? selectedColor_ : unaffectedColor_;
  });
  object_->Update();
  onUpdateVisualization();
  return true;
}

// Several regions

KvVisualizeOperatorAreaVertexColoringMultipleSelection::~KvVisualizeOperatorAreaVertexColoringMultipleSelection() {
  KvVisualizeOperatorAreaVertexColoring::DisableVisualization();
}

void KvVisualizeOperatorAreaVertexColoringMultipleSelection::SetRegions(
    std::vector<const Geometry::CVertexRegion*> regions, const float* weights) {
  regions_ = std::move(regions);
  weights_ = weights;
  UpdateVisualization();
}

bool KvVisualizeOperatorAreaVertexColoringMultipleSelection::updateVisualization() {
  const KvMeshVertexBitArray changed = paint([&](uint32_t vertex) {
    for (size_t i = 0; i < regions_.size(); ++i) {
      if (!regions_[i] || !regions_[i]->IsInside(vertex)) continue;
      const KvColorRGBA color = i < colors_.size() ? colors_[i] : getAffectedColor();
      const float weight = weights_ ? weights_[vertex] : 0;
      return weight > 0 ? KvColorRGBA::InterpolateRGB(unaffectedColor_, color, weight) : color;
    }
    return unaffectedColor_;
  });
  const std::vector<Graphics::CVertexElementUsage> usages{{Graphics::VertexUsage::Color}};
  object_->CachedUpdate(changed, &usages);
  onUpdateVisualization();
  return true;
}
