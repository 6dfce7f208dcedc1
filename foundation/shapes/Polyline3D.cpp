#include "foundation/shapes/Polyline3D.h"

#include <ranges>

#include "foundation/shapes/ComputeBoundingSphere.h"

const CbRTTI KvPolyline3D::RTTI{"KvPolyline3D", {}, CreateObject<KvPolyline3D>, CloneObject<KvPolyline3D>};

uint32_t KvPolyline3D::GetSegmentCount() const {
  return isClosed_ || vertices_.empty() ? GetVertexCount() : GetVertexCount() - 1;
}

KvPolylineVertex& KvPolyline3D::AppendVertexTail(const CbVector3f& position) {
  KvPolylineVertex& vertex = vertices_.emplace_back();
  vertex.position = position;
  return vertex;
}

void KvPolyline3D::TransformVertices(const CbMatrix4Rf& matrix) {
  const CbMatrix4Rf forNormals = matrix.GetNormalMatrix();
  for (KvPolylineVertex& vertex : vertices_) {
    vertex.position = matrix.TransformPoint(vertex.position);
    vertex.normal = forNormals.TransformDirection(vertex.normal).GetNormalized();
  }
}

KvBoundingBox3D KvPolyline3D::ComputeBoundingBox() const {
  KvBoundingBox3D box;
  for (const KvPolylineVertex& vertex : vertices_) box.Extend(vertex.position);
  return box;
}

KvBoundingSphere KvPolyline3D::ComputeBoundingSphere() const {
  return Geometry::ComputeBoundingSphere(vertices_ | std::views::transform(&KvPolylineVertex::position));
}

float KvPolyline3D::GetParametrization(const KvPolylineVertex& vertex) const {
  double length = 0;
  const KvPolylineVertex* previous = nullptr;
  for (const KvPolylineVertex& current : vertices_) {
    if (previous) length += (current.position - previous->position).Length();
    if (&current == &vertex) return float(length);
    previous = &current;
  }
  throw CbExceptionPreconditionViolation("The vertex belongs to another line.");
}

float KvPolyline3D::GetParametrizationMax() const {
  if (vertices_.empty()) return 0;
  const float length = GetParametrization(vertices_.back());
  return isClosed_ ? length + (vertices_.front().position - vertices_.back().position).Length() : length;
}

CbVector3f KvPolyline3D::GetPosition(float parametrization) const {
  if (vertices_.empty()) return {};
  double rest = std::max(parametrization, 0.0f);
  auto vertex = vertices_.begin();
  for (uint32_t i = 0; i < GetSegmentCount(); ++i) {
    const CbVector3f begin = vertex->position;
    if (++vertex == vertices_.end()) vertex = vertices_.begin();
    const double length = (vertex->position - begin).Length();
    if (rest < length) return begin + (vertex->position - begin) * float(rest / length);
    rest -= length;
  }
  return vertex->position;
}

void KvPolyline3D::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(isClosed_);
  stream.Write(hasColors_);
  stream.Write(GetVertexCount());
  for (const KvPolylineVertex& vertex : vertices_) {
    stream.Write(vertex.position);
    stream.Write(vertex.normal);
    stream.Write(vertex.color.value);
    stream.Write(vertex.flags);
  }
}

void KvPolyline3D::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvPolyline3D line;
  line.isClosed_ = stream.Read<bool>();
  line.hasColors_ = stream.Read<bool>();
  const uint32_t count = stream.Read<uint32_t>();
  for (uint32_t i = 0; i < count; ++i) {
    KvPolylineVertex& vertex = line.AppendVertexTail(stream.Read<CbVector3f>());
    vertex.normal = stream.Read<CbVector3f>();
    vertex.color.value = stream.Read<uint32_t>();
    vertex.flags = stream.Read<uint32_t>();
    if (!IsFinite(vertex.position) || !IsFinite(vertex.normal)) {
      throw CbExceptionStream("The data is damaged: a line is not finite.");
    }
  }
  *this = std::move(line);
}
