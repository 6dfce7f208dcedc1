#include "foundation/shapes/HermiteSpline.h"

#include <algorithm>
#include <cmath>
#include <vector>

const CbRTTI KvHermiteSpline::RTTI{"KvHermiteSpline", {}, CreateObject<KvHermiteSpline>, CloneObject<KvHermiteSpline>};

namespace {

using EContinuity = KvHermiteSplineVertex::EContinuity;

constexpr float c_mostSteps = 1000;

/// The tangent at a vertex for the piece that leads from it to `other`. `beyond` is its neighbour on the far side.
CbVector3f GetTangent(const KvHermiteSplineVertex* beyond, const KvHermiteSplineVertex& vertex,
                      const KvHermiteSplineVertex& other) {
  const CbVector3f chord = other.position - vertex.position;
  if (!beyond || vertex.continuity == EContinuity::Corner) return chord;
  const float both = chord.Length() + (vertex.position - beyond->position).Length();
  return both > 0 ? (other.position - beyond->position) * (chord.Length() / both) : chord;
}

/// The cubic between two control vertices, in Bézier form.
struct SPiece {
  CbVector3f GetPosition(float t) const {
    const float s = 1 - t;
    return p0 * (s * s * s) + p1 * (3 * s * s * t) + p2 * (3 * s * t * t) + p3 * (t * t * t);
  }
  uint32_t CountSteps(float longestStep) const {
    const float highestSpeed = 3 * std::max({(p1 - p0).Length(), (p2 - p1).Length(), (p3 - p2).Length()});
    const float steps = std::ceil(highestSpeed / longestStep);
    return steps > 1 ? uint32_t(std::min(steps, c_mostSteps)) : 1;
  }

  CbVector3f p0, p1, p2, p3;
};

[[noreturn]] void ThrowDamaged() { throw CbExceptionStream("The data is damaged: a spline is not valid."); }

}  // namespace

KvHermiteSpline& KvHermiteSpline::operator=(const KvHermiteSpline& other) {
  if (this == &other) return *this;
  vertices_ = other.vertices_;
  isClosed_ = other.isClosed_;
  maxSubdivisionLength_ = other.maxSubdivisionLength_;
  subdivision_ = other.subdivision_;
  isDirty_ = other.isDirty_ || !link(other.getSubdivisionIndices());
  return *this;
}

KvHermiteSpline::VertexList& KvHermiteSpline::ModifyControlVertices() {
  isDirty_ = true;
  return vertices_;
}

KvHermiteSplineVertex& KvHermiteSpline::AppendControlVertex(const CbVector3f& position, EContinuity continuity) {
  KvHermiteSplineVertex& vertex = ModifyControlVertices().emplace_back();
  vertex.position = position;
  vertex.continuity = continuity;
  return vertex;
}

void KvHermiteSpline::SetClosed(bool isClosed) {
  isClosed_ = isClosed;
  isDirty_ = true;
}

void KvHermiteSpline::SetMaxSubdivisionLength(float length) {
  if (!(length > 0)) return;
  maxSubdivisionLength_ = length;
  isDirty_ = true;
}

// Subdivision

KvPolyline3D KvHermiteSpline::subdivide() const {
  std::vector<const KvHermiteSplineVertex*> vertices;
  for (const KvHermiteSplineVertex& vertex : vertices_) vertices.push_back(&vertex);
  const auto count = std::ssize(vertices);
  const auto at = [&](std::ptrdiff_t i) {
    return isClosed_ || (i >= 0 && i < count) ? vertices[size_t((i + count) % count)] : nullptr;
  };

  KvPolyline3D line;
  line.SetClosed(isClosed_);
  for (std::ptrdiff_t i = 0; i < count; ++i) {
    const KvHermiteSplineVertex &from = *at(i), *to = at(i + 1);
    KvPolylineVertex& first = line.AppendVertexTail(from.position);
    first.normal = from.normal;
    first.flags = from.flags;
    first.user = const_cast<KvHermiteSplineVertex*>(&from);
    if (!to) break;
    const SPiece piece{from.position, from.position + GetTangent(at(i - 1), from, *to) / 3,
                       to->position + GetTangent(at(i + 2), *to, from) / 3, to->position};
    const uint32_t steps = piece.CountSteps(maxSubdivisionLength_);
    for (uint32_t step = 1; step < steps; ++step) {
      const float t = float(step) / float(steps);
      line.AppendVertexTail(piece.GetPosition(t)).normal = (from.normal * (1 - t) + to->normal * t).GetNormalized();
    }
  }
  return line;
}

void KvHermiteSpline::ReParametrizeControlPolygon() {
  subdivision_ = subdivide();
  link(getSubdivisionIndices());
  isDirty_ = false;
}

KvPolyline3D& KvHermiteSpline::GetSubdivision() {
  if (isDirty_) ReParametrizeControlPolygon();
  return subdivision_;
}

KvPolyline3D KvHermiteSpline::CopySubdivision() const { return isDirty_ ? subdivide() : subdivision_; }

std::vector<uint32_t> KvHermiteSpline::getSubdivisionIndices() const {
  std::vector<uint32_t> indices;
  uint32_t index = 0;
  for (const KvPolylineVertex& vertex : subdivision_.GetVertices()) {
    if (vertex.user) indices.push_back(index);
    ++index;
  }
  return indices;
}

bool KvHermiteSpline::link(const std::vector<uint32_t>& indices) {
  if (indices.size() != vertices_.size()) return false;
  auto control = vertices_.begin();
  auto wanted = indices.begin();
  uint32_t index = 0;
  for (KvPolylineVertex& vertex : subdivision_.GetVertices()) {
    if (wanted != indices.end() && *wanted == index) {
      vertex.user = &*control;
      control++->subdivisionVertex = &vertex;
      ++wanted;
    }
    ++index;
  }
  return wanted == indices.end();
}

// Bounds

KvBoundingBox3D KvHermiteSpline::ComputeBoundingBox() const { return CopySubdivision().ComputeBoundingBox(); }

KvBoundingSphere KvHermiteSpline::ComputeBoundingSphere() const { return CopySubdivision().ComputeBoundingSphere(); }

// Stored form

void KvHermiteSpline::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(isClosed_);
  stream.Write(maxSubdivisionLength_);
  stream.Write(GetControlVertexCount());
  for (const KvHermiteSplineVertex& vertex : vertices_) {
    stream.Write(vertex.position);
    stream.Write(vertex.normal);
    stream.Write(vertex.continuity == EContinuity::Smooth);
    stream.Write(vertex.flags);
  }
  const std::vector<uint32_t> indices = getSubdivisionIndices();
  const bool hasSubdivision = !isDirty_ && indices.size() == vertices_.size();
  stream.Write(hasSubdivision);
  if (!hasSubdivision) return;
  subdivision_.Serialize(stream);
  stream.WriteArray(indices);
}

void KvHermiteSpline::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvHermiteSpline spline;
  spline.SetClosed(stream.Read<bool>());
  spline.maxSubdivisionLength_ = stream.Read<float>();
  if (!(spline.maxSubdivisionLength_ > 0)) ThrowDamaged();
  for (auto count = stream.Read<uint32_t>(); count > 0; --count) {
    KvHermiteSplineVertex& vertex = spline.AppendControlVertex(stream.Read<CbVector3f>());
    vertex.normal = stream.Read<CbVector3f>();
    vertex.continuity = stream.Read<bool>() ? EContinuity::Smooth : EContinuity::Corner;
    vertex.flags = stream.Read<uint32_t>();
    if (!IsFinite(vertex.position) || !IsFinite(vertex.normal)) ThrowDamaged();
  }
  if (stream.Read<bool>()) {
    spline.subdivision_.Serialize(stream);
    if (!spline.link(stream.ReadArray<uint32_t>(spline.GetControlVertexCount()))) ThrowDamaged();
    spline.isDirty_ = false;
  }
  *this = spline;
}
