#pragma once

#include <QString>
#include <map>
#include <memory>

#include "foundation/base/Color.h"
#include "view3d/cameras/Camera.h"

class KvCameraObject;
class KvD3DScene;
class KvPropertyPhong;

/// What every scene of an application starts with: a white light that moves with the camera, and the active camera
/// "camera" in the group "cameras".
KvCameraObject& AddLightAndCamera(KvD3DScene& scene, KvCamera::EProjectionMode projection, KvCamera::EViewMode view);

/// Where one looks at the origin from, and what is up then.
struct SNamedView {
  CbVector3f eye, up;
};
/// "default", from the front and above, and the six sides: "top", "bottom", "front", "back", "left", "right". What
/// stands on a platform faces the operator, who is at the front.
const std::map<QString, SNamedView>& NamedViews();

/// A lit surface of one colour; the highlight has the opposite one. Setting it leaves the opacity alone.
void SetPhongColor(KvPropertyPhong& property, KvColorRGBA color);
std::shared_ptr<KvPropertyPhong> MakePhongProperty(KvColorRGBA color);
