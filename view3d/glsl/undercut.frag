#include "phong_fragment.glsl"

layout(location = 3) in float undercut;

layout(std140, binding = 18) uniform cbPhongUndercut {
  vec3 directionForCulling0, directionForCulling1;
  float fShift, fScale, fPrecalculatedColorRatio;
  vec4 colorUnderflow, colorOverflow;
  vec2 undercutRangeForOB;  // -1 at either end: none
};

uniform sampler2D texColorMap;

#ifdef DirectionalCulling

void main() {
  if (dot(worldNormal, directionForCulling0) > 0.0 || dot(worldNormal, directionForCulling1) > 0.0) discard;
  writeFragment(getPhongColor());
}

#else

void main() {
  float t = (undercut + fShift) * fScale;
  vec4 mapped = t < 0.0 ? colorUnderflow : t > 1.0 ? colorOverflow : textureLod(texColorMap, vec2(t, 0.5), 0);
  if (mapped.a <= 0.0) discard;
  vec2 range = undercutRangeForOB;
  if (all(notEqual(range, vec2(-1))) && range.x <= undercut && undercut <= range.y) {
    mapped = vec4(mix(litColor.rgb, vec3(0, 1, 0), range.y == 0.0 ? 0.0 : undercut / range.y), 1);
  }
  writeFragment(mix(getPhongColor(), mapped, fPrecalculatedColorRatio));
}

#endif
