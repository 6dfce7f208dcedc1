#pragma once

#include <cstdint>
#include <iosfwd>

#include "foundation/base/Observable.h"
#include "foundation/base/Rect.h"
#include "foundation/math/Matrix4.h"
#include "foundation/math/Vector.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;
class KvBoundingSphere;
struct KvRay;
class QPoint;

namespace Graphics {
struct CViewport;
}

/// A value: where one looks from and to, and how that becomes a picture of width x height pixels.
///
/// Sends message Moved when the view changes and FocusRegion when the focus region does. All angles are radians; pixels
/// count from the top left corner. The matrices are left-handed and take row vectors: x points right, y up and z away
/// from the viewer. They are computed when asked for, so one camera must not be read by two threads at once.
class KvCamera : public KvObservable {
 public:
  enum class EProjectionMode : uint32_t { Perspective = 0, Orthographic = 1 };

  /// Where Reset puts the eye. Above is +z, front is +y (towards the operator), right is +x.
  enum class EViewMode : uint32_t {
    Top = 0,
    Bottom = 1,
    BackAbove = 2,
    FrontAbove = 3,
    LeftAbove = 4,
    RightAbove = 5,
    Back = 6,
    Front = 7,
    Left = 8,
    Right = 9,
    RightDiagonal = 10,
    Keep = 12  ///< for SetMode only: the view mode stays
  };

  KvCamera();
  /// A camera that Reset has put into the given view. Without positiveUp the picture stands on its head.
  KvCamera(EProjectionMode projection, EViewMode view, bool positiveUp = true);
  KvCamera(const KvCamera&) = default;
  /// Keeps this camera's observers and positiveUp flag, and notifies the observers when something changed.
  KvCamera& operator=(const KvCamera&);
  bool operator==(const KvCamera&) const;

  void SetMode(EProjectionMode projection, EViewMode view);
  void ChangeProjection(EProjectionMode projection);  ///< keeps the visible sphere
  EProjectionMode GetProjectionMode() const { return projectionMode_; }
  EViewMode GetViewMode() const { return viewMode_; }
  bool IsPerspective() const { return projectionMode_ == EProjectionMode::Perspective; }
  bool IsOrthographic() const { return projectionMode_ == EProjectionMode::Orthographic; }
  /// Looks at the origin as the view mode says; a LookAt after it sets the distance.
  void Reset();

  void SetEyePt(const CbVector3f& eye);
  void SetLookAt(const CbVector3f& lookAt);
  void SetUpVec(const CbVector3f& up);
  void SetViewParams(const CbVector3f& eye, const CbVector3f& lookAt, const CbVector3f& up);
  void Translate(const CbVector3f& offset);
  void TranslateAbs(const CbVector3f& lookAt);  ///< moves the look-at point there and the eye along with it
  void SetEyeDistance(float distance);          ///< moves the eye, not the look-at point
  const CbVector3f& GetEyePt() const { return eye_; }
  const CbVector3f& GetLookAt() const { return lookAt_; }
  const CbVector3f& GetUpVec() const { return up_; }
  float GetEyeDistance() const;
  CbVector3f GetViewDir() const;

  void SetFOV(float angle);
  void SetNearPlane(float distance);
  void SetFarPlane(float distance);
  void SetScaling(float unitsPerPixel);  ///< of the orthographic projection
  void SetProjParams(float fov, float nearPlane, float farPlane);
  /// The shorter side of the window keeps showing the same extent in orthographic views.
  void SetWidth(float pixels);
  void SetHeight(float pixels);
  /// Zooms in by the factor, in either projection.
  void Scale(float factor);
  void ScaleAbs(float unitsPerPixel);
  float GetFOV() const { return fov_; }
  float GetNearPlane() const { return near_; }
  float GetFarPlane() const { return far_; }
  float GetScaling() const { return scaling_; }
  float GetWidth() const { return width_; }
  float GetHeight() const { return height_; }
  float GetAspect() const { return width_ / height_; }
  void GetViewport(Graphics::CViewport& viewport) const;

  /// The part of the window, in pixels, that shows what the whole window would show without it.
  void SetFocusRegion(const KvRect& region);
  void InvalidateFocusRegion();
  const KvRect& GetFocusRegion() const { return focusRegion_; }
  bool IsValidFocusRegion() const { return !focusRegion_.IsEmpty(); }
  const CbVector3f& GetEyePtFocusRegion() const;
  const CbVector3f& GetLookAtFocusRegion() const;

  const CbMatrix4Rf& GetViewMatrix() const;
  const CbMatrix4Rf& GetProjMatrix() const;
  /// Turns directions of the camera into directions of the world.
  const CbMatrix4Rf& GetBillboardMatrix() const;

  /// Device coordinates: x and y in pixels, z the depth from 0 to 1.
  void GetDeviceCoordinates(const CbVector3f& world, CbVector3f& device) const;
  void GetDeviceCoordinates(const CbVector3f& world, QPoint& pixel) const;
  void GetEyeToDeviceCoordinates(const CbVector3f& eye, CbVector3f& device) const;
  void GetWorldCoordinates(const CbVector3f& device, CbVector3f& world) const;
  void GetEyeCoordinates(const CbVector3f& device, CbVector3f& eye) const;
  static CbVector3f ProjectToScreenSpace(const CbVector3f& point, const Graphics::CViewport& viewport,
                                         const CbMatrix4Rf& projection, const CbMatrix4Rf& view,
                                         const CbMatrix4Rf& world);
  static CbVector3f UnprojectFromScreenSpace(const CbVector3f& point, const Graphics::CViewport& viewport,
                                             const CbMatrix4Rf& projection, const CbMatrix4Rf& view,
                                             const CbMatrix4Rf& world);
  /// Size of a pixel at that point, or at the look-at point.
  float GetPixelSize(const CbVector3f& point) const;
  float GetPixelSize() const { return GetPixelSize(lookAt_); }
  void ComputeVisibleBoundingSphere(KvBoundingSphere& sphere) const;

  void GetPickRayCameraSpace(KvRay& ray, const QPoint& pixel) const;
  void GetPickRayWorldSpace(KvRay& ray, const QPoint& pixel) const;
  void GetPickRayObjectSpace(KvRay& ray, const QPoint& pixel, const CbMatrix4Rf& object) const;
  /// Where the ray through the pixel meets the plane through the point that faces the camera.
  CbVector3f ConvertMouseToWorldCoords(const QPoint& pixel, const CbVector3f& point) const;
  CbVector3f ConvertMouseToLocalCoords(const QPoint& pixel, const CbVector3f& point, const CbMatrix4Rf& object) const;

  /// Moves the camera so that it shows the sphere; border is the part of the picture, below 1, that stays free.
  /// An invalid sphere changes nothing.
  void LookAt(const KvBoundingSphere& sphere, float border);
  void LookAt(const KvBoundingSphere& sphere, const CbVector3f& direction, float border);
  /// Like LookAt without a border, but the sphere also fits into a window that is higher than wide.
  void LookAtEntirely(const KvBoundingSphere& sphere);
  void LookAtEntirely(const KvBoundingSphere& sphere, const CbVector3f& direction);

  void Serialize(CbStreamWriteBinary& stream) const;
  void Serialize(CbStreamReadBinary& stream);
  void Dump(std::ostream& stream, uint32_t depth = 0) const;

 private:
  void viewChanged();
  void projectionChanged();
  void resizeSide(float& side, float other, float pixels);
  void turnTowards(const KvBoundingSphere& sphere, const CbVector3f& direction);
  void frame(const KvBoundingSphere& sphere, float border, float distanceFactor);
  float getFocusFactor() const;
  void updateView() const;
  void updateProjection() const;
  void getPickRay(KvRay& ray, const QPoint& pixel, const CbMatrix4Rf& toCamera) const;

  static constexpr KvRect c_noRegion{0, -1, 0, -1};

  EProjectionMode projectionMode_ = EProjectionMode::Perspective;
  EViewMode viewMode_ = EViewMode::LeftAbove;
  bool positiveUp_ = true;
  CbVector3f eye_{0, 0, 0};
  CbVector3f lookAt_{0, 0, 1};
  CbVector3f up_{0, 1, 0};
  float fov_ = 0.7853982f;
  float width_ = 785.3982f;
  float height_ = 1000;
  float scaling_ = 1;
  float near_ = 100000;
  float far_ = 200000;
  KvRect focusRegion_ = c_noRegion;

  mutable bool viewValid_ = false;
  mutable bool projectionValid_ = false;
  mutable bool billboardValid_ = false;
  mutable CbVector3f focusEye_{0, 0, 0};
  mutable CbVector3f focusLookAt_{0, 0, 0};
  mutable CbMatrix4Rf view_;
  mutable CbMatrix4Rf projection_;
  mutable CbMatrix4Rf billboard_;
};
