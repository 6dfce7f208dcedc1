#include "view3d/objects/TrackBallObject.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/VertexDeclaration.h"
#include "foundation/graphics/ViewSnapshot.h"
#include "view3d/effects/EffectSimple.h"

const CbRTTI KvTrackBallObject::RTTI{"KvTrackBallObject", {&KvSceneObject::RTTI}, CreateObject<KvTrackBallObject>};

namespace {

constexpr uint32_t c_vertexCount = 48;  // of the largest piece that is drawn at once
constexpr int c_steps = 16;             // of an arc
constexpr float c_width = 0.01f;        // of a wide arc

struct SVertex {
  CbVector3f position;
  KvColorRGBA color;
};

enum EArc : uint32_t { Line = 1, Wide = 2, Sector = 0x10, ThinStart = 0x100, ThinEnd = 0x200 };

/// Draws pieces of one trackball. Arcs run between points of the unit sphere.
class CPainter {
 public:
  CPainter(Graphics::CDevice& device, Graphics::CBuffer& buffer, const KvTrackBall& trackBall)
      : device_(device), buffer_(buffer), trackBall_(trackBall) {}

  void DrawRing(KvColorRGBA color, uint32_t arc);
  void DrawHalfRing(const CbVector3f& axis, KvColorRGBA color, uint32_t arc);
  void DrawAxes(std::span<const CbVector3f> axes);
  void DrawCenterCross();
  void DrawDragArc();

 private:
  using Points = std::array<CbVector3f, c_steps + 1>;

  void draw(Graphics::ETopology topology, std::span<const SVertex> vertices);
  void drawArc(const CbVector3f& from, const CbVector3f& to, KvColorRGBA color, uint32_t arc);
  void drawBand(const Points& points, const CbVector3f& across, float inwards, KvColorRGBA color, uint32_t arc);
  /// On the screen, where the ball is.
  CbVector3f place(const CbVector3f& point, float scale = 1) const {
    const float radius = trackBall_.GetRadius() * scale;
    return {radius * point.x + trackBall_.GetCenter().x, radius * point.y + trackBall_.GetCenter().y, 0};
  }

  Graphics::CDevice& device_;
  Graphics::CBuffer& buffer_;
  const KvTrackBall& trackBall_;
};

void CPainter::draw(Graphics::ETopology topology, std::span<const SVertex> vertices) {
  device_.WriteBuffer(buffer_, vertices.data(), vertices.size_bytes());
  device_.Draw(topology, buffer_, static_cast<uint32_t>(vertices.size()));
}

// Finds the first step by bisection; the other points follow by repeating that rotation.
void CPainter::drawArc(const CbVector3f& from, const CbVector3f& to, KvColorRGBA color, uint32_t arc) {
  const auto bisect = [](const CbVector3f& a, const CbVector3f& b) {
    return (a + b).SquaredLength() < 1e-5f ? CbVector3f{0, 0, 1} : (a + b).GetNormalized();
  };
  Points points;
  points.front() = from;
  points.back() = points[1] = to;
  for (int part = 1; part < c_steps; part *= 2) points[1] = bisect(from, points[1]);
  const float twiceCosine = 2 * Dot(from, points[1]);
  for (size_t i = 2; i < c_steps; ++i) points[i] = twiceCosine * points[i - 1] - points[i - 2];

  if (arc & Line) {
    std::array<SVertex, c_steps + 1> vertices;
    std::ranges::transform(points, vertices.begin(), [&](const auto& p) { return SVertex{place(p), color}; });
    draw(Graphics::ETopology::LineStrip, vertices);
  }
  if (arc & Wide) {
    drawBand(points, c_width * Cross(from, to).GetNormalized(), 0, color, arc);
    drawBand(points, {}, c_width, color, arc);
  }
  if (arc & Sector) {
    std::array<SVertex, 3 * c_steps> vertices;
    for (size_t i = 0; i < c_steps; ++i) {
      vertices[3 * i] = {place({}), color};
      vertices[3 * i + 1] = {place(points[i]), color};
      vertices[3 * i + 2] = {place(points[i + 1]), color};
    }
    draw(Graphics::ETopology::Triangles, vertices);
  }
}

// A wide arc is two bands, one across its plane and one in it, so that it has width from every direction.
void CPainter::drawBand(const Points& points, const CbVector3f& across, float inwards, KvColorRGBA color,
                        uint32_t arc) {
  std::array<SVertex, 2 * (c_steps + 1)> vertices;
  for (int i = 0; i <= c_steps; ++i) {
    constexpr int c_half = c_steps / 2;
    int fromEnd = arc & ThinStart ? std::min(i, c_half) : c_half;
    if (arc & ThinEnd) fromEnd = std::min(fromEnd, c_steps - i);
    const float rest = 1 - static_cast<float>(fromEnd) / c_half;
    const float width = 1 - rest * rest;
    const CbVector3f& point = points[static_cast<size_t>(i)];
    vertices[static_cast<size_t>(2 * i)] = {place(point, 1 - width * inwards) - 0.5f * width * across, color};
    vertices[static_cast<size_t>(2 * i + 1)] = {place(point) + 0.5f * width * across, color};
  }
  draw(Graphics::ETopology::TriangleStrip, vertices);
}

void CPainter::DrawRing(KvColorRGBA color, uint32_t arc) {
  const std::array<CbVector3f, 5> quarters{{{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, {1, 0, 0}}};
  for (size_t i = 0; i < 4; ++i) drawArc(quarters[i], quarters[i + 1], color, arc);
}

// The visible half of the ring about an axis.
void CPainter::DrawHalfRing(const CbVector3f& axis, KvColorRGBA color, uint32_t arc) {
  const CbVector3f onRim = axis.z == -1 ? CbVector3f{0, -1, 0} : CbVector3f{axis.y, -axis.x, 0}.GetNormalized();
  const CbVector3f middle = Cross(onRim, axis);
  drawArc(-onRim, -middle, color, arc | ThinStart);
  drawArc(-middle, onRim, color, arc | ThinEnd);
}

void CPainter::DrawAxes(std::span<const CbVector3f> axes) {
  const CbMatrix4Rf toBall = trackBall_.GetObjectToTrackballRotation();
  for (uint32_t i = 0; i < axes.size(); ++i) {
    const bool isTaken = (trackBall_.IsRotationConstraintsUsed() && trackBall_.GetAxisIndex() == i) ||
                         trackBall_.GetPeekAxisIndex() == i;
    const uint32_t arc = isTaken ? Wide : Line;
    KvColorRGBA color = isTaken ? KvColorRGBA::c_CYAN : KvColorRGBA::c_WHITE;
    if (axes[i] == CbVector3f{1, 0, 0}) color = KvColorRGBA::c_RED;
    if (axes[i] == CbVector3f{0, 1, 0}) color = KvColorRGBA::c_GREEN;
    if (axes[i] == CbVector3f{0, 0, 1}) color = KvColorRGBA::c_BLUE;
    const CbVector3f axis = toBall.TransformDirection(axes[i]).GetNormalized();
    if (std::abs(axis.z - 1) < 1e-4f) {
      DrawRing(color, arc);
    } else {
      DrawHalfRing(axis, color, arc);
    }
  }
}

void CPainter::DrawCenterCross() {
  const auto corner = [&](float x, float y) {
    return SVertex{{trackBall_.GetCenter().x + x, trackBall_.GetCenter().y + y, 0}, KvColorRGBA::c_GOLDENROD};
  };
  constexpr float c_size = 0.05f;
  draw(Graphics::ETopology::Lines,
       std::array{corner(-c_size, -c_size), corner(c_size, c_size), corner(-c_size, c_size), corner(c_size, -c_size)});
}

void CPainter::DrawDragArc() {
  const auto [from, to] = trackBall_.GetPointsOnSphere();
  drawArc(from, to, {0x3300FFFF}, trackBall_.IsRotationConstraintsUsed() ? uint32_t{Sector} : Wide | ThinStart);
}

}  // namespace

KvTrackBallObject::KvTrackBallObject() { SetName("trackball object"); }

KvTrackBallObject::~KvTrackBallObject() = default;

// Trackballs

void KvTrackBallObject::AddTrackBall(KvTrackBall& trackBall, ERenderMode mode) {
  trackBalls_.push_back({&trackBall, mode});
}

void KvTrackBallObject::RemoveTrackBall(KvTrackBall& trackBall) {
  const auto found = std::find_if(trackBalls_.begin() + 1, trackBalls_.end(),
                                  [&](const SEntry& entry) { return entry.trackBall == &trackBall; });
  if (found != trackBalls_.end()) trackBalls_.erase(found);
}

void KvTrackBallObject::SetRenderMode(KvTrackBall& trackBall, ERenderMode mode) {
  const auto found = std::ranges::find(trackBalls_, &trackBall, &SEntry::trackBall);
  if (found != trackBalls_.end()) found->mode = mode;
}

// Drawing

int32_t KvTrackBallObject::Init(Graphics::CDevice& device) {
  namespace Usage = Graphics::VertexUsage;
  namespace Format = Graphics::VertexFormat;
  vertices_ = device.CreateVertexBuffer({{Usage::Position, 0, Format::Float3}, {Usage::Color, 0, Format::Color}},
                                        c_vertexCount);
  effect_ = std::make_unique<KvEffectSimple>(*this, KvEffectSimple::ETechnique::PositionColor);
  return KvSceneObject::Init(device);
}

int32_t KvTrackBallObject::Release() {
  vertices_.reset();
  effect_.reset();
  return KvSceneObject::Release();
}

bool KvTrackBallObject::isDrawn(const SEntry& entry) const {
  if (!IsVisible() || !entry.trackBall->GetCurrentCamera()) return false;
  switch (entry.mode) {
    case ERenderMode::WhileRotating:
      return entry.trackBall->IsSceneObjectBound() &&
             entry.trackBall->GetDragMode() == KvTrackBall::EDragMode::Rotation;
    case ERenderMode::Always:
    case ERenderMode::MainAxes:
      return true;
    default:
      return false;
  }
}

// Trackballs have coordinates of their own: the shorter side of the window goes from -1 to 1.
int32_t KvTrackBallObject::Draw(Graphics::CDevice& device, bool transparentPass) {
  using Graphics::ETransform;
  int32_t status = 0;
  for (const SEntry& entry : trackBalls_) {
    if (!isDrawn(entry)) continue;
    const Graphics::CViewSnapshot view(device);
    const CbVector2f scale = entry.trackBall->GetScale();
    device.SetTransform(ETransform::World, CbMatrix4Rf::IDENTITY);
    device.SetTransform(ETransform::View, CbMatrix4Rf::CreateTranslation({0, 0, -1}));
    device.SetTransform(ETransform::Projection, CbMatrix4Rf::CreateFromRows({1 / scale.x, 0, 0}, {0, 1 / scale.y, 0},
                                                                            {0, 0, 0.5f}, {0, 0, 0.5f}));
    drawn_ = &entry;
    status = KvSceneObject::Draw(device, transparentPass);
    drawn_ = nullptr;
  }
  return status;
}

int32_t KvTrackBallObject::DrawGeometry(Graphics::CDevice& device, uint32_t /*attribute*/) {
  if (!drawn_ || !vertices_) return 0;
  const KvTrackBall& trackBall = *drawn_->trackBall;
  CPainter painter(device, *vertices_, trackBall);
  painter.DrawRing(KvColorRGBA::c_WHITE, Line);
  if (drawn_->mode == ERenderMode::MainAxes) {
    painter.DrawAxes(std::array<CbVector3f, 3>{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}});
  } else {
    std::vector<CbVector3f> axes;
    for (const auto& constraint : trackBall.GetRotationConstraints()) axes.push_back(constraint.GetAxis());
    painter.DrawAxes(axes);
    painter.DrawCenterCross();
  }
  if (trackBall.GetDragMode() == KvTrackBall::EDragMode::Rotation) painter.DrawDragArc();
  return 0;
}

void KvTrackBallObject::ComputeBoundingSphere() { invalidateBoundingBox(); }
