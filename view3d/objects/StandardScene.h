#pragma once

#include <memory>

#include "foundation/base/Color.h"
#include "view3d/cameras/Camera.h"

class KvCameraObject;
class KvD3DScene;
class KvPropertyPhong;

/// What every scene of an application starts with: a white light that moves with the camera, and the active camera
/// "camera" in the group "cameras".
KvCameraObject& AddLightAndCamera(KvD3DScene& scene, KvCamera::EProjectionMode projection, KvCamera::EViewMode view);

/// A lit surface of one colour; the highlight has the opposite one. Setting it leaves the opacity alone.
void SetPhongColor(KvPropertyPhong& property, KvColorRGBA color);
std::shared_ptr<KvPropertyPhong> MakePhongProperty(KvColorRGBA color);
