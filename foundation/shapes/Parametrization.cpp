#include "foundation/shapes/Parametrization.h"

#include <cmath>
#include <memory>

#include "foundation/math/Pi.h"
#include "foundation/shapes/MeshAlgorithms.h"

void KvParametrizationCylindrical::Apply(Geometry::CTriangulation& mesh) {
  const KvBoundingBox3D box = Geometry::ComputeBoundingBox(mesh);
  std::vector<CbVector2f> parameters;
  parameters.reserve(mesh.GetVertexCount());
  for (const CbVector3f& position : mesh.GetPositions()) {
    const float turn = std::atan2(position.y, position.x) / (2 * c_pi);
    parameters.push_back(
        {turn < 0 ? turn + 1 : turn, box.GetDepth() > 0 ? (position.z - box.GetMin().z) / box.GetDepth() : 0});
  }
  mesh.GetOrCreate(Geometry::Attributes::Parameters) = std::move(parameters);
  mesh.SetParametrization(std::make_shared<KvParametrizationCylindrical>());
}

KvParametrizationBase::EClass KvParametrizationCylindrical::Classify(CbVector2f parameters) const {
  constexpr float c_rounding = 1e-5f;
  if (parameters.x <= c_rounding) return EClass::FirstSeam;
  return parameters.x >= 1 - c_rounding ? EClass::SecondSeam : EClass::OffSeam;
}
