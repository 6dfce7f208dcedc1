#include "phong_fragment.glsl"

layout(location = 3) in vec2 mapPlace;
layout(location = 4) in vec4 worldTangent;

uniform sampler2D texNormalMap;

#ifdef OneLight
const int c_lightCount = 1;
#else
const int c_lightCount = lights.length();
#endif

void main() {
  vec3 normal = getUnit(worldNormal), tangent = getUnit(worldTangent.xyz);
  vec3 bitangent = cross(normal, tangent) * worldTangent.w;
  // The byte 128 is exactly 0, so that a flat map changes nothing.
  vec3 mapped = texture(texNormalMap, mapPlace).rgb * 255.0 - 128.0;
  normal = mat3(tangent, bitangent, normal) * mapped;
  writeFragment(addHighlight(getLitColor(normal, litColor, c_lightCount), getHighlight(normal, toEye)));
}
