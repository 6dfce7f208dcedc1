#include "position.glsl"
#include "shadow_classic.glsl"

layout(location = 0) in vec3 POSITION0;

#if defined(Draw)
layout(location = 0) out vec4 inMap;
#endif

void main() {
  setPosition(vec4(POSITION0, 1) * matWorldViewProj);
#if defined(Draw)
  inMap = vec4(POSITION0, 1) * matTexTransform;
#endif
}
