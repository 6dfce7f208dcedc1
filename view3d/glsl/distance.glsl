layout(std140, binding = 17) uniform cbDistance {
  mat4 matLocalToTexture0, matLocalToTexture1;
  mat4 matLocalToCam0, matLocalToCam1;  // z counts from the near plane
  vec2 texelOffsetDepth0, texelOffsetDepth1;
  float fShift, fScale;
  float fConstant0, fConstant1;  // from the near to the far plane
};
