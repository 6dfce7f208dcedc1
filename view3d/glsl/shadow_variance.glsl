layout(std140, binding = 31) uniform cbShadowMapVarianceGenerate {
  mat4 matWorld, matShadowView, matShadowProj;
  vec3 vLightPos;
  float fFactor;
};
layout(std140, binding = 33) uniform cbShadowMapVarianceDraw {
  mat4 matView, matProj, matWorldIT;
  vec3 vEyePos;
  float fAlpha;
};

/// Where nothing is, the map holds 1. All that the light sees stays far below that, so the differences between the
/// occluders add next to nothing to the variance, and no light bleeds through where one hides another.
float getMapDepth(vec4 inLightView) {
  const float c_farPlane = 10000.0;
  return inLightView.z / (c_farPlane * fFactor);
}
