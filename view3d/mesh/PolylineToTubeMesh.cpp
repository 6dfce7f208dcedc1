#include "view3d/mesh/PolylineToTubeMesh.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "foundation/base/Exception.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/Polyline3D.h"
#include "foundation/shapes/Tube.h"

namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;

namespace {

uint32_t GetRingsOfCap(uint32_t ringVertices) { return ringVertices / 4 + 2; }

/// Writes ring after ring into a mesh that has room for them. A frame is one of Geometry::ComputeTubeFrames.
class CRingWriter {
 public:
  CRingWriter(KvMesh& mesh, float radius, uint32_t ringVertices)
      : mesh_(mesh),
        next_(mesh.GetVertexBuffer().GetData()),
        vertexSize_(mesh.GetVertexBuffer().GetVertexSize()),
        radius_(radius),
        circle_(Geometry::MakeUnitCircle(ringVertices)) {}

  void SetColor(KvColorRGBA color) { color_ = color; }

  /// A ring of the sphere around the frame's origin: at latitude 0 the tube's cross section, at π/2 the tip ahead.
  void AddRing(const CbMatrix4Rf& frame, float latitude = 0) {
    const float along = std::sin(latitude), across = std::max(std::cos(latitude), 0.0f);
    for (const CbVector2f& p : circle_) {
      const CbVector3f normal = frame.TransformDirection({along, across * p.x, across * p.y});
      const SVertex vertex{frame.GetTranslation() + normal * radius_, normal, color_};
      std::memcpy(next_, &vertex, vertexSize_);
      next_ += vertexSize_;
    }
    vertexCount_ += getRingSize();
  }

  /// The triangles between the last ring and the next.
  void AddWall() {
    const uint32_t a = vertexCount_ - getRingSize(), b = vertexCount_;
    for (uint32_t k = 0; k < getRingSize(); ++k) {
      const uint32_t c = (k + 1) % getRingSize();
      mesh_.GetIndices().insert(mesh_.GetIndices().end(), {a + k, a + c, b + k, b + k, a + c, b + c});
    }
  }

  /// A half sphere between two latitudes.
  void AddCap(const CbMatrix4Rf& frame, float from, float to) {
    const uint32_t rings = GetRingsOfCap(getRingSize());
    for (uint32_t j = 0; j < rings; ++j) {
      if (j > 0) AddWall();
      AddRing(frame, std::lerp(from, to, static_cast<float>(j) / static_cast<float>(rings - 1)));
    }
  }

 private:
  struct SVertex {
    CbVector3f position, normal;
    KvColorRGBA color;  // left out by a shorter vertex size
  };

  uint32_t getRingSize() const { return static_cast<uint32_t>(circle_.size()); }

  KvMesh& mesh_;
  std::byte* next_;
  size_t vertexSize_;
  float radius_;
  std::vector<CbVector2f> circle_;
  KvColorRGBA color_ = KvColorRGBA::c_WHITE;
  uint32_t vertexCount_ = 0;
};

}  // namespace

void KvMpPolylineToTubeMesh::SetInput(const KvPolyline3D& polyline, KvMesh& mesh, std::vector<KvMeshRange>& ranges) {
  polyline_ = &polyline;
  mesh_ = &mesh;
  ranges_ = &ranges;
}

void KvMpPolylineToTubeMesh::SetParameters(float radius, uint32_t ringVertices) {
  if (!(radius > 0) || ringVertices < 2) return;
  radius_ = radius;
  ringVertices_ = ringVertices;
}

bool KvMpPolylineToTubeMesh::checkPreConditions() const {
  return polyline_ && polyline_->GetVertexCount() >= 2 &&
         (segmentFlags_.empty() || segmentFlags_.size() == polyline_->GetSegmentCount());
}

bool KvMpPolylineToTubeMesh::isDrawn(uint32_t segment) const {
  return segment < polyline_->GetSegmentCount() && (segmentFlags_.empty() || segmentFlags_[segment]);
}

bool KvMpPolylineToTubeMesh::hasStartCap(uint32_t segment) const {
  return !isDrawn((segment > 0 ? segment : polyline_->GetVertexCount()) - 1);
}

bool KvMpPolylineToTubeMesh::hasEndCap(uint32_t segment) const {
  return !isDrawn((segment + 1) % polyline_->GetVertexCount());
}

void KvMpPolylineToTubeMesh::allocate() {
  const uint32_t count = polyline_->GetVertexCount();
  const uint64_t ringsOfCap = GetRingsOfCap(ringVertices_);
  uint64_t rings = isDrawn(0) && !hasStartCap(0), walls = 0;
  for (uint32_t i = 0; i < count; ++i) {
    if (!isDrawn(i)) continue;
    rings += (hasStartCap(i) ? ringsOfCap : 0) + (hasEndCap(i) ? ringsOfCap : 1);
    walls += 1 + (uint64_t{hasStartCap(i)} + hasEndCap(i)) * (ringsOfCap - 1);
  }
  constexpr uint32_t c_indicesOfQuad = 6;
  if (rings > std::numeric_limits<uint32_t>::max() / c_indicesOfQuad / ringVertices_) {
    throw CbException("The tube has too many triangles.");
  }
  mesh_->RemoveAll();
  Graphics::CVertexDeclaration& declaration = mesh_->GetVertexBuffer().GetVertexDeclaration();
  declaration = {{Usage::Position, 0, Format::Float3}, {Usage::Normal, 0, Format::Float3}};
  if (polyline_->HasColors()) declaration.Append({Usage::Color, 0, Format::Color});
  mesh_->GetVertexBuffer().Allocate(static_cast<uint32_t>(rings * ringVertices_));
  mesh_->GetIndices().reserve(walls * ringVertices_ * c_indicesOfQuad);
}

void KvMpPolylineToTubeMesh::compute() {
  allocate();
  const std::vector<CbMatrix4Rf> frames = Geometry::ComputeTubeFrames(*polyline_);
  CRingWriter writer(*mesh_, radius_, ringVertices_);
  ranges_->clear();
  for (const KvPolylineVertex& vertex : polyline_->GetVertices()) {
    const auto i = static_cast<uint32_t>(ranges_->size());
    const uint32_t first = mesh_->GetTriangleCount();
    if (isDrawn(i)) {
      writer.SetColor(vertex.color);
      if (hasStartCap(i)) {
        writer.AddCap(frames[i], -c_pi / 2, 0);
      } else if (i == 0) {
        writer.AddRing(frames[0]);  // the seam of a closed line
      }
      writer.AddWall();
      const CbMatrix4Rf& end = frames[(i + 1) % frames.size()];
      if (hasEndCap(i)) {
        writer.AddCap(end, 0, c_pi / 2);
      } else {
        writer.AddRing(end);
      }
    }
    ranges_->push_back({first, mesh_->GetTriangleCount() - first});
  }
}
