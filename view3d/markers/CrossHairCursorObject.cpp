#include "view3d/markers/CrossHairCursorObject.h"

#include <memory>
#include <utility>

#include "foundation/base/Color.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvCrossHairCursorObject::RTTI{
    "KvCrossHairCursorObject", {&KvGroupObject::RTTI}, CreateObject<KvCrossHairCursorObject>};

namespace {

constexpr const char* c_hairNames[] = {"x-hair", "y-hair", "z-hair"};
constexpr KvColorRGBA c_axisColors[] = {KvColorRGBA::c_RED, KvColorRGBA::c_LIME, KvColorRGBA::c_BLUE};
constexpr KvColorRGBA c_screenColor{0xFFFFFF80};
constexpr float c_tubeRadius = 3, c_screenDepth = 1e-5f;

}  // namespace

KvCrossHairCursorObject::KvCrossHairCursorObject() {
  SetName("crosshair cursor object");
  addOwnLight({0, 0, -1});
}

void KvCrossHairCursorObject::SetSceneType(ESceneType type) {
  if (std::exchange(sceneType_, type) != type) removeHairs();
}

void KvCrossHairCursorObject::removeHairs() {
  for (const char* name : c_hairNames) removeMember(name);
  SetForceInit(true);
}

KvMarkerLine& KvCrossHairCursorObject::getHair(int axis) {
  return findOrMakeMember(hairs_[size_t(axis)], c_hairNames[axis], [&] {
    if (sceneType_ == ESceneType::Screen) return std::make_unique<KvMarkerLine>(c_screenColor);
    auto tube = std::make_unique<KvMarkerLine>(c_axisColors[axis]);
    tube->SetLineWidth(c_tubeRadius);
    tube->SetRenderer(KvLineObject::eR_Tube);
    return tube;
  });
}

void KvCrossHairCursorObject::assertObjectsCreated() {
  for (int axis = 0; axis < (sceneType_ == ESceneType::Screen ? 2 : 3); ++axis) getHair(axis);
}

int32_t KvCrossHairCursorObject::Init(Graphics::CDevice& device) {
  KvGroupObject& objects = GetSceneGraph()->GetSceneObjects();
  sceneBounds_ = objects.GetBoundingBox().Transform(objects.GetLocalXform());
  assertObjectsCreated();
  return KvMarkerGroup::Init(device);
}

void KvCrossHairCursorObject::placeInSpace(Graphics::CDevice& device) {
  const CbMatrix4Rf world = GetWorldXform();
  if (!sceneBounds_.IsValid() || world.IsFlat()) return;
  const KvBoundingBox3D bounds = sceneBounds_.Transform(world.GetInverse());
  for (int axis = 0; axis < 3; ++axis) {
    CbVector3f from = position_, to = position_;
    from[axis] = bounds.GetMin()[axis];
    to[axis] = bounds.GetMax()[axis];
    getHair(axis).Place(device, {from, to});
  }
}

void KvCrossHairCursorObject::placeOnScreen(Graphics::CDevice& device, const KvCamera& camera) {
  frame_.emplace(device, *GetSceneGraph(), camera);
  const CbVector2f point = frame_->Project(GetWorldXform().TransformPoint(position_)), half = frame_->GetHalfSize();
  getHair(0).Place(device, {{-half.x, point.y, c_screenDepth}, {half.x, point.y, c_screenDepth}});
  getHair(1).Place(device, {{point.x, -half.y, c_screenDepth}, {point.x, half.y, c_screenDepth}});
}

int32_t KvCrossHairCursorObject::BeginDraw(Graphics::CDevice& device) {
  const int32_t status = KvMarkerGroup::BeginDraw(device);
  if (sceneType_ != ESceneType::Screen) {
    placeInSpace(device);
  } else if (const KvCamera* const camera = GetSceneGraph()->GetActiveCamera()) {
    placeOnScreen(device, *camera);
  }
  return status;
}

int32_t KvCrossHairCursorObject::EndDraw(Graphics::CDevice& device) {
  frame_.reset();
  return KvMarkerGroup::EndDraw(device);
}
