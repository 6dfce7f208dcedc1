#include "view3d/cameras/Camera.h"

#include <QPoint>
#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <cstdio>
#include <ostream>

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/BoundingSphere.h"
#include "foundation/shapes/Plane.h"
#include "foundation/shapes/Ray.h"

namespace {

constexpr CbMatrix4Rf c_zeroMatrix{{{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}}};

struct SPreset {
  CbVector3f eye;
  CbVector3f up{0, 0, 1};
};

SPreset GetPreset(KvCamera::EViewMode mode) {
  using enum KvCamera::EViewMode;
  switch (mode) {
    case Top:
      return {.eye = {0, 0, 1}, .up = {1, 0, 0}};
    case Bottom:
      return {.eye = {0, 0, -1}, .up = {1, 0, 0}};
    case BackAbove:
      return {.eye = {0, -2.5f, 1}};
    case FrontAbove:
      return {.eye = {0, 2.5f, 1}};
    case LeftAbove:
      return {.eye = {-1, 0, 0.5f}};
    case RightAbove:
      return {.eye = {1, 0, 0.5f}};
    case Back:
      return {.eye = {0, -1, 0}};
    case Front:
      return {.eye = {0, 1, 0}};
    case Left:
      return {.eye = {-1, 0, 0}};
    case Right:
      return {.eye = {1, 0, 0}};
    case RightDiagonal:
      return {.eye = {1, 0, 1}, .up = {1, 0, 0}};
    default:
      throw CbException("The camera has no such view.");
  }
}

constexpr float c_resetFov = c_pi / 8;
/// The near and the far plane, in radii of what the camera frames.
constexpr float c_nearPlane = 0.1f, c_farPlane = 200;
constexpr float c_fallbackRadius = 1000;  // for framing a point when there is no near plane to go by

CbMatrix4Rf CreateLookAt(const CbVector3f& eye, const CbVector3f& lookAt, const CbVector3f& up) {
  const CbVector3f z = (lookAt - eye).GetNormalized();
  const CbVector3f x = Cross(up, z).GetNormalized();
  const CbVector3f y = Cross(z, x);
  return {{{x.x, y.x, z.x, 0}, {x.y, y.y, z.y, 0}, {x.z, y.z, z.z, 0}, {-Dot(x, eye), -Dot(y, eye), -Dot(z, eye), 1}}};
}

}  // namespace

KvCamera::KvCamera() : view_(c_zeroMatrix), projection_(c_zeroMatrix), billboard_(c_zeroMatrix) {}

KvCamera::KvCamera(EProjectionMode projection, EViewMode view, bool positiveUp) : KvCamera() {
  projectionMode_ = projection;
  viewMode_ = view;
  positiveUp_ = positiveUp;
  Reset();
}

KvCamera& KvCamera::operator=(const KvCamera& other) {
  const auto values = [](const KvCamera& c) {
    return std::array{c.eye_.x, c.eye_.y, c.eye_.z, c.lookAt_.x, c.lookAt_.y, c.lookAt_.z, c.up_.x, c.up_.y,
                      c.up_.z,  c.fov_,   c.width_, c.height_,   c.scaling_,  c.near_,     c.far_};
  };
  const bool viewChanges =
      projectionMode_ != other.projectionMode_ || viewMode_ != other.viewMode_ || values(*this) != values(other);
  const bool regionChanges = focusRegion_ != other.focusRegion_;

  projectionMode_ = other.projectionMode_;
  viewMode_ = other.viewMode_;
  eye_ = other.eye_;
  lookAt_ = other.lookAt_;
  up_ = other.up_;
  fov_ = other.fov_;
  width_ = other.width_;
  height_ = other.height_;
  scaling_ = other.scaling_;
  near_ = other.near_;
  far_ = other.far_;
  focusRegion_ = other.focusRegion_;
  viewValid_ = other.viewValid_;
  projectionValid_ = other.projectionValid_;
  billboardValid_ = other.billboardValid_;
  focusEye_ = other.focusEye_;
  focusLookAt_ = other.focusLookAt_;
  view_ = other.view_;
  projection_ = other.projection_;
  billboard_ = other.billboard_;

  if (viewChanges) NotifyObservers(EMessage::Moved);
  if (regionChanges) NotifyObservers(EMessage::FocusRegion);
  return *this;
}

bool KvCamera::operator==(const KvCamera& other) const {
  return projectionMode_ == other.projectionMode_ && viewMode_ == other.viewMode_ && eye_ == other.eye_ &&
         lookAt_ == other.lookAt_ && up_ == other.up_ && fov_ == other.fov_ && width_ == other.width_ &&
         height_ == other.height_ && scaling_ == other.scaling_ && near_ == other.near_ && far_ == other.far_ &&
         focusRegion_ == other.focusRegion_;
}

void KvCamera::SetMode(EProjectionMode projection, EViewMode view) {
  projectionMode_ = projection;
  if (view != EViewMode::Keep) viewMode_ = view;
  projectionChanged();
}

void KvCamera::ChangeProjection(EProjectionMode projection) {
  KvBoundingSphere visible;
  ComputeVisibleBoundingSphere(visible);
  SetMode(projection, EViewMode::Keep);
  LookAt(visible, 0);
}

void KvCamera::Reset() {
  lookAt_ = {0, 0, 0};
  const SPreset preset = GetPreset(viewMode_);
  SetViewParams(preset.eye, lookAt_, positiveUp_ ? preset.up : -preset.up);
  SetProjParams(c_resetFov, c_nearPlane, c_farPlane);
  NotifyObservers(EMessage::Moved);
}

// View

void KvCamera::viewChanged() {
  viewValid_ = billboardValid_ = false;
  NotifyObservers(EMessage::Moved);
}

void KvCamera::SetEyePt(const CbVector3f& eye) {
  eye_ = eye;
  viewChanged();
}

void KvCamera::SetLookAt(const CbVector3f& lookAt) {
  lookAt_ = lookAt;
  viewChanged();
}

void KvCamera::SetUpVec(const CbVector3f& up) {
  up_ = up;
  viewChanged();
}

void KvCamera::SetViewParams(const CbVector3f& eye, const CbVector3f& lookAt, const CbVector3f& up) {
  eye_ = eye;
  lookAt_ = lookAt;
  up_ = up;
  viewChanged();
}

void KvCamera::Translate(const CbVector3f& offset) {
  eye_ += offset;
  lookAt_ += offset;
  viewChanged();
}

void KvCamera::TranslateAbs(const CbVector3f& lookAt) { SetViewParams(eye_ + (lookAt - lookAt_), lookAt, up_); }

void KvCamera::SetEyeDistance(float distance) { SetEyePt(lookAt_ - distance * GetViewDir()); }

float KvCamera::GetEyeDistance() const { return (eye_ - lookAt_).Length(); }

CbVector3f KvCamera::GetViewDir() const { return (lookAt_ - eye_).GetNormalized(); }

// Projection

void KvCamera::projectionChanged() {
  projectionValid_ = false;
  if (IsValidFocusRegion()) viewValid_ = false;  // how far its eye stands back and aside follows from the projection
}

void KvCamera::SetFOV(float angle) {
  fov_ = angle;
  projectionChanged();
}

void KvCamera::SetNearPlane(float distance) {
  near_ = distance;
  projectionChanged();
}

void KvCamera::SetFarPlane(float distance) {
  far_ = distance;
  projectionChanged();
}

void KvCamera::SetScaling(float unitsPerPixel) {
  scaling_ = unitsPerPixel;
  projectionChanged();
}

void KvCamera::SetProjParams(float fov, float nearPlane, float farPlane) {
  fov_ = fov;
  near_ = nearPlane;
  far_ = farPlane;
  projectionChanged();
}

void KvCamera::resizeSide(float& side, float other, float pixels) {
  if (pixels == side) return;
  const float before = std::min(side, other);
  const float after = std::min(pixels, other);
  if (before != after) scaling_ *= before / after;
  side = pixels;
  projectionChanged();
}

void KvCamera::SetWidth(float pixels) { resizeSide(width_, height_, pixels); }

void KvCamera::SetHeight(float pixels) { resizeSide(height_, width_, pixels); }

void KvCamera::Scale(float factor) {
  if (!(factor > FLT_EPSILON)) return;
  scaling_ /= factor;
  projectionChanged();
  SetEyeDistance(GetEyeDistance() / factor);
}

void KvCamera::ScaleAbs(float unitsPerPixel) {
  if (unitsPerPixel > 0) scaling_ = unitsPerPixel;
  Scale(1);
}

void KvCamera::GetViewport(Graphics::CViewport& viewport) const { viewport = {0, 0, width_, height_, 0, 1}; }

// Focus region

void KvCamera::SetFocusRegion(const KvRect& region) {
  focusRegion_ = region;
  viewValid_ = projectionValid_ = billboardValid_ = false;
  NotifyObservers(EMessage::FocusRegion);
}

void KvCamera::InvalidateFocusRegion() {
  focusRegion_ = c_noRegion;
  viewValid_ = projectionValid_ = billboardValid_ = false;
}

const CbVector3f& KvCamera::GetEyePtFocusRegion() const {
  if (!IsValidFocusRegion()) return eye_;
  GetViewMatrix();
  return focusEye_;
}

const CbVector3f& KvCamera::GetLookAtFocusRegion() const {
  if (!IsValidFocusRegion()) return lookAt_;
  GetViewMatrix();
  return focusLookAt_;
}

// Window pixels per pixel of the region.
float KvCamera::getFocusFactor() const {
  const auto regionWidth = static_cast<float>(focusRegion_.GetWidth());
  const auto regionHeight = static_cast<float>(focusRegion_.GetHeight());
  return regionHeight < regionWidth ? height_ / regionHeight : width_ / regionWidth;
}

// Matrices

const CbMatrix4Rf& KvCamera::GetViewMatrix() const {
  if (!viewValid_) updateView();
  return view_;
}

const CbMatrix4Rf& KvCamera::GetProjMatrix() const {
  if (!projectionValid_) updateProjection();
  return projection_;
}

const CbMatrix4Rf& KvCamera::GetBillboardMatrix() const {
  if (!billboardValid_) {
    billboard_ = GetViewMatrix().GetInverse();
    billboard_.SetRow(3, {0, 0, 0});
    billboardValid_ = true;
  }
  return billboard_;
}

void KvCamera::updateView() const {
  viewValid_ = true;
  if (!IsValidFocusRegion()) {
    view_ = CreateLookAt(eye_, lookAt_, up_);
    return;
  }
  // The eye moves back until all that the window showed fits into the region, then sideways until the look-at point is
  // in the middle of the region.
  const float factor = getFocusFactor();
  focusEye_ = lookAt_ - factor * (lookAt_ - eye_);
  const float pixelSize =
      IsOrthographic() ? factor * scaling_ : (lookAt_ - focusEye_).Length() * std::tan(fov_ / 2) / (height_ / 2);
  const int centerX = focusRegion_.left + focusRegion_.GetWidth() / 2;
  const int centerY = focusRegion_.top + focusRegion_.GetHeight() / 2;
  const float offsetX = (static_cast<float>(centerX) - width_ / 2) * pixelSize;
  const float offsetY = (static_cast<float>(centerY) - height_ / 2) * pixelSize;
  const CbVector3f right = Cross(lookAt_ - focusEye_, up_).GetNormalized();
  focusLookAt_ = lookAt_ + offsetX * right + offsetY * up_;
  focusEye_ += focusLookAt_ - lookAt_;
  view_ = CreateLookAt(focusEye_, focusLookAt_, up_);
}

void KvCamera::updateProjection() const {
  projectionValid_ = true;
  if (IsPerspective()) {
    const float yScale = std::cos(fov_ / 2) / std::sin(fov_ / 2);
    const float xScale = yScale / GetAspect();
    projection_ = {{{xScale, 0, 0, 0},
                    {0, yScale, 0, 0},
                    {0, 0, far_ / (far_ - near_), 1},
                    {0, 0, near_ * far_ / (near_ - far_), 0}}};
    return;
  }
  const float unitsPerPixel = IsValidFocusRegion() ? getFocusFactor() * scaling_ : scaling_;
  projection_ = {{{2 / (width_ * unitsPerPixel), 0, 0, 0},
                  {0, 2 / (height_ * unitsPerPixel), 0, 0},
                  {0, 0, 1 / (far_ - near_), 0},
                  {0, 0, near_ / (near_ - far_), 1}}};
}

// Coordinates

CbVector3f KvCamera::ProjectToScreenSpace(const CbVector3f& point, const Graphics::CViewport& viewport,
                                          const CbMatrix4Rf& projection, const CbMatrix4Rf& view,
                                          const CbMatrix4Rf& world) {
  const CbVector3f p = (world * view * projection).TransformPoint(point);
  return {viewport.x + (1 + p.x) * viewport.width / 2, viewport.y + (1 - p.y) * viewport.height / 2,
          viewport.minDepth + (viewport.maxDepth - viewport.minDepth) * p.z};
}

CbVector3f KvCamera::UnprojectFromScreenSpace(const CbVector3f& point, const Graphics::CViewport& viewport,
                                              const CbMatrix4Rf& projection, const CbMatrix4Rf& view,
                                              const CbMatrix4Rf& world) {
  const CbVector3f p{(point.x - viewport.x) / (viewport.width / 2) - 1,
                     1 - (point.y - viewport.y) / (viewport.height / 2),
                     (point.z - viewport.minDepth) / (viewport.maxDepth - viewport.minDepth)};
  return (world * view * projection).GetInverse().TransformPoint(p);
}

void KvCamera::GetDeviceCoordinates(const CbVector3f& world, CbVector3f& device) const {
  Graphics::CViewport viewport;
  GetViewport(viewport);
  device = ProjectToScreenSpace(world, viewport, GetProjMatrix(), GetViewMatrix(), CbMatrix4Rf::IDENTITY);
}

void KvCamera::GetDeviceCoordinates(const CbVector3f& world, QPoint& pixel) const {
  CbVector3f device;
  GetDeviceCoordinates(world, device);
  pixel = {static_cast<int>(std::lround(device.x)), static_cast<int>(std::lround(device.y))};
}

void KvCamera::GetEyeToDeviceCoordinates(const CbVector3f& eye, CbVector3f& device) const {
  Graphics::CViewport viewport;
  GetViewport(viewport);
  device = ProjectToScreenSpace(eye, viewport, GetProjMatrix(), CbMatrix4Rf::IDENTITY, CbMatrix4Rf::IDENTITY);
}

void KvCamera::GetWorldCoordinates(const CbVector3f& device, CbVector3f& world) const {
  Graphics::CViewport viewport;
  GetViewport(viewport);
  world = UnprojectFromScreenSpace(device, viewport, GetProjMatrix(), GetViewMatrix(), CbMatrix4Rf::IDENTITY);
}

void KvCamera::GetEyeCoordinates(const CbVector3f& device, CbVector3f& eye) const {
  Graphics::CViewport viewport;
  GetViewport(viewport);
  eye = UnprojectFromScreenSpace(device, viewport, GetProjMatrix(), CbMatrix4Rf::IDENTITY, CbMatrix4Rf::IDENTITY);
}

float KvCamera::GetPixelSize(const CbVector3f& point) const {
  if (IsOrthographic()) return IsValidFocusRegion() ? getFocusFactor() * scaling_ : scaling_;
  // A focus region moves the eye back and the look-at point off the axis, where only the depth gives the true size.
  const float distance =
      IsValidFocusRegion() ? std::abs(GetViewMatrix().TransformPoint(point).z) : (point - eye_).Length();
  return distance * std::tan(fov_ / 2) / (height_ / 2);
}

void KvCamera::ComputeVisibleBoundingSphere(KvBoundingSphere& sphere) const {
  const float radius =
      IsPerspective() ? GetEyeDistance() * std::tan(fov_ / 2) : std::min(width_, height_) * scaling_ / 2;
  sphere = KvBoundingSphere(lookAt_, radius);
}

// Pick rays

void KvCamera::GetPickRayCameraSpace(KvRay& ray, const QPoint& pixel) const {
  const CbMatrix4Rf& projection = GetProjMatrix();
  const float x = (2 * static_cast<float>(pixel.x()) / width_ - 1) / projection.m[0][0];
  const float y = -(2 * static_cast<float>(pixel.y()) / height_ - 1) / projection.m[1][1];
  if (IsPerspective()) {
    ray = {{0, 0, 0}, CbVector3f{x, y, 1}.GetNormalized()};
  } else if (IsOrthographic()) {
    ray = {{x, y, 0}, {0, 0, 1}};
  }
}

void KvCamera::getPickRay(KvRay& ray, const QPoint& pixel, const CbMatrix4Rf& toCamera) const {
  GetPickRayCameraSpace(ray, pixel);
  ray = ray.Transform(toCamera.GetInverse()).GetNormalized();
}

void KvCamera::GetPickRayWorldSpace(KvRay& ray, const QPoint& pixel) const { getPickRay(ray, pixel, GetViewMatrix()); }

void KvCamera::GetPickRayObjectSpace(KvRay& ray, const QPoint& pixel, const CbMatrix4Rf& object) const {
  getPickRay(ray, pixel, object * GetViewMatrix());
}

CbVector3f KvCamera::ConvertMouseToWorldCoords(const QPoint& pixel, const CbVector3f& point) const {
  KvRay ray;
  GetPickRayWorldSpace(ray, pixel);
  CbVector3f result;
  return KvPlane(GetViewDir(), point).Intersect(ray, result) ? result : CbVector3f{};
}

CbVector3f KvCamera::ConvertMouseToLocalCoords(const QPoint& pixel, const CbVector3f& point,
                                               const CbMatrix4Rf& object) const {
  KvRay ray;
  GetPickRayObjectSpace(ray, pixel, object);
  const CbVector3f viewDirection = object.GetTransposed().TransformDirection(GetViewDir());  // as a normal
  CbVector3f result;
  return KvPlane(viewDirection, point).Intersect(ray, result) ? result : CbVector3f{};
}

// Framing

void KvCamera::frame(const KvBoundingSphere& sphere, float border, float distanceFactor) {
  if (!sphere.IsValid()) return;
  float radius = sphere.GetRadius();
  if (radius == 0) radius = near_ > 0 ? near_ / c_nearPlane : c_fallbackRadius;
  TranslateAbs(sphere.GetCenter());
  const float shown = radius / (1 - border);
  scaling_ = 2 * shown / std::min(width_, height_);
  SetEyeDistance(distanceFactor * shown / std::tan(fov_ / 2));
  near_ = c_nearPlane * radius;
  far_ = c_farPlane * radius;
  projectionChanged();
}

void KvCamera::turnTowards(const KvBoundingSphere& sphere, const CbVector3f& direction) {
  if (!sphere.IsValid()) return;
  SetEyePt(sphere.GetCenter() - direction.GetNormalized());
  SetLookAt(sphere.GetCenter());
}

void KvCamera::LookAt(const KvBoundingSphere& sphere, float border) { frame(sphere, border, 1); }

void KvCamera::LookAt(const KvBoundingSphere& sphere, const CbVector3f& direction, float border) {
  turnTowards(sphere, direction);
  LookAt(sphere, border);
}

void KvCamera::LookAtEntirely(const KvBoundingSphere& sphere) { frame(sphere, 0, std::max(height_ / width_, 1.0f)); }

void KvCamera::LookAtEntirely(const KvBoundingSphere& sphere, const CbVector3f& direction) {
  turnTowards(sphere, direction);
  LookAtEntirely(sphere);
}

// Stored form

void KvCamera::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(2);
  stream.Write(static_cast<uint8_t>(projectionMode_));
  stream.Write(static_cast<uint8_t>(viewMode_));
  stream.Write(eye_);
  stream.Write(lookAt_);
  stream.Write(up_);
  for (float value : {fov_, width_, height_, scaling_, near_, far_}) stream.Write(value);
  stream.WriteVersion(0);
  for (int32_t value : {focusRegion_.top, focusRegion_.bottom, focusRegion_.left, focusRegion_.right}) {
    stream.Write(value);
  }
}

void KvCamera::Serialize(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(2);
  projectionMode_ = static_cast<EProjectionMode>(stream.Read<uint8_t>());
  viewMode_ = static_cast<EViewMode>(stream.Read<uint8_t>());
  eye_ = stream.Read<CbVector3f>();
  lookAt_ = stream.Read<CbVector3f>();
  up_ = stream.Read<CbVector3f>();
  fov_ = stream.Read<float>();
  if (version < 2) stream.Read<float>();  // no longer used
  for (float* value : {&width_, &height_, &scaling_, &near_, &far_}) *value = stream.Read<float>();
  if (version > 0) {
    stream.ReadAndCompareVersion(0);
    for (int* value : {&focusRegion_.top, &focusRegion_.bottom, &focusRegion_.left, &focusRegion_.right}) {
      *value = stream.Read<int32_t>();
    }
  }
  viewValid_ = projectionValid_ = billboardValid_ = false;
}

void KvCamera::Dump(std::ostream& stream, uint32_t /*depth*/) const {
  const auto vector = [&](const char* name, const CbVector3f& v) {
    stream << name << ": [" << v.x << ' ' << v.y << ' ' << v.z << "]\n";
  };
  const auto status = [](bool valid) { return valid ? "valid" : "invalid"; };
  vector("eye", eye_);
  vector("lookat", lookAt_);
  vector("up", up_);
  stream << "projection mode: " << static_cast<uint32_t>(projectionMode_)
         << "\nview mode: " << static_cast<uint32_t>(viewMode_) << "\nproj params: fov = " << fov_
         << ", aspect = " << GetAspect() << ", near = " << near_ << ", far = " << far_
         << "\northo params: width = " << width_ << ", height = " << height_
         << "\nmatrix status: view: " << status(viewValid_) << ", proj: " << status(projectionValid_)
         << ", billb: " << status(billboardValid_) << "\nmatrices: view,proj,billb\n";
  for (const CbMatrix4Rf* matrix : {&view_, &projection_, &billboard_}) {
    for (const auto& row : matrix->m) {
      char text[256];
      std::snprintf(text, sizeof text, "[%12.3f %12.3f %12.3f %12.3f]\n", row[0], row[1], row[2], row[3]);
      stream << text;
    }
  }
  stream << "\n\n";
}
