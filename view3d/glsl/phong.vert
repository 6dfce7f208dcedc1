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

vec3 diffuseSum = vec3(0), ambientSum = vec3(0);

void addLight(SLightDirectional light, vec3 normal) {
  float d = dot(normal, light.direction);
  if (d > 0.0 || light.bTwoSidedLighting != 0) diffuseSum += light.diffuse.rgb * abs(d);
  ambientSum += light.ambient;
}

void main() {
  vec4 position = vec4(POSITION0, 1);
  setPosition(position * matWorldViewProj);
  worldNormal = NORMAL0 * mat3(matWorldIT);
  toEye = viewPosition - (position * matWorld).xyz;

  vec3 normal = getUnit(worldNormal);
  // Missing lights are black. A loop of fixed length is unrolled; one up to iNumberOfLights costs the software renderer
  // a quarter of its time for the vertices, even when it has nothing to do.
  for (int i = 0; i < lights.length(); ++i) addLight(lights[i], normal);
  vec4 base = getBaseColor();
  litColor = vec4(clamp(diffuseSum * base.rgb + ambientSum * materialAmbient, 0.0, 1.0), base.a);
}

#endif
