#include "view3d/passes/EffectTransparencyLinkedLists.h"

#include <algorithm>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/StateDescriptions.h"

using namespace Graphics;

const CbRTTI KvEffectTransparencyLinkedLists::RTTI{
    "KvEffectTransparencyLinkedLists", {&KvEffect::RTTI}, CreateObject<KvEffectTransparencyLinkedLists>};

namespace {

constexpr uint64_t c_fragmentsPerPixel = 8;
constexpr uint32_t c_fragmentSize = 12;  // next, colour and depth
constexpr uint32_t c_endOfList = 0xFFFFFFFF;

struct SLinkedLists {  // block cbTransparencyLinkedLists; the record is larger than the block
  uint32_t frameWidth, frameHeight;
  uint32_t pad[6] = {};
};
static_assert(sizeof(SLinkedLists) == 32);

}  // namespace

KvEffectTransparencyLinkedLists::KvEffectTransparencyLinkedLists()
    : KvEffectTransparency("effect transparency linked lists") {
  SetEffectResource(EEffectResource::LinkedLists);
}

void KvEffectTransparencyLinkedLists::EnableRenderStates(CDevice& device) {
  device.SetDepthStencil(CDepthStencilStateDesc::CreateWithoutDepthWrites(), 0);
}

void KvEffectTransparencyLinkedLists::beginSurfaces(CDevice& device) {
  prepareTargets(device);
  device.Clear(*startOffsets_, c_endOfList);
  device.ResetCounter(*fragments_);
  device.SetTargets({}, device.GetTargets().depthStencil.get());
}

void KvEffectTransparencyLinkedLists::bindResources(CDevice&, CEffect& effect) {
  effect.SetConstantBuffer("cbTransparencyLinkedLists", constants_);
  effect.SetBuffer("FLBuffer", fragments_);
  effect.SetBuffer("StartOffsetBuffer", startOffsets_);
}

void KvEffectTransparencyLinkedLists::finishSurfaces(CDevice& device, KvSceneObject&) {
  device.WaitForBufferWrites();
  bindResources(device, *getEffect());
  enableCompositingStates(device);
  drawQuad(device, "SortFragments");
}

void KvEffectTransparencyLinkedLists::createTargets(CDevice& device, uint32_t width, uint32_t height) {
  const uint64_t wanted = c_fragmentsPerPixel * width * height;
  const auto count = static_cast<uint32_t>(std::min<uint64_t>(wanted, device.GetStructuredBufferLimit(c_fragmentSize)));
  fragments_ = device.CreateStructuredBuffer(count, c_fragmentSize);
  startOffsets_ = device.CreateRawBuffer(width * height);
  const SLinkedLists record{.frameWidth = width, .frameHeight = height};
  constants_ = device.CreateConstantBuffer(sizeof record);
  FillConstantBuffer(device, *constants_, &record, sizeof record);
}

void KvEffectTransparencyLinkedLists::releaseTargets() { fragments_ = startOffsets_ = constants_ = nullptr; }
