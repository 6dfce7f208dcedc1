#include "view3d/analysis/TriangleRegionVisOp.h"

#include <QScopeGuard>
#include <algorithm>
#include <utility>

#include "view3d/markers/MarkerProperties.h"
#include "view3d/render/Material.h"

namespace {

KvColorRGBA GetDiffuseColor(const std::shared_ptr<KvShaderProperty>& property, KvColorRGBA otherwise) {
  const auto* const phong = dynamic_cast<const KvPropertyPhong*>(property.get());
  return phong ? phong->GetColorDiffuse() : otherwise;
}

}  // namespace

// All kinds

void KvTriangleRegionVisOp::Initialize(KvTriangulationObject* object) {
  object_ = object;
  baseColor_ = GetDiffuseColor(object_->GetCurrentMaterial().GetProperty(0), KvColorRGBA::c_GRAY);
  savedNormal_ = object_->GetMaterial(KvSceneObject::eOS_Normal).GetProperty(0);
  savedSelected_ = object_->GetMaterial(KvSceneObject::eOS_Selected).GetProperty(0);
  adjacency_ = nullptr;
}

void KvTriangleRegionVisOp::ReleaseTriangulationObject() {
  if (!object_) return;
  ClearVisualization();
  releaseTriangulationObject();
  object_ = nullptr;
}

std::shared_ptr<Geometry::CTriangulation> KvTriangleRegionVisOp::accessTriangulation() const {
  return RequireAccess(object_->GetScopedAccessWrite(KvDataAccess::ELockingMethod::TryOnce));
}

uint32_t KvTriangleRegionVisOp::RegisterRegion(const Region& region) {
  region.CheckFits(*accessTriangulation());
  if (regions_.size() >= c_mostRegions) throw CbException("There is no space for another region.");
  if (freeIds_.empty()) freeIds_.push_back(std::exchange(nextId_, 2 * nextId_));
  const uint32_t id = freeIds_.front();
  freeIds_.pop_front();
  regions_[id] = &region;
  return id;
}

void KvTriangleRegionVisOp::UnregisterRegion(uint32_t id) {
  if (regions_.erase(id)) freeIds_.push_back(id);
}

const KvTriangleRegionVisOp::Region& KvTriangleRegionVisOp::GetRegion(uint32_t id) const {
  const auto found = regions_.find(id);
  if (found == regions_.end()) throw CbExceptionPreconditionViolation("The region is not registered.");
  return *found->second;
}

KvColorRGBA KvTriangleRegionVisOp::GetRegionColor(uint32_t flags) {
  return colors_.try_emplace(flags, KvColorRGBA::c_WHITE).first->second;
}

KvColorRGBA KvTriangleRegionVisOp::getNewFlagColor(uint32_t flags, uint32_t id, bool clear) {
  if (IsHasRegionColor(flags)) return GetRegionColor(flags);
  return !clear && IsHasRegionColor(id) ? GetRegionColor(id) : baseColor_;
}

void KvTriangleRegionVisOp::VisualizeRegion(uint32_t id, bool clear, bool update, const Region** region) {
  GetRegion(id).CheckFits(*accessTriangulation());
  adjacency_ = nullptr;
  const auto drop = qScopeGuard([&] { adjacency_ = nullptr; });
  const Region* const visualized = visualizeRegion(id, clear);
  if (region) *region = visualized;
  if (update) object_->Update();
}

void KvTriangleRegionVisOp::ClearVisualization() {
  clearVisualization();
  object_->Update();
}

uint32_t KvTriangleRegionVisOp::generateTriangleFlag(uint32_t triangle) {
  uint32_t flags = 0;
  for (const auto& [id, region] : regions_) flags |= region->IsInside(triangle) ? id : 0;
  return flags;
}

uint32_t KvTriangleRegionVisOp::generateVertexFlag(uint32_t vertex, uint32_t triangle) {
  const auto triangulation = accessTriangulation();
  if (triangle >= triangulation->GetTriangleCount() ||
      std::ranges::count(triangulation->GetTriangles()[triangle], vertex) == 0) {
    throw CbException("The vertex is no corner of the triangle.");
  }
  if (!adjacency_) adjacency_ = std::make_shared<Geometry::CAdjacency>(*triangulation);
  uint32_t flags = 0;
  for (const uint32_t around : adjacency_->GetTriangles(vertex)) flags |= generateTriangleFlag(around);
  return flags;
}

void KvTriangleRegionVisOp::setProperty(uint32_t attribute, const std::shared_ptr<KvShaderProperty>& property) {
  object_->GetMaterial(KvSceneObject::eOS_Normal).SetProperty(attribute, property);
  object_->GetMaterial(KvSceneObject::eOS_Selected).SetProperty(attribute, property);
}

void KvTriangleRegionVisOp::restoreProperties() {
  object_->GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, savedNormal_);
  object_->GetMaterial(KvSceneObject::eOS_Selected).SetProperty(0, savedSelected_);
}

void KvTriangleRegionVisOp::showVertexColors() {
  const auto property =
      MakeDiffuseProperty(GetDiffuseColor(object_->IsSelected() ? savedSelected_ : savedNormal_, baseColor_));
  property->SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColor);
  setProperty(0, property);
}

void KvTriangleRegionVisOp::resetVertexColors() {
  const auto triangulation = accessTriangulation();
  std::ranges::fill(triangulation->GetOrCreate(Geometry::Attributes::Color), baseColor_);
}

// Triangle types

uint32_t KvTriangleRegionVisOpTriangleType::RegisterRegion(const Region& region) {
  const uint32_t id = KvTriangleRegionVisOp::RegisterRegion(region);
  setProperty(id, MakeDiffuseProperty(getBaseColor()));
  clearVisualization();
  return id;
}

void KvTriangleRegionVisOpTriangleType::DefineRegionColor(uint32_t flags, KvColorRGBA color) {
  KvTriangleRegionVisOp::DefineRegionColor(flags, color);
  getObject().GetCurrentMaterial().SetProperty(flags, MakeDiffuseProperty(color));
}

const KvTriangleRegionVisOp::Region* KvTriangleRegionVisOpTriangleType::visualizeRegion(uint32_t id, bool clear) {
  const auto triangulation = accessTriangulation();
  const Region& region = GetRegion(id);
  std::vector<int32_t>& types = triangulation->GetOrCreate(Geometry::Attributes::TriangleType);
  const auto bit = static_cast<int32_t>(id);
  for (const uint32_t triangle : region.GetElements()) {
    types[triangle] = clear ? types[triangle] & ~bit : types[triangle] | bit;
  }
  return &region;
}

void KvTriangleRegionVisOpTriangleType::clearVisualization() {
  const auto triangulation = accessTriangulation();
  std::ranges::fill(triangulation->GetOrCreate(Geometry::Attributes::TriangleType), 0);
}

// Vertex colours

void KvTriangleRegionVisOpVertexColor::Initialize(KvTriangulationObject* object) {
  KvTriangleRegionVisOp::Initialize(object);
  showVertexColors();
  clearVisualization();
}

const KvTriangleRegionVisOp::Region* KvTriangleRegionVisOpVertexColor::visualizeRegion(uint32_t id, bool clear) {
  const auto triangulation = accessTriangulation();
  const Region& region = GetRegion(id);
  std::vector<KvColorRGBA>& colors = triangulation->GetOrCreate(Geometry::Attributes::Color);
  std::vector<bool> isDone(colors.size());
  for (const uint32_t triangle : region.GetElements()) {
    for (const uint32_t vertex : triangulation->GetTriangles()[triangle]) {
      if (isDone[vertex]) continue;
      isDone[vertex] = true;
      const uint32_t before = getVertexFlag(vertex, triangle), flags = clear ? before & ~id : before | id;
      colors[vertex] = getNewFlagColor(flags, id, clear);
      updateVertexFlag(vertex, flags);
    }
  }
  return &region;
}

void KvTriangleRegionVisOpVertexColorArray::Initialize(KvTriangulationObject* object) {
  KvTriangleRegionVisOpVertexColor::Initialize(object);
  vertexFlags_.assign(accessTriangulation()->GetVertexCount(), 0);
}

uint32_t& KvTriangleRegionVisOpVertexColorArray::getFlags(uint32_t vertex) {
  if (vertex >= vertexFlags_.size()) throw CbException("The triangulation has got more vertices meanwhile.");
  return vertexFlags_[vertex];
}
