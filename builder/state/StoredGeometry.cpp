#include "builder/state/StoredGeometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/math/RigidTransform.h"

namespace {

constexpr float c_reach = 5000;       // mm
constexpr float c_tolerance = 1e-3f;  // far above what rounding adds up to, and 0.01 mm on an ear piece

bool IsNear(const CbVector3f& p) {
  return std::abs(p.x) <= c_reach && std::abs(p.y) <= c_reach && std::abs(p.z) <= c_reach;
}

void Require(bool isSound, const char* damage) {
  if (!isSound) throw CbExceptionStream(damage);
}

}  // namespace

bool IsWithinReach(const Geometry::CTriangulation& mesh) { return std::ranges::all_of(mesh.GetPositions(), IsNear); }

CbVector3f ReadVector(CbStreamReadBinary& stream) {
  const auto position = stream.Read<CbVector3f>();
  Require(IsNear(position), "A point lies far outside any printer.");
  return position;
}

Geometry::CTriangulation ReadMesh(CbStreamReadBinary& stream) {
  auto mesh = stream.Read<Geometry::CTriangulation>();
  Require(IsWithinReach(mesh), "A mesh reaches far outside any printer.");
  return mesh;
}

void ReadOrDropMesh(CbStreamReadBinary& stream, CDerivedMesh& target) {
  auto mesh = stream.Read<Geometry::CTriangulation>();
  if (IsWithinReach(mesh)) target.Adopt(std::move(mesh));
}

KvTransformation ReadPose(CbStreamReadBinary& stream) {
  const auto pose = stream.Read<CbMatrix4Rf>();
  Require(IsRigidTransform(pose, c_tolerance), "A model is scaled, sheared or mirrored.");
  Require(IsNear(pose.GetTranslation()), "A model stands far outside any printer.");
  return KvTransformation(pose);
}

void WritePose(CbStreamWriteBinary& stream, const KvTransformation& pose) {
  CbMatrix4Rf matrix = pose.GetMatrix();
  for (int axis = 0; axis < 3; ++axis) matrix.m[3][axis] = std::clamp(matrix.m[3][axis], -c_reach, c_reach);
  stream.Write(matrix);
}
