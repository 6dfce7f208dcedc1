// Constant blocks of lit surfaces. Matrices are transposed row-vector matrices: vec4(p, 1) * matWorldViewProj.

layout(std140, binding = 1) uniform cbTransformations {
  mat4 matWorld, matWorldIT, matWorldView, matWorldViewIT, matWorldViewProj;
  vec3 viewPosition;
};

layout(std140, binding = 2) uniform cbMaterialPhong {
  vec4 materialDiffuse;
  vec3 materialDiffuseBackFace;
  int bSpecular;
  vec3 materialSpecular;
  float fMaterialPower;
  vec3 materialAmbient, materialEmissive;
};

struct SLightDirectional {
  vec4 diffuse;
  vec3 specular, ambient, direction;  // direction of length 1, towards the light
  float pad;  // the record has 80 bytes
  int bTwoSidedLighting;
};
layout(std140, binding = 3) uniform cbLightsDirectional {
  int iNumberOfLights;
  SLightDirectional lights[8];
};

layout(std140, binding = 4) uniform cbTransparencySRT { float fUOffsetSRT, fVOffsetSRT, zShiftSRT; };
layout(std140, binding = 5) uniform cbTransparencyMRT { float fUOffsetMRT, fVOffsetMRT, zShiftMRT; };
layout(std140, binding = 6) uniform cbTransparencyLinkedLists { uint uiFrameWidth, uiFrameHeight; };

/// Zero stays zero.
vec3 getUnit(vec3 v) { return v * inversesqrt(max(dot(v, v), 1e-30)); }
