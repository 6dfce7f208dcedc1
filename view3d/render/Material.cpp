#include "view3d/render/Material.h"

#include <algorithm>
#include <vector>

#include "foundation/base/StreamBinary.h"
#include "view3d/render/ConstantBufferManager.h"
#include "view3d/render/RenderStates.h"
#include "view3d/render/Shader.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

/// The high list first, then what stands in neither list, then the low list.
std::vector<uint32_t> SortByPriority(const KvSceneObject::KvAttributes& attributes) {
  std::map<uint32_t, int> priorities;
  int priority = -static_cast<int>(attributes.GetHighPriorityAttributeList().size());
  for (const uint32_t attribute : attributes.GetHighPriorityAttributeList()) priorities[attribute] = priority++;
  priority = 1;
  for (const uint32_t attribute : attributes.GetLowPriorityAttributeList()) priorities[attribute] = priority++;

  const auto getPriority = [&](uint32_t attribute) {
    const auto found = priorities.find(attribute);
    return found == priorities.end() ? 0 : found->second;
  };
  std::vector<uint32_t> sorted = attributes.GetAttributeList();
  std::ranges::stable_sort(sorted, {}, getPriority);
  return sorted;
}

template <class TMap>
typename TMap::mapped_type Find(const TMap& map, uint32_t attribute) {
  const auto found = map.find(attribute);
  return found == map.end() ? nullptr : found->second;
}

}  // namespace

void KvMaterial::SetShader(uint32_t attribute, KvShader* shader) {
  KvShader* const previous = GetShader(attribute);
  if (previous == shader) return;
  if (shader) {
    Observe(*shader, EMessage::Destroyed);
    shaders_[attribute] = shader;
  } else {
    shaders_.erase(attribute);
  }
  if (previous) stopObservingUnused(previous);
}

void KvMaterial::stopObservingUnused(KvShader* shader) {
  const bool isUsed = std::ranges::any_of(shaders_, [&](const auto& entry) { return entry.second == shader; });
  if (!isUsed) Unobserve(*shader, EMessage::Destroyed);
}

void KvMaterial::SetProperty(uint32_t attribute, std::shared_ptr<KvShaderProperty> property) {
  if (property) {
    properties_[attribute] = std::move(property);
  } else {
    properties_.erase(attribute);
  }
}

KvShader* KvMaterial::GetShader(uint32_t attribute) const { return Find(shaders_, attribute); }

std::shared_ptr<KvShaderProperty> KvMaterial::GetProperty(uint32_t attribute) const {
  return Find(properties_, attribute);
}

bool KvMaterial::IsDrawnOpaque(const KvShaderProperty& property, const KvSceneObject& object) {
  return property.IsOpaque() && !(property.UsesVertexColorAlpha() && object.HasVertexColors());
}

int32_t KvMaterial::Draw(Graphics::CDevice& device, KvSceneObject& object, bool transparentPass) {
  const KvSceneObject::KvAttributes& attributes = object.GetAttributes();
  if (attributes.GetAttributeList().empty()) {
    drawAttribute(defaultAttribute_, device, object, transparentPass);
    return 0;
  }
  // A copy in both cases: drawing may change the list.
  const std::vector<uint32_t> order =
      attributes.GetAttributePriorities() ? SortByPriority(attributes) : attributes.GetAttributeList();
  for (const uint32_t attribute : order) drawAttribute(attribute, device, object, transparentPass);
  return 0;
}

void KvMaterial::drawAttribute(uint32_t attribute, Graphics::CDevice& device, KvSceneObject& object,
                               bool transparentPass) {
  const KvSceneGraph* const graph = object.GetSceneGraph();
  if (!graph || !object.IsVisible(attribute) || object.IsEmpty()) return;

  KvShader* shader = GetShader(attribute);
  if (!shader && useDefaultAttribute_) shader = GetShader(defaultAttribute_);
  if (!shader) shader = graph->GetDefaultShader();
  std::shared_ptr<KvShaderProperty> property = GetProperty(attribute);
  if (!property) property = GetProperty(defaultAttribute_);
  if (!property) property = graph->GetDefaultProperty(object.GetCurrentState());
  if (!shader || !property) return;

  if (IsDrawnOpaque(*property, object) == transparentPass || !property->IsVisible()) return;

  // Again for each attribute, because effects change them.
  object.GetRenderStates().Enable(device);
  const KvConstantBufferUpdaterScope updating(device, *shader, object, attribute, property.get());
  shader->DrawShader(device, &object, attribute, property.get());
}

void KvMaterial::removeAllShaders() {
  for (const auto& [attribute, shader] : shaders_) Unobserve(*shader, EMessage::Destroyed);
  shaders_.clear();
}

void KvMaterial::Update(KvObservable& observable, EMessage message, void* /*data*/) {
  if (message != EMessage::Destroyed) return;
  std::erase_if(shaders_, [&](const auto& entry) { return static_cast<KvObservable*>(entry.second) == &observable; });
}

void KvMaterial::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(GetShaderCount());
  for (const auto& [attribute, shader] : shaders_) stream.Write(attribute);
  stream.Write(useDefaultAttribute_);
  stream.Write(defaultAttribute_);
}

void KvMaterial::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  removeAllShaders();
  stream.ReadArray<uint32_t>(stream.Read<uint32_t>());  // which attributes had a shader; their owner sets them again
  useDefaultAttribute_ = stream.Read<int32_t>();
  defaultAttribute_ = stream.Read<uint32_t>();
}
