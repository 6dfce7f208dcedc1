#include "shadow.glsl"
#include "shadow_variance.glsl"

layout(location = 0) in float depth;
layout(location = 1) in vec4 inLightClip;

#if defined(Draw)

// Chebyshev's bound is exact only for a surface at the depth to which the map is cleared; nearer to the occluders the
// shadow would shrink and get hard. So the bound is taken at 1, and the surface need only lie behind the occluders.
void main() {
  vec2 place = inLightClip.xy / inLightClip.w * vec2(0.5, -0.5) + 0.5;
  vec2 moments = textureLod(texShadowMap, place, 0).rg;
  float gap = 1.0 - moments.x;                           // the mean of 1 - depth
  float squaredGap = 1.0 - 2.0 * moments.x + moments.y;  // the mean of its square
  bool isCovered = inLightClip.w > 0.0 && isInMap(place, 0.0) && gap > 1e-3;
  float covered = gap * gap / squaredGap, occluderDepth = 1.0 - squaredGap / gap;
  writeShadow(isCovered && depth > occluderDepth ? fAlpha * min(covered, 1.0) : 0.0);
}

#else

void main() { target0 = vec4(depth, depth * depth, 0, 0); }

#endif
