#include "shadow.glsl"
#include "shadow_pcf.glsl"

layout(location = 0) in vec4 inMap;

uniform sampler3D texJitter;

const int c_pairs = 32, c_outerPairs = 4;  // of samples: all, and those of the outermost ring

void main() {
  vec3 place = inMap.xyz / inMap.w;
  float middle = getShadow(place), sum = 0.0;
  // Most points are far from a shadow's outline. Their outermost ring agrees with their middle, and that will do.
  int pairs = inMap.w > 0.0 && isInMap(place.xy, fFilterSize) ? c_pairs : 0, taken = 0;
  while (taken < pairs) {
    vec3 slice = vec3(gl_FragCoord.xy * jitterScale.xy, (float(taken) + 0.5) / float(c_pairs));
    vec4 offsets = (2.0 * textureLod(texJitter, slice, 0) - 1.0) * fFilterSize;
    sum += getShadow(place + vec3(offsets.xy, 0)) + getShadow(place + vec3(offsets.zw, 0));
    if (++taken == c_outerPairs && sum == middle * float(2 * c_outerPairs)) break;
  }
  writeShadow(fAlpha * sum / float(2 * max(taken, 1)));
}
