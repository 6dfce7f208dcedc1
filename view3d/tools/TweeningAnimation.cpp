#include "view3d/tools/TweeningAnimation.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/math/Pi.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/effects/EffectPhongTweening.h"
#include "view3d/mesh/MeshOperatorVertexAttribute.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/objects/TweeningTarget.h"
#include "view3d/render/Material.h"

using Geometry::CTriangulation;
namespace Attributes = Geometry::Attributes;

namespace {

enum class EShape { Own, Interpolated };

/// The two shapes of an object's triangulation, locked for writing as long as this lives.
class CShapes {
 public:
  explicit CShapes(KvTriangulationObject& object)
      : mesh_(object.GetScopedAccessWrite()), smoothingIterations_(object.GetSmoothNormalsIterations()) {
    if (!mesh_) throw CbException("The object has no triangulation.");
    if (!mesh_->Find(Attributes::Normal)) ComputeNormals(EShape::Own);
  }

  const CTriangulation& GetMesh() const { return *mesh_; }

  void SetPositions(EShape shape, std::span<const CbVector3f> positions) {
    const std::span<CbVector3f> target = getPositions(shape);
    std::ranges::copy(positions.first(std::min(positions.size(), target.size())), target.begin());
  }

  void ComputeNormals(EShape shape) {
    std::vector<CbVector3f> normals = Geometry::ComputeNormals(*mesh_, getPositions(shape));
    for (uint32_t i = 0; i < smoothingIterations_; ++i) Geometry::SmoothNormals(*mesh_, normals);
    getNormals(shape) = std::move(normals);
  }

  /// The shape becomes the image of the other one.
  void Transform(EShape shape, const CbMatrix4Rf& matrix) {
    const EShape other = shape == EShape::Own ? EShape::Interpolated : EShape::Own;
    const auto source = getPositions(other);
    std::vector<CbVector3f> positions(source.begin(), source.end()), normals = getNormals(other);
    const CbMatrix4Rf rotation = KvTransformation(matrix).GetRotation();
    for (CbVector3f& position : positions) position = matrix.TransformPoint(position);
    for (CbVector3f& normal : normals) normal = rotation.TransformDirection(normal);
    SetPositions(shape, positions);
    getNormals(shape) = std::move(normals);
  }

 private:
  std::span<CbVector3f> getPositions(EShape shape) {
    return shape == EShape::Own ? mesh_->ModifyPositions() : mesh_->GetOrCreate(Attributes::PositionInterpolated);
  }
  std::vector<CbVector3f>& getNormals(EShape shape) {
    return mesh_->GetOrCreate(shape == EShape::Own ? Attributes::Normal : Attributes::NormalInterpolated);
  }

  std::shared_ptr<CTriangulation> mesh_;
  uint32_t smoothingIterations_;
};

/// The shape that is not shown at time 1.
EShape GetHiddenShape(bool reversed) { return reversed ? EShape::Interpolated : EShape::Own; }

}  // namespace

KvTweeningAnimation::KvTweeningAnimation(KvTriangulationObject& object, KvEffectPhongTweening* effect,
                                         const KvSceneMessageHandler* handler)
    : object_(&object), effect_(effect) {
  if (handler && object.GetDataNode()) wrapper_.emplace(object.GetDataNode(), *handler);
  if (!wrapper_ && !effect) throw CbExceptionPreconditionViolation("A tweening animation needs its effect.");
}

KvTweeningAnimation::KvTweeningAnimation(KvTriangulationObject& object, std::span<const CbVector3f> targets,
                                         KvEffectPhongTweening* effect, const KvSceneMessageHandler* handler)
    : KvTweeningAnimation(object, effect, handler) {
  bool hasColors = false;
  {
    CShapes shapes(object);
    vertexCount_ = shapes.GetMesh().GetVertexCount();
    if (targets.size() < vertexCount_) throw CbExceptionPreconditionViolation("Each vertex needs its target.");
    hasColors = shapes.GetMesh().Find(Attributes::ColorInterpolated);
    shapes.SetPositions(EShape::Interpolated, targets);
    shapes.ComputeNormals(EShape::Interpolated);
  }
  if (hasColors && !wrapper_) {
    object.UseMeshOperator(std::make_shared<KvMeshOperatorVertexAttribute<KvColorRGBA>>(
        KvEffectPhongTweening::c_targetColor, Attributes::ColorInterpolated));
  }
  showFirstKeyFrame();
}

KvTweeningAnimation::KvTweeningAnimation(KvTriangulationObject& object, const CbMatrix4Rf& matrix,
                                         KvEffectPhongTweening* effect, const KvSceneMessageHandler* handler)
    : KvTweeningAnimation(object, effect, handler) {
  {
    CShapes shapes(object);
    vertexCount_ = shapes.GetMesh().GetVertexCount();
    shapes.Transform(EShape::Interpolated, matrix);
  }
  showFirstKeyFrame();
}

void KvTweeningAnimation::showFirstKeyFrame() {
  if (wrapper_) {
    wrapper_->SetTweeningPositionsAndNormals(false);
  } else {
    UseTweeningTarget(*object_);
    object_->GetCurrentMaterial().SetShader(0, effect_);
  }
  SetTime(0);
}

void KvTweeningAnimation::SetTime(float t) {
  if (reversed_) t = 1 - t;
  const float factor = flags_ & c_easeInAndOut ? (1 - std::cos(c_pi * t)) / 2 : t;
  if (wrapper_) {
    wrapper_->SetTweeningFactor(factor, false);
  } else {
    effect_->SetTweeningFactor(factor);
  }
}

void KvTweeningAnimation::SetNextKeyFrame(std::span<const CbVector3f> positions, bool computeNormals) {
  if (CShapes shapes(*object_); shapes.GetMesh().GetVertexCount() == vertexCount_) {
    shapes.SetPositions(GetHiddenShape(reversed_), positions);
    if (computeNormals) shapes.ComputeNormals(GetHiddenShape(reversed_));
  }
  turnAround();
}

void KvTweeningAnimation::SetNextKeyFrame(const CbMatrix4Rf& matrix) {
  if (CShapes shapes(*object_); shapes.GetMesh().GetVertexCount() == vertexCount_) {
    shapes.Transform(GetHiddenShape(reversed_), matrix);
  }
  turnAround();
}

void KvTweeningAnimation::turnAround() {
  reversed_ = !reversed_;
  if (wrapper_) {
    // Under the lock: an Update alone would leave the object out of the picture while somebody holds that.
    wrapper_->RunLocking(KvMessageTriangulationObjectFunctions::GetFunctionDefaultUpdateInitialize(), false);
  } else {
    object_->Update();
  }
  SetTime(0);
}
