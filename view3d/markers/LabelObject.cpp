#include "view3d/markers/LabelObject.h"

#include <algorithm>
#include <utility>

#include "foundation/shapes/ComputeBoundingSphere.h"
#include "view3d/cameras/Camera.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvLabelObject::RTTI{"KvLabelObject", {&KvSceneObject::RTTI}, CreateObject<KvLabelObject>};

void KvLabelObject::SetLabels(std::vector<CbVector3f> positions, std::vector<QString> texts,
                              std::vector<CbVector3f> normals) {
  positions_ = std::move(positions);
  texts_ = std::move(texts);
  normals_ = std::move(normals);
  positions_.resize(std::min({positions_.size(), texts_.size(), normals_.empty() ? texts_.size() : normals_.size()}));
  InvalidateBounds();
  SetForceInit(true);
}

int32_t KvLabelObject::Init(Graphics::CDevice& device) {
  if (!writer_) writer_.emplace(fontSize_);
  return KvSceneObject::Init(device);
}

int32_t KvLabelObject::Release() {
  writer_.reset();
  return KvSceneObject::Release();
}

int32_t KvLabelObject::Draw(Graphics::CDevice& device, bool transparentPass) {
  constexpr float c_depthBias = 0.001f;  // keeps a label in front of the surface that it stands on
  const KvCamera* const camera = GetSceneGraph()->GetActiveCamera();
  if (transparentPass || !camera) return 0;
  if (GetForceInit()) Init(device);

  const CbMatrix4Rf world = GetWorldXform(), normalToWorld = world.GetNormalMatrix();
  std::vector<CTextWriter::SText> shown;
  for (size_t i = 0; i < positions_.size(); ++i) {
    const CbVector3f anchor = world.TransformPoint(positions_[i]);
    const CbVector3f sight = camera->IsPerspective() ? anchor - camera->GetEyePt() : camera->GetViewDir();
    if (!normals_.empty() && !(Dot(sight, normalToWorld.TransformDirection(normals_[i])) < 0)) continue;
    CbVector3f pixel;
    camera->GetDeviceCoordinates(anchor, pixel);
    if (pixel.z >= 0 && pixel.z <= 1)
      shown.push_back({texts_[i], {pixel.x, pixel.y}, color_, std::max(pixel.z - c_depthBias, 0.0f)});
  }
  writer_->Write(device, shown);
  return 0;
}

void KvLabelObject::ComputeBoundingSphere() { setBoundingSphere(Geometry::ComputeBoundingSphere(positions_)); }
