#include "position.glsl"
#include "shadow_variance.glsl"

layout(location = 0) in vec3 POSITION0;

layout(location = 0) out float depth;
layout(location = 1) out vec4 inLightClip;

void main() {
  vec4 inWorld = vec4(POSITION0, 1) * matWorld;
  vec4 inLightView = inWorld * matShadowView;
  depth = getMapDepth(inLightView);
  inLightClip = inLightView * matShadowProj;
#if defined(Draw)
  setPosition(inWorld * matView * matProj);
#else
  setPosition(inLightClip);
#endif
}
