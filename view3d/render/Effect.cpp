#include "view3d/render/Effect.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "view3d/render/ConstantBufferManager.h"
#include "view3d/render/EffectTransparency.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/ClipPlaneAttributes.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvEffect::RTTI{"KvEffect", {&KvShader::RTTI}};

namespace {

[[maybe_unused]] const bool c_areEffectsRegistered = (Graphics::RegisterEffectFolder(":/view3d"), true);

struct SClippingPlanes {  // block cbClippingPlanes
  uint32_t count = 0;
  uint32_t pad[3] = {};
  CbVector4f planes[4] = {};
};
static_assert(sizeof(SClippingPlanes) == 80);

}  // namespace

KvEffect::KvEffect(const QString& name) {
  SetVisible(true);
  SetName(name);
}

KvEffect::~KvEffect() = default;

void KvEffect::SetEffectString(const QString& text) { setSource(ESource::Text, EEffectResource::None, text); }
void KvEffect::SetEffectFile(const QString& path) { setSource(ESource::File, EEffectResource::None, path); }
void KvEffect::SetEffectResource(EEffectResource resource) { setSource(ESource::Resource, resource, {}); }

void KvEffect::setSource(ESource source, EEffectResource resource, const QString& text) {
  source_ = source;
  resource_ = resource;
  text_ = text;
  reset();
}

void KvEffect::reset() {
  if (effect_) effect_->Unload();
  hasFailed_ = false;
  SetForceInit(true);
}

bool KvEffect::load() {
  switch (source_) {
    case ESource::Text:
      return effect_->LoadText(text_.toStdString());
    case ESource::Resource:
      return effect_->Load(GetEffectFileName(resource_));
    case ESource::File:
      return effect_->LoadFile(text_);
    case ESource::None:
      break;
  }
  return false;
}

int32_t KvEffect::Init(Graphics::CDevice& device) {
  if (hasFailed_) return 1;
  effect_ = device.CreateEffect();
  hasFailed_ = !load();
  return hasFailed_ ? 1 : KvShader::Init(device);
}

int32_t KvEffect::Release() {
  effect_ = nullptr;
  hasFailed_ = false;
  return KvShader::Release();
}

bool KvEffect::GetForceInit() const { return KvShader::GetForceInit() || !effect_ || !effect_->IsValid(); }

bool KvEffect::prepare(Graphics::CDevice& device) { return GetSceneGraph() && EnsureInit(device) == 0; }

void KvEffect::SetTechnique(std::string_view name) {
  if (effect_) effect_->SetTechnique(name);
}

bool KvEffect::isWorthDrawing(const Graphics::CDevice& device, KvSceneObject* object) const {
  return object && effect_ && effect_->IsValid() && (MovesVertices() || !object->IsBesidePicture(device));
}

void KvEffect::DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                          KvShaderProperty* property) {
  if (isWorthDrawing(device, object)) drawPasses(device, *object, attribute, property);
}

void KvEffect::DrawShader(Graphics::CDevice& device, KvSceneObject* object, KvShaderProperty* property) {
  if (isWorthDrawing(device, object)) drawPasses(device, *object, std::nullopt, property);
}

void KvEffect::drawPasses(Graphics::CDevice& device, KvSceneObject& object, std::optional<uint32_t> attribute,
                          KvShaderProperty* property) {
  // The material enables the updater too, but a nested effect may draw with another object or property.
  const KvConstantBufferUpdaterScope updating(device, *this, object, attribute.value_or(0), property);
  setEffectConstants(device, object, attribute.value_or(0), property);
  for (uint32_t pass = 0; pass < effect_->GetPassCount(); ++pass) {
    effect_->Apply(pass);
    if (attribute) {
      object.DrawGeometry(device, *attribute);
    } else {
      object.DrawGeometry(device);
    }
  }
}

void KvEffect::UpdateConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                               KvShaderProperty* property) {
  if (effect_) setEffectConstants(device, object, attribute, property);
}

void KvEffect::setEffectConstants(Graphics::CDevice&, KvSceneObject&, uint32_t, KvShaderProperty*) {}

void KvEffect::setClippingConstants(Graphics::CDevice& device, KvSceneObject& object) {
  SClippingPlanes record;
  const KvClipPlaneAttributes& planes = object.GetClipPlaneAttributes();
  if (object.GetSceneGraph() && object.GetSceneGraph()->IsClippingAllowed() && planes.HasClipPlanes()) {
    record.count = 1;
    planes.GetClipPlane(device, record.planes[0], planes.HasClipPlane(0) ? 0 : 1);
  }
  setConstants(device, "cbClippingPlanes", record);
}

std::shared_ptr<Graphics::CBuffer> KvEffect::fillSharedBuffer(Graphics::CDevice& device, std::type_index type,
                                                              const void* record, size_t size) {
  const std::shared_ptr<Graphics::CBuffer> buffer =
      GetSceneGraph()->GetConstantBufferManager().GetBuffer(device, type, static_cast<uint32_t>(size));
  FillConstantBuffer(device, *buffer, record, size);
  return buffer;
}

void KvEffect::bindConstants(std::string_view block, const std::shared_ptr<Graphics::CBuffer>& buffer) {
  effect_->SetConstantBuffer(block, buffer);
}

void KvEffect::FillConstantBuffer(Graphics::CDevice& device, Graphics::CBuffer& buffer, const void* record,
                                  size_t size) {
  if (buffer.GetSize() != size) throw CbException("A constant record does not fit its buffer.");
  device.WriteBuffer(buffer, record, size);
}

bool KvEffect::isPlainDrawing() const {
  const KvSceneGraph* const graph = GetSceneGraph();
  const KvEffectTransparency* const effect =
      graph && graph->GetTransparencyManager() ? graph->GetTransparencyManager()->GetTransparencyEffect() : nullptr;
  return !effect || !effect->IsDrawing() || effect->IsPlainPass();
}

bool KvEffect::requiresVertexColoring(const KvShaderProperty* property, const KvSceneObject& object) const {
  const auto* const phong = dynamic_cast<const KvPropertyPhong*>(property);
  return phong && phong->GetDiffuseMaterialSource() != 0 && object.HasVertexColors();
}
