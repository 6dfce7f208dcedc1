#include "phong_vertex.glsl"

layout(location = 10) in vec3 TEXCOORD5;  // the target's position,
layout(location = 11) in vec3 TEXCOORD6;  // normal
layout(location = 12) in vec4 TEXCOORD7;  // and colour

layout(std140, binding = 27) uniform cbTweening { float fTweeningFactor; };

void main() {
  vec3 position = mix(POSITION0, TEXCOORD5, fTweeningFactor);
  vec4 color = COLOR0;
#ifdef ColorInterp
  color = mix(COLOR0, TEXCOORD7, fTweeningFactor);
#endif
  placeVertex(position);
  lightVertex(position, mix(NORMAL0, TEXCOORD6, fTweeningFactor), getBaseColor(NORMAL0, color));
}
