layout(std140, binding = 8) uniform cbWideLine {
  mat4 matWorldViewProj;
  vec4 materialDiffuse;
  vec2 screenOffset, screenScale;
  float fHalfWidth, fDepthMultiplier;
};
