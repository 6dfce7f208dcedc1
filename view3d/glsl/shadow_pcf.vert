#include "position.glsl"
#include "shadow_pcf.glsl"

layout(location = 0) in vec3 POSITION0;

layout(location = 0) out vec4 inMap;

void main() {
  setPosition(vec4(POSITION0, 1) * matWorldViewProjection);
  inMap = vec4(POSITION0, 1) * matTextureTransform;
}
