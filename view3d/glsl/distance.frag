#include "distance.glsl"
#include "phong_fragment.glsl"

layout(location = 3) in vec4 seenBy0;
layout(location = 4) in vec4 seenBy1;

uniform sampler2D texDepth0, texDepth1, texColorMap;

struct SReference {
  float depth;     // 1: no surface there
  float distance;  // how far it lies behind this fragment
};

SReference findReference(sampler2D depths, vec4 seen, vec2 texelOffset, float range) {
  vec2 place = 0.5 + 0.5 * (seen.xy / seen.z * vec2(1, -1) + texelOffset);
  float depth = textureLod(depths, place, 0).r;
  return SReference(depth, range * depth - seen.w);
}

void main() {
  SReference nearest = findReference(texDepth0, seenBy0, texelOffsetDepth0, fConstant0);
#ifdef _2
  SReference other = findReference(texDepth1, seenBy1, texelOffsetDepth1, fConstant1);
  if (other.distance < nearest.distance) nearest = other;
#endif
  vec3 mapped = textureLod(texColorMap, vec2(clamp((nearest.distance + fShift) * fScale, 0.0, 1.0), 0.5), 0).rgb;
  writeFragment(vec4(getPhongColor().rgb * (nearest.depth < 1.0 ? mapped : vec3(1)), materialDiffuse.a));
}
