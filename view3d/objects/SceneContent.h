#pragma once

#include <memory>

#include "foundation/base/Color.h"
#include "view3d/cameras/Camera.h"

class KvCameraObject;
class KvD3DScene;
class KvLightObject;
class KvPropertyPhong;
class KvSceneGraph;

/// What the program's scenes have in common.
namespace Kv3DView {

/// A white light that shines from the camera, named "light". Two-sided, it also lights what one sees from behind.
KvLightObject& AppendCameraLight(KvSceneGraph& graph, bool twoSided);

/// The camera "camera", in a group "cameras" among the view items. It becomes the active one.
KvCameraObject& AppendCamera(KvD3DScene& scene, KvCamera::EProjectionMode projection);

/// Gives a surface the look of one colour; the opacity stays.
void SetPhongColor(KvPropertyPhong& property, KvColorRGBA color);
std::shared_ptr<KvPropertyPhong> MakePhongProperty(KvColorRGBA color);

}  // namespace Kv3DView
