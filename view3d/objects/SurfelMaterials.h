#pragma once

#include <memory>

#include "foundation/base/Color.h"

class KvSceneGraph;
class KvSceneObject;
class KvShaderProperty;
class KvSurfelCollectionBase;

/// Shows the surfels in one colour: lit when they have normals, else as it is.
std::shared_ptr<KvShaderProperty> MakeSurfelProperty(const KvSurfelCollectionBase& surfels, KvColorRGBA color);
/// The same with their own colours.
std::shared_ptr<KvShaderProperty> MakeSurfelProperty(const KvSurfelCollectionBase& surfels);

/// The object is drawn in all states with the property, which may be null, and a new KvEffectPhongSurfel, which becomes
/// a view item.
void UseSurfelEffect(KvSceneGraph& graph, KvSceneObject& object, const std::shared_ptr<KvShaderProperty>& property);
