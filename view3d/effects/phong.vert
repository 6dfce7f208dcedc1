#include "blocks.glsl"
#include "position.glsl"
#include "transparency.glsl"

layout(location = 0) in vec3 POSITION0;
layout(location = 3) in vec3 NORMAL0;
layout(location = 4) in vec4 COLOR0;

#ifdef NoColors

void main() { setPosition(vec4(POSITION0, 1) * matWorldViewProj); }

#else

layout(location = 0) out vec3 worldNormal;
layout(location = 1) out vec3 toEye;
layout(location = 2) out vec4 litColor;

vec4 getBaseColor() {
#if defined(VC)
  return vec4(COLOR0.rgb, materialDiffuse.a);
#elif defined(VCMultAlpha)
  return vec4(COLOR0.rgb, materialDiffuse.a * COLOR0.a);
#else
  float viewZ = dot(NORMAL0, matWorldViewIT[2].xyz);  // of the normal: negative towards the eye
  return vec4(viewZ < 0.0 ? materialDiffuse.rgb : materialDiffuseBackFace, materialDiffuse.a);
#endif
}

void main() {
  vec4 position = vec4(POSITION0, 1);
  setPosition(position * matWorldViewProj);
  worldNormal = NORMAL0 * mat3(matWorldIT);
  toEye = viewPosition - (position * matWorld).xyz;

  vec3 normal = getUnit(worldNormal);
  vec3 diffuse = vec3(0), ambient = vec3(0);
  for (int i = 0; i < iNumberOfLights; ++i) {
    float d = dot(normal, lights[i].direction);
    if (d > 0.0 || lights[i].bTwoSidedLighting != 0) diffuse += lights[i].diffuse.rgb * abs(d);
    ambient += lights[i].ambient;
  }
  vec4 base = getBaseColor();
  litColor = vec4(clamp(diffuse * base.rgb + ambient * materialAmbient, 0.0, 1.0), base.a);
}

#endif
