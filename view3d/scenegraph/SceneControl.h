#pragma once

#include <QPoint>
#include <QSize>
#include <QString>

#include "foundation/base/Color.h"
#include "foundation/math/Vector.h"
#include "view3d/scenegraph/AnimatedObject.h"
#include "view3d/scenegraph/SceneObjectBase.h"

/// A flat rectangle of the overlay in front of a scene, in pixels from the top left. This base draws nothing.
///
/// A control belongs to its parent; deleting it takes it out of there. Messages: Resized (size or
/// rotation), Moved, ZOrder.
class KvSceneControl : public KvSceneObjectBase, public KvAnimatedObject {
 public:
  static const CbRTTI RTTI;

  ~KvSceneControl() override;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  const QPoint& GetPosition() const { return position_; }  ///< from the parent's
  void SetPosition(const QPoint& position);
  QPoint GetAbsolutePosition() const;  ///< in the picture
  const QSize& GetSize() const { return size_; }
  void SetSize(const QSize& size);
  void SetSize(int width, int height) { SetSize(QSize(width, height)); }
  float GetRotation() const { return rotation_; }  ///< in radians, clockwise about the rotation centre
  void SetRotation(float angle);
  const CbVector2f& GetRotationCenter() const { return rotationCenter_; }  ///< as a part of the size
  void SetRotationCenter(const CbVector2f& center) { rotationCenter_ = center; }
  CbVector2f GetRotationCenterInPixels() const;  ///< from the control's corner
  int GetZIndex() const { return zIndex_; }      ///< higher ones lie in front
  void SetZIndex(int zIndex);
  float GetDepth() const { return depth_; }  ///< with which texts and pictures are drawn
  void SetDepth(float depth) { depth_ = depth; }

  KvColorRGBA GetColor() const;  ///< its alpha times the relative opacity
  void SetColor(KvColorRGBA color) { color_ = color; }
  float GetRelOpacity() const { return relativeOpacity_; }  ///< from 0 to 1
  void SetRelOpacity(float opacity);
  float GetParentRelativeOpacity() const;                  ///< of the control and all controls around it together
  KvColorRGBA WithParentOpacity(KvColorRGBA color) const;  ///< its alpha times that

  KvSceneControl* GetParent() const { return parent_; }  ///< a group, a slider, a carousel
  void SetParent(KvSceneControl* parent) { parent_ = parent; }
  bool IsChildOf(const KvSceneControl& ancestor) const;
  virtual bool Exists(const KvSceneControl& control) const { return &control == this; }
  uint32_t GetID() const { return id_; }  ///< free for the owner
  void SetID(uint32_t id) { id_ = id; }
  const QString& GetToolTipText() const { return toolTip_; }
  void SetToolTipText(const QString& text) { toolTip_ = text; }

  /// The control under a point of the picture: this one, one inside it, or null.
  virtual KvSceneControl* IsOverControl(const QPoint& point);
  void SetMouseOverIgnoresTransparency(bool ignore) { ignoresTransparency_ = ignore; }

  // Mouse events, called by the interactive scene; a control that reacts overrides them

  virtual void ShowMouseOver() {}
  virtual void ShowNormal() {}
  virtual void ShowSelected() {}
  virtual void ShowMouseMDown() {}
  virtual void ShowMouseRDown() {}
  virtual void OnLeftClick(int /*clicks*/) {}
  virtual void OnReleaseSelection() {}
  /// The left button went down on the control, after ShowSelected; then each move until it is released, wherever the
  /// mouse goes. Points are pixels of the picture.
  virtual void OnBeginDrag(const QPoint& /*point*/) {}
  virtual void OnDrag(const QPoint& /*point*/) {}

  void SetForceInit(bool force) override;  ///< true is passed on to all groups above

 protected:
  virtual void onReposition() {}
  virtual void onResize() {}
  virtual bool isPixelTransparent(float /*u*/, float /*v*/) const { return false; }
  /// A control that has this one as its parent is being destroyed.
  virtual void onChildDestroyed(KvSceneControl& /*child*/) {}
  /// A point of the picture, turned back about the rotation centre, in pixels from the control's corner.
  CbVector2f toLocal(const QPoint& point) const;

 private:
  KvColorRGBA color_ = KvColorRGBA::c_WHITE;
  float relativeOpacity_ = 1;
  QPoint position_;
  QSize size_{50, 50};
  int zIndex_ = 0;
  KvSceneControl* parent_ = nullptr;
  CbVector2f rotationCenter_;
  float rotation_ = 0;
  float depth_ = 0;
  uint32_t id_ = 0xFFFFFFFF;
  QString toolTip_;
  bool ignoresTransparency_ = false;
};
