#include "view3d/markers/BoundedPlaneObject.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <memory>
#include <numeric>
#include <utility>

#include "foundation/base/Color.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Polyline3D.h"
#include "foundation/shapes/Primitive.h"
#include "foundation/shapes/Triangulation.h"
#include "foundation/shapes/Tube.h"
#include "view3d/markers/MarkerProperties.h"
#include "view3d/render/Material.h"
#include "view3d/render/RenderStates.h"

const CbRTTI KvBoundedPlaneObject::RTTI{
    "KvBoundedPlaneObject", {&KvGroupObject::RTTI}, CreateObject<KvBoundedPlaneObject>};

namespace {

using EPlaneOrientation = KvBoundedPlaneObject::EPlaneOrientation;

constexpr const char *c_polygonName = "plane", *c_lineName = "line", *c_wireBoxName = "wirebox";
constexpr float c_opacity = 0.3f, c_lineRadius = 3;
constexpr uint32_t c_lineSegments = 20;
constexpr KvColorRGBA c_highlightColor{0xFFEDA012};

/// In the order of EPlaneOrientation.
constexpr CbVector3f c_axes[] = {{0, 1, 0}, {0, -1, 0}, {1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}};

std::vector<CbVector3f> CutEdges(const KvBoundingBox3D& box, const KvPlane& plane) {
  static constexpr int c_edges[12][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6},
                                         {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
  std::vector<CbVector3f> points;
  if (!box.IsValid()) return points;
  for (const auto& [first, second] : c_edges) {
    const CbVector3f a = box.GetCorner(first), b = box.GetCorner(second);
    const float fromA = plane.GetDistance(a), fromB = plane.GetDistance(b);
    if ((fromA < 0) != (fromB < 0)) points.push_back(a + (b - a) * (fromA / (fromA - fromB)));
  }
  return points;
}

void SetShape(KvTriangulationObject& object, Geometry::CTriangulation shape) {
  *object.GetScopedAccessWrite() = std::move(shape);
  object.Update();
}

}  // namespace

KvBoundedPlaneObject::KvBoundedPlaneObject() : KvPlane({0, 1, 0}, 0.5f) { SetName("bounded plane group object"); }

// The plane

void KvBoundedPlaneObject::SetBoundingBox(const KvBoundingBox3D& box) {
  setBoundingBox(box.IsValid() ? box : KvBoundingBox3D({-1, -1, -1}, {1, 1, 1}));
  if (!getBoundingBox().Intersects(GetPlane())) {
    const CbVector3f centre = getBoundingBox().GetCenter();
    SetRotationPivot(centre);
    SetScaling(1);
    SetTranslation({});
    Update();
    SetD(Dot(GetNormal(), centre));
  }
  SetForceInit(true);
  ComputeBoundingSphere();
  if (GetFather()) GetFather()->InvalidateBounds();
}

void KvBoundedPlaneObject::ComputeBoundingSphere() {
  const KvBoundingBox3D& box = getBoundingBox();
  setBoundingSphere(box.IsValid() ? KvBoundingSphere(box.GetCenter(), box.GetRadius()) : KvBoundingSphere());
}

void KvBoundedPlaneObject::SetInitialPlaneNormal(const CbVector3f& normal) {
  initialNormal_ = normal;
  UpdateNormal(normal);
}

float KvBoundedPlaneObject::GetInitialPlaneDistance(bool& isSet) const {
  isSet = initialDistance_.has_value();
  return initialDistance_.value_or(FLT_MAX);
}

void KvBoundedPlaneObject::SetInitialPlaneDistance(float distance) {
  initialDistance_ = distance;
  SetD(distance);
}

void KvBoundedPlaneObject::Update() {
  const KvPlane initial = initialDistance_ ? KvPlane(initialNormal_, *initialDistance_)
                                           : KvPlane(initialNormal_, getBoundingBox().GetCenter());
  KvPlane::operator=(initial.Transform(GetLocalXform()));
  SetForceInit(true);
}

EPlaneOrientation KvBoundedPlaneObject::GetPlaneOrientation(float threshold) const {
  using enum EPlaneOrientation;
  for (const EPlaneOrientation orientation : {NegativeZ, PositiveZ, NegativeY, PositiveY, NegativeX, PositiveX}) {
    if (Dot(GetNormal(), c_axes[size_t(orientation)]) >= threshold) return orientation;
  }
  return Oblique;
}

EPlaneOrientation KvBoundedPlaneObject::AdjustPlaneOrientation(float threshold) {
  const EPlaneOrientation orientation = GetPlaneOrientation(threshold);
  if (orientation != EPlaneOrientation::Oblique) {
    UpdateNormal(c_axes[size_t(orientation)]);
    SetForceInit(true);
  }
  return orientation;
}

// The members

void KvBoundedPlaneObject::ShowLine(bool show) {
  showLine_ = show;
  Update();
}

void KvBoundedPlaneObject::ShowWireBox(bool show) {
  showWireBox_ = show;
  Update();
}

void KvBoundedPlaneObject::HighlightLine(bool highlight) {
  isLineHighlighted_ = highlight;
  if (line_) GetPhongProperty(*line_).SetColorDiffuse(highlight ? c_highlightColor : KvColorRGBA::c_RED);
}

void KvBoundedPlaneObject::onMembersRead() {
  removeMember(c_polygonName);  // its shader and property are not stored
  SetForceInit(true);
}

void KvBoundedPlaneObject::assertSceneObjectsAvailable() {
  findOrMakeMember(polygon_, c_polygonName, [&] {
    auto polygon = std::make_unique<KvTriangulationObject>();
    polygon->SetPickable(false);
    polygon->GetMaterial(eOS_Normal).SetShader(0, shader_.Get());
    if (!shader_) GetPhongProperty(*polygon).SetOpacity(c_opacity);
    return polygon;
  });

  if (showLine_) {
    findOrMakeMember(line_, c_lineName);
    HighlightLine(isLineHighlighted_);
  } else {
    removeMember(c_lineName);
  }

  if (showWireBox_) {
    findOrMakeMember(wireBox_, c_wireBoxName, [] {
      auto box = std::make_unique<KvTriangulationObject>();
      box->SetPickable(false);
      box->GetRenderStates().GetRasterizerState().SetFillMode(Graphics::EFillMode::Wireframe);
      return box;
    });
  } else {
    removeMember(c_wireBoxName);
  }
}

std::vector<CbVector3f> KvBoundedPlaneObject::computePlane() {
  std::vector<CbVector3f> corners = CutEdges(getBoundingBox(), *this);
  isPlaneVisible_ = !corners.empty();
  if (isPlaneVisible_)
    planeCentre_ = std::accumulate(corners.begin(), corners.end(), CbVector3f{}) / float(corners.size());

  // The polygon is convex, so the angle about its centre orders the corners.
  const CbVector3f u = GetNormal().GetPerpendicular(), v = Cross(GetNormal(), u);
  std::ranges::sort(corners, {}, [&](const CbVector3f& corner) {
    return std::atan2(Dot(corner - planeCentre_, v), Dot(corner - planeCentre_, u));
  });
  // A corner of the box in the plane is found once for each of its edges.
  const float tolerance = 1e-5f * getBoundingBox().GetRadius();
  const auto coincide = [&](const CbVector3f& a, const CbVector3f& b) { return (a - b).Length() <= tolerance; };
  corners.erase(std::unique(corners.begin(), corners.end(), coincide), corners.end());
  if (corners.size() > 1 && coincide(corners.front(), corners.back())) corners.pop_back();

  Geometry::CTriangulation fan(corners, {});
  for (uint32_t i = 2; i < corners.size(); ++i) fan.AddTriangle(0, i - 1, i);
  std::ranges::fill(fan.GetOrCreate(Geometry::Attributes::TriangleType), 0);
  Geometry::ComputeNormals(fan);
  SetShape(*polygon_, std::move(fan));
  return corners;
}

void KvBoundedPlaneObject::computeLine(const std::vector<CbVector3f>& corners) {
  line_->SetVisible(corners.size() >= 3);
  if (!line_->IsVisible()) return;
  KvPolyline3D outline;
  outline.SetClosed();
  for (const CbVector3f& corner : corners) outline.AppendVertexTail(corner);
  SetShape(*line_, Geometry::MakeTube(outline, c_lineRadius, c_lineSegments));
}

void KvBoundedPlaneObject::computeWireBox() {
  Geometry::CTriangulation shape;
  if (getBoundingBox().IsValid()) {
    shape = Geometry::MakePrimitive(Geometry::EPrimitiveType::WireBox);
    Geometry::Transform(shape, getBoundingBox().GetGlyphTransformation());
    Geometry::ComputeNormals(shape);
  }
  SetShape(*wireBox_, std::move(shape));
}

int32_t KvBoundedPlaneObject::Init(Graphics::CDevice& device) {
  assertSceneObjectsAvailable();
  const std::vector<CbVector3f> corners = computePlane();
  if (showWireBox_) computeWireBox();
  if (showLine_) computeLine(corners);
  return KvGroupObject::Init(device);
}

// Dragging and picking

void KvBoundedPlaneObject::BeginDragging(KvTrackBall& trackBall) {
  KvGroupObject::BeginDragging(trackBall);
  trackBall.SetCurrentLocalXform({});  // the box stays where it is
}

bool KvBoundedPlaneObject::pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits,
                                const SPickOptions& options) {
  KvSceneObject* const line = line_.Get();
  if (!showLine_ || !line || !line->IsVisible()) return false;
  SPickOptions forLine = options;
  if (options.restriction == this) forLine.restriction = line;
  return line->pick(ray, camera, hits, forLine);
}
