#include "blocks.glsl"
#include "output.glsl"

#ifdef NoColors

void main() { writeDepth(); }

#else

layout(location = 0) in vec3 worldNormal;
layout(location = 1) in vec3 toEye;
layout(location = 2) in vec4 litColor;

/// Of the first light only.
vec3 getHighlight() {
  if (bSpecular == 0) return vec3(0);
  vec3 middle = getUnit(lights[0].direction + getUnit(toEye));
  float s = dot(getUnit(worldNormal), middle);
  if (s <= 0.0 && lights[0].bTwoSidedLighting == 0) return vec3(0);
  return pow(abs(s), fMaterialPower) * lights[0].specular * materialSpecular;
}

void main() { writeColor(vec4(clamp(litColor.rgb + getHighlight() + materialEmissive, 0.0, 1.0), litColor.a)); }

#endif
