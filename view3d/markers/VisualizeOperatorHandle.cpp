#include "view3d/markers/VisualizeOperatorHandle.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/math/Pi.h"
#include "foundation/shapes/Plane.h"
#include "view3d/render/Material.h"

using Geometry::EPrimitiveType;

const CbRTTI KvVisualizeOperatorHandle::RTTI{"KvVisualizeOperatorHandle"};
const CbRTTI KvVisualizeOperatorHandleRotationRing::RTTI{"KvVisualizeOperatorHandleRotationRing",
                                                         {&KvVisualizeOperatorHandle::RTTI}};
const CbRTTI KvVisualizeOperatorHandleScalingTube::RTTI{"KvVisualizeOperatorHandleScalingTube",
                                                        {&KvVisualizeOperatorHandle::RTTI}};
const CbRTTI KvVisualizeOperatorHandleTranslationTube::RTTI{"KvVisualizeOperatorHandleTranslationTube",
                                                            {&KvVisualizeOperatorHandle::RTTI}};

namespace {

constexpr float c_smallestShown = 0.01f;

CbMatrix4Rf TurnZOnto(const CbVector3f& axis) { return CbMatrix4Rf::CreateRotationFromTo({0, 0, 1}, axis); }

Geometry::KvPrimitiveConfiguration MakeArc(float radiusX, float radiusY, float tubeRadius, float start, float sweep) {
  constexpr uint32_t c_segments = 128;  // half a turn is within 0.01 % of the radius, and is rebuilt with each move
  return {.tessellation = 1,
          .torus = {.radiusX = radiusX,
                    .radiusY = radiusY,
                    .tubeRadius = tubeRadius,
                    .segments = c_segments,
                    .startAngle = start,
                    .endAngle = start + sweep}};
}

}  // namespace

KvVisualizeOperatorHandle::KvVisualizeOperatorHandle(const KvTransformation& placement, EPrimitiveType type,
                                                     const Geometry::KvPrimitiveConfiguration& configuration)
    : placement_(placement), type_(type), configuration_(configuration) {}

KvVisualizeOperatorHandle::~KvVisualizeOperatorHandle() { KvVisualizeOperatorHandle::SetInactive(); }

/// Made anew when a scene was emptied or destroyed while it had it.
KvPrimitiveObject& KvVisualizeOperatorHandle::getPrimitive() {
  if (!primitive_) {
    auto made = std::make_unique<KvPrimitiveObject>(type_, configuration_);
    made->SetPickable(false);
    primitive_ = made.get();
    inactive_ = std::move(made);
    applyMaterial();
  }
  return *primitive_;
}

void KvVisualizeOperatorHandle::applyMaterial() {
  if (!primitive_) return;
  KvMaterial& material = primitive_->GetMaterial(KvSceneObject::eOS_Normal);
  material.SetShader(0, shader_.Get());
  material.SetProperty(0, property_);
}

void KvVisualizeOperatorHandle::SetScene(KvD3DScene& scene) {
  if (&scene != scene_) SetInactive();
  scene_ = &scene;
  graph_ = &scene.GetSceneGraph();
}

void KvVisualizeOperatorHandle::SetShader(KvShader& shader) {
  shader_ = &shader;
  applyMaterial();
}

void KvVisualizeOperatorHandle::SetProperty(std::shared_ptr<KvShaderProperty> property) {
  property_ = std::move(property);
  applyMaterial();
}

void KvVisualizeOperatorHandle::SetActive() {
  if (!graph_) return;
  getPrimitive();
  if (inactive_) graph_->AppendItem(std::move(inactive_));
  scene_->InitiateRendering();
}

void KvVisualizeOperatorHandle::SetInactive() {
  if (!graph_ || !primitive_ || inactive_) return;
  inactive_ = graph_->RemoveItem(*primitive_);
  scene_->InitiateRendering();
}

// Rotation

KvVisualizeOperatorHandleRotationRing::KvVisualizeOperatorHandleRotationRing(const KvTransformation& placement,
                                                                             const CbVector3f& axis, float radiusX,
                                                                             float radiusY, float radiusZ,
                                                                             float tubeRadius)
    : KvVisualizeOperatorHandle(placement, EPrimitiveType::TorusElliptical,
                                MakeArc(radiusX, radiusY, tubeRadius, 0, c_pi / 8)),
      axis_(axis),
      radii_{radiusX, radiusY, radiusZ},
      tubeRadius_(tubeRadius) {}

void KvVisualizeOperatorHandleRotationRing::Update(const KvTransformation& drag, const CbVector3f& grip) {
  const KvTransformation& placement = GetTransformation();
  const CbVector3f axis = placement.GetRotation().TransformDirection(axis_);
  const CbVector3f before = axis.GetPerpendicular(), after = drag.GetRotation().TransformDirection(before);
  const CbVector3f cross = Cross(before, after);
  const float angle = std::atan2(cross.Length(), Dot(before, after));
  if (!IsFinite(angle)) return;
  if (angle < c_smallestShown) return SetInactive();

  constexpr float c_alongAxis = 0.8f, c_quadrant = c_pi / 2;
  const bool isAboutX = axis_.x > c_alongAxis, isAboutY = !isAboutX && axis_.y > c_alongAxis;
  const float radiusX = isAboutX ? radii_.z : radii_.x, radiusY = isAboutY ? radii_.z : radii_.y;
  const float start = (std::floor(std::atan2(grip.y / radiusY, grip.x / radiusX) / c_quadrant) + 0.5f) * c_quadrant;

  KvPrimitiveObject& arc = getPrimitive();
  arc.SetPrimitiveType(EPrimitiveType::TorusElliptical,
                       MakeArc(radiusX, radiusY, tubeRadius_, start, Dot(axis, cross) > 0 ? -angle : angle));
  arc.GetTransformation().SetScaling(placement.GetScaling());
  arc.SetRotation(TurnZOnto(axis_) * placement.GetRotation());
  arc.SetTranslation(placement.GetTranslation());
  SetActive();
}

// Scaling and translation

KvVisualizeOperatorHandleTube::KvVisualizeOperatorHandleTube(const KvTransformation& placement,
                                                             const CbVector3f& direction, const CbVector3f& point,
                                                             float radius, bool planar)
    : KvVisualizeOperatorHandle(placement, EPrimitiveType::Cylinder),
      direction_(direction),
      isPlanar_(planar),
      point_(point),
      radius_(radius) {}

void KvVisualizeOperatorHandleTube::showTube(const CbVector3f& axis, float from, float to) {
  if (!(std::abs(to - from) >= c_smallestShown)) return SetInactive();
  const KvTransformation& placement = GetTransformation();
  const CbVector3f& scaling = placement.GetScaling();
  const CbMatrix4Rf rotation = TurnZOnto(axis) * placement.GetRotation();
  const CbVector3f point = placement.GetRotation().TransformDirection(point_ * scaling) + placement.GetTranslation();

  KvPrimitiveObject& tube = getPrimitive();
  tube.GetTransformation().SetScaling(CbVector3f{2 * radius_, 2 * radius_, std::abs(to - from)} * scaling);
  tube.SetRotation(rotation);
  tube.SetTranslation(point + rotation.GetRow(2) * (std::min(from, to) * scaling.z));
  SetActive();
}

void KvVisualizeOperatorHandleScalingTube::Update(const KvTransformation& drag, const CbVector3f& /*grip*/) {
  const CbMatrix4Rf axes = GetTransformation().GetRotation() * drag.GetMatrix();
  CbVector3f stretch;
  for (int i = 0; i < 3; ++i) stretch[i] = (axes.GetRow(i).Length() - 1) * (isPlanar_ ? 1 : std::abs(direction_[i]));
  if (isPlanar_) stretch = KvPlane(direction_, 0).ProjectDirection(stretch);
  const CbVector3f way = stretch * GetHandleTranslation();
  showTube(way.GetNormalized(), -way.Length(), way.Length());
}

void KvVisualizeOperatorHandleTranslationTube::Update(const KvTransformation& drag, const CbVector3f& /*grip*/) {
  const CbMatrix4Rf toWorld =
      GetTransformation().GetRotation() * CbMatrix4Rf::CreateScaling(GetTransformation().GetScaling());
  const CbVector3f way = toWorld.GetInverse().TransformDirection(drag.GetTranslation());
  const CbVector3f axis = isPlanar_ ? KvPlane(direction_, 0).ProjectDirection(way).GetNormalized() : direction_;
  showTube(axis, 0, -Dot(way, axis));
}
