#pragma once

#include <QString>
#include <optional>
#include <vector>

#include "foundation/shapes/Plane.h"
#include "view3d/cameras/Camera.h"
#include "view3d/cameras/TrackBall.h"
#include "view3d/markers/MarkerGroup.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Shader.h"

/// Shows where a plane cuts a box: as a translucent polygon, and if wanted with its outline and the box.
///
/// Plane, box and members are in the father's coordinates. The object's own transformation moves the plane only, from
/// the next Update on; dragging does that. Only the outline can be picked.
class KvBoundedPlaneObject : public KvMarkerGroup, public KvPlane {
 public:
  enum class EPlaneOrientation : uint32_t { PositiveY, NegativeY, PositiveX, NegativeX, PositiveZ, NegativeZ, Oblique };

  static const CbRTTI RTTI;

  KvBoundedPlaneObject();
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// A plane that misses the box is moved through its centre. An empty box stands for [-1, 1]³.
  void SetBoundingBox(const KvBoundingBox3D& box);

  /// The plane before the object's transformation. Without a distance it runs through the centre of the box.
  CbVector3f GetInitialPlaneNormal() const { return initialNormal_; }
  void SetInitialPlaneNormal(const CbVector3f& normal);
  float GetInitialPlaneDistance(bool& isSet) const;  ///< FLT_MAX when it is not set
  void SetInitialPlaneDistance(float distance);

  KvPlane GetPlane() const { return *this; }
  /// Both tell of the last picture: whether the plane cut the box, and the mean of the polygon's corners.
  bool IsPlaneVisible() const { return isPlaneVisible_; }
  const CbVector3f& GetPlaneCenter() const { return planeCentre_; }

  /// The first axis, in the order -z, +z, -y, +y, -x, +x, whose dot product with the normal reaches the threshold.
  EPlaneOrientation GetPlaneOrientation(float threshold) const;
  /// The same, and the normal snaps to that axis.
  EPlaneOrientation AdjustPlaneOrientation(float threshold);

  void ShowLine(bool show);
  void ShowWireBox(bool show);
  void HighlightLine(bool highlight);
  /// Borrowed. Set before the first picture, it draws the polygon in place of translucent white.
  void SetTriangulationShader(KvShader* shader) { shader_ = shader; }

  int32_t Init(Graphics::CDevice& device) override;
  int32_t BeginDraw(Graphics::CDevice&) override { return 0; }
  int32_t EndDraw(Graphics::CDevice&) override { return 0; }
  void Update() override;
  using KvGroupObject::Update;

  void BeginDragging(KvTrackBall& trackBall) override;
  void ContinueDragging(KvTrackBall&) override { Update(); }
  bool pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options) override;

  void InvalidateBounds() override {}
  void ComputeBoundingBox() override {}
  void ComputeBoundingSphere() override;

 protected:
  void assertSceneObjectsAvailable();
  /// Returns the corners of the polygon, counter-clockwise about the normal.
  std::vector<CbVector3f> computePlane();
  void computeLine(const std::vector<CbVector3f>& corners);
  void computeWireBox();
  void onMembersRead() override;

 private:
  CbVector3f initialNormal_{0, 1, 0};
  std::optional<float> initialDistance_;
  bool showWireBox_ = true, showLine_ = false, isLineHighlighted_ = false;
  CbVector3f planeCentre_;
  bool isPlaneVisible_ = true;
  KvObservablePointerWeak<KvTriangulationObject> polygon_, line_, wireBox_;
  KvObservablePointerWeak<KvShader> shader_;
};
