#include "view3d/objects/TetrahedralizationObject.h"

#include <utility>

#include "view3d/render/RenderStates.h"
#include "view3d/scenegraph/GroupObject.h"

const CbRTTI KvTetrahedralizationObject::RTTI{
    "KvTetrahedralizationObject", {&KvTriangulationObject::RTTI}, CreateObject<KvTetrahedralizationObject>};

KvTetrahedralizationObject::KvTetrahedralizationObject() : KvTetrahedralizationObject(nullptr, false) {}

KvTetrahedralizationObject::KvTetrahedralizationObject(std::shared_ptr<KvTetrahedralization> volume, bool bothSides)
    : volume_(std::move(volume)), bothSides_(bothSides) {
  SetFlatNormals(true);  // a mean over the faces around a vertex would take in the inner ones
  update();
}

void KvTetrahedralizationObject::update() {
  if (!volume_) return;  // faces that were read from a stream stay
  const auto faces = GetScopedAccessWrite(ELockingMethod::None);
  if (!faces) throw CbException("The object has no triangulation.");
  *faces = Geometry::MakeFaces(*volume_, bothSides_);
}

void KvTetrahedralizationObject::Update(EUpdateType type) {
  if (type == EUpdateType::Rebuild) update();
  KvTriangulationObject::Update();
}

void KvTetrahedralizationObject::Update(KvObservable& sender, EMessage message, void* data) {
  const bool isMove = &sender == &GetTransformation() || &sender == GetFather();
  Update(sender, message, data, isMove ? EUpdateType::KeepFaces : EUpdateType::Rebuild);
}

void KvTetrahedralizationObject::Update(KvObservable& sender, EMessage message, void* data, EUpdateType type) {
  if (type == EUpdateType::Rebuild) Update(type);
  KvTriangulationObject::Update(sender, message, data);
}

int32_t KvTetrahedralizationObject::BeginDraw(Graphics::CDevice& device) {
  const bool isWireFrame = GetRenderStates().GetRasterizerState().fillMode == Graphics::EFillMode::Wireframe;
  SetVisible(uint32_t{Geometry::c_innerFaceType}, isWireFrame);
  return KvTriangulationObject::BeginDraw(device);
}
