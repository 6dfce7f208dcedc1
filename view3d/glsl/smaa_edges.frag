#include "smaa.glsl"

#if defined(Depth)
uniform sampler2D depthTex2D;
const float c_thresholdScale = 0.1;  // a perspective packs most of the scene into a small range of depths
vec4 getValue(int x, int y) { return vec4(fetch(depthTex2D, ivec2(x, y)).r, 0, 0, 0); }
#elif defined(Luma)
uniform sampler2D colorTexGamma2D;
const float c_thresholdScale = 1.0;
vec4 getValue(int x, int y) {
  vec4 color = fetch(colorTexGamma2D, ivec2(x, y));
  return vec4(dot(color.rgb, vec3(0.2126, 0.7152, 0.0722)), 0, 0, color.a);
}
#else
uniform sampler2D colorTex2D;
const float c_thresholdScale = 1.0;
vec4 getValue(int x, int y) { return fetch(colorTex2D, ivec2(x, y)); }
#endif

float getContrast(vec4 a, vec4 b) {
  vec4 difference = abs(a - b);
  float contrast = max(difference.r, max(difference.g, difference.b));
#if defined(Alpha)
  contrast = max(contrast, difference.a);
#endif
  return contrast;
}

void main() {
  vec4 own = getValue(0, 0), left = getValue(-1, 0), top = getValue(0, -1);
  vec2 before = vec2(getContrast(own, left), getContrast(own, top));
  vec2 after = vec2(getContrast(own, getValue(1, 0)), getContrast(own, getValue(0, 1)));
  float threshold = threshld * c_thresholdScale;
  // Pixels with an edge on any of their four sides stay, so that the stencil holds all that blending can change.
  vec2 around = max(before, after);
  if (max(around.x, around.y) < threshold) discard;

  vec2 edges = step(threshold, before);
#if !defined(Depth)
  // Beside an edge of more than twice its contrast, the eye does not see one.
  around = max(around, vec2(getContrast(left, getValue(-2, 0)), getContrast(top, getValue(0, -2))));
  edges *= step(max(around.x, around.y), 2.0 * before);
#endif
  target0 = vec4(edges, 0, 0);
}
