layout(std140, binding = 30) uniform cbShadowMapPCF {
  mat4 matWorld, matWorldViewProjection, matWorldIT, matTextureTransform;
  vec3 vLight;
  float fAlpha;
  vec4 jitterScale, resolution;
  float fFilterSize, fShade;
};
