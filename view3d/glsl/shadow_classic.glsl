layout(std140, binding = 28) uniform cbShadowMapClassicGenerate { mat4 matWorldViewProj; };
layout(std140, binding = 29) uniform cbShadowMapClassicDraw {
  mat4 matWorldIT, matWorldView, matTexTransform;
  vec3 vLight;
  float fAlpha;
};
