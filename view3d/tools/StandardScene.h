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

/// From where a platform is seen: by default from the front and above, else from one of its six sides. The operator
/// stands at the front.
enum class ECameraPreset { Default, Top, Bottom, Front, Back, Left, Right };
/// Makes the camera look at the origin from that direction; a LookAt after it sets the distance.
void SetCameraPreset(KvCamera& camera, ECameraPreset preset);

/// A lit surface of one colour; the highlight has the opposite one. Setting it leaves the opacity alone.
void SetPhongColor(KvPropertyPhong& property, KvColorRGBA color);
std::shared_ptr<KvPropertyPhong> MakePhongProperty(KvColorRGBA color);
