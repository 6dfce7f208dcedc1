#pragma once

#include <QPoint>

#include "foundation/base/Rect.h"
#include "view3d/scenegraph/GroupObject.h"

class KvBackgroundTextureObject;
class KvD3DScene;

/// A magnifier: shows the scene's objects around one pixel, enlarged and with a crosshair, in a rectangle before
/// everything else. Where there is no object, the scene's background shows.
///
///     auto& zoom = graph.AppendViewItem(std::make_unique<KvSceneGraphZoomObject>(scene));
///     zoom.Init(graph);
///     zoom.SetMidPosition(mouse);
///
/// It draws the objects into a texture of half the window's size, with a tenth of a perspective camera's angle or
/// of what an orthographic one shows. The scene must outlive it.
class KvSceneGraphZoomObject : public KvGroupObject {
 public:
  static const CbRTTI RTTI;

  explicit KvSceneGraphZoomObject(KvD3DScene& scene);
  ~KvSceneGraphZoomObject() override;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Makes the members, anew when called again. Before that nothing is drawn, and only SetTargetRect has any effect.
  void Init(KvSceneGraph& graph);
  using KvGroupObject::Init;

  /// The pixel of the window to enlarge, at first the one of the look-at point. With x = -1 nothing is enlarged.
  void SetMidPosition(const QPoint& pixel);
  void SetRenderCrosshair(bool render);
  void SetTargetRect(const KvRect& rectangle);
  KvBackgroundTextureObject* GetBackgroundTextureObject() const;

  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;

 protected:
  virtual void onUpdateTargetRect();

 private:
  class KvBackbufferZoomTexture2DObject;
  class KvBackbufferZoomObjectToTexture;
  class KvBackgroundTextureObjectWithCrosshair;

  KvD3DScene& scene_;
  KvSceneObjectList shown_;  // those of the top level group, while they are drawn
  KvObservablePointerWeak<KvBackbufferZoomObjectToTexture> renderer_;
  KvObservablePointerWeak<KvBackgroundTextureObjectWithCrosshair> background_;
  KvRect targetRect_{.left = 10, .right = 480, .top = 50, .bottom = 650};
};
