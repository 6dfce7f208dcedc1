#include "view3d/markers/RingObject.h"

#include <memory>
#include <utility>

#include "foundation/math/Pi.h"
#include "foundation/shapes/Polyline3D.h"
#include "foundation/shapes/Primitive.h"
#include "foundation/shapes/Triangulation.h"
#include "foundation/shapes/Tube.h"

namespace {

constexpr CbVector3f c_axis{0, 0, 1};
constexpr uint32_t c_rimCorners = 32;  // as the disc primitive has
constexpr uint32_t c_tubeSegments = 15;
constexpr float c_discShift = 1.5e-5f;

constexpr int c_arrowCount = 3;
constexpr float c_arrowScaling = 0.75f, c_arrowLift = 5;
constexpr Geometry::KvArrowConfiguration c_arrow{
    .headLength = 5, .headRadius = 3, .shaftLength = 10.5f, .shaftRadius = 1.5f};

KvPolyline3D MakeRim(float radius) {
  KvPolyline3D rim;
  rim.SetClosed();
  for (const CbVector2f& point : Geometry::MakeUnitCircle(c_rimCorners))
    rim.AppendVertexTail(CbVector3f{point.x, point.y, 0} * radius);
  return rim;
}

}  // namespace

KvRingObject::KvRingObject() {
  SetName("ring object");
  setUpMembers();
  KvRingObject::updateRingObject(true);
}

void KvRingObject::setUpMembers() {
  findOrMakeMember(disc_, "disc", [] {
    auto disc = std::make_unique<KvTriangulationObject>(
        std::make_shared<Geometry::CTriangulation>(Geometry::MakePrimitive(Geometry::EPrimitiveType::Disc)));
    disc->SetPickable(false);
    return disc;
  }).SetShift(c_discShift);
  findOrMakeMember(pickRing_, "pickRing", [] {
    auto line = std::make_unique<KvPolylineObject>(std::make_shared<KvPolyline3D>(MakeRim(0.5f)));
    line->SetVisible(false);
    return line;
  });
  findOrMakeMember(ring_, "ring");
  findOrMakeMember(arrows_, "arrow", [] {
    auto arrows = std::make_unique<KvGlyphObject>(Geometry::EPrimitiveType::Arrow,
                                                  Geometry::KvPrimitiveConfiguration{.arrow = c_arrow});
    arrows->SetPickable(false);
    arrows->SetVisible(false);
    return arrows;
  });
}

void KvRingObject::SetRingObject(const CbVector3f& centre, const CbVector3f& rotationCentre, const CbVector3f& normal,
                                 float radius) {
  centre_ = centre;
  rotationCentre_ = rotationCentre;
  normal_ = normal;
  const bool isResized = std::exchange(radius_, radius) != radius;
  SetVisible(radius > 0);
  if (radius > 0) updateRingObject(isResized);
}

void KvRingObject::SetRingRadius(float radius) {
  if (std::exchange(radius_, radius) != radius) updateRingObject(true);
}

void KvRingObject::SetRingThickness(float tubeRadius) {
  if (std::exchange(thickness_, tubeRadius) != tubeRadius) updateRingObject(true);
}

void KvRingObject::EnableArrow(bool enable) {
  arrows_->SetVisible(enable);
  if (enable) updateArrowGlyph();
}

void KvRingObject::updateRingObject(bool rebuild) {
  if (rebuild) {
    disc_->SetScaling(2 * radius_);
    pickRing_->SetScaling(2 * radius_);
    if (radius_ > 0 && thickness_ > 0) {
      ring_->SetData(
          std::make_shared<Geometry::CTriangulation>(Geometry::MakeTube(MakeRim(radius_), thickness_, c_tubeSegments)));
      ring_->Update();
    }
  }
  updateArrowGlyph();

  // The shortest turn from where the ring is now, so that arrows and handles do not jump around it.
  SetRotation(GetRotation() * CbMatrix4Rf::CreateRotationFromTo(GetRotation().GetRow(2), normal_.GetNormalized()));
  SetTranslation(rotationCentre_);
  setTranslation(GetRotation().GetInverse().TransformDirection(centre_ - rotationCentre_));
  disc_->SetVisible(isDiscEnabled_);
}

void KvRingObject::updateArrowGlyph() {
  if (!arrows_->IsVisible()) return;
  arrows_->RemoveAllGlyphInstances();
  for (int i = 0; i < c_arrowCount; ++i) {
    arrows_->AddGlyphInstance(CbMatrix4Rf::CreateScaling(CbVector3f{1, 1, 1} * c_arrowScaling) *
                              CbMatrix4Rf::CreateTranslation({radius_, 0, c_arrowLift}) *
                              CbMatrix4Rf::CreateRotation(c_axis, 2 * c_pi * float(i) / c_arrowCount));
  }
}

void KvRingObject::setTranslation(const CbVector3f& translation) {
  arrows_->SetTranslation(translation);
  ring_->SetTranslation(translation);
  disc_->SetTranslation(translation);
  pickRing_->SetTranslation(translation);
}
