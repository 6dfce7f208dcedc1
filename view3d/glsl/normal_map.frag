#include "normal_map.glsl"
#include "phong_fragment.glsl"

layout(location = 3) in vec2 confidences;
layout(location = 4) in vec4 mapPlaces;
layout(location = 5) in vec3 objectNormal;

uniform sampler2D texNormalMap0, texNormalMap1;

vec3 readNormal(sampler2D map, vec2 place) { return 2.0 * textureLod(map, place, 0).rgb - 1.0; }

float getWeight(vec3 normal, vec3 cameraDirection, float confidence) {
  float squared = max(confidence, 0.0) * max(confidence, 0.0);
  float fourth = squared * squared;
  return smoothstep(0.2, 0.6, dot(normal, cameraDirection)) * fourth * fourth * squared;
}

void main() {
  vec3 normal = getUnit(objectNormal);
#if defined(_1) || defined(_2)
  float weight0 = getWeight(normal, vCamDir0, confidences.x);
  vec3 mapped0 = readNormal(texNormalMap0, mapPlaces.xy);
#endif
#if defined(_1)
  normal = getUnit(mix(normal, mapped0, weight0));
#elif defined(_2)
  float weight1 = getWeight(normal, vCamDir1, confidences.y);
  vec3 mapped1 = readNormal(texNormalMap1, mapPlaces.zw);
  normal = getUnit((1.0 - min(weight0 + weight1, 1.0)) * normal + weight0 * mapped0 + weight1 * mapped1);
#endif
  float viewZ = getUnit(normal * mat3(matWorldViewIT)).z;  // negative towards the eye
  writeFragment(vec4(litColor.rgb * (viewZ < 0.0 ? -viewZ : 0.5 * viewZ), litColor.a));
}
