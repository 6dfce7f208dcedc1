#include "view3d/markers/ScreenLinesObject.h"

#include "view3d/render/RenderStates.h"

KvScreenLinesObject::KvScreenLinesObject(float fontSize) : fontSize_(fontSize) {
  GetRenderStates().GetDepthStencilState().SetDepthFunc(Graphics::EComparisonFunction::LessEqual);
}

int32_t KvScreenLinesObject::Init(Graphics::CDevice& device) {
  effect_ = std::make_unique<KvEffectSimple>(*this, KvEffectSimple::ETechnique::PositionColor);
  writer_.emplace(fontSize_);
  return KvSceneObject::Init(device);
}

int32_t KvScreenLinesObject::Release() {
  effect_ = nullptr;
  writer_.reset();
  lines_.Release();
  return KvSceneObject::Release();
}

int32_t KvScreenLinesObject::DrawGeometry(Graphics::CDevice& device, uint32_t /*attribute*/) {
  lines_.Draw(device);
  return 0;
}
