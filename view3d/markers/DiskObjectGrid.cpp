#include "view3d/markers/DiskObjectGrid.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <memory>
#include <span>

#include "foundation/base/Exception.h"
#include "foundation/shapes/Plane.h"
#include "foundation/shapes/Primitive.h"
#include "foundation/shapes/Triangulation.h"
#include "view3d/markers/MarkerProperties.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"

const CbRTTI KvDiskObjectGrid::RTTI{"KvDiskObjectGrid", {&KvGroupObject::RTTI}, CreateObject<KvDiskObjectGrid>};

namespace {

constexpr CbVector3f c_up{0, 0, 1};
constexpr int c_diskTessellation = 5;
constexpr float c_mostCellsPerRadius = 256;

void UseVertexColorsWithAlpha(KvSceneObject& object, KvColorRGBA color) {
  const auto property = MakeMatteProperty(color);
  property->SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColorAlpha);
  object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, property);
}

}  // namespace

// The lines

int32_t KvDiskObjectGrid::KvCircularGridObject::Init(Graphics::CDevice& device) {
  lines_.Clear();
  const float side = owner_ ? owner_->GetScalingGrid() : 0;
  if (!(side > 0 && IsFinite(side))) return KvSceneObject::Init(device);

  const float cellsPerRadius = std::round(side / owner_->gridWidth_ / 2);
  const float stride = std::ceil(cellsPerRadius / c_mostCellsPerRadius);
  const float step = stride / cellsPerRadius / 2;
  const int last = IsFinite(step) ? int(std::ceil(cellsPerRadius / stride)) : 0;
  const auto addSegment = [&](const CbVector3f& from, const CbVector3f& to) {
    const auto colorAt = [&](const CbVector3f& point) {
      return owner_->getFaded(owner_->gridColor_, point.Length() * side);
    };
    lines_.Add(from, to, colorAt(from), colorAt(to));
  };
  // One segment for each cell, because colours change only at vertices.
  for (int line = -last; line <= last; ++line) {
    for (int cell = -last; cell < last; ++cell) {
      const float across = float(line) * step, from = float(cell) * step, to = float(cell + 1) * step;
      addSegment({across, from, 0}, {across, to, 0});
      addSegment({from, across, 0}, {to, across, 0});
    }
  }
  return KvSceneObject::Init(device);
}

int32_t KvDiskObjectGrid::KvCircularGridObject::Release() {
  lines_.Release();
  return KvSceneObject::Release();
}

int32_t KvDiskObjectGrid::KvCircularGridObject::DrawGeometry(Graphics::CDevice& device, uint32_t /*attribute*/) {
  lines_.Draw(device);
  return 0;
}

// The members

void KvDiskObjectGrid::Init(KvSceneGraph& graph) {
  isInitialized_ = true;
  SetShift(c_towardsViewer);
  SetSceneGraph(&graph);
  setUpMembers();
}

void KvDiskObjectGrid::onMembersRead() {
  removeMember("grid");  // the lines have no stored form
  if (isInitialized_) setUpMembers();
}

void KvDiskObjectGrid::setUpMembers() {
  findOrMakeMember(disk_, "disk", [] {
    return std::make_unique<KvTriangulationObject>(std::make_shared<Geometry::CTriangulation>(
        Geometry::MakePrimitive(Geometry::EPrimitiveType::Disc, {.tessellation = c_diskTessellation})));
  }).SetPickable(false);
  findOrMakeMember(grid_, "grid", [&] { return std::make_unique<KvCircularGridObject>(*this); }).SetPickable(false);
  disk_->SetShift(diskShift_);
  grid_->SetShift(gridShift_);
  UseVertexColorsWithAlpha(*disk_, diskColor_);
  UseVertexColorsWithAlpha(*grid_, gridColor_);
  CommitChanges(true);
}

void KvDiskObjectGrid::checkInitialized() const {
  if (!isInitialized_) throw CbException("The disk has not been initialised with a scene graph.");
}

void KvDiskObjectGrid::CommitChanges(bool updateGrid) {
  updateDiskAndGridObjects();
  if (!updateGrid) return;
  updateGridObject();
  updateVertexColoringDisk();
}

void KvDiskObjectGrid::updateDiskAndGridObjects() {
  checkInitialized();
  disk_->SetScaling(2 * outerRadius_);
  grid_->SetScaling(GetScalingGrid());
  disk_->SetVisible(isDiskEnabled_);
  grid_->SetVisible(isGridEnabled_);

  if (normal_.z < 0) normal_ = -normal_;
  const CbMatrix4Rf level = CbMatrix4Rf::CreateRotationFromTo(normal_.GetNormalized(), c_up);
  const CbVector3f along = KvPlane().ProjectDirection(level.TransformDirection(gridOrientation_.GetNormalized()));
  const float angle = along.SquaredLength() > FLT_EPSILON ? std::atan2(along.y, along.x) : 0;
  GetTransformation() =
      CbMatrix4Rf::CreateRotation(c_up, angle) * level.GetTransposed() * CbMatrix4Rf::CreateTranslation(centre_);
}

void KvDiskObjectGrid::updateGridObject() {
  checkInitialized();
  grid_->SetScaling(GetScalingGrid());
  grid_->SetForceInit(true);
}

void KvDiskObjectGrid::updateVertexColoringDisk() {
  const auto disk = disk_->GetScopedAccessWrite();
  const std::span<const CbVector3f> positions = disk->GetPositions();
  std::ranges::transform(
      positions, disk->GetOrCreate(Geometry::Attributes::Color).begin(),
      [&](const CbVector3f& position) { return getFaded(diskColor_, position.Length() * 2 * outerRadius_); });
  disk_->Update();
}

KvColorRGBA KvDiskObjectGrid::getFaded(KvColorRGBA color, float radius) const {
  constexpr float c_slack = 1 + 1e-5f;  // so that rounding does not decide whether the rim is inside
  if (radius <= std::min(innerRadius_, outerRadius_) * c_slack) return color;
  const auto [red, green, blue, alpha] = color.GetFloats();
  const float share = radius < outerRadius_ ? (outerRadius_ - radius) / (outerRadius_ - innerRadius_) : 0;
  return KvColorRGBA::ConvertToUInt32(red, green, blue, alpha * share);
}

// Settings

CbVector3f KvDiskObjectGrid::GetNormal() const {
  checkInitialized();
  return disk_->GetWorldRotation().TransformDirection(c_up).GetNormalized();
}

float KvDiskObjectGrid::GetScalingGrid() const {
  return gridWidth_ > 0 ? 2 * std::max(std::ceil(outerRadius_ / gridWidth_), 1.0f) * gridWidth_ : 0;
}

void KvDiskObjectGrid::SetGridWidth(float width) {
  gridWidth_ = width;
  updateGridObject();
}

void KvDiskObjectGrid::SetGridColor(KvColorRGBA color) {
  gridColor_ = color;
  updateGridObject();
}

void KvDiskObjectGrid::SetDiskColor(KvColorRGBA color) {
  diskColor_ = color;
  checkInitialized();
  GetPhongProperty(*disk_).SetColorDiffuse(color);
  updateVertexColoringDisk();
}

void KvDiskObjectGrid::SetDiskZShiftOffset(float shift) {
  diskShift_ = shift;
  if (disk_) disk_->SetShift(shift);
}

void KvDiskObjectGrid::SetGridZShiftOffset(float shift) {
  gridShift_ = shift;
  if (grid_) grid_->SetShift(shift);
}
