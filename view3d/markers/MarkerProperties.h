#pragma once

#include <memory>

#include "foundation/base/Color.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneObject.h"

/// A property with its usual settings in that diffuse colour.
std::shared_ptr<KvPropertyPhong> MakeDiffuseProperty(KvColorRGBA color);
/// The same without highlight, ambient or own light.
std::shared_ptr<KvPropertyPhong> MakeMatteProperty(KvColorRGBA color);

/// The Phong property of the object's attribute 0 in that state. An object without one gets one.
KvPropertyPhong& GetPhongProperty(KvSceneObject& object, KvSceneObject::EObjectState state = KvSceneObject::eOS_Normal);
