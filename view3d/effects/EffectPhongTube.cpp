#include "view3d/effects/EffectPhongTube.h"

const CbRTTI KvEffectPhongTube::RTTI{"KvEffectPhongTube", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongTube>};

namespace {

struct STube {  // block cbPhongTube
  float displacementAlongNormal;
  float depthMultiplier;
  float pad[6] = {};
};

}  // namespace

KvEffectPhongTube::KvEffectPhongTube()
    : KvEffectPhong("effect phong tube",
                    {.resource = EEffectResource::Tube, .technique = "Phong", .hasVertexAlpha = true}) {}

void KvEffectPhongTube::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                           KvShaderProperty* property) {
  KvEffectPhong::setEffectConstants(device, object, attribute, property);
  setConstants(device, "cbPhongTube",
               STube{.displacementAlongNormal = lineWidth_ * lineWidthMultiplier_ - lineWidth_,
                     .depthMultiplier = getDepthMultiplier(attribute)});
}
