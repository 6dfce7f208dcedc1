#include "smaa.glsl"

uniform sampler2D colorTex2D, blendTex2D;

vec4 getColor(ivec2 offset) {
  vec4 color = fetch(colorTex2D, offset);
#if defined(AlphaPremultiplied)
  color.rgb *= color.a;
#endif
  return color;
}

void main() {
  vec4 own = fetch(blendTex2D, ivec2(0));
  bvec2 isLast = equal(ivec2(gl_FragCoord.xy) + 1, ivec2(metrics.zw));
  vec2 horizontal = vec2(own.b, isLast.x ? 0.0 : fetch(blendTex2D, ivec2(1, 0)).a);
  vec2 vertical = vec2(own.r, isLast.y ? 0.0 : fetch(blendTex2D, ivec2(0, 1)).g);
  // Both directions would count the same line twice: the stronger one wins.
  bool isHorizontal = max(horizontal.x, horizontal.y) > max(vertical.x, vertical.y);
  vec2 weights = isHorizontal ? horizontal : vertical;
  ivec2 way = isHorizontal ? ivec2(1, 0) : ivec2(0, 1);
  float sum = weights.x + weights.y;
  if (sum == 0.0) discard;

  // Each side blends by its own weight, and has a say in proportion to it: a thin line is not wiped out.
  vec4 color = getColor(ivec2(0));
  color = (weights.x * mix(color, getColor(-way), weights.x) + weights.y * mix(color, getColor(way), weights.y)) / sum;
#if defined(AlphaPremultiplied)
  color.rgb /= max(color.a, 1e-6);
#endif
  target0 = color;
}
